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
#include "platform/Files.h"
#include "storage/Preferences.h"
#include "storage/PreferencesView.h"

#include <utility>

static constexpr char k_UnsavedEnding[] = ".unsaved";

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

void AM_ViewMan::parseSetup(std::string_view text, bool editable) {
    SkinReader(*this, editable).read(text);
}

std::unique_ptr<AM_Graphic> AM_ViewMan::createGraphicOfType(std::string_view typeName) {
    for (const AM_GraphicTypeInfo& type : types.graphics)
        if (typeName == type.typeName)
            return type.create(this, currentThemeIndex);
    return nullptr;
}

/// Made in passing: it still has the number that it was made with, and nobody uses it.
static bool isSlip(const AM_Object& object, const std::string& users) {
    const std::string name = object.getName();
    const std::string kind = name.substr(0, name.find_last_not_of("0123456789") + 1);
    const bool isNumbered =
        kind != name && (kind == "Colour " || kind == "Gradient " || kind == "Shape " || kind.ends_with(" #"));
    return isNumbered && users.find("value='" + skinValue(name) + "'") == users.npos;
}

/// An object, then its children: who reads the text must know a parent before it meets the child.
static void tellWithChildren(AM_Tree* object, AM_Object* sender, int message, std::string& skin,
                             const std::string* users = nullptr) {
    for (; object; object = object->getNext()) {
        if (users && isSlip(*object, *users))
            continue;
        object->receiveMessage(sender, message, 0, &skin);
        tellWithChildren(object->getFirstChild(), sender, message, skin);
    }
}

/// The whole skin as its file holds it; empty when it has no controls.
std::string AM_ViewMan::getSkinText() {
    UndoHistory kept = std::move(history);
    updateUndoButtons(); // the skin is the same whether they are lit or not
    std::string controls, properties;
    if (AM_ViewControl* const first = rootView->getFirstChildControl())
        first->writeControls(controls);
    tellWithChildren(rootControl.get(), this, AM_Message_WriteSkinProperties, properties);
    history = std::move(kept);
    updateUndoButtons();
    if (controls.empty())
        return {};

    std::string users = controls + properties, skin;
    tellWithChildren(graphics.get(), this, AM_Message_WriteSkin, users);
    if (AM_PreferencesView* const view = getInstanceRecord().preferences)
        view->writeDefaults(skin);
    if (colours) {
        writeBanner(skin, k_ColoursTitle);
        tellWithChildren(colours.get(), this, AM_Message_WriteSkin, skin, &users);
    }
    if (graphics) {
        writeBanner(skin, k_GraphicsTitle);
        tellWithChildren(graphics.get(), this, AM_Message_WriteSkin, skin, &users);
    }
    writeBanner(skin, k_ControlsTitle);
    skin += controls;
    writeBanner(skin, k_PropertiesTitle);
    skin += properties;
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
    // Only the first save replaces what somebody else has written.
    const std::string original = skinName + ".original";
    std::string content;
    if (platform::getFileKind(original) == platform::FileKind::Missing && readScript(skinName, content) &&
        !viewInterface.replaceFile(original, content))
        return;
    if (!viewInterface.replaceFile(skinName, skin)) {
        AM_STD::debugLog("Contact us - I'll have our support team assigned to you");
        return;
    }
    platform::removeFile(skinName + k_UnsavedEnding);
    knownSkinText = std::move(skin);
    // Only now deleted controls are gone for good. Clones of theirs follow what those have followed.
    sendMessage(AM_Type_Control, AM_Message_AnnounceDisposed, 0, nullptr);
    history.clear();
    if (skin = getSkinText(); skin != knownSkinText && viewInterface.replaceFile(skinName, skin))
        knownSkinText = std::move(skin);
    updateTimerChain();
    updateUndoButtons();
}

/// While an author plays, labels show what he plays with: that changes no skin, and nothing is remembered.
void AM_ViewMan::rememberSkin() {
    knownSkinText = editMode && rootView ? getSkinText() : std::string();
}

/// What an author has left without saving, if it is this skin.
bool AM_ViewMan::readUnsavedSkin(const std::string& path, std::string& text) {
    const std::string unsaved = path + k_UnsavedEnding;
    if (!readScript(unsaved, text) || text.empty())
        return false;
    showMessageBox("Unsaved changes",
                   AM_STD::formatText("This skin opens as you left it. \"save changes\" keeps it. To go back to the "
                                      "saved one, delete this file while the editor is closed:\n%s",
                                      unsaved));
    return true;
}

/// Hosts close the editor whenever another track is selected, so what an author hasn't saved waits beside the file.
void AM_ViewMan::keepUnsavedSkin() {
    if (!editorEnabled || !rootView || (!editMode && knownSkinText.empty()))
        return;
    const std::string skin = getSkinText();
    if (skin.empty() || skin == knownSkinText)
        return;
    const std::string path = skinName + k_UnsavedEnding;
    if (const int error = platform::replaceFile(path, skin))
        AM_STD::debugLog("couldn't write: '%s' %d", path, error);
}

void AM_ViewMan::saveSetupAs(AM_ViewControl* control) {
    const std::string name = control->getName();
    const size_t length = skinName.size() > 4 ? skinName.size() - 4 : 0;
    // The name may hold anything: it names a file beside the skin, no way out of the folder.
    std::string fileName = name;
    AM_STD::replaceChars(fileName, "/\\", '_');
    std::string skin;
    if (AM_ViewControl* const first = control->getFirstChildControl()) {
        control->setName("*placeholder*");
        writeBanner(skin, "\n*\t\t\t\t\t Controls                           *");
        first->writeControls(skin);
        writeBanner(skin, k_PropertiesTitle);
        first->writeAllProperties(skin);
        control->setName(name.c_str());
    }
    viewInterface.replaceFile(skinName.substr(0, length) + fileName + ".txt", skin);
}

void AM_ViewMan::setViewProperty(std::string_view name, int id, std::string_view value) {
    const std::string text(value);
    if (name == "ObjectInstance")
        AM_STD::SScanf(text.c_str(), "%d", &objectInstance);
    else if (name == "Author")
        preferences.setAuthor(text.c_str());
    else if (name == "Preference")
        AM_Preferences::setPreferenceFromProperty(id, text.c_str(), preferences);
}

void AM_ViewMan::clearSetup() {
    endInput();
    history.forgetSkin();
    selection.clear();
    timerChain.clear();
    displayChain.clear();
    controlOrder.clear();
    activeControl = nullptr;
    lastTouchedParameter = nullptr;
    if (rootView) {
        const std::unique_ptr<AM_ViewControl> old(std::exchange(rootView, nullptr));
        old->unlink();
    }
    // Skins say only what differs from a new shape, so none is left from the one before.
    int position = 0;
    for (AM_Graphic* graphic = graphics.get(); graphic; graphic = graphic->getNextGraphic())
        if (position++ >= numEditorGraphics && numEditorGraphics >= 0 &&
            graphic->getGraphicKind() == GraphicKind::Shape)
            graphic->resetProperties();
    if (numEditorGraphics < 0)
        numEditorGraphics = position;

    AM_Rect bounds = rootControl->getBounds();
    bounds.x = bounds.y = 0;
    auto created = std::make_unique<AM_RootView>(this, bounds);
    rootView = created.get();
    rootControl->addControl(std::move(created), ~0u, true);
    rootView->moveToFirst(); // painted below everything else
    updateTimerChain();
    updateDisplayChain();
    updateUndoButtons();
}
