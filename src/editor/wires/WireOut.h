#pragma once

#include "editor/core/ViewControl.h"
#include "editor/wires/WirePath.h"

#include <memory>

struct WireDesk;

/// The plug at a modulation source: wires are dragged out of it to inputs. With the secondary button all its wires move
/// to another source, or go.
class AM_View_WireOut final : public AM_ViewControl {
public:
    AM_View_WireOut(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

    void setWireColour(AM_Colour* colour); // of the wire being handled
    AM_Colour* getWireColour() const;

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void buildContextMenu(ControlMenu& menu) override;

    void draw(AM_Context& context) override;
    void drawDisplayPass(AM_Context& context, const AM_Rect& area) override;
    AM_Rect getDisplayBounds() const override;
    void boundsChanged() override;

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    void updateWirePath(AM_Point end);

    const std::shared_ptr<WireDesk> desk;
    bool menuDrag = false;
    AM_Point dragStart = {}, dragEnd = {};
    WirePath path; // of the wire being dragged
    int colourIndex = 0;
    ControlRef<AM_Colour> wireColour; // of the wire being handled, whatever the skin says
};

/// How both kinds of plugs look.
void drawWirePlug(AM_ViewControl& plug, AM_Context& context);
