#pragma once

#include <string>
#include <string_view>

class AM_Colour;
class AM_ViewControl;
class ValueNames;
struct AM_ControlPropertyDesc;

/// A field of the skin editor that shows one thing of a control and changes it. Whoever has something to edit finds
/// one by its name in the editor's own skin and binds it:
///
///     if (auto* const field = dynamic_cast<InspectorField*>(viewMan.findControl("*i*GridMenu")))
///         field->bindValue(this, "Grid px", &gridSize, nullptr, 8, 32);
///
/// What the pointers lead to lives as long as the owner: a field without one is unbound. After each change the owner
/// gets AM_Message_FieldEdited. Labels are the field's caption; an empty one leaves it as it is.
class InspectorField {
public:
    /// A range from 0 to 1 is a switch; names make a menu.
    virtual void bindValue(AM_ViewControl* owner, std::string_view label, int* value, const ValueNames* names,
                           int minimum, int maximum) = 0;
    virtual void bindText(AM_ViewControl* owner, std::string* text, int maxBytes, std::string_view label) = 0;
    virtual void bindProperty(AM_ViewControl* owner, const AM_ControlPropertyDesc& property) = 0;
    virtual void bindName(AM_ViewControl* control) = 0;

    virtual void bindColourSlot(AM_ViewControl* control, int slot) = 0;
    virtual void bindGraphicSlot(AM_ViewControl* control, int slot) = 0;
    virtual void bindParameterPort(AM_ViewControl* control, int port) = 0;

    /// A press selects the layer of a pane or a composite view.
    virtual void bindLayerSelector(AM_ViewControl* layered, int layer) = 0;
    /// Channels: 0 red, 1 green, 2 blue, 3 alpha, 4 where a gradient has the colour.
    virtual void bindColourChannel(AM_ViewControl* owner, AM_Colour* colour, int channel) = 0;
    virtual void unbind() = 0;

protected:
    ~InspectorField() = default;
};
