// Units, and which parameter a MIDI controller moves.

#include "engine/AudioMan.h"
#include "foundation/Log.h"
#include "foundation/Unicode.h"
#include "plugin/vst3/Parameter.h"
#include "plugin/vst3/SharedEngine.h"
#include "plugin/vst3/Units.h"
#include "plugin/vst3/VST3_Controller.h"

using namespace vst3;
using AM_STD::debugLog;

int32_t AM_VST3_Controller::getUnitCount() {
    const std::shared_ptr<SharedEngine> current = getEngine();
    // One unit for each module, plus those of the program and the controllers.
    const int32_t count = current ? current->getAudioMan().getNumModules() + 2 : 0;
    debugLog("getUnitCount() = %d", count);
    return count;
}

int32_t AM_VST3_Controller::getUnitInfo(int32_t index, UnitInfo* info) {
    const std::shared_ptr<SharedEngine> current = getEngine();
    // With 5 modules, 0 to 4 are the modules, 5 is the program's unit and 6 that of the
    // controllers.
    const int32_t numModules = current ? current->getAudioMan().getNumModules() : 0;
    if (!info || !current || index < 0 || index >= numModules + 2)
        return isFalse;
    return answerHost([&] {
        constexpr size_t longestName = 24;
        const auto describe = [info](int32_t id, std::string_view name) {
            *info = {.id = id, .parent = 0, .name = {}, .programList = noProgramList};
            copyText(info->name, name);
            return ok;
        };
        if (index == numModules)
            return describe(programUnit, "ProgramList0Unit");
        if (index == numModules + 1)
            return describe(midiUnit, "midi");
        const std::string name = cutText(current->getAudioMan().getModule(index)->longName, longestName);
        // Ids of modules start at 1, because 0 is the root unit, which is named as the parent
        // above and also holds the bypass.
        return describe(index + 1, name);
    });
}

int32_t AM_VST3_Controller::selectUnit(int32_t unit) {
    // Any number is taken without a check; in this class it only serves as the answer of
    // getSelectedUnit.
    selectedUnit = unit;
    return ok;
}

int32_t AM_VST3_Controller::getProgramListCount() {
    debugLog("getProgramListCount() = %d", 0);
    return 0;
}

int32_t AM_VST3_Controller::getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller,
                                                        uint32_t* id) {
    // Within these limits each pair of channel and controller has an id of its own: channel 2,
    // controller 7 is 2 * numControllers + 7 after k_Vst3_Midi. The processor gets the pair back
    // by division and remainder.
    if (!id || bus != 0 || channel < 0 || channel >= 16 || controller < 0 || controller >= numControllers)
        return isFalse;
    *id = k_Vst3_Midi + static_cast<uint32_t>(channel * numControllers + controller);
    return ok;
}
