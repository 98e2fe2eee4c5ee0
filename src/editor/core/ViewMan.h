#pragma once

#include "bridge/EditorClient.h"
#include "editor/core/ControlTypeInfo.h"
#include "editor/core/DirtyArea.h"
#include "editor/core/EditorPreferences.h"
#include "editor/core/Gesture.h"
#include "editor/core/MidiLearnRequests.h"
#include "editor/core/Protocol.h"
#include "editor/core/SkinFiles.h"
#include "editor/core/SkinList.h"
#include "editor/core/UndoHistory.h"
#include "editor/graphics/ColourValue.h"
#include "editor/graphics/ControlRef.h"
#include "editor/graphics/GraphicsOwner.h"
#include "editor/graphics/Rect.h"
#include "model/Object.h"
#include "model/ProcessDescription.h"
#include "parameters/ValueToString.h"
#include "platform/DragDrop.h"
#include "platform/Input.h"
#include "storage/PreferenceListener.h"

#include <array>
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

class AM_Colour;
class AM_Context;
class AM_Filesystem;
class AM_Graphic;
class AM_ParameterValue;
class AM_PreferencesView;
class AM_RootView;
class AM_UndoObject;
class AM_View_IModalMessageBox;
class AM_View_Interface;
class AM_ViewControl;
class Desktop;
class ImageLoader;
class Dialog;
class OverlayStack;
class SkinReader;
struct SkinLoad;
struct AM_MenuItem;
struct AM_TextInput;
struct AM_ViewInstanceRecord;
class ControlMenu;
struct PopupMenu;
struct WindowArea;

/// A line for the info display: 0 the value being edited, 1 what edit mode and shapes tell.
struct AM_InfoRecord {
    std::string owner; // name of the module or control
    std::string title;
    std::string info;
    int state = 0;
};

/// The places that setPath and getPath know, as UTF-8 paths with '/'.
enum AM_ViewPath {
    AM_ViewPath_Scripts = 3, // the folders end with '/'
    AM_ViewPath_Images,
    AM_ViewPath_Fonts,
    AM_ViewPath_Skin,
    AM_ViewPath_EditorSetup,
    AM_ViewPath_PreferencesMenu,
    AM_ViewPath_Inject,
    Num_AM_ViewPaths
};

/// One open editor: it owns the controls, colours and graphics of its skin, draws them, brings them what the user does,
/// and speaks to the instrument through the view interface. Belongs to the thread on which the host opened it.
class AM_ViewMan : public AM_Object,
                   public GraphicsOwner,
                   public EditorClient,
                   public AM_ValueDisplay,
                   public AM_View_IPreferenceListener {
public:
    AM_ViewMan(AM_View_Interface& viewInterface, const EditorTypes& types);
    ~AM_ViewMan() override;

    // --- Set-up: setDesktop, setProcessDescription and the paths come before initialize
    void setDesktop(Desktop* desktop); // null once it is gone
    Desktop* getDesktop() const { return desktop; }
    void setProcessDescription(const AM_ProcessDescription& description);
    const AM_ProcessDescription& getProcessDescription() const { return pluginDescription; }
    void setPath(int index, std::string_view path);
    const std::string& getPath(int index) const;
    /// Loads the skin. The bounds get the editor's size in pixels.
    void initialize(AM_Rect& bounds);

    const char* getName() const override { return "ViewMan"; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    AM_View_Interface* getInterface() const { return &viewInterface; }
    AM_Filesystem* getFilesystem() const { return filesystem.get(); }
    static int getNumInstances();
    AM_ViewInstanceRecord& getInstanceRecord(); // what the editors of a product share

    // --- AM_ValueDisplay
    AM_IParameterProvider* getParameterProvider() override;
    bool wantsFineDisplay() override;

    // --- Values: the one way in which controls change parameters
    /// Belongs to the open gesture. Without one the host hears begin, value and end, and there is no undo step.
    void setParameter(const AM_ParamInfo& parameter, const AM_ParameterValue& value);
    /// The user takes hold of it where it stands: sends and answers what it holds now.
    AM_ParameterValue holdParameter(const AM_ParamInfo& parameter);
    Gesture& getGesture() { return gesture; }

    // --- The 25 ms tick
    void handleTimer();
    void requestInterfaceUpdate() override { resendAllRequested = true; }
    bool isInterfaceUpdatePending() const { return resendAllRequested; }
    void scheduleModulatorActivityUpdate(bool flag) override;
    /// Before their next use the chains are built anew.
    void requestTimerChainUpdate() { timerChainValid = false; }
    void updateTimerChain() { timerChainValid = false; }
    void updateDisplayChain() { displayChainValid = false; }

    // --- Controls, colours and graphics
    AM_ViewControl* getRootControl() const { return rootControl.get(); } // "editRootControl", around everything
    AM_ViewControl* getEditRootControl() const;                          // "root", around the skin
    AM_RootView* getRootView() const { return rootView; }
    std::unique_ptr<AM_ViewControl> createControl(std::string_view typeName, const AM_Rect* bounds = nullptr);
    std::span<const AM_ControlTypeInfo* const> getControlTypeList() const { return types.controls; }
    void registerControl(AM_ViewControl* control); // called when one joins the tree
    AM_ViewControl* findControl(std::string_view name) const;
    AM_ViewControl* getModalBlockerPane(); // made when there is none; null before there is a skin
    /// What the controls of a kind have in common in this editor, as long as any of them holds it.
    template <class Shared> std::shared_ptr<Shared> share() {
        std::weak_ptr<void>& place = sharedParts[typeid(Shared)];
        auto shared = std::static_pointer_cast<Shared>(place.lock());
        if (!shared)
            place = shared = std::make_shared<Shared>();
        return shared;
    }

    void addGraphic(std::unique_ptr<AM_Graphic> graphic);
    AM_Graphic* getFirstGraphic() const { return graphics.get(); }
    AM_Graphic* findGraphicInTheme(std::string_view name, int themeIndex) const;
    AM_Graphic* findGraphic(std::string_view name) const override; // of this theme, else of the product
    void addColour(std::unique_ptr<AM_Colour> colour);
    AM_Colour* getFirstColour() const { return colours.get(); }
    AM_Colour* findColour(std::string_view name) const override;
    std::unique_ptr<AM_Graphic> createGraphic(const std::string& path, std::string_view name, int themeIndex);
    int nextObjectId() override { return ++lastObjectId; }

    void registerValueToString(std::unique_ptr<AM_ValueToStringObject> converter);
    AM_ValueToStringObject* getValueToString(std::string_view name) const;
    AM_ValueToStringObject* getFirstValueToString() const { return valueToStringRoot.get(); } // then getNext

    // --- Mouse, wheel, drops and keys. Points come in pixels of the window.
    /// True: the pointer is ours until the release.
    bool handleMouseDown(AM_Point point, int modifiers, uint32_t milliseconds);
    void handleMouseDrag(AM_Point point, bool isButtonHeld = true); // every move
    void handleMouseUp(AM_Point point);
    bool handleDoubleClick(AM_Point point, int modifiers); // the same
    void takeDoubleClickAsPress() { doubleClickIsPress = true; }
    void handleMouseWheel(AM_Point point, int modifiers, float steps);
    bool handleKeyPress(const platform::KeyPress& press);        // false gives the key back to the host
    bool handleKeyEvent(int characterCode, int modifiers);       // AM_Key
    uint32_t getKeyTime() const { return lastKey.milliseconds; } // of the last press
    bool sendKeyToKeyControl(int key, int modifiers);
    bool handleDragOver(AM_Point point, int modifiers, int type); // AM_DragDropType_None when it leaves
    bool handleDrop(AM_Point point, int modifiers, int type, std::string_view data);
    void handleDragFinished(float distance);
    void handleClipboardText(std::string_view text);
    /// Drags data of the control out of the editor. This ends the press; the control hears mouseDragDropFinished.
    bool startDrag(AM_ViewControl* control, AM_DragDropType type, std::string_view data);
    /// A gesture of the control's wheel: it ends when it isn't asked for again for half a second.
    void deferCall(AM_ViewControl* control);
    /// Ends whatever the user is in the middle of, as its normal end would.
    void endInput();

    void setViewOrigin(float x, float y);
    AM_ViewControl* unscalePoint(AM_Point& point); // to GUI units, and who is there
    bool isKeyControlEnabled();
    void setKeyControlEnabled(bool on);
    void setActiveControl(AM_ViewControl* control);
    AM_ViewControl* getActiveControl() const;
    const AM_ParamInfo* getLastTouchedParameter() const { return lastTouchedParameter; }

    OverlayStack& getOverlays() { return *overlays; } // menus, text entry and questions: they get all input first

    // --- Drawing
    AM_Context* getContext() const { return context.get(); }
    std::unique_ptr<AM_Context> createOffscreenContext(const AM_Rect& bounds) const override;
    void addDirtyRect(const AM_Rect* rect = nullptr); // everything without one
    void draw(const AM_Rect* rect = nullptr);         // what is dirty without one
    void invalidate();
    void presentArea(const WindowArea& area); // pixels that the window has lost
    void setInvalidateLimit(const AM_Rect* rect);
    void setExcludedRect(const AM_Rect* rect);
    void setGuiScale(float scale); // as far as the screen has room
    void setScreenSize(int width, int height);
    /// The scale, or the largest one below it that users can choose and that fits.
    float fitToScreen(float scale) const;
    float getGuiScale() const { return guiScale; }
    float getInverseGuiScale() const { return inverseGuiScale; }
    void setGraphicsGamma(int index);
    int getGraphicsGamma() override;
    void setGraphicsValue(float value) override;
    AM_Rect getBounds() const; // of the whole editor in GUI units

    /// Controls with an order level of their own, painted above the others.
    void addToControlOrder(AM_ViewControl* control, bool insert = true, bool extra = false);
    bool removeFromControlOrder(AM_ViewControl* control);
    int getControlOrder(const AM_ViewControl* control) const; // -1 when it isn't among them
    void suspendOrderedControls(bool on);
    std::span<const ControlRef<AM_ViewControl>> getOrderedControls() const { // as painted, the last one on top
        return orderedSuspendCount > 0 ? std::span<const ControlRef<AM_ViewControl>>() : controlOrder;
    }

    AM_InfoRecord& getInfo(int index) { return infoRecords[index & 1]; }
    void showInfo(int index, int state); // tells the info displays of the record
    void showInfo(int index, int state, std::string_view owner, std::string_view title, std::string_view info) override;
    void showInfo(const AM_ParamInfo& parameter, std::string_view title, std::string_view info); // with its module
    void announcePresetName() override;

    // --- Skins
    /// What is `editable` belongs to the skin that an author works on. Pages of the editor itself don't.
    void parseSetup(std::string_view text, bool editable);
    void saveSetup();
    bool hasUnsavedSkin(); // of an author
    void rememberSkin();   // as it is now it has no changes
    void saveSetupAs(AM_ViewControl* control);
    void setViewProperty(std::string_view name, int id, std::string_view value);
    void clearSetup();
    /// "default" is the user's choice. These are false when there is nothing to read, or too much.
    bool loadSetup(std::string_view fileName, bool editable);
    bool loadSetupFile(const std::string& path, bool editable, std::string_view placeholder = {});
    /// "*placeholder*" in the text becomes the name.
    void attachToPlaceholder(std::string_view text, bool editable, std::string_view name);
    void loadInjectScript(bool editable, std::string_view placeholder);
    void createBuiltInColours();
    void showBuiltInMessagePane(std::string_view message, bool centre);
    void createGenericControls(AM_ViewControl* parent, int moduleIndex);

    static bool readScript(const std::string& path, std::string& content); // false when there is none
    SkinList& getSkins() { return skins; }
    const std::vector<AM_SkinScript>& getScripts() const { return skins.getAll(); }
    const AM_SkinScript* findCurrentScript() const { return skins.findOpen(currentThemeIndex, skinName); }
    void scanThemes();
    void scanImages(const std::string& folder, int themeIndex);
    bool addImagePixels(int themeIndex, int64_t count) override;
    int getDefaultSkinName(std::string& path); // the theme index
    bool readDefaultSetupName(std::string& name);
    bool chooseSkin(const AM_SkinScript* skin); // for this song. True when another one comes with the next tick
    void scheduleThemeLoad(int position);       // on the next tick
    void loadDefaultTheme(int position);
    void saveDefaultTheme();
    int getCurrentThemeIndex() const override { return currentThemeIndex; }
    const std::string& getSkinName() const { return skinName; } // path of the skin's file

    // --- Edit mode
    bool isEditorEnabled() const { return editorEnabled; }
    bool isEditMode() const override { return editMode; }
    void setEditMode(bool on);
    bool isConstructionHistoryOn() const;
    void setConstructionHistory(bool on) { constructionHistory = on; }
    bool isLiveScale() const { return liveScale; }
    void setLiveScale(bool on) { liveScale = on; }
    bool isFirstClick() const { return firstClick; }
    void setFirstClick(bool on) { firstClick = on; }
    bool isCloneLinked() const { return cloneLinked; }
    int getGlobalEditOption() const { return globalEditOption; }
    void setGlobalEditOption(int option) { globalEditOption = option; }
    const ControlList& getSelection() const { return selection; }
    AM_ViewControl* getSelectedControl() const; // the first
    bool hasMultipleSelection() const { return selection.size() > 1; }
    void selectControlForEdit(AM_ViewControl* control, bool select);
    /// Looks again which controls are selected. With `clearFirst` just `only` is, or none.
    void collectSelection(AM_ViewControl* only = nullptr, bool clearFirst = false);

    // --- Menus and commands
    void sortMenus();
    bool showPopupMenu(PopupMenu menu); // returns at once, false
    void dispatchMenuCommand(AM_ViewControl* owner, int code, const AM_MenuItem& item);
    void addCommandMenuItems(ControlMenu& menu, int& command);                       // the choice is stored there
    void handleCommand(int code, std::string_view text = {}, void* extra = nullptr); // fourCharacters
    void stepPresets(bool forward, const std::string& list);                         // with Alt held a hundred times
    bool isBrowserOpen() const;
    void addImageMenuItems(ControlMenu& menu, int subMenu, const std::function<void(AM_Graphic*)>& choose);
    static int getNumImageCategories();
    static int findImageCategory(std::string_view name);
    static const char* getImageCategoryName(int index);
    void setHighlightedName(std::string_view name) override;

    // --- MIDI learn. Parameters are indexes.
    void clearMidiLearnTargets() override { midiLearn.clearTargets(); }
    void setMidiLearnTarget(int parameter) { midiLearn.setTarget(parameter); }
    bool isMidiLearnTarget(int parameter) const { return midiLearn.isTarget(parameter); }
    void cancelMidiLearn() { midiLearn.cancel(); }
    void abandonMidiLearn() { midiLearn.abandon(); }
    void startMidiLearn(int parameter) { midiLearn.start(parameter); }
    void addMidiLearnTarget(int parameter) { midiLearn.add(parameter); }
    void unlearnMidi(int parameter) { midiLearn.unlearn(parameter); }
    void clearAllMidiAssignments() { midiLearn.unlearnAll(); }
    bool hasMidiLearnPane() const;
    bool loadMidiAssignMap();

    // --- Undo
    /// The step joins those of the open gesture. Null is allowed.
    void addUndoObject(std::unique_ptr<AM_UndoObject> step);
    void validateUndo() override; // closes the open step
    // Before a change in edit mode. More changes of the same in a gesture need no more steps.
    void addSettingsUndo(AM_ViewControl& control, const char* name);
    void addResizeUndo(AM_ViewControl& control, const char* name);
    void addColourUndo(AM_Colour& colour, const char* name);
    void addGraphicUndo(AM_Graphic& graphic, const char* name);
    void undo();
    void redo();
    void flushUndoHistory() override;
    void updateUndoButtons();
    void refreshTools(); // inspector and outline follow what has become of the selection
    void redrawOutline();
    bool isUndoOpen() const override { return history.getOpen() || gesture.isOpen(); }
    const AM_UndoObject* getUndoHistory() const { return history.getFirst(); } // the oldest step

    // --- Text entry, questions, message boxes
    /// The control gets AM_Message_TextInputEnded once, with the tag and the text. The explanation stands above the
    /// field. What is kept counts also when the user goes on elsewhere without an "OK".
    void startTextInput(AM_ViewControl* control, int maxBytes, std::string_view text, int tag, bool severalLines,
                        std::string_view explanation = {}, bool isKept = false);
    bool isTextConfirmed() const { return textConfirmed; } // the last one: false after "Cancel"
    void abortTextInput();
    void soundReplaced() override;
    void openSavePresetDialog(const char* module);
    /// 0 leaves the file alone, 1 keeps a copy of it, 2 overwrites it.
    void askOverwritePreset(std::string_view name, std::function<void(int)> answer) override;
    void askDeleteMidiAssignments();
    void queueMessageBox(std::unique_ptr<AM_View_IModalMessageBox> box);
    AM_View_IModalMessageBox* getCurrentMessageBox() const { return currentMessageBox.get(); }

    // --- Preferences
    EditorPreferences& getPreferencesStorage() { return preferences; } // its setPreference notifies
    AM_PreferencesView* getPreferencesView();
    void setPreferenceGUIInfo(const char* group, const char* key, int id, const AM_PreferenceDescription& entry) {
        preferences.describe(group, key, id, entry);
    }
    void registerPreferenceListener(const char* group, const char* key, int id, AM_View_IPreferenceListener* listener) {
        preferences.addListener(group, key, id, listener);
    }
    void unregisterPreferenceListener(const char* group, const char* key, int id,
                                      AM_View_IPreferenceListener* listener) {
        preferences.removeListener(group, key, id, listener);
    }
    std::string getStringPreference(const char* group, const char* key, int id, const char* defaultValue, int type) {
        return preferences.getString(group, key, id, defaultValue, type);
    }
    float getSkinDefault(const char* group, const char* key, float defaultValue) {
        return preferences.getSkinDefault(group, key, defaultValue);
    }
    void loadDefaults();
    void readDefaultSkin(); // sets up all preferences; the skin's is one of them
    void showPreferencesPane();
    void unregisterViewsPreferenceListeners();
    void receiveCom(const char* subject, const char* body) override;

    // --- What only the view interface asks for (ViewMan_client.cpp)
    void sendToObjects(int typeMask, int message, int value, void* data) override;
    void passCom(std::string_view name, const char* subject, const char* body) override;
    void addPresetUndo() override;
    void showMessageBox(const std::string& title, const std::string& text) override;

    void collectPreferences(std::vector<AM_PreferenceDescription>& list) override;
    void notifyPreferenceChanged(const char* key, const char* value) override;
    bool listensToPreference(const char* key) override;

private:
    friend class SkinReader;

    void openDialog(std::unique_ptr<Dialog> dialog);
    void endTextInput();
    void walkHistory(AM_UndoObject* (*find)(AM_UndoObject*), void (*walk)(AM_UndoObject&, bool));
    std::string getInitialSkinName();
    void keepUnconverted(); // how many presets were still to be converted, for the next opening to tell
    void tellOfUnconverted();
    void applyGraphicsGamma(); // reads the images anew when it has changed
    int gammaInUse = 2;

    void rememberOwnObjects();
    void deleteSkinObjects();
    void layOutSkin();
    void startSkin();
    void showMessageBoxes();
    void readGuiScale();
    std::unique_ptr<AM_Graphic> createGraphicOfType(std::string_view typeName);
    bool includeSetup(std::string_view fileName, bool editable);
    bool includeTheme(std::string_view name, bool editable);
    void injectSetup(std::string_view text, std::string_view placeholder);
    std::shared_ptr<SkinLoad> joinSkinLoad(); // the one under way or a new one, which ends with the last who holds it
    std::string getSkinBaseName() const;
    std::string getDefaultSkinFile() const;
    std::string getSkinText();
    void keepUnsavedSkin();
    const ControlList& getDisplayChain();
    void runTimerChain();

    AM_Point toGui(AM_Point point) const;
    AM_ViewControl* getControlAt(AM_Point point) const;
    bool useKey(const platform::KeyPress& press);
    bool isExcluded(AM_Point point) const;
    void sendParameter(const AM_ParamInfo& parameter, const AM_ParameterValue& value);
    bool press(AM_Point point, int modifiers);
    bool trackPress(bool isTaken);
    void endPress();
    void release(AM_Point point);
    bool pressInEditMode(AM_Point point, int modifiers, bool& answer); // false: the control gets the press
    void paintSelection(AM_Point point);
    void endWheelGesture();
    bool handleEditorKey(int characterCode, int modifiers);
    bool togglePane(const char* name, bool initialises);
    bool navigate(int characterCode);

    AM_Rect toWholePixels(const AM_Rect& rect) const;
    void paint(const AM_Rect& rect);
    void paintAroundExcluded(const AM_Rect& rect);
    void present(const AM_Rect& rect);

    AM_View_Interface& viewInterface;
    EditorTypes types;
    Desktop* desktop = nullptr;
    AM_ProcessDescription pluginDescription;
    std::shared_ptr<AM_Filesystem> filesystem;
    std::array<std::string, Num_AM_ViewPaths> paths;
    std::chrono::steady_clock::time_point startTime;
    int lastObjectId = 0;
    int uiOpenCount = 0;        // editors opened before this one, as the engine counts them
    int complexUpdateIndex = 0; // of "PCore"/"updCplx", 0 when there is none
    std::map<std::type_index, std::weak_ptr<void>> sharedParts;

    // The objects leave the host one by one, so it goes last.
    std::unique_ptr<AM_ObjectHost> objectHost;
    std::unique_ptr<AM_Context> context;
    std::unique_ptr<AM_Colour> colours;   // the first; the others are its siblings
    std::unique_ptr<AM_Graphic> graphics; // the same
    std::unique_ptr<ImageLoader> imageLoader;
    std::unique_ptr<AM_ValueToStringObject> valueToStringRoot;
    std::unique_ptr<AM_ViewControl> rootControl;
    AM_RootView* rootView = nullptr; // a child of rootControl

    UndoHistory history; // behind the controls, so its steps go before them
    EditorPreferences preferences{*this};
    std::deque<std::unique_ptr<AM_View_IModalMessageBox>> messageBoxQueue;
    std::unique_ptr<AM_View_IModalMessageBox> currentMessageBox;
    int numMessageBoxes = 0;                 // that have been shown
    std::unique_ptr<AM_TextInput> textInput; // open
    bool textConfirmed = false;
    std::unique_ptr<OverlayStack> overlays;
    MidiLearnRequests midiLearn{*this};
    std::string highlightName;

    // The tick
    bool isInitialized = false;
    bool inTimer = false;
    bool drawingOff = false;
    bool resendAllRequested = false;
    bool modulatorUpdatePending = true, modulatorUpdateFlag = false;
    bool timerChainValid = false, displayChainValid = false;
    int pendingPresetSteps = 0; // one a tick, below 0 backwards
    int pendingThemeIndex = -1;
    int scaleApplyCountdown = 5;
    ControlList timerChain, displayChain;

    // What the user is doing
    Gesture gesture;
    ControlRef<AM_ViewControl> activeControl;    // under the last press: gets drags, keys and drops
    ControlRef<AM_ViewControl> keyControl;       // gets the keys that nothing else takes
    ControlRef<AM_ViewControl> navigationAnchor; // where the arrow keys started
    ControlRef<AM_ViewControl> wheelControl;     // its wheel gesture is open
    ControlRef<AM_ViewControl> dragControl;      // the source of a drag out of the editor
    ControlRef<AM_ViewControl> dropControl;      // under a drag into the editor
    const AM_ParamInfo* lastTouchedParameter = nullptr;
    int navigationDirection = 0; // 0 none, 1 left, 2 up, 3 right, 4 down
    int wheelCountdown = 0;      // ticks
    bool wheelGestureOpen = false;
    AM_Point lastPoint{}; // of the drag under way
    bool inputBusy = false;
    bool mouseTracking = false; // up to the release
    bool isPressTaken = false;  // the active control gets the moves and the release
    int lastModifiers = 0;
    struct Click {
        AM_Point point;
        uint32_t milliseconds;
        ControlRef<AM_ViewControl> control;
        int overlayChanges; // before it
        bool canBeDouble;
    };
    std::optional<Click> lastClick;
    bool doubleClickIsPress = false; // the control has no other use for it
    struct {
        int key = 0;
        uint32_t milliseconds = 0;
        int numOpened = 0;   // dialogs and the like, before it
        bool isUsed = false; // then its repeats are ours, too
    } lastKey;

    // Edit mode
    ControlList selection;
    bool editorEnabled = false, editMode = false;
    bool constructionHistory = true, liveScale = true, firstClick = true;
    bool selectDragMode = false, selectDragValue = true, cloneLinked = false;
    bool undoStepOpen = false; // arrow keys move the selection in one undo step
    int globalEditOption = 0;

    // Drawing
    DirtyArea dirtyArea;
    bool firstDrawPending = true;
    AM_Rect invalidateLimit{}, excludedRect{}; // in force while their width is above 0
    float guiScale = 1, inverseGuiScale = 1;
    int screenWidth = 0, screenHeight = 0; // pixels; 0 while unknown
    float originX = 0, originY = 0;        // of the root control in the window
    ControlList controlOrder;              // by order level
    int orderedSuspendCount = 0;
    std::array<AM_InfoRecord, 2> infoRecords;

    // Skins
    SkinList skins;
    SkinFiles skinFiles{*this};
    int currentThemeIndex = 0;
    std::string skinName;
    std::string knownSkinText;          // an author's skin when it was read or saved
    std::weak_ptr<SkinLoad> skinLoad;   // while scripts are read
    int numFoundObjects = 0;            // before any script: mostly images, of all themes
    int objectInstance = 0;             // written back at the end of every skin
    std::map<int, int64_t> imagePixels; // by theme

    /// What was there before the first skin: the palette and images, and what edit mode draws itself with. Skins can
    /// change the colours.
    struct OwnColour {
        bool isChanged() const;

        AM_Colour* colour;
        std::string name;
        AM_ColourValue value;
        float location;
        int numElements;
    };
    std::vector<OwnColour> ownColours;
    AM_Graphic* lastOwnGraphic = nullptr;                       // those behind it belong to the skin
    std::vector<ControlRef<AM_ViewControl>> controlsBesideSkin; // of the skin, too, but not below its root
};
