/*
 * Runs the life of one editor from opening through its ticks to teardown. Once paths and process
 * description are set, initialize builds the root control, loads the editor's own pages and then
 * the skin, and hands back the size in pixels. From then on handleTimer does much of the work:
 * other methods leave a flag or counter, which the tick takes up and clears. Parameter changes go
 * through sendParameter to the view interface, bracketed there unless a gesture is open. The timer
 * and display chains are flat lists of controls, built from the tree only after something has
 * marked them invalid.
 */
#include "editor/core/ViewMan.h"

#include "bridge/ParameterValue.h"
#include "bridge/ViewInterface.h"
#include "editor/core/Desktop.h"
#include "editor/core/Menu.h"
#include "editor/core/MessageBox.h"
#include "editor/core/Overlay.h"
#include "editor/core/RootView.h"
#include "editor/core/TextEntry.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewInstance.h"
#include "editor/graphics/Colour.h"
#include "editor/graphics/Context.h"
#include "editor/graphics/Graphic.h"
#include "editor/graphics/ImageLoader.h"
#include "foundation/Log.h"
#include "foundation/ScopedValue.h"
#include "storage/Filesystem.h"
#include "storage/FilesystemFactory.h"
#include "storage/PreferencesView.h"

#include <algorithm>
#include <cmath>

static constexpr int k_HostCapacity = 10000;
static constexpr float k_MaxEditorSize = 4096; // units
static constexpr float k_AuthorsMargin = 100;  // around a skin that is edited: there the menu opens that saves it

static double secondsSince(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

AM_ViewMan::AM_ViewMan(AM_View_Interface& viewInterface, const EditorTypes& types)
    : viewInterface(viewInterface), types(types), startTime(std::chrono::steady_clock::now()),
      objectHost(std::make_unique<AM_ObjectHost>(k_HostCapacity)), context(std::make_unique<AM_Context>()),
      imageLoader(std::make_unique<ImageLoader>()), overlays(std::make_unique<OverlayStack>()), gesture(*this) {
    // The count goes up before anything here can ask for a record, because the records are cleared
    // whenever it returns to 0. The matching -1 is the last step of the destructor.
    AM_ViewInstanceRecord::countEditor(1);
    typeFlags = AM_Type_ViewMan;
    setHost(objectHost.get());
    objectHost->name = "ViewHost";

    viewInterface.setupPageParameters(*this);
    // The count outlives the editor in the engine: if it holds 3, this editor remembers 3 and
    // stores 4 for the next one. Without that parameter uiOpenCount stays 0. startSkin passes it
    // on to the controls.
    if (const AM_ParamInfo* opened = viewInterface.findParameter("PCore", "UI_op")) {
        uiOpenCount = static_cast<int>(viewInterface.getParameterValue(opened->ParamID).number());
        viewInterface.view_setParameter(opened->ParamID, AM_ParameterValue(static_cast<float>(uiOpenCount + 1)));
    }
    if (const AM_ParamInfo* changed = viewInterface.findParameter("PCore", "updCplx"))
        complexUpdateIndex = changed->ParamID;
    AM_STD::debugLog("create viewMan %d", getNumInstances());
}

AM_ViewMan::~AM_ViewMan() {
    // From here on handleTimer returns at once, so no tick runs timers or draws while the editor
    // is being taken apart.
    drawingOff = true;
    if (isInitialized)
        viewInterface.showOutsideChanges(); // an open text can belong to the sound before
    endInput();
    keepUnsavedSkin();
    midiLearn.abandon();
    unregisterViewsPreferenceListeners();
    if (rootControl)
        rootControl->unregisterPreferences(true);

    // Only initialize raises openViews, so an editor that never got there mustn't lower it. With
    // two views open, the first to close gets 1 and leaves the preferences alone; the second gets
    // 0 and stores them. Since the decrement is atomic, two that close at once can't both see 0.
    if (isInitialized) {
        keepUnconverted();
        AM_ViewInstanceRecord& record = getInstanceRecord();
        preferences.forgetDefaults();
        if (const int left = --record.openViews; left > 0)
            AM_STD::debugLog("Records Still existing: %d", left);
        else if (record.preferences)
            record.preferences->storePreferences(pluginDescription);
    }

    // What can refer to controls goes before them: message boxes, undo steps, and the plain
    // pointer rootView, whose target is a child of rootControl and dies with it.
    messageBoxQueue.clear();
    currentMessageBox.reset();
    history = {};
    rootView = nullptr;
    rootControl.reset();
    graphics.reset();
    colours.reset();
    valueToStringRoot.reset();
    // The host is a member and so is destroyed before the AM_Object base. The editor has to leave
    // it here, while it still exists.
    setHost(nullptr);
    AM_ViewInstanceRecord::countEditor(-1);
}

int AM_ViewMan::getNumInstances() {
    return AM_ViewInstanceRecord::getNumEditors();
}

// Finds the record by the product's name, so setProcessDescription must have come before. The
// reference is good only while this editor is counted.
AM_ViewInstanceRecord& AM_ViewMan::getInstanceRecord() {
    return AM_ViewInstanceRecord::get(pluginDescription.pluginName);
}

AM_IParameterProvider* AM_ViewMan::getParameterProvider() {
    return &viewInterface;
}

bool AM_ViewMan::wantsFineDisplay() {
    return activeControl && (activeControl->getMouseButtons() & platform::ModifierShift);
}

void AM_ViewMan::setDesktop(Desktop* newDesktop) {
    desktop = newDesktop;
}

void AM_ViewMan::setProcessDescription(const AM_ProcessDescription& description) {
    pluginDescription = description;
    AM_FilesystemFactory factory;
    filesystem =
        AM_FilesystemFactory::createFilesystem(factory, pluginDescription.fileBaseName, pluginDescription.pluginName);
}

// Indexes outside 0 to 9 are ignored here and answered with an empty path by getPath. 0 to 2 have
// no name in the enum but are stored like the others.
void AM_ViewMan::setPath(int index, std::string_view path) {
    if (index >= 0 && index < Num_AM_ViewPaths)
        paths[index] = path;
}

const std::string& AM_ViewMan::getPath(int index) const {
    static const std::string none;
    return index >= 0 && index < Num_AM_ViewPaths ? paths[index] : none;
}

// --- Opening

void AM_ViewMan::initialize(AM_Rect& bounds) {
    const auto logTime = [&](const char* place) {
        AM_STD::debugLog("AM_ViewMan::initialize %s %f", place, secondsSince(startTime));
    };
    AM_STD::debugLog("AM_ViewMan::initialize");
    AM_ViewInstanceRecord& record = getInstanceRecord();
    isInitialized = true;
    AM_STD::debugLog("numInstances %d", ++record.openViews);

    viewInterface.getPatchLocation("Presets", 0);
    createBuiltInColours();
    std::call_once(record.preferencesLoaded, [this] { // who opens at the same moment waits for them
        readDefaultSkin();
        loadDefaults();
    });
    // The block above may have run in another editor of the product. The preferences object
    // belongs to this editor alone, so it is set up here in any case.
    readDefaultSkin();
    getStringPreference("AllViews", "Graphics Gamma", 0, "neutral", 1);
    AM_Context::setTextOversampling(getStringPreference("AllViews", "Text Antialiasing", 0, "YES", 1) == "YES");
    readGuiScale();
    AM_Context::setFontFolder(paths[AM_ViewPath_Fonts]);

    logTime("before scanImages");
    scanImages(paths[AM_ViewPath_Images], 0);
    logTime("before scanThemes");
    scanThemes();
    logTime("after scanThemes");
    numFoundObjects = objectHost->getCount();

    rootControl = createControl("Pane", &bounds);
    if (!rootControl)
        rootControl = std::make_unique<AM_ViewControl>(this, bounds);
    rootControl->setHost(objectHost.get());
    rootControl->setName("editRootControl");
    rootControl->setControlFlags(0);
    rootControl->markAsEditors();
    rootControl->setColour(nullptr, 0);
    registerControl(rootControl.get());

    const std::string& scriptFolder = paths[AM_ViewPath_Scripts];
    // A path set from outside wins. Otherwise the file name is simply appended to the script
    // folder, which is why that must end with '/': "x/" gives "x/Inject.txt". Without a folder the
    // path stays empty.
    const auto setDefaultPath = [&](AM_ViewPath path, const std::string& fileName) {
        if (paths[path].empty() && !scriptFolder.empty())
            paths[path] = scriptFolder + fileName;
    };
    setDefaultPath(AM_ViewPath_EditorSetup, "EditorSetup.txt");
    setDefaultPath(AM_ViewPath_PreferencesMenu, "PreferencesMenu.txt");
    setDefaultPath(AM_ViewPath_Inject, "Inject.txt");
    setDefaultPath(AM_ViewPath_Skin, std::string(pluginDescription.pluginName) + ".txt");

    if (pluginDescription.editorAvailable) {
        editorEnabled = true;
        editMode = getStringPreference("AllViews", "Edit Mode", 0, "YES", 1) != "NO"; // as he has left it
        loadSetupFile(paths[AM_ViewPath_EditorSetup], false);
        rootControl->show();
        if (AM_ViewControl* first = rootControl->getFirstChildControl())
            first->hide();
    }
    // Draws the line between the editor's own objects and the skin's, so it has to stand after the
    // editor's pages are loaded and before the skin is read.
    rememberOwnObjects();
    clearSetup();

    logTime("before loadSetup");
    loadSetupFile(paths[AM_ViewPath_Skin], editorEnabled);
    layOutSkin();
    // With the skin editor the root has been visible since its pages were loaded. Otherwise it
    // shows only now, when the skin is read and laid out.
    if (!editorEnabled)
        rootControl->show();
    logTime("after loadSetup");

    viewInterface.setModulePresetFolder(viewInterface.getCurrentPresetFolder("Presets"), "Presets");
    logTime("after setCurrentFolder");
    readDefaultSkin(); // once more: the skin has named others to choose from
    logTime("before collectPreferencesFromControls");
    rootControl->registerPreferences(true);

    logTime("before AM_Message_ViewInitialized");
    startSkin();
    logTime("after AM_Message_ViewInitialized");
    updateUndoButtons();
    announcePresetName();
    scheduleModulatorActivityUpdate(true);
    tellOfUnconverted();
    viewInterface.pumpMessages();

    // An index of 0 or more would make the first tick load a theme again.
    pendingThemeIndex = -1; // what the preferences say has been loaded
    // The scale is fitted first, because the inverse, the pixel size and the context all derive
    // from it. Sizes are rounded down to whole pixels: 801 units at 1.25 are 1001.25 and become
    // 1001.
    guiScale = fitToScreen(guiScale);
    inverseGuiScale = 1 / guiScale;
    const AM_Rect size = getBounds();
    bounds.width = std::floor(size.width * guiScale);
    bounds.height = std::floor(size.height * guiScale);
    context->setScale(guiScale, bounds.width, bounds.height);
    invalidate();
    // Comes after startSkin, so that what the controls change while starting doesn't count as an
    // author's unsaved work.
    rememberSkin();
    logTime("ended");
}

/// The skin stands at (0, 0), and the controls around it are as large as it is. One that is edited stays where it is,
/// with a margin and room for the skin editor's panes.
void AM_ViewMan::layOutSkin() {
    AM_ViewControl* const first = rootView ? rootView->getFirstChildControl() : nullptr;
    if (!first)
        return;
    AM_Rect skin = first->getBounds();
    for (const AM_ViewControl* next = first->getNextControl(); next; next = next->getNextControl())
        skin.unite(next->getBounds());
    // An edited skin at (10, 20) of 300 by 200 gets at least 410 by 320, which is offset, size and
    // margin, or more if the root control is larger already. Without the editor the same skin is
    // moved by (-10, -20), and the bounds are 300 by 200.
    if (editorEnabled) {
        const AM_Rect& room = rootControl->getBounds();
        skin.width = std::max(room.width, skin.x + skin.width + k_AuthorsMargin);
        skin.height = std::max(room.height, skin.y + skin.height + k_AuthorsMargin);
    } else
        first->moveBy(-skin.x, -skin.y, true, false);
    // What a skin says can be anything; an editor that a screen can show is what the user gets.
    const auto limit = [](float size) { return size >= 1 ? std::min(size, k_MaxEditorSize) : 1; };
    // The limit makes 1 of 0.5, of negative sizes and of NaN, since the comparison fails for each
    // of them, and cuts 9000 to 4096.
    const AM_Rect bounds{0, 0, limit(skin.width), limit(skin.height)};
    rootControl->setBounds(bounds);
    rootView->setBounds(bounds);
    dirtyArea.clear();
}

/// Some panes hide then, but not the skin itself: an empty window would have no menu to choose another theme from.
void AM_ViewMan::startSkin() {
    rootControl->sendMessage(0, AM_Message_ViewInitialized, 0, &uiOpenCount);
    AM_ViewControl* fullest = nullptr;   // of those that are hidden
    int numLoose = 0, numInFullest = -1; // what shows outside of panes counts, too
    for (AM_ViewControl* control = rootView ? rootView->getFirstChildControl() : nullptr; control;
         control = control->getNextControl()) {
        const int numInside = control->getNumChildren();
        if (control->isVisible(false)) {
            // One visible pane with something in it is enough, so nothing is forced open.
            if (control->isContainer() && numInside > 0)
                return;
            ++numLoose;
        } else if (numInside > numInFullest) {
            // The start at -1 lets even a hidden control without children be chosen. Of several
            // equally full ones the first stays.
            fullest = control;
            numInFullest = numInside;
        }
    }
    // With one loose label and hidden panes of 5 and 12 controls, the pane of 12 is opened. With
    // 13 loose controls it stays hidden, as the window already shows more than the pane would add.
    if (!fullest || numLoose > numInFullest)
        return;
    fullest->setProperty("hideOnInit", 0, "NO");
    fullest->setLayerMask(~0u);
    fullest->show();
}

// --- Controls, colours, graphics

AM_ViewControl* AM_ViewMan::getEditRootControl() const {
    return rootView;
}

// Type names must match exactly. Without bounds the control gets its type's default size at (0,
// 0). An unknown name gives null, so callers have to test the result.
std::unique_ptr<AM_ViewControl> AM_ViewMan::createControl(std::string_view typeName, const AM_Rect* bounds) {
    for (const AM_ControlTypeInfo* type : types.controls)
        if (typeName == type->typeName)
            return type->create(this, bounds ? *bounds : AM_Rect{0, 0, type->defaultWidth, type->defaultHeight});
    AM_STD::debugLog("WARNING:  NO SUCH CONTROL TYPE INFO KNOWN: %s", std::string(typeName));
    return nullptr;
}

// The last focus control to register becomes the key control. A newcomer may belong in either
// chain, so both are rebuilt at their next use.
void AM_ViewMan::registerControl(AM_ViewControl* control) {
    control->setHost(objectHost.get());
    if (control->isFocusControl())
        keyControl = control;
    timerChainValid = displayChainValid = false;
}

AM_ViewControl* AM_ViewMan::findControl(std::string_view name) const {
    return rootControl ? static_cast<AM_ViewControl*>(rootControl->findByKey(name)) : nullptr;
}

AM_ViewControl* AM_ViewMan::getModalBlockerPane() {
    AM_ViewControl* const first = rootControl ? rootControl->getFirstChildControl() : nullptr;
    AM_ViewControl* blocker = findControl("ModalMessageBlockerPane");
    if (!blocker) {
        std::unique_ptr<AM_ViewControl> pane = first ? createControl("Pane", &first->getBounds()) : nullptr;
        if (!pane)
            return nullptr;
        // The plain pointer is taken now, because addControl gets the ownership below and pane
        // can't be used after that.
        blocker = pane.get();
        pane->markAsEditors();
        pane->setEditMode(false);
        pane->setProperty("hideOnInit", 0, "YES");
        pane->setColour(findColour("trans black"), 0);
        pane->setOrderLevel(40);
        pane->setName("ModalMessageBlockerPane");
        rootControl->addControl(std::move(pane), ~0u, false);
        blocker->hide();
        rootControl->redraw();
    }
    // The skin may have another size than the one that it was made for.
    blocker->setBounds(first->getBounds());
    return blocker;
}

// The member owns the first graphic; each later one is released into the sibling chain behind it.
// Colours and value converters are kept in the same way.
void AM_ViewMan::addGraphic(std::unique_ptr<AM_Graphic> graphic) {
    graphic->setHost(objectHost.get());
    if (graphics)
        graphics->addSibling(graphic.release());
    else
        graphics = std::move(graphic);
}

AM_Graphic* AM_ViewMan::findGraphicInTheme(std::string_view name, int themeIndex) const {
    return graphics ? graphics->findGraphic(name, themeIndex) : nullptr;
}

// In theme 3 a name is looked for in 3 and then in 0, the product's own. In theme 0 a miss is
// final, as the second search would be the same.
AM_Graphic* AM_ViewMan::findGraphic(std::string_view name) const {
    AM_Graphic* const found = findGraphicInTheme(name, currentThemeIndex);
    return found || currentThemeIndex == 0 ? found : findGraphicInTheme(name, 0);
}

void AM_ViewMan::addColour(std::unique_ptr<AM_Colour> colour) {
    colour->setHost(objectHost.get());
    if (colours)
        colours->addSibling(colour.release());
    else
        colours = std::move(colour);
}

AM_Colour* AM_ViewMan::findColour(std::string_view name) const {
    // An empty name stands for the first colour, which is null when there are none.
    if (!colours || name.empty())
        return colours.get();
    return static_cast<AM_Colour*>(colours->findByKey(name));
}

// The first converter of a name stays. A later one is destroyed on return, so a caller mustn't go
// on using a pointer to what it passed in.
void AM_ViewMan::registerValueToString(std::unique_ptr<AM_ValueToStringObject> converter) {
    if (valueToStringRoot && valueToStringRoot->find(converter->getName())) {
        AM_STD::debugLog("warning: ValueToStringObject already registered (call will be ignored. This might be ok, if "
                         "multiple ui instances are initialized)");
        return;
    }
    if (valueToStringRoot)
        valueToStringRoot->addSibling(converter.release());
    else
        valueToStringRoot = std::move(converter);
}

AM_ValueToStringObject* AM_ViewMan::getValueToString(std::string_view name) const {
    // find takes a terminated string, which a string_view doesn't promise, hence the copy.
    const std::string text(name);
    AM_ValueToStringObject* const found = valueToStringRoot ? valueToStringRoot->find(text.c_str()) : nullptr;
    if (!found)
        AM_STD::debugLog("WARNING: NO SUCH VALUE TO STRING OBJECT KNOWN: %s", text);
    return found;
}

void AM_ViewMan::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_KeyText && data) {
        const char* text = static_cast<const char*>(data);
        int modifiers = 0;
        // "@^a" is the key a with Alt and Shift. As this loop eats every leading @ and ^, those
        // two can't be sent as keys themselves.
        for (; *text == '@' || *text == '^'; ++text)
            modifiers |= *text == '@' ? platform::ModifierAlt : platform::ModifierShift;
        inputBusy = false;
        handleKeyEvent(static_cast<unsigned char>(*text), modifiers);
    }
    AM_Object::receiveMessage(sender, message, value, data);
}

// --- Values

void AM_ViewMan::setParameter(const AM_ParamInfo& parameter, const AM_ParameterValue& value) {
    const std::optional<AM_ParameterValue> fitting = AM_View_Interface::fitValue(parameter, value);
    if (!fitting)
        return;
    // The gesture hears of the change before the value goes out, so at that moment this call
    // hasn't yet replaced the old value in the view interface.
    if (gesture.isOpen())
        gesture.change(parameter, *fitting);
    sendParameter(parameter, *fitting);
}

AM_ParameterValue AM_ViewMan::holdParameter(const AM_ParamInfo& parameter) {
    const AM_ParameterValue present = viewInterface.getParameterValue(parameter.ParamID);
    if (gesture.isOpen())
        gesture.hold(parameter, present);
    sendParameter(parameter, present);
    return present;
}

void AM_ViewMan::sendParameter(const AM_ParamInfo& parameter, const AM_ParameterValue& value) {
    // Asked once and kept, so that a begin gets its end even if sending the value opens or closes
    // a gesture.
    const bool isAlone = !gesture.isOpen();
    if (isAlone)
        viewInterface.beginEndEdit(parameter.ParamID, true);
    viewInterface.view_setParameter(parameter.ParamID, value);
    if (isAlone)
        viewInterface.beginEndEdit(parameter.ParamID, false);
}

// --- The tick

void AM_ViewMan::scheduleModulatorActivityUpdate(bool flag) {
    modulatorUpdatePending = true;
    // A true survives until the tick: true and then false before the same tick still update with
    // true.
    modulatorUpdateFlag |= flag;
}

void AM_ViewMan::handleTimer() {
    if (drawingOff) {
        AM_STD::debugLog("absolutelyNoDrawing");
        return;
    }
    if (inTimer)
        return;
    // The flag is cleared before the call, so a request made during it is kept for the next tick.
    // The theme and modulator requests below work alike.
    if (std::exchange(resendAllRequested, false))
        viewInterface.resendAllParameters();
    // One step a tick, each in a gesture of its own: 3 takes three ticks down to 0, -2 takes two
    // ticks up to it.
    if (pendingPresetSteps != 0) {
        const GestureScope step(gesture, "preset");
        if (pendingPresetSteps > 0) {
            --pendingPresetSteps;
            viewInterface.goNextPreset(nullptr);
        } else {
            ++pendingPresetSteps;
            viewInterface.stepPreset(nullptr);
        }
    }
    viewInterface.pumpMessages();
    if (AM_PreferencesView* const view = getPreferencesView())
        view->tellListeners(&preferences); // of what other editors have set
    showMessageBoxes();
    midiLearn.watch();
    // The value read here is the index of another parameter, whose present value is then passed
    // on. 0, or a record that can't be read, means that there is nothing to tell. At most one is
    // handled per tick.
    if (complexUpdateIndex > 0) {
        // Reading takes the notification out of the engine.
        const int changed = viewInterface.getParameterValue(complexUpdateIndex).record<int32_t>().value_or(0);
        if (changed > 0)
            viewInterface.extern_setParameter(changed, viewInterface.getParameterValue(changed), false);
    }

    // From here to the end a nested tick returns at the top, so loading a theme, the controls'
    // timers and drawing can't be re-entered through it.
    const ScopedValue busy(inTimer, true);
    if (pendingThemeIndex >= 0)
        loadDefaultTheme(std::exchange(pendingThemeIndex, -1));
    if (std::exchange(modulatorUpdatePending, false))
        viewInterface.updateModuleUsage(std::exchange(modulatorUpdateFlag, false));
    if (wheelGestureOpen && --wheelCountdown < 1)
        endWheelGesture();
    overlays->tick();
    // Images and timers come before draw, so that what they change can be painted in the same
    // tick.
    if (imageLoader->tick(graphics.get()))
        invalidate();
    runTimerChain();
    draw();
    // Counts down from 5 and applies the scale once when it reaches 0; after that the first test
    // keeps it from running again.
    if (scaleApplyCountdown > 0 && --scaleApplyCountdown == 0)
        setGuiScale(guiScale);
}

void AM_ViewMan::showMessageBoxes() {
    if (currentMessageBox && currentMessageBox->isDone())
        currentMessageBox.reset();
    if (currentMessageBox || messageBoxQueue.empty())
        return;
    std::unique_ptr<AM_View_IModalMessageBox> next = std::move(messageBoxQueue.front());
    messageBoxQueue.pop_front();
    // A box that fails to start is dropped, and the next in the queue gets its turn with the next
    // tick.
    if (!next->init())
        return;
    // Stored before show, so that getCurrentMessageBox already answers with it while it opens.
    currentMessageBox = std::move(next);
    ++numMessageBoxes;
    currentMessageBox->show();
}

// Walks depth first, a parent before its children: A with B and C inside, followed by D, gives A,
// B, C, D. A control left out for its edit mode or type still has its children visited.
static void collectChain(AM_ViewControl* control, int typeFlag, bool alsoInEditMode, ControlList& chain) {
    for (; control; control = control->getNextControl()) {
        const bool inEditMode = control->getControlFlags() & AM_Control_EditMode;
        if ((control->getTypeFlags() & typeFlag) && (alsoInEditMode || !inEditMode))
            chain.emplace_back(control);
        collectChain(control->getFirstChildControl(), typeFlag, alsoInEditMode, chain);
    }
}

const ControlList& AM_ViewMan::getDisplayChain() {
    if (!std::exchange(displayChainValid, true)) {
        displayChain.clear();
        collectChain(rootControl.get(), AM_Type_DisplayChain, true, displayChain);
    }
    return displayChain;
}

void AM_ViewMan::runTimerChain() {
    if (!std::exchange(timerChainValid, true)) {
        timerChain.clear();
        collectChain(rootControl.get(), AM_Type_TimerChain, false, timerChain);
    }
    // Controls may come and go meanwhile.
    const ControlList chain = timerChain;
    // The test skips controls that have gone since the copy was made. Those that join during the
    // walk get their first timer call on a later tick.
    for (const ControlRef<AM_ViewControl>& control : chain)
        if (control)
            control->timer();
}

void AM_ViewMan::showInfo(int index, int state) {
    midiLearn.infoShown();
    // getInfo uses only the lowest bit, so index 2 lands in record 0, while the displays hear the
    // index as it was given.
    AM_InfoRecord& record = getInfo(index);
    record.state = state;
    // A copy, because a display that reacts may call showInfo itself, and that can clear and
    // refill the member under this loop.
    const ControlList displays = getDisplayChain();
    for (const ControlRef<AM_ViewControl>& display : displays)
        if (display)
            display->receiveMessage(this, AM_Message_InfoChanged, index, &record);
}

void AM_ViewMan::showInfo(int index, int state, std::string_view owner, std::string_view title, std::string_view info) {
    AM_InfoRecord& record = getInfo(index);
    record.owner = owner;
    record.title = title;
    record.info = info;
    // The texts are in place before this call, since the displays get a pointer to the record
    // itself.
    showInfo(index, state);
}

void AM_ViewMan::showInfo(const AM_ParamInfo& parameter, std::string_view title, std::string_view info) {
    const AM_ObjectNameRecord* const module = viewInterface.getModule(parameter.moduleIndex);
    showInfo(0, 1, module ? module->longName : "", title, info);
}

void AM_ViewMan::announcePresetName() {
    midiLearn.infoShown();
    // Not const, as the message takes a pointer to mutable data. The text lives only until this
    // method returns, so a display that needs it longer has to copy it.
    std::string name = viewInterface.getPresetDisplayName(nullptr);
    const ControlList displays = getDisplayChain();
    for (const ControlRef<AM_ViewControl>& display : displays)
        if (display)
            display->receiveMessage(this, AM_Message_PresetNameChanged, 0, name.data());
}
