/*
 * Moves controls into a container's layers and labels the container with its current layer. Layers
 * are counted from 0 inside and passed on as bit masks, but shown from 1: index 2 is the mask 4
 * and reads "Layer 3".
 */
#include "editor/panels/Container.h"

#include "editor/controls/Painting.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Context.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

void embedControl(AM_ViewControl& container, AM_Object* object, unsigned layers, const char* logPrefix) {
    auto* const control = dynamic_cast<AM_ViewControl*>(object);
    // The walk starts at the container itself, so it can't become its own child either. An object
    // that is no control matches nothing here and is turned away below.
    for (const AM_ViewControl* around = &container; around; around = around->getParentControl())
        if (around == control)
            return; // it would contain itself
    if (!control || (container.getControlFlags() & AM_Control_GroupMember))
        return;
    const float before = control->getBounds().x;
    control->redraw();
    control->unlink();
    // The container gets ownership with this pointer, so the control has to leave its old parent
    // first.
    container.addControl(std::unique_ptr<AM_ViewControl>(control), layers, false);
    AM_STD::debugLog("%s%s - %f %f", logPrefix, control->getName(), before, control->getBounds().x);
}

void embedSelection(AM_ViewControl& container) {
    if (AM_ViewControl* const selected = container.getViewMan()->getSelectedControl())
        selected->sendToSelection(&container, AM_Message_PaneEmbedToLayerReply,
                                  static_cast<int>(1u << container.getCurrentLayer()), nullptr);
}

void drawContainerName(AM_ViewControl& container, AM_Context& context) {
    const BoundsClip clip(container, context);
    context.setFont(nullptr);
    context.setFontSize(12);
    context.setColour(AM_ColourValue{0, 0, 0.4f, 0.2f});
    context.renderText(AM_STD::formatText("%s - Layer %d", container.getName(), container.getCurrentLayer() + 1),
                       container.getBounds(), AM_Text_Left, false);
}
