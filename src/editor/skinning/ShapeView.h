#pragma once

#include "editor/core/ViewControl.h"

class AM_Shape;

/// Where an author builds the shapes of a skin: shows one at three values, and its numbers in a strip below, where
/// dragging changes them. The menu makes, chooses and colours shapes.
class AM_View_ShapeView final : public AM_ViewControl {
public:
    AM_View_ShapeView(AM_ViewMan* viewMan, const AM_Rect& bounds);
    ~AM_View_ShapeView() override;

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;
    void listenerValueChanged(int port, const AM_ParameterValue& value) override;
    AM_Shape* getShape() const { return shape.get(); }

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;

    void draw(AM_Context& context) override;
    void boundsChanged() override;

private:
    void drawShape(AM_Context& context);
    void addShape(std::unique_ptr<AM_Shape> created);
    void selectShape(AM_Shape* newShape);
    void updateColourViews(); // they show the shape's colours
    bool showMenu(AM_Point point);

    ControlRef<AM_Shape> shape;
    AM_Rect leftPreview, centrePreview, rightPreview, parameterStrip;
    float previewValue = 0, previewWidth = 0, previewHeight = 0; // of the one in the middle, 0 to 1
    int parameterCount = 0, selectedParameter = 0;               // -1 for none
    AM_Point lastPoint = {};
    std::unique_ptr<AM_Context> offscreen;
    bool preferNativeDrawing = false; // straight into the editor's picture
};
