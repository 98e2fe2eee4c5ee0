#pragma once

#include "editor/core/ViewControl.h"
#include "editor/panels/FunctorQueue.h"

#include <string>

/// Carries the value of a data parameter: it can be dragged away and takes what is dropped on it. A second parameter
/// gives it a menu of commands.
class AM_View_Draggable final : public AM_ViewControl {
public:
    AM_View_Draggable(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void getProperties(PropertyRows& rows) override;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    bool mouseDragEnter(AM_Point point, int modifiers, int type) override;
    void mouseDragLeave() override;
    bool mouseDragDrop(AM_Point point, int modifiers, int type, int size, const char* data) override;
    void mouseDragDropFinished(float distance) override;
    std::string getDragData() override;
    void timer() override;

    void draw(AM_Context& context) override;

private:
    bool showCommands(AM_Point point, const AM_ParamInfo& commands);
    void clickBehind();
    void sendCommand(float command);

    int dragDropType = 0; // AM_DragDropType
    bool clickThrough = false;

    ControlRef<AM_ViewControl> behind; // what lies below the last press or drag
    AM_Point pressPoint = {};
    int pressModifiers = 0;
    bool isDragSource = false;
    bool hover = false; // something that it takes is dragged over it
    AM_FunctorQueue functors;
};
