#pragma once

#include "bridge/ControlPort.h"
#include "bridge/ParameterValue.h"
#include "editor/core/ControlTypeInfo.h"
#include "editor/core/Protocol.h"
#include "editor/graphics/ColourValue.h"
#include "editor/graphics/ControlRef.h"
#include "editor/graphics/GuiObject.h"
#include "editor/graphics/Properties.h"
#include "editor/graphics/Rect.h"
#include "storage/PreferenceListener.h"

#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class AM_Colour;
class AM_Context;
class AM_Graphic;
class AM_ValueMenu;
class AM_ViewControl;
class AM_ViewMan;
class AM_View_Interface;
class ControlMenu;
struct AM_MenuItem;
struct AM_ParamInfo;
struct ControlSettings;
struct SlotMenu;

/// What a class of controls declares once, in its constructor. Only the tables of ports and names have to outlive it.
struct ControlSetup {
    int typeFlags = 0; // AM_TypeFlag, added to the control's own
    std::span<const AM_ControlPortDescriptor> ports = {};
    std::span<const AM_ControlPortDescriptor> listenerPorts = {}; // each can follow a port of another control
    std::span<const char* const> colours = {};                    // names of the slots
    std::span<const char* const> graphics = {};
    bool wantsTimer = false;
};

/// The base of everything that stands in a skin: a place in the tree, ports to parameters, slots for colours and
/// graphics, and hooks for what the user does. Bounds are absolute, in GUI units.
///
/// A class overrides hooks and calls the base's where it adds to it. It changes parameters with setPortValue and knows
/// nothing of host edits and undo steps: those belong to the gesture that the view manager has opened.
class AM_ViewControl : public AM_GuiObject, public AM_View_IPreferenceListener, public PortOwner {
public:
    AM_ViewControl(AM_ViewMan* viewMan, const AM_Rect& bounds); // "Control 12"
    ~AM_ViewControl() override;

    virtual const AM_ControlTypeInfo* getControlType() const { return nullptr; }
    bool hasType(std::string_view typeName) const;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    AM_ViewMan* getViewMan() const { return viewMan; }
    AM_View_Interface& getInterface() const;

    // --- The tree
    AM_ViewControl* getParentControl() const { return static_cast<AM_ViewControl*>(getParent()); }
    AM_ViewControl* getFirstChildControl() const { return static_cast<AM_ViewControl*>(getFirstChild()); }
    AM_ViewControl* getNextControl() const { return static_cast<AM_ViewControl*>(getNext()); }
    AM_ViewControl* getPreviousControl() const { return static_cast<AM_ViewControl*>(getPrevious()); }
    /// The child becomes the last one. With `relative` its bounds count from this control's corner.
    virtual AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative);
    AM_ViewControl* findParentRack() const;
    void collectControlsOfType(std::string_view typeName, std::vector<AM_ViewControl*>& list); // and later siblings

    // --- Ports
    int getNumPorts() const { return static_cast<int>(ports.size()); }
    const AM_ControlPortDescriptor* getPortDescriptor(int port) const;
    AM_ControlPort* findPort(std::string_view name);
    AM_ControlPort* getPort(int port); // null when there is none
    void addPortListener(int port, bool add);
    /// What the parameter holds now.
    virtual std::optional<AM_ParameterValue> getPortParameterData(int port) const;
    /// The names of a port's values, when it has any.
    virtual const AM_ValueMenu* getValueMenu(int /* port */) const { return nullptr; }

    /// Null disconnects.
    virtual void connectParameterPort(int port, const AM_ParamInfo* parameter);
    bool connectParameter(const char* portName, const char* module, const char* parameter, const char* converter);
    /// The same parameters of another module.
    void reconnectPorts(int module, bool withSiblings);

    /// A value that the user has set, in the control's range: through the curve to the parameter and into the port.
    virtual void setPortValue(int port, const AM_ParameterValue& value);
    /// A value in the parameter's range, to the instrument and the info display.
    virtual void sendParameterValue(int port, const AM_ParameterValue& value);
    /// A drag begins where the parameter stands now, which can be newer than what the control shows.
    void takeHold(int port);
    /// The parameter has this value now, whoever changed it.
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void showParameterValue(int port, const AM_ParameterValue& value) override;

    enum CurveDirection { ToParameter, ToControl };
    float curveValue(int port, CurveDirection direction, float value) const;

    // Beyond the ports the following answer 0 or null, and the log says so.
    float getValue(int port) const;
    float getMinValue(int port) const; // 0 to 1 without a parameter
    float getMaxValue(int port) const;
    const AM_ParamInfo* getParamInfo(int port) const;

    int getNumListenerPorts() const { return static_cast<int>(listeners.size()); }
    const AM_ControlPortDescriptor* getListenerPort(int port) const;
    int findListenerPort(std::string_view name) const; // -1 when there is none
    void setListenerSource(int port, AM_ControlPort* source);
    AM_ControlPort* getListenerSource(int port) const;
    virtual void listenerValueChanged(int /* port */, const AM_ParameterValue& /* value */) {}

    // --- Colours and graphics
    int getNumColours() const { return static_cast<int>(colours.size()); }
    int getNumGraphics() const { return static_cast<int>(graphics.size()); }
    const char* getColourSlotName(int slot) const; // null beyond the slots
    const char* getGraphicSlotName(int slot) const;
    AM_Colour* getColour(int slot) const;
    AM_Graphic* getGraphic(int slot) const;
    /// A selected control gives it to all that are selected.
    void setColour(AM_Colour* colour, int slot);
    virtual void setGraphic(AM_Graphic* graphic, int slot);
    void setColourByName(AM_Colour* colour, std::string_view slotName);
    void setGraphicByName(AM_Graphic* graphic, std::string_view slotName);

    // --- What the user does. Modifiers: platform::Modifier
    virtual bool mouseDown(AM_Point /* point */, int /* modifiers */) { return false; } // true: drags and the release
    virtual void mouseDrag(AM_Point /* point */) {}
    virtual void mouseUp(AM_Point /* point */) {}
    virtual void mouseDoubleClick(AM_Point point, int modifiers); // in the base it is another press
    virtual void mouseWheel(int steps, int modifiers);            // the base passes it on to the parent
    virtual bool mouseDragEnter(AM_Point /* point */, int /* modifiers */, int /* type */) { return false; }
    virtual void mouseDragLeave() {}
    virtual bool mouseDragDrop(AM_Point /* point */, int /* modifiers */, int /* type */, int /* size */,
                               const char* /* data */) {
        return false;
    }
    virtual std::string getDragData() { return {}; }                 // empty: what startDrag was given
    virtual void mouseDragDropFinished(float /* distance */) {}      // in pixels
    virtual bool setValueFromText(int keyCode, int modifiers);       // AM_Key; true when it was used
    static void endTyping();                                         // the next key begins a new number or name
    virtual bool acceptsKeyControl();                                // the keyboard can steer it
    virtual bool isFocusControl() const { return false; }            // gets the keys that nothing else takes
    virtual void timer() {}                                          // every 25 ms, outside edit mode
    virtual bool onTimerEnable(bool /* on */) { return hasTimer(); } // whether it is on already
    void setTimerEnabled(bool on);
    bool hasTimer() const { return typeFlags & AM_Type_TimerChain; }

    /// What is played is no change: presses make no undo steps and no host edits, and each one counts for itself.
    virtual bool isInstrument() const { return false; }

    // The view manager brings the user's input through these.
    bool handleMouseDown(AM_Point point, int modifiers);
    void handleMouseDrag(AM_Point point);
    void handleMouseUp(AM_Point point);
    int getMouseButtons() const { return mouseButtons; } // the modifiers of the last press
    bool isPressed() const { return pressActive; }
    void keyControlStep(); // shows the value that keys would change

    // --- Menus
    virtual void buildContextMenu(ControlMenu& menu); // of edit mode
    void addColourItems(ControlMenu& menu, int subMenu, int slot);
    void addGraphicItems(ControlMenu& menu, int subMenu, int slot);
    void addParameterItems(ControlMenu& menu, int subMenu, int port, int module); // those that the port accepts
    void addModuleFilter(ControlMenu& menu, int subMenu);                         // whose parameters menus offer
    int getListedModule() const;
    virtual void reassignChildren(int module);
    virtual void collectPortParameters(ControlMenu& menu);
    void addAssignMenu(ControlMenu& menu);
    void addMidiLearnMenu(ControlMenu& menu);
    virtual bool isMidiLearnable() const { return false; }
    virtual void collectMidiLearnParameters(std::vector<const AM_ParamInfo*>& list);

    // --- Drawing
    virtual void draw(AM_Context& /* context */) {}
    /// Itself and its children as far as they lie in the dirty area, but not its siblings.
    virtual void drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays);
    void drawChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays);
    virtual void drawAll(AM_Context& context);                                            // the same, wherever they lie
    virtual void drawDisplayPass(AM_Context& /* context */, const AM_Rect& /* area */) {} // above all others
    virtual void drawEditOverlay(AM_Context& context);
    virtual void drawLockMarker(AM_Context& context);
    virtual void drawMidiAssignMarker(AM_Context& context);
    void drawMidiAssignFrame(AM_Context& context, bool fill, const AM_ColourValue& outlineColour,
                             const AM_ColourValue& fillColour);
    bool isMidiAssignMarked() const { return midiAssignMarked; }
    virtual bool hasRoundMarker() const { return false; }
    virtual bool isThroughMidiLearn() const { return false; } // stays usable while controllers are learned
    virtual AM_Context* getOffscreenContext() { return nullptr; }
    virtual void redraw();
    virtual AM_Rect getDrawBounds() const { return bounds; }    // what it paints
    virtual AM_Rect getDisplayBounds() const { return bounds; } // what it paints above the others
    AM_Rect getVisibleRect() const;                             // what a redraw has to repaint

    // --- Place and size
    const AM_Rect& getBounds() const { return bounds; }
    float getRelativeX() const;
    float getRelativeY() const;
    AM_Rect getBoundsWithChildren(bool withSiblings) const;
    void setBounds(const AM_Rect& newBounds); // children stay
    void offsetBy(AM_Point offset);
    void moveBy(float dx, float dy, bool withSiblings = false, bool withSelection = false); // children go along
    void moveTo(AM_Point point, bool withSelection = false);
    /// The edges move outwards, children stay.
    void moveAndResizeBy(float left, float top, float right, float bottom, bool withSelection = false);
    void scaleBy(float factorX, float factorY, bool withSiblings = false, bool withSelection = false);
    void alignBounds(int code, const AM_Rect& to, bool withSelection = false); // AM_Rect::alignTo
    virtual void boundsChanged() {}
    virtual float getTakenHeight() const { return 0; } // of the control around it, while this one is collapsed
    virtual AM_Point getPlaceInSkin(const AM_ViewControl& child) const; // relative to this one

    // --- Visibility and layers
    bool isVisible(bool honourHidden = true) const;
    /// Shows or hides it and its children if it stands in one of the layers.
    void setVisibleInLayers(bool visible, unsigned layers, bool withSiblings);
    void show(bool shows = true) { setVisibleInLayers(shows, ~0u, false); }
    void hide() { show(false); }
    /// Shows it if the control around it shows one of its layers.
    void updateLayerVisibility();
    unsigned getLayerMask() const { return layerMask; }
    void setLayerMask(unsigned mask) { layerMask = mask; }
    bool isContainer() const { return container; }
    int getNumLayers() const { return numLayers; }
    int getCurrentLayer() const { return currentLayer; }
    virtual void selectLayer(int /* layer */) {}
    virtual const char* getLayerName(int /* layer */) const { return nullptr; }
    virtual void createLayer() {}
    /// The panes whose layers it chooses.
    virtual std::span<const ControlRef<AM_ViewControl>> getClientPanes() const { return {}; }

    /// Levels other than 0 are painted and hit above the rest, higher ones first. Only stores it.
    void setOrderLevel(int level) { orderLevel = level; }
    int getOrderLevel() const { return orderLevel; }
    virtual void updateControlOrder(ControlList& /* order */, bool /* inserted */, bool /* extra */) {}

    // --- Who is there
    /// The control of this subtree that a press there would reach. What is painted on top comes first.
    virtual AM_ViewControl* getControlInPoint(AM_Point point);
    AM_ViewControl* getSiblingBehindInPoint(AM_Point point) const;
    AM_ViewControl* getControlInRect(const AM_Rect& rect); // or behind it among its siblings
    /// Those up to this level that a press on their centre would reach.
    void collectHitTestableControls(std::vector<AM_ViewControl*>& list, int level);

    // --- The caption, a label that is the first child
    AM_ViewControl* addLabel(unsigned flags);
    void setLabelText(std::string_view text);
    std::string getLabelText() const;
    virtual bool isLabel() const { return false; }
    virtual void setText(std::string_view /* text */) {}  // these are for labels
    virtual void showText(std::string_view /* text */) {} // what the editor says there is no part of the skin
    virtual std::string getText() const { return {}; }
    virtual void setParentLabel(bool /* on */) {}

    // --- Edit mode
    void setEditMode(bool on); // and all behind it
    bool isInEditMode() const { return controlFlags & AM_Control_EditMode; }
    void setControlFlags(unsigned flags) { controlFlags = flags; } // AM_ControlFlag
    unsigned getControlFlags() const { return controlFlags; }
    /// Shared by all: how selected controls are marked outside edit mode.
    static int getGlobalEditOption() { return globalEditOption; }
    static void setGlobalEditOption(int option) { globalEditOption = option; }
    bool isSelected() const { return controlFlags & AM_Control_Selected; }
    bool isSelectable() const { return !(controlFlags & (AM_Control_Locked | AM_Control_NoLockEntry)); }
    /// Appends what is selected, and not as a member of a group, to the selection.
    void select(ControlList& selection, AM_ViewControl* clicked, bool group, bool clearFirst);
    void logSelected() const;
    void sendToSelection(AM_Object* target, int message, int value, void* data);
    void showBoundsInfo();
    virtual void updateInspector(); // binds the fields of the edit skin to it
    enum BoundsUndoKind { UndoResize = 0, UndoMove = 1, UndoDelete = 4 };
    void pushBoundsUndo(const char* name, int kind, bool withChildren, bool withSiblings);
    void deleteControl();
    void setDisposed(bool on, bool withSiblings);
    bool isDisposed() const override { return controlFlags & AM_Control_Disposed; }
    /// The clone follows it as its prototype, and the rest of the selection is cloned along. Null is its own parent.
    virtual AM_ViewControl* cloneControl(bool withSiblings, AM_ViewControl* newParent, float dx, float dy);
    virtual void copyPropertiesTo(AM_ViewControl& /* clone */) {}
    /// Skin, undo, a clone's pattern or an author has set some of what getProperties lists.
    virtual void settingsChanged() {}
    /// The control whose changes of colours, graphics and size this one follows.
    void setPrototype(AM_ViewControl* control);
    AM_ViewControl* getPrototype() const { return prototype.get(); }
    void setFreeName(std::string name); // or with another number when a control has it
    ControlSettings getSettings();      // for undo
    void setSettings(const ControlSettings& settings);

    // --- Skin text
    virtual void getProperties(PropertyRows& /* rows */) {} // adds the class's own behind those of its base
    /// False when it has no such property, or when what the value names isn't there.
    virtual bool setProperty(std::string_view name, int id, std::string_view value);
    void writeControls(std::string& skin); // with later siblings
    virtual void writeControl(std::string& skin);
    /// Of a connected one: the control can have found its parameter by itself.
    virtual bool isPortInSkin(int /* port */) const { return true; }
    void writeAllProperties(std::string& skin); // the same
    virtual void writeProperties(std::string& skin);

    // --- Preferences
    void registerPreferences(bool withSiblings);
    void unregisterPreferences(bool withSiblings);

protected:
    void setupControl(const ControlSetup& setup);
    void setNumberedName(const char* kind); // "Knob 12"
    void setContainer(bool on) { container = on; }
    void addLayerRows(PropertyRows& rows, std::span<std::string> names);
    /// What setVisibleInLayers does to one control; `withSiblings` when it does it to its siblings, too.
    virtual void changeVisibility(bool visible, unsigned layers, bool withSiblings);
    void deselect(); // what is hidden isn't edited
    /// Shows the children in these layers as far as it shows itself, and hides the others.
    void showChildren(unsigned layers);
    /// Everywhere that it keeps a graphic.
    virtual void collectGraphics(std::vector<ControlRef<AM_Graphic>*>& places);
    /// Something at or below this child has to be painted anew.
    virtual void contentChanged(const AM_ViewControl& /* child */) {}

    AM_Rect bounds;
    int orderLevel = 0;
    int numLayers = 0, currentLayer = 0;
    bool visible = false;

private:
    bool isRootView() const;
    bool pressInEditMode(AM_Point point, int modifiers);
    void dragInEditMode(AM_Point point);
    void storeGraphic(AM_Graphic* graphic, int slot);
    void addNewControls(ControlMenu& menu);
    void createChild(const AM_ControlTypeInfo& type, AM_Point point);
    void takeColour(AM_Colour* colour, int slot);
    void rename(std::string_view newName);
    void cloneConnections(AM_ViewControl& clone) const;
    void forget(const AM_Object* gone);
    void tellClones(int message, int value, void* data);
    void followPrototype(int message, int value, void* data);
    void offerPorts(AM_ViewControl& asking, const SlotMenu& request);
    void offerColour(AM_Colour& colour, const SlotMenu& request);
    void shiftParameters(int base, int offset);
    std::vector<AM_ViewControl*> getSelectionBehind() const;

    /// A port of another control that one of ours follows.
    struct Listener {
        ControlRef<AM_ViewControl> source;
        int port = 0;
    };

    inline static std::atomic<int> menuModule = 0; // whose parameters menus offer when there are too many for one
    inline static std::atomic<int> globalEditOption = 0;

    AM_ViewMan* const viewMan;
    unsigned layerMask = ~0u;
    unsigned controlFlags = AM_Control_EditMode;
    bool container = false;

    std::vector<AM_ControlPort> ports; // the instrument holds pointers to them: it never grows
    std::span<const AM_ControlPortDescriptor> listenerPorts;
    std::vector<Listener> listeners;
    std::span<const char*const> colourNames, graphicNames;
    std::vector<ControlRef<AM_Colour>> colours;
    std::vector<ControlRef<AM_Graphic>> graphics;

    bool pressActive = false;
    bool midiAssignMarked = false; // painted with the frame of the control that gets keys
    AM_Point pressPoint = {};
    AM_Rect savedBounds; // at the begin of a drag in edit mode
    int mouseButtons = 0;

    ControlRef<AM_ViewControl> prototype;
};
