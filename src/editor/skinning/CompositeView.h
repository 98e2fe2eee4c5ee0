#pragma once

#include "editor/core/ViewControl.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class AM_CompositeGraphic;

/// Paints its children into layers and composes these into one image, which other controls can show as a graphic. A
/// child's layer mask says in which layers it is painted.
class AM_CompositeView final : public AM_ViewControl {
public:
    static constexpr int k_MaxLayers = 32;

    AM_CompositeView(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_CompositeView() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void timer() override;

    /// A mask of -1 is the selected layer.
    AM_ViewControl* addControl(std::unique_ptr<AM_ViewControl> child, unsigned layerMask, bool relative) override;
    void selectLayer(int layer) override;
    const char* getLayerName(int layer) const override;
    void createLayer() override;
    void updateInspector() override;

    // The graphic that shows the image
    void attachCompositeGraphic();
    void detachCompositeGraphic() { graphic = nullptr; }

    // It lies on its parent, which gets the presses.
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawWithChildren(AM_Context& context, const AM_Rect& dirty, bool drawSelf, bool drawOverlays) override;
    void redraw() override;
    void boundsChanged() override;
    /// While it is composed the image so far, for filters.
    AM_Context* getOffscreenContext() override { return (isBusy ? composed : result).get(); }
    const AM_Context& getImage() const { return *result; }
    void renderAll(); // unless the image is still good
    /// A lit cone in the layer that was painted last.
    void renderConePreview(float radiusFactor, float heightFactor);
    const AM_Context& getLayerContext() const { return *layerImage; }

    void getProperties(PropertyRows& rows) override;
    void copyPropertiesTo(AM_ViewControl& clone) override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;
    void contentChanged(const AM_ViewControl& child) override;

private:
    enum MaskMode { NoMask, Masked, Behind, MaskOnly, Intersect, CutOut };
    enum { k_NumEffects = 4, k_NumParameters = 4, k_NumFlags = 6 };

    struct Effect {
        int type = 0;
        std::array<int, k_NumParameters> parameters{}; // percent
    };
    struct Layer {
        std::string name;
        int blendMode = 0, maskMode = NoMask;
        int opacity = 100; // percent
        std::array<Effect, k_NumEffects> effects;
        int hidden = 0;
        // Kept for the skin
        int rayDepth = 0, oversampling = 0;
        std::array<bool, k_NumFlags> flags{};
    };

    AM_Rect getImagePlace() const; // where a pixel of it is a unit
    unsigned getShownLayers() const;
    void renderLayer(int index);
    void applyLayerEffects(const Layer& layer);
    void applyShadow(const std::array<float, k_NumParameters>& parameters);
    void applyBump(float blur, float curve, float alpha);
    void prepareChosenEffects();
    void updateEffectFields();
    void addRowsOfLayer(PropertyRows& rows, int id);
    void setGraphicName(std::string_view name); // empty: the image has none
    void renameLayer(int layer, std::string_view name);

    std::array<Layer, k_MaxLayers> layers;
    std::array<int, k_NumEffects> inspectedEffects{}; // types of the current layer's, as the fields show them
    bool hasShadow = false;                           // a switch of the menu
    bool pressForwarded = false;                      // the parent has taken the press
    std::unique_ptr<AM_Context> result, composed;     // what shows, and the next one
    std::unique_ptr<AM_Context> layerImage, scratch, mask;
    std::vector<float> relief; // of the effect "bump"
    bool imageValid = false;   // nothing has changed since it was composed
    bool imageChanged = false; // who shows the graphic doesn't know yet
    bool isBusy = false;       // what the children say meanwhile is no change

    ControlRef<AM_CompositeGraphic> graphic;
    std::string graphicName;
};
