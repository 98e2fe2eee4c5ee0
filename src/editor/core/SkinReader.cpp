/*
 * Turns the text of a skin into controls, colours, graphics and settings, line by line. readLine
 * picks the method for a line's first word from `keywords`, and that method returns false if the
 * line had no full effect. For an editable skin, read passes such lines to the skin files, so that
 * the author learns of them before saving drops them. `current` and `container` carry the last
 * control and its surroundings from line to line, which makes the order of lines matter. Counters
 * and known names are kept in `load`, and the limits below are checked against them.
 */
#include "editor/core/SkinReader.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "editor/graphics/Properties.h"
#include "foundation/Log.h"
#include "storage/Preferences.h"

#include <cmath>

static constexpr int k_MaxDepth = 100;        // controls or colours in each other: every walk through them goes as deep
static constexpr int k_MaxObjects = 10000;    // of skins: some of what they do goes through all the others
static constexpr int k_MaxUnknown = 10000;    // names that no control has
static constexpr int k_MaxLines = 100000;     // each can go through all objects, and ten are enough for one
static constexpr int k_MaxPreferences = 1000; // of the user: their file has room for so many
static constexpr size_t k_MaxSkins = 1000;    // to choose from
static constexpr float k_MaxCoordinate = 1e6f;

// Words are compared exactly, including case. A new keyword needs a row here and a method that
// returns whether its line took effect.
const SkinReader::Keyword SkinReader::keywords[] = {
    {"PROPERTY", &SkinReader::readProperty},
    {"PARAMETER", &SkinReader::readParameter},
    {"CONTROL", &SkinReader::readControl},
    {"GR_PROPERTY", &SkinReader::readGraphicProperty},
    {"GRAPHIC", &SkinReader::readGraphic},
    {"DEFAULT", &SkinReader::readDefault},
    {"V_PROPERTY", &SkinReader::readViewProperty},
    {"COLOUR", &SkinReader::readColour},
    {"COL_ELEMENT", &SkinReader::readColourElement},
    {"LISTENER", &SkinReader::readListener},
    {"INCLUDE", &SkinReader::readInclude},
    {"ALTERNATIVE", &SkinReader::readAlternative},
    {"THEME", &SkinReader::readTheme},
};

// Until the first CONTROL line, names are looked up from the root control, so it has to exist by
// now.
SkinReader::SkinReader(AM_ViewMan& viewMan, bool editable)
    : viewMan(viewMan), load(viewMan.joinSkinLoad()), editable(editable), current(viewMan.getRootControl()),
      container(viewMan.getRootControl()) {}

void SkinReader::read(std::string_view text) {
    const int length = static_cast<int>(text.size());
    for (int position = 0; position < length;) {
        const int start = position;
        // Moves `position` past the line, so that `start` and `position` enclose it for
        // addLostLine.
        line.parse(text.data(), length, position);
        if (line.getNumWords() == 0)
            continue;
        // Lines without words don't count.
        const bool isTooMuch = ++load->numLines > k_MaxLines;
        // Past the limit nothing more is carried out. An editable skin is still gone through to
        // its end, because each remaining line has to be reported as lost; otherwise reading can
        // stop.
        if (isTooMuch && !editable)
            return;
        if ((isTooMuch || !readLine()) && editable && !load->files.empty())
            viewMan.skinFiles.addLostLine(load->files, text, start, position);
    }
}

bool SkinReader::readLine() {
    texts.clear();
    const std::string_view keyword = line.getWord(0);
    // Lines that begin with a dot aren't interpreted here but sent on: the words stand one after
    // the other, each closed by a zero, and the message's value says how many there are. They
    // count as understood whether or not a receiver acts on them.
    if (keyword.starts_with('.')) {
        std::string words;
        for (int i = 0; i < line.getNumWords(); ++i)
            words.append(line.getWord(i)).push_back('\0');
        viewMan.sendMessage(0, AM_Message_SkinLine, line.getNumWords(), words.data());
        return true;
    }
    for (const Keyword& row : keywords)
        if (keyword == row.name)
            return (this->*row.read)();
    // Whatever sorts before "A", such as "//" or "12", is passed over as understood. An unknown
    // word such as "FOO" gives false and is reported.
    return keyword < "A"; // digits and signs are no keywords
}

// The pointer refers to an entry of `texts`, which readLine empties for the next line, so nobody
// may keep it longer. Null means that the attribute is missing.
const char* SkinReader::getText(const char* attribute) {
    int count = 0;
    const char* const value = line.getValue({attribute, AM_ScriptAttribute::Text}, count);
    return value ? texts.emplace_back(readSkinValue(value)).c_str() : nullptr;
}

// A missing attribute gives 0, so callers can't tell it from a written 0.
int SkinReader::getInteger(const char* attribute) {
    int count = 0;
    return line.getValue({attribute, AM_ScriptAttribute::Integer}, count) && count > 0 ? line.integers[0] : 0;
}

AM_ViewControl* SkinReader::find(const char* name, std::initializer_list<AM_ViewControl*> places) {
    // An entry without a control, as for a name that occurs more than once, doesn't decide
    // anything; the search through the places does.
    if (const auto known = load->controls.find(name); known != load->controls.end() && known->second)
        return known->second.get();
    // Every miss has gone through whole trees of controls. After too many of them only the names
    // known to `load` are still found.
    if (load->numUnknown > k_MaxUnknown)
        return nullptr;
    // The first match wins, so callers name the nearest place first. Places that are null are
    // passed over.
    for (AM_ViewControl* const place : places)
        if (AM_GuiObject* const found = place ? place->findByKey(name) : nullptr)
            return static_cast<AM_ViewControl*>(found);
    ++load->numUnknown;
    return nullptr;
}

/// Whether something can still stand in this object, or beside the first of a row.
bool SkinReader::hasRoom(const AM_GuiObject& parent) const {
    // The parent itself counts: with 99 objects above it the depth is 100, and it takes no child.
    int depth = 0;
    for (const AM_Tree* object = &parent; object; object = object->getParent())
        ++depth;
    // Objects that numFoundObjects covers are left out of the limit.
    const bool isFull = viewMan.getHost()->getCount() - viewMan.numFoundObjects >= k_MaxObjects;
    if (depth >= k_MaxDepth || isFull)
        AM_STD::debugLog(isFull ? "%s: the skin has too many objects" : "%s stands too deep in others",
                         parent.getName());
    return depth < k_MaxDepth && !isFull;
}

void SkinReader::mark(AM_GuiObject& object) const {
    object.setStateFlags(editable, !editable, false);
}

// --- Controls

bool SkinReader::readProperty() {
    const char* const controlName = getText("control");
    const char* const name = getText("name");
    const char* const value = getText("value");
    if (!controlName || !name)
        return false;
    // The last control comes first, since properties usually follow the control they belong to.
    AM_ViewControl* const control = find(controlName, {current.get(), container.get(), viewMan.getRootControl()});
    if (!control)
        return false;
    // Climbs from the control until it meets the present container or the top. Meeting it means
    // that the control stands inside, and the container stays.
    AM_ViewControl* around = control;
    while (around != container.get() && around->getParentControl())
        around = around->getParentControl();
    if (around != container.get()) { // it stands elsewhere
        // Otherwise the nearest container at or above the control takes over, so that the CONTROL
        // lines that follow look for their parents there first.
        around = control;
        while (!around->isContainer() && around->getParentControl())
            around = around->getParentControl();
        container = around;
    }
    return control->setProperty(name, getInteger("id"), value ? value : "");
}

bool SkinReader::readParameter() {
    const char* const controlName = getText("control");
    const char* const port = getText("port");
    const char* const module = getText("module");
    const char* const parameter = getText("parameter");
    const char* const converter = getText("valuestring");
    if (!controlName || !port || !module || !parameter)
        return false;
    AM_ViewControl* const control = find(controlName, {current.get(), viewMan.getRootControl()});
    return control && control->connectParameter(port, module, parameter, converter ? converter : "");
}

/// What isn't a number is 0.
static float toCoordinate(float number) {
    // The test comes first because clamp would hand a NaN back unchanged. Infinite numbers end at
    // the limit.
    return std::isnan(number) ? 0 : std::clamp(number, -k_MaxCoordinate, k_MaxCoordinate);
}

bool SkinReader::readControl() {
    const char* const type = getText("type");
    const char* const name = getText("name");
    if (!type)
        return false;
    AM_Rect bounds{};
    int count = 0;
    const bool hasBounds = line.getValue({"bounds", AM_ScriptAttribute::Float}, count);
    if (hasBounds) {
        // Numbers that the line leaves out stay 0, and any beyond the fourth are ignored.
        float numbers[4] = {};
        for (int i = 0; i < std::min(count, 4); ++i)
            numbers[i] = toCoordinate(line.floats[i]);
        bounds = {numbers[0], numbers[1], numbers[2], numbers[3]};
        // A copy, because roundOut changes the rectangle itself. The comparison only writes to the
        // log; the control gets the bounds as they were written.
        AM_Rect whole = bounds;
        whole.roundOut();
        if (whole.x - bounds.x + whole.y - bounds.y + whole.width - bounds.width + whole.height - bounds.height != 0) {
            AM_STD::debugLog("Crazy Bounds - %s", name ? name : "");
            bounds.log("Bounds");
        }
    }
    std::unique_ptr<AM_ViewControl> created = viewMan.createControl(type, hasBounds ? &bounds : nullptr);
    if (!created)
        return false;
    AM_ViewControl* const control = created.get();
    if (!editable)
        control->markAsEditors();
    const unsigned flags = control->getControlFlags();
    // The flag follows the skin and the present mode, not what the control set for itself:
    // controls that aren't editable lose it.
    control->setControlFlags(editable && viewMan.isEditMode() ? flags | AM_Control_EditMode
                                                              : flags & ~AM_Control_EditMode);
    if (name)
        control->setName(name);
    const bool hasMask = line.getValue({"layerMask", AM_ScriptAttribute::Hexadecimal}, count) && count > 0;
    // Without a mask every bit is set.
    const uint32_t layerMask = hasMask ? line.hexValues[0] : ~0u;

    const char* const parentName = getText("parent");
    AM_ViewControl* parent = parentName ? find(parentName, {container.get(), viewMan.getRootControl()}) : nullptr;
    // Remembered for the result: a control whose parent is missing is still created under a
    // substitute, but its line is reported as not understood.
    const bool isInPlace = parent;
    if (!isInPlace) {
        AM_STD::debugLog("CONSISTENCY ERROR: Control %s wants parent %s, but couldn't find it", control->getName(),
                         parentName ? parentName : "");
        // The skin's own stays in the skin, or it wouldn't be saved.
        parent = editable ? viewMan.getEditRootControl() : viewMan.getRootControl();
    }
    // On refusal `created` deletes the control here. Neither `current` nor the known names have
    // been touched yet, so nothing refers to it.
    if (!parent || !hasRoom(*parent))
        return false;
    // Hands over ownership, so from here on only the plain pointer taken earlier can be used.
    parent->addControl(std::move(created), layerMask, true);
    const bool isOfSkin = viewMan.getEditRootControl(); // the editor's own panes come before any
    if (isOfSkin && parent == viewMan.getRootControl())
        viewMan.controlsBesideSkin.emplace_back(control);
    // Set only after the control has found its place. If a CONTROL line fails, this stays with the
    // control before it.
    current = control;
    // Of several with one name the nearest is meant.
    if (const auto [known, isNew] = load->controls.try_emplace(control->getName(), control); !isNew)
        known->second = nullptr;
    // Controls that follow look for their parents in here before they try the root.
    if (parent->isContainer())
        container = parent;
    return isInPlace;
}

bool SkinReader::readListener() {
    const char* const controlName = getText("control");
    const char* const portName = getText("port");
    const char* const sourceName = getText("listento");
    const char* const sourcePort = getText("extport");
    if (!controlName || !portName || !sourceName || !sourcePort)
        return false;
    // Both are searched from the root, as they may stand far apart. They have to exist already, so
    // LISTENER lines belong after the controls they name.
    AM_ViewControl* const control = find(controlName, {viewMan.getRootControl()});
    AM_ViewControl* const source = find(sourceName, {viewMan.getRootControl()});
    if (!control || !source)
        return false;
    const int port = control->findListenerPort(portName);
    AM_ControlPort* const followed = source->findPort(sourcePort);
    // The listening port is a number, negative if there is none, while the source's port is a
    // pointer.
    if (port < 0 || !followed)
        return false;
    control->setListenerSource(port, followed);
    return true;
}

// --- Colours and graphics

bool SkinReader::readColour() {
    return readColour(nullptr);
}

bool SkinReader::readColourElement() {
    const char* const parentName = getText("parent");
    AM_Colour* const parent = parentName ? viewMan.findColour(parentName) : nullptr;
    // The gradient must have been read before its elements; without it the line has no effect.
    return parent && readColour(parent);
}

/// The parent is the gradient that it belongs to, if any.
bool SkinReader::readColour(AM_Colour* parent) {
    const char* const name = getText("name");
    int count = 0;
    // A colour value of 0 is refused just like a missing one.
    if (!name || !line.getValue({"rgba", AM_ScriptAttribute::Hexadecimal}, count) || line.hexValues[0] == 0)
        return false;
    AM_Colour* colour = viewMan.findColour(name);
    // A name that is already in use gets the new value instead of a second colour. It keeps its
    // place in the tree, even if the line names another parent.
    if (colour)
        colour->setRGBA(line.hexValues[0]);
    else if (hasRoom(parent ? *parent : *viewMan.getFirstColour())) {
        auto created = std::make_unique<AM_Colour>(&viewMan, name, line.hexValues[0]);
        colour = created.get();
        if (!editable)
            mark(*colour);
        // The two calls take ownership differently: addChild gets a plain pointer, so it has to be
        // released first, while addColour takes the unique_ptr.
        parent ? parent->addChild(created.release()) : viewMan.addColour(std::move(created));
    } else
        return false;
    if (parent)
        colour->setIsElement(true);
    // Without a location the colour keeps the one it has.
    if (line.getValue({"location", AM_ScriptAttribute::Float}, count) && count > 0)
        colour->setLocation(line.floats[0]);
    return true;
}

bool SkinReader::readGraphic() {
    const char* const type = getText("type");
    const char* const name = getText("name");
    if (!type || !name)
        return false;
    AM_Graphic* graphic = viewMan.findGraphic(name);
    // The type and the path matter only for a new graphic; a line that repeats a name changes
    // neither.
    if (!graphic) {
        std::unique_ptr<AM_Graphic> created = viewMan.createGraphicOfType(type);
        // An unknown type and a full skin both end here, before anything is added.
        if (!created || !hasRoom(*viewMan.getRootControl()))
            return false;
        graphic = created.get();
        graphic->setName(name);
        viewMan.addGraphic(std::move(created));
        graphic->setPath(getInteger("path"));
    } else if (!editable)
        return true; // a page that uses a shape of the skin leaves it to the skin
    mark(*graphic);
    return true;
}

bool SkinReader::readGraphicProperty() {
    const char* const graphicName = getText("graphic");
    const char* const name = getText("name");
    const char* const value = getText("value");
    // The graphic has to be defined further up. A missing value is passed on as empty text, but a
    // missing name makes the line fail.
    AM_Graphic* const graphic = graphicName ? viewMan.findGraphic(graphicName) : nullptr;
    return graphic && name && graphic->readProperty(name, getInteger("id"), value ? value : "");
}

// --- The editor as a whole

bool SkinReader::readDefault() {
    const char* const type = getText("type");
    const char* const property = getText("property");
    const char* const value = getText("value");
    // Unlike the other property lines, this one needs its value. The log names the first attribute
    // that is missing.
    if (!type || !property || !value) {
        AM_STD::debugLog(!type ? "type NULL" : !property ? "property NULL" : "value NULL");
        return false;
    }
    viewMan.getPreferencesStorage().setPreference(type, property, value, getInteger("id"), 2, false);
    return true;
}

bool SkinReader::readViewProperty() {
    const char* const name = getText("name");
    const char* const value = getText("value");
    // Lines without a name don't use up the allowance, as the count rises only after that test.
    if (!name || ++load->numPreferences > k_MaxPreferences)
        return false;
    viewMan.setViewProperty(name, getInteger("id"), value ? value : "");
    return true;
}

bool SkinReader::readAlternative() {
    const char* const fileName = getText("filename");
    const char* const name = getText("name");
    if (!fileName || !name || viewMan.getScripts().size() >= k_MaxSkins)
        return false;
    // Theme index 0 makes it one of the product's own, and the first of these is what findOwn
    // returns. A path that is listed already is dropped without notice, and the line still counts
    // as understood.
    viewMan.getSkins().add(fileName, name, 0, false);
    return true;
}

bool SkinReader::readInclude() {
    const char* const fileName = getText("filename");
    // The included text inherits `editable`, so what a skin includes is treated like the skin
    // itself.
    return fileName && viewMan.includeSetup(fileName, editable);
}

bool SkinReader::readTheme() {
    const char* const name = getText("name");
    if (!name)
        return false;
    if (viewMan.getScripts().empty()) {
        AM_STD::debugLog("No scripts, can't load Theme");
        return false;
    }
    // Looked up before the include, so the answer doesn't depend on what that may add to the list.
    // An unlisted name is still handed to includeTheme, but its line counts as not understood.
    const bool exists = viewMan.getSkins().findByName(name);
    return viewMan.includeTheme(name, editable) && exists;
}
