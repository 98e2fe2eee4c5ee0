/*
 * Turns the objects of the editor view into skin text and back, and takes a skin down so that
 * another can be loaded. getSkinText builds the whole text, and knownSkinText holds the one last
 * saved or remembered, so unsaved changes are found by comparing the two. rememberOwnObjects
 * records the colours and graphics that exist before a skin adds its own. From that record
 * getSkinText picks the changed palette colours to write, and clearSetup, through
 * deleteSkinObjects, removes what was added, restores the palette and sets up an empty root view.
 */
#include "editor/core/ViewMan.h"

#include "bridge/ViewInterface.h"
#include "editor/core/Overlay.h"
#include "editor/core/RootView.h"
#include "editor/core/SkinReader.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewInstance.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "storage/Preferences.h"

#include <utility>

static constexpr const char k_ColoursTitle[] = "\n*\t\t\t\t\t   Colours                           *";
static constexpr const char k_GraphicsTitle[] = "\n*\t\t\t\t\t Graphics                            *";
static constexpr const char k_ControlsTitle[] = "\n*\t\t\t\t\t Controls                            *";
static constexpr const char k_PropertiesTitle[] = "\n*\t\t\t\t\tProperties                           *";

static void writeBanner(std::string& skin, const char* title) {
    static constexpr const char k_Space[] = "\n*                                                       *";
    skin += "\n\n/********************************************************";
    skin += k_Space;
    skin += title;
    skin += k_Space;
    skin += "\n********************************************************/";
}

// The member only observes the load, so callers have to hold the returned pointer. Scripts read
// inside one another share its counters that way, and once the last holder lets go, the next call
// starts from a fresh one.
std::shared_ptr<SkinLoad> AM_ViewMan::joinSkinLoad() {
    std::shared_ptr<SkinLoad> load = skinLoad.lock();
    if (!load)
        skinLoad = load = std::make_shared<SkinLoad>();
    return load;
}

void AM_ViewMan::parseSetup(std::string_view text, bool editable) {
    SkinReader(*this, editable).read(text);
}

// The type name has to match exactly; an unknown one gives null, which the caller must expect.
std::unique_ptr<AM_Graphic> AM_ViewMan::createGraphicOfType(std::string_view typeName) {
    for (const AM_GraphicTypeInfo& type : types.graphics)
        if (typeName == type.typeName)
            return type.create(this, currentThemeIndex);
    return nullptr;
}

/// An object, then its children: who reads the text must know a parent before it meets the child.
static void write(AM_Tree& object, AM_Object* sender, int message, std::string& skin) {
    object.receiveMessage(sender, message, 0, &skin);
    for (AM_Tree* child = object.getFirstChild(); child; child = child->getNext())
        write(*child, sender, message, skin);
}

/// The whole skin as its file holds it; empty when it has no controls.
std::string AM_ViewMan::getSkinText() {
    // With the history set aside, the text doesn't depend on which steps could be undone, and
    // comparing it with knownSkinText stays meaningful. There must be no return before it is moved
    // back.
    UndoHistory kept = std::move(history);
    updateUndoButtons(); // the skin is the same whether they are lit or not
    std::string controls, properties;
    if (AM_ViewControl* const first = rootView->getFirstChildControl())
        first->writeControls(controls);
    write(*rootControl, this, AM_Message_WriteSkinProperties, properties);
    history = std::move(kept);
    updateUndoButtons();
    if (controls.empty())
        return {};

    std::string skin;
    const auto writeObjects = [&](AM_Tree* first) {
        for (AM_Tree* object = first; object; object = object->getNext())
            write(*object, this, AM_Message_WriteSkin, skin);
    };
    preferences.writeDefaults(skin);
    writeBanner(skin, k_ColoursTitle);
    for (const OwnColour& own : ownColours) // of the palette, what the skin has made of it
        if (!own.colour->isNotDisposed() && own.isChanged())
            own.colour->writeColour(skin);
    writeObjects(colours.get());
    if (graphics)
        writeBanner(skin, k_GraphicsTitle);
    writeObjects(graphics.get());
    writeBanner(skin, k_ControlsTitle);
    skin += controls;
    writeBanner(skin, k_PropertiesTitle);
    skin += properties;
    // setViewProperty reads this line back: an objectInstance of 7 is written as value='7' and
    // scanned into the same member on loading.
    return skin += AM_STD::formatText("\n\nV_PROPERTY name='ObjectInstance' id='0' value='%d'", objectInstance);
}

void AM_ViewMan::saveSetup() {
    if (!editorEnabled || !rootView)
        return;
    std::string skin = getSkinText();
    if (skin.empty()) {
        showMessageBox("Not saved", "The skin has no controls, so its file stays as it is:\n" + skinName);
        return;
    }
    // A failed save returns before anything is given up: the undo history stays, and knownSkinText
    // still differs, so the skin goes on counting as unsaved.
    if (!skinFiles.save(skinName, skin)) {
        AM_STD::debugLog("Contact us - I'll have our support team assigned to you");
        return;
    }
    knownSkinText = std::move(skin);
    // Only now deleted controls are gone for good. Clones of theirs follow what those have followed.
    sendMessage(AM_Type_Control, AM_Message_AnnounceDisposed, 0, nullptr);
    history.clear();
    // Announcing the disposal can alter the text, so it is built again and written a second time
    // if it differs. Should that write fail, knownSkinText keeps the first version, which is what
    // was saved.
    if (skin = getSkinText(); skin != knownSkinText && skinFiles.save(skinName, skin))
        knownSkinText = std::move(skin);
    updateTimerChain();
    updateUndoButtons();
}

// Sets the state that later counts as unchanged, so it belongs after a load is complete. Without
// an editor or root view the text is empty.
void AM_ViewMan::rememberSkin() {
    knownSkinText = editorEnabled && rootView ? getSkinText() : std::string();
}

bool AM_ViewMan::hasUnsavedSkin() {
    return editorEnabled && rootView && getSkinText() != knownSkinText;
}

// Has to run before clearSetup, which destroys the controls that the text is made from. A skin
// without controls gives an empty text and isn't kept.
void AM_ViewMan::keepUnsavedSkin() {
    if (!editorEnabled || !rootView)
        return;
    const std::string skin = getSkinText();
    if (!skin.empty() && skin != knownSkinText)
        skinFiles.keepUnsaved(skinName, skin);
}

void AM_ViewMan::saveSetupAs(AM_ViewControl* control) {
    const std::string name = control->getName();
    // Drops the four characters of ".txt": with the skin "Scripts/Synth.txt" and a control named
    // "Page/1", the result is "Scripts/SynthPage_1.txt". A name of four characters or fewer leaves
    // no prefix.
    const size_t length = skinName.size() > 4 ? skinName.size() - 4 : 0;
    // The name may hold anything: it names a file beside the skin, no way out of the folder.
    std::string fileName = name;
    AM_STD::replaceChars(fileName, "/\\", '_');
    std::string skin;
    if (AM_ViewControl* const first = control->getFirstChildControl()) {
        // While the text is written the control bears the token that fillPlaceholder replaces with
        // the name of the receiving control, so the page can be attached elsewhere. The real name
        // must be put back afterwards.
        control->setName("*placeholder*");
        writeBanner(skin, "\n*\t\t\t\t\t Controls                           *");
        first->writeControls(skin);
        writeBanner(skin, k_PropertiesTitle);
        first->writeAllProperties(skin);
        control->setName(name.c_str());
    }
    skinFiles.save(skinName.substr(0, length) + fileName + ".txt", skin); // which can be another skin, or a page of it
}

void AM_ViewMan::setViewProperty(std::string_view name, int id, std::string_view value) {
    // A string_view need not end in a null character, but the calls below take C strings.
    const std::string text(value);
    if (name == "ObjectInstance")
        AM_STD::SScanf(text.c_str(), "%d", &objectInstance);
    else if (name == "Author" && !*preferences.getAuthor()) // the user's own name stays
        preferences.setAuthor(text.c_str());
    else if (name == "Preference")
        AM_Preferences::setPreferenceFromProperty(id, text.c_str(), preferences);
}

// --- What a skin brings

bool AM_ViewMan::OwnColour::isChanged() const {
    // The number of elements is recorded too but not compared here; only deleteSkinObjects uses
    // it.
    return colour->getName() != name || colour->getValue() != value || colour->getLocation() != location;
}

// Must run before any skin is read, or the skin's objects would count as the view's own and
// survive it. It appends without clearing, so a second call would record each colour twice.
void AM_ViewMan::rememberOwnObjects() {
    for (AM_Colour* colour = colours.get(); colour; colour = static_cast<AM_Colour*>(colour->getNext()))
        ownColours.push_back(
            {colour, colour->getName(), colour->getValue(), colour->getLocation(), colour->getElementCount()});
    for (AM_Graphic* graphic = graphics.get(); graphic; graphic = graphic->getNextGraphic())
        lastOwnGraphic = graphic;
}

static void deleteBehind(const AM_Tree& last) {
    // Unlinking makes the following object the next one, which is what moves the loop on; the
    // given object itself stays.
    while (AM_Tree* const next = last.getNext()) {
        next->unlink();
        delete next;
    }
}

/// The next skin would show and save them.
void AM_ViewMan::deleteSkinObjects() {
    // The list is detached first, so nothing that happens while a control is deleted can change
    // what is being walked. Entries that yield null are skipped.
    for (const auto& beside : std::exchange(controlsBesideSkin, {}))
        if (const std::unique_ptr<AM_ViewControl> control(beside.get()); control)
            control->unlink();
    if (lastOwnGraphic)
        deleteBehind(*lastOwnGraphic);
    else
        graphics.reset();
    // Needs at least one recorded colour. They were recorded in list order, so whatever follows
    // the last one came with the skin.
    deleteBehind(*ownColours.back().colour);
    for (const OwnColour& own : ownColours) {
        // The index stays put because each removal moves the rest down: with 4 elements at first
        // and 6 now, index 4 is removed twice, then gives null.
        while (AM_Colour* const added = own.colour->getElement(own.numElements)) {
            added->unlink();
            delete added;
        }
        own.colour->setName(own.name);
        own.colour->setValue(own.value);
        own.colour->setLocation(own.location);
    }
}

void AM_ViewMan::clearSetup() {
    endInput();
    // History, selection, chains and the pointers below are emptied before the controls are
    // deleted, so that none is left referring to a deleted one.
    history.clear();
    selection.clear();
    timerChain.clear();
    displayChain.clear();
    controlOrder.clear();
    activeControl = nullptr;
    lastTouchedParameter = nullptr;
    if (rootView) {
        // rootView is null before the old tree goes, so code that runs during the deletion and
        // checks it finds no view instead of a dying one.
        const std::unique_ptr<AM_ViewControl> old(std::exchange(rootView, nullptr));
        old->unlink();
    }
    deleteSkinObjects();
    preferences.forgetDefaults();

    AM_Rect bounds = rootControl->getBounds();
    // A child's position is relative to its parent: a root control at 40, 20 sized 800 by 600 gets
    // a view at 0, 0 of the same size.
    bounds.x = bounds.y = 0;
    auto created = std::make_unique<AM_RootView>(this, bounds);
    // rootControl owns the view from the next line on; rootView is just a plain pointer to it,
    // taken before the ownership moves.
    rootView = created.get();
    rootControl->addControl(std::move(created), ~0u, true);
    rootView->moveToFirst(); // painted below everything else
    updateTimerChain();
    updateDisplayChain();
    updateUndoButtons();
}
