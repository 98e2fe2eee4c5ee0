/*
 * Fills the editor's inspector with the settings of a composite view: a row for each layer, the
 * settings of the current layer, and its effects with their parameters. updateInspector() binds
 * the layer fields and ends in updateEffectFields(), which lays out the effect rows anew because
 * their number depends on the chosen effects. The fields are bound to addresses inside `layers`,
 * so those for the current layer must be bound again when another one is selected.
 * prepareChosenEffects() compares with the types that updateEffectFields() noted last and
 * therefore has to run before it.
 */
#include "editor/core/InspectorField.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/BlendModes.h"
#include "editor/skinning/CompositeNames.h"
#include "editor/skinning/CompositeView.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <algorithm>

// The fields for layers are part of the editor's own skin and known by their names. What a layer needs more than that
// skin has is cloned from the first one of its kind.

namespace {

// These are masks, not layer numbers: 1 is layer 0 and 4 is layer 2.
constexpr unsigned k_ShownRow = 1, k_HiddenRow = 4; // layers of the fields' pane
constexpr float k_BottomMargin = 28;                // GUI units

const ValueNames eyeNames{"*", "-"}; // shown, hidden

// Returns null when neither the control nor the first of its kind exists, so callers test the
// result. A later call finds the clone by its name and doesn't clone again.
AM_ViewControl* findOrClone(AM_ViewMan& viewMan, const std::string& name, const char* firstName) {
    if (AM_ViewControl* const found = viewMan.findControl(name))
        return found;
    AM_ViewControl* const first = viewMan.findControl(firstName);
    AM_ViewControl* const clone = first ? first->cloneControl(false, nullptr, 0, 0) : nullptr;
    if (clone) {
        clone->setName(name);
        clone->setPrototype(nullptr);
    }
    return clone;
}

InspectorField* findField(AM_ViewMan& viewMan, const std::string& name) {
    return dynamic_cast<InspectorField*>(viewMan.findControl(name));
}

/// The fields in a cloned row of the list of layers get names of their own.
void nameFields(AM_ViewControl& row, int number) {
    // Relies on the order of the row's children: the selector is the first and the eye its next
    // sibling. updateInspector() looks both up by the names made here, so the formats must stay
    // the same in both places.
    const std::string selectorName = AM_STD::formatText("*i*Comp_LayerSelector%d", number);
    AM_ViewControl* const selector = row.getFirstChildControl();
    AM_ViewControl* const eye = selector ? selector->getNextControl() : nullptr;
    if (dynamic_cast<InspectorField*>(selector))
        selector->setName(selectorName);
    if (dynamic_cast<InspectorField*>(eye)) {
        eye->setName(AM_STD::formatText("*i*CompLayer_Eye%d", number));
        return;
    }
    AM_STD::debugLog("can't set up next of %s", selectorName);
    if (eye && eye->getControlType())
        AM_STD::debugLog("getControlTypeInfo says %s", eye->getControlType()->typeName);
    else
        AM_STD::debugLog("it's NULL");
}

} // namespace

void AM_CompositeView::updateInspector() {
    AM_ViewControl::updateInspector();
    AM_ViewMan& viewMan = *getViewMan();

    for (int i = 0; i < numLayers; ++i) {
        const std::string rowName = AM_STD::formatText("*i*CompLayer_Pane%d", i + 1);
        // A row is set up once, when it is cloned. Names count from 1 and `layers` from 0, so pane
        // 3 belongs to index 2.
        if (!viewMan.findControl(rowName))
            if (AM_ViewControl* const row = findOrClone(viewMan, rowName, "*i*CompLayer_Pane1")) {
                row->setLayerMask(1u << i); // its own unit of the rack
                nameFields(*row, i + 1);
            }
        if (auto* const selector = findField(viewMan, AM_STD::formatText("*i*Comp_LayerSelector%d", i + 1)))
            selector->bindLayerSelector(this, i);
        if (auto* const eye = findField(viewMan, AM_STD::formatText("*i*CompLayer_Eye%d", i + 1)))
            eye->bindValue(this, {}, &layers[i].hidden, &eyeNames, 0, 1);
    }
    if (AM_ViewControl* const rack = viewMan.findControl("*i*Comp_LayerRack")) {
        // Runs over all possible units, not just numLayers, so that units without a layer are
        // switched off. With three layers, units 0 to 2 are switched on and the named ones from 3
        // upwards off.
        for (int i = 0; i < k_MaxLayers; ++i)
            if (const char* const unit = rack->getLayerName(i))
                rack->receiveMessage(this, AM_Message_ModuleSwitched, i < numLayers, const_cast<char*>(unit));
        rack->redraw();
    }

    Layer& layer = layers[currentLayer];
    if (auto* const field = findField(viewMan, "*i*CompLayerName"))
        field->bindText(this, &layer.name, 31, {});
    // Without names a field has a plain number, as the opacity does. The 5 is CutOut, the last
    // MaskMode.
    const struct {
        const char *name, *label;
        int* value;
        const ValueNames* names;
        int maximum;
    } fields[] = {
        {"*i*CompLayerBlend", "TransferMode", &layer.blendMode, &k_BlendModeNames, k_BlendModeNames.getMaximum()},
        {"*i*CompLayerAlpha", "Alpha", &layer.opacity, nullptr, 100},
        {"*i*CompLayerMask", "Mask", &layer.maskMode, &k_MaskModeNames, 5}};
    for (const auto& [name, label, value, names, maximum] : fields)
        if (auto* const field = findField(viewMan, name))
            field->bindValue(this, label, value, names, 0, maximum);
    updateEffectFields();
}

/// Numbers that belonged to another effect, or to none, would make the layer black.
void AM_CompositeView::prepareChosenEffects() {
    // A type that differs from the noted one was chosen since the fields were last updated. For
    // HSV, applyLayerEffects() turns 50 percent into the factor 0.5 * 2 = 1, which changes
    // nothing.
    for (int slot = 0; slot < k_NumEffects; ++slot)
        if (Effect& effect = layers[currentLayer].effects[slot]; effect.type != inspectedEffects[slot])
            if (effect.type == FX_HSV)
                effect.parameters = {0, 50, 50, 0}; // as it is
}

/// One row for each effect, and below it one for each of its parameters.
void AM_CompositeView::updateEffectFields() {
    AM_ViewMan& viewMan = *getViewMan();
    AM_ViewControl* const first = viewMan.findControl("*i*CompFX1");
    if (!first)
        return;
    // The distance from the first menu to its first parameter gives the height of a row. Both are
    // placed where they were measured, in rows 0 and 1, so repeated updates don't let the rows
    // drift.
    const AM_ViewControl* const firstParameter = viewMan.findControl("*i*CompFX1_P1");
    const float top = first->getBounds().y;
    const float rowHeight = firstParameter ? firstParameter->getBounds().y - top : 0;
    int numRows = 0;
    const auto place = [&](AM_ViewControl& control) {
        control.setLayerMask(k_ShownRow);
        // Moves by the difference to the wanted position, so a control that is already there
        // stays. With top 40 and rows of 14, row 3 is at 82.
        control.moveBy(0, top + static_cast<float>(numRows) * rowHeight - control.getBounds().y);
    };

    for (int slot = 0; slot < k_NumEffects; ++slot) {
        Effect& effect = layers[currentLayer].effects[slot];
        inspectedEffects[slot] = effect.type;
        AM_ViewControl* const menu = findOrClone(viewMan, AM_STD::formatText("*i*CompFX%d", slot + 1), "*i*CompFX1");
        if (auto* const field = dynamic_cast<InspectorField*>(menu)) {
            field->bindValue(this, "FX", &effect.type, &k_EffectNames, 0, k_EffectNames.getMaximum());
            place(*menu);
        }
        ++numRows;
        // The clamp keeps a type outside the list of names from reading beyond the table.
        const auto& names = k_EffectParameters[std::clamp(effect.type, 0, k_EffectNames.getMaximum())];
        for (int i = 0; i < k_NumParameters; ++i) {
            const std::string labelName = AM_STD::formatText("*Label_FX%d_%d", slot + 1, i + 1);
            const std::string fieldName = AM_STD::formatText("*i*CompFX%d_P%d", slot + 1, i + 1);
            // An unused parameter takes no row. Its controls are hidden, not removed, so they are
            // found again when an effect needs them.
            if (i >= std::ssize(names)) {
                for (const std::string& name : {labelName, fieldName})
                    if (AM_ViewControl* const unused = viewMan.findControl(name))
                        unused->setLayerMask(k_HiddenRow);
                continue;
            }
            if (AM_ViewControl* const label = findOrClone(viewMan, labelName, "*Label_FX1_1")) {
                label->setText(names[i]);
                place(*label);
            }
            AM_ViewControl* const value = findOrClone(viewMan, fieldName, "*i*CompFX1_P1");
            if (auto* const field = dynamic_cast<InspectorField*>(value)) {
                field->bindValue(this, "FXP1", &effect.parameters[i], nullptr, 0, 100);
                place(*value);
            }
            // Label and value share a row, so the count rises after both. A first effect with two
            // parameters takes rows 0 to 2, and the next menu goes to row 3.
            ++numRows;
        }
    }

    AM_ViewControl* const pane = first->getParentControl();
    if (!pane)
        return;
    const AM_Rect& box = pane->getBounds();
    pane->redraw();
    // The last row begins numRows - 1 rows below the first, and the margin leaves room for it.
    // Four effects without parameters, rows of 14 and a first row 20 below the pane's top give 3 *
    // 14 + 20 + 28 = 90.
    pane->setBounds(
        {box.x, box.y, box.width, static_cast<float>(numRows - 1) * rowHeight + top - box.y + k_BottomMargin});
    if (pane->isVisible(false)) // rows have changed their layers
        pane->show();
}
