#pragma once

#include "editor/graphics/ControlRef.h"
#include "editor/graphics/Graphic.h"

class AM_CompositeView;

/// What a composite view has composed, for other controls to show. Empty without a view.
class AM_CompositeGraphic final : public AM_Graphic {
public:
    using AM_Graphic::AM_Graphic;

    const char* getTypeName() const override { return "comp"; }
    void draw(AM_Context& context, const AM_Rect& rect, float value, float angle, float opacity, AM_Colour* colour,
              AM_Colour* secondColour) override;

    /// The view that it had before lets go of it. Null: none.
    void setView(AM_CompositeView* newView);

private:
    ControlRef<AM_CompositeView> view;
};
