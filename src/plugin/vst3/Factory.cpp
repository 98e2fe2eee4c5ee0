// Where a VST 3 host comes in: what the library holds, and objects of it.

#include "editor/core/ProductLinks.h"
#include "foundation/Format.h"
#include "instrument/Quillane.h"
#include "plugin/vst3/VST3_Controller.h"
#include "plugin/vst3/VST3_Processor.h"

#include <mutex>
#include <string>
#include <string_view>

using namespace vst3;

namespace {

// Saved projects name a class by its id, so a changed number would leave them unable to find the
// plug-in.
constexpr Id processorId{0xD39D5B69, 0xD6AF42FA, 0x12345678, k_QuillaneCode};
constexpr Id controllerId{0xD39D5B69, 0xD6AF42FA, 0x84AF4AC8, k_QuillaneCode};

// Passes on the same controllerId that the table below lists, so the two must change together.
struct AM_VST3_Processor_Quil final : AM_VST3_Processor {
    AM_VST3_Processor_Quil() : AM_VST3_Processor(k_QuillaneCode, controllerId) {}
};
struct AM_VST3_ControllerQuil final : AM_VST3_Controller {
    AM_VST3_ControllerQuil() : AM_VST3_Controller(k_QuillaneCode) {}
};

// One row for each kind of object that hosts can create. create returns a new object with a
// reference that the caller must take over.
struct Class {
    Id id;
    const char *category, *name;
    uint32_t flags;
    const char* subCategories;
    FUnknown* (*create)();
};
const Class classes[] = {
    {processorId, processorCategory, "Quillane", 2, "Instrument|orvi",
     []() -> FUnknown* { return static_cast<IAudioProcessor*>(new AM_VST3_Processor_Quil); }},
    {controllerId, controllerCategory, "QuillaneController", 0, "",
     []() -> FUnknown* { return static_cast<IEditController*>(new AM_VST3_ControllerQuil); }},
};

// Cuts what is too long and keeps one place for the final zero: in a char[4], "orvi" becomes "orv"
// with the zero at index 3.
template <size_t size> void copy(char (&target)[size], std::string_view text) {
    target[text.copy(target, size - 1)] = 0; // the rest is zero already
}

std::mutex factoryLock; // also of the references, as the last one may go while the next host asks
// Holds no reference of its own. Null while no factory lives, so that the next host gets a new
// one.
class Factory* factory = nullptr;

class Factory final : public Object<IPluginFactory2> {
public:
    // Runs under factoryLock when release drops the last reference, so GetPluginFactory can't pick
    // up a factory that is going.
    ~Factory() override { factory = nullptr; }
    uint32_t release() override {
        // The mutex is global, so the guard can still unlock it after this object is gone.
        const std::lock_guard guard(factoryLock);
        return Object::release();
    }

    int32_t getFactoryInfo(FactoryInfo* info) override {
        if (!info)
            return invalidArgument;
        *info = {};
        copy(info->vendor, "orvi");
        copy(info->url, k_HomePage);
        copy(info->email, std::string("mailto:") + k_SupportAddress);
        info->flags = unicodeNames;
        return ok;
    }
    int32_t countClasses() override { return std::size(classes); }
    int32_t getClassInfo(int32_t index, ClassInfo* info) override {
        return describe(index, info, [](const Class&) {});
    }
    int32_t getClassInfo2(int32_t index, ClassInfo2* info) override {
        return describe(index, info, [info](const Class& entry) {
            const auto& version = k_QuillaneVersion;
            info->classFlags = entry.flags;
            copy(info->subCategories, entry.subCategories);
            copy(info->version, AM_STD::formatText("%d.%d.%d", version[0], version[1], version[2]));
            copy(info->sdkVersion, "VST 3.5.1");
        });
    }

    // The new object's first reference ends with the return statement, so the object lives on only
    // if queryInterface has given the host one. The output is null from the start, so an unknown
    // class leaves no stray pointer.
    int32_t createInstance(const Id* classId, const Id* wanted, void** object) override {
        if (!object)
            return invalidArgument;
        *object = nullptr;
        for (const Class& entry : classes)
            if (classId && entry.id == *classId)
                return answerHost(
                    [&] { return Reference<FUnknown>::adopt(entry.create())->queryInterface(wanted, object); });
        return noInterface;
    }

private:
    // Fills what both info types share, then lets complete add the rest. With two classes, indexes
    // 0 and 1 are valid and 2 is refused.
    template <class Info, class Complete> int32_t describe(int32_t index, Info* info, Complete complete) {
        if (!info || index < 0 || index >= countClasses())
            return invalidArgument;
        const Class& entry = classes[index];
        *info = {};
        info->id = entry.id;
        info->cardinality = manyInstances;
        copy(info->category, entry.category);
        copy(info->name, entry.name);
        complete(entry);
        return ok;
    }
};

} // namespace

#define EXPORT extern "C" __attribute__((visibility("default")))

// Callers share one factory, with a reference for each call. A new one comes with its first
// reference; when it can't be made, the result is null.
EXPORT IPluginFactory* GetPluginFactory() {
    const std::lock_guard guard(factoryLock);
    if (factory)
        factory->addRef();
    else
        AM_STD::logExceptions([] { factory = new Factory; });
    return factory;
}

// Hosts call these around their use of the library, which needs neither.
EXPORT bool ModuleEntry(void*) {
    return true;
}
EXPORT bool ModuleExit() {
    return true;
}
EXPORT bool InitDll() {
    return true;
}
EXPORT bool ExitDll() {
    return true;
}
