/*
 * Paints the image of a composite view into whatever area it is given; on a change of view the old
 * one lets go first.
 */
#include "editor/skinning/CompositeGraphic.h"

#include "editor/graphics/Context.h"
#include "editor/skinning/CompositeView.h"

void AM_CompositeGraphic::setView(AM_CompositeView* newView) {
    if (view && view.get() != newView)
        view->detachCompositeGraphic();
    view = newView;
}

void AM_CompositeGraphic::draw(AM_Context& context, const AM_Rect& rect, float, float, float, AM_Colour*, AM_Colour*) {
    if (view)
        view->getImage().drawContext(context, rect, 0);
}
