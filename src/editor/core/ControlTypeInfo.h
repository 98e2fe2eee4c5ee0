#pragma once

#include <cstdint>
#include <memory>
#include <span>

class AM_Graphic;
class AM_ViewControl;
class AM_ViewMan;
struct AM_Rect;

/// Where the label of a new control stands, as AM_Rect::alignTo counts places.
constexpr uint32_t k_LabelPlaces = 0x3F00;
constexpr uint32_t k_LabelBelow = 0x1700;     // centred
constexpr uint32_t k_LabelBelowLeft = 0x1100; // from the left edge on

/// What skins call a class of controls, and how one is made. One record a class, beside its code.
struct AM_ControlTypeInfo {
    const char* typeName;
    float defaultWidth, defaultHeight;
    uint32_t labelFlags; // a new control gets a label with its name at this place, with 0 none
    std::unique_ptr<AM_ViewControl> (*create)(AM_ViewMan* viewMan, const AM_Rect& bounds);
};

/// The factory of a class whose constructor takes the view manager and the bounds.
template <class Control> std::unique_ptr<AM_ViewControl> createControlOf(AM_ViewMan* viewMan, const AM_Rect& bounds) {
    return std::make_unique<Control>(viewMan, bounds);
}

/// What skins call a graphic that is drawn from numbers.
struct AM_GraphicTypeInfo {
    const char* typeName;
    std::unique_ptr<AM_Graphic> (*create)(AM_ViewMan* viewMan, int themeIndex);
};

/// All that a skin can name: handed to the view manager, so that nothing registers itself.
struct EditorTypes {
    std::span<const AM_ControlTypeInfo* const> controls;
    std::span<const AM_GraphicTypeInfo> graphics;
};
