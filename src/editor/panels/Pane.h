#pragma once

#include "editor/core/ViewControl.h"

#include <array>
#include <limits>
#include <memory>
#include <string>

/// A panel. Its children stand in layers, of which it shows one. The MIDI learn pane builds on it.
class AM_View_Pane : public AM_ViewControl {
public:
    static constexpr int k_MaxLayers = 32;

    AM_View_Pane(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_Pane() override;

    static const AM_ControlTypeInfo typeInfo, collapsibleTypeInfo, roundedTypeInfo;
    const AM_ControlTypeInfo* getControlType() const override;
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    // Layers. The one that shows is the value of port 0.
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void selectLayer(int layer) override;
    const char* getLayerName(int layer) const override;
    void createLayer() override;
    void setLayerName(int layer, std::string_view name);
    /// A layer called "-" takes the pane's height from its parent.
    void makeCollapsible();
    bool isCollapsed() const { return collapsed; }
    float getTakenHeight() const override;
    /// A mask of -1 is the current layer.
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) override;

    /// The background of the current layer, whatever the slot.
    void setGraphic(AM_Graphic* graphic, int slot) override;
    AM_Graphic* getBackground(int layer) const;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    AM_ViewControl* getControlInPoint(AM_Point point) override;
    void buildContextMenu(ControlMenu& menu) override;
    void reassignChildren(int module) override;

    void draw(AM_Context& context) override;
    void drawEditOverlay(AM_Context& context) override;
    void drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) override;
    void drawDisplayPass(AM_Context& context, const AM_Rect& area) override;
    void redraw() override;
    void boundsChanged() override;
    AM_Context* getOffscreenContext() override { return offscreen.get(); }
    void addOffScreenContext();

    void getProperties(PropertyRows& rows) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;
    void writeControl(std::string& skin) override;
    void settingsChanged() override { updateAboveOverlays(); }

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;
    void collectGraphics(std::vector<ControlRef<AM_Graphic>*>& places) override;
    void contentChanged(const AM_ViewControl& child) override;

    bool movable = false;             // can be dragged inside its parent
    bool hideOnInit = false;          // shows only when it is meant itself
    bool rackMember = false;          // stands in a rack
    bool clickThrough = false;        // presses between its children go to what lies behind
    bool disableStandardMenu = false; // no menu of the editor's looks

private:
    static constexpr int k_RenameLayer = 0x100; // tag of a text entry, the layer added
    static constexpr float k_All = std::numeric_limits<float>::infinity();

    void switchLayer(float value);
    void updateCollapse(std::string_view layerName, bool isRead = false);
    static void takeHeights(AM_ViewControl& around);
    float getOpenBottom() const;
    float getReach() const;
    void updateAboveOverlays();
    void highlight(const char* name, bool on);
    void reveal(const AM_ViewControl& child);
    void reorderInRack(AM_Point point);
    void joinModule(int module);
    void injectFile();
    bool isLive(const AM_ViewControl& child) const;
    void paintOffscreen(AM_Context& target, bool drawSelf, bool drawOverlays);

    std::array<std::string, k_MaxLayers> layerNames;
    std::array<ControlRef<AM_Graphic>, k_MaxLayers> backgrounds; // of the layers behind the first, which has the slot
    int highlightIndex = k_MaxLayers;                            // below: the pane is highlighted
    float radius = 12, inset = 0;                                // of the highlight, of the background
    int blendMode = 1;
    bool collapsible = false, collapsed = false;
    float keptHeight = k_All;     // the rest is taken from the parent while it is collapsed
    bool isNamed = false;         // the layer that it begins with
    bool isAboveOverlays = false; // while it shows, ordered controls don't
    bool countsAsAbove = false;   // the view manager has been told so
    bool pressForwarded = false;  // the parent has taken the press
    bool isOnlyPlayed = false;    // the skin had no changes before the press
    AM_Point dragPoint = {};
    AM_Rect dragBounds;

    // Painting through an image of its own
    bool useOffscreen = false, keepOffscreenCached = true;
    bool filtersOnBackground = true; // the background is part of the image
    std::unique_ptr<AM_Context> offscreen;
    bool offscreenValid = false;
    ControlRef<AM_ViewControl> firstLiveChild; // this one and those behind it are painted without the image
    int lastOrderLevel = 0;
    bool overlayDrawing = false; // the view manager paints it above the others
};
