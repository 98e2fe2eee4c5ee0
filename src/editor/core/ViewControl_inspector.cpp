#include "editor/core/InspectorField.h"
#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "editor/graphics/Colour.h"
#include "foundation/Format.h"
#include "foundation/Log.h"

#include <algorithm>

// The inspector is part of the editor's own skin. Its controls are known by their names: in a section's pane stands one
// row for each thing that can be edited; the rider is what moves when a section grows or closes.

namespace {

constexpr float k_RowHeight = 20;                   // GUI units
constexpr unsigned k_ShownRow = 1, k_HiddenRow = 4; // layers of a section's pane
constexpr std::string_view k_ClosedLayer = "-";     // the layer of a section's pane that takes its height away

/// One section of the inspector.
class Section {
public:
    Section(AM_ViewMan& viewMan, const char* rowName, const char* cloneText)
        : viewMan(viewMan), rowName(rowName), cloneText(cloneText) {}

    AM_ViewControl* find(const char* format, int number) const {
        return viewMan.findControl(AM_STD::formatText(format, number));
    }

    /// The row in this place, from 0. A missing one is cloned from the one before, or from `first`.
    AM_ViewControl* getRow(int index, AM_ViewControl* first = nullptr) const {
        if (AM_ViewControl* const row = find(rowName, index + 1))
            return row;
        AM_ViewControl* const before = index > 0 ? find(rowName, index) : first;
        return before ? clone(*before, AM_STD::formatText(rowName, index + 1)) : nullptr;
    }

    AM_ViewControl* clone(AM_ViewControl& row, const std::string& name) const {
        AM_STD::debugLog(cloneText);
        AM_ViewControl* const added = row.cloneControl(false, nullptr, 0, k_RowHeight);
        if (added) {
            added->setName(name);
            added->setPrototype(nullptr);
        }
        return added;
    }

    /// Rows behind the last one that is used.
    void hideFrom(int index, int limit) const {
        for (AM_ViewControl* row; index < limit && (row = find(rowName, index + 1)); ++index)
            if (auto* const field = dynamic_cast<InspectorField*>(row)) {
                field->unbind();
                row->setLayerMask(k_HiddenRow);
            }
    }

    void size(const char* riderName, const char* paneName, int numRows) const {
        AM_ViewControl* const rider = viewMan.findControl(riderName);
        AM_ViewControl* const pane = viewMan.findControl(paneName);
        AM_STD::debugLog("sizeInsopector inPane %s", pane ? pane->getName() : "NULL");
        if (!rider)
            AM_STD::debugLog("Rider NULL");
        if (!rider || !pane)
            return;
        const float height = k_RowHeight * static_cast<float>(numRows);
        const char* const layer = pane->getLayerName(pane->getCurrentLayer());
        const bool isOpen = !layer || layer != k_ClosedLayer;
        AM_Rect box = rider->getBounds();
        pane->moveBy(0, box.y + k_RowHeight - pane->getBounds().y);
        pane->setBounds({pane->getBounds().x, pane->getBounds().y, pane->getBounds().width, height});
        box.height = k_RowHeight + (isOpen ? height : 0);
        rider->setBounds(box);
        if (pane->isVisible(false)) // rows have changed their layers
            pane->show();
    }

private:
    AM_ViewMan& viewMan;
    const char* rowName;
    const char* cloneText;
};

/// Fills a section with a row for each slot or port of a control.
template <class Bind> int fill(const Section& section, int count, int limit, const Bind& bind) {
    int numRows = 0;
    for (; numRows < std::min(count, limit); ++numRows) {
        AM_ViewControl* const row = section.getRow(numRows);
        auto* const field = dynamic_cast<InspectorField*>(row);
        if (!field)
            break;
        bind(*field, numRows);
        row->setLayerMask(k_ShownRow);
    }
    section.hideFrom(numRows, limit);
    return numRows;
}

/// What the inspector shows of a control's rows: each member once, whatever names it has. Lists have their own menus,
/// and old names are only read.
PropertyRows getShownRows(AM_ViewControl& control) {
    PropertyRows rows, shown;
    control.getProperties(rows);
    for (const AM_ControlPropertyDesc& row : rows) {
        const bool isKnown = row.member && std::any_of(shown.begin(), shown.end(),
                                                       [&](const auto& each) { return each.member == row.member; });
        if (!isKnown && !row.line.isEntry && row.line.written != SkinLine::Never)
            shown.push_back(row);
    }
    return shown;
}

} // namespace

void AM_ViewControl::updateInspector() {
    constexpr int k_MaxSlots = 32, k_MaxPorts = 64, k_MaxProperties = 100;

    AM_STD::debugLog("COLOURS");
    const Section colourRows(*viewMan, "*i*CtrlColour%d", "creating clone!");
    const Section swatches(*viewMan, "*i*Ctrl_Co%d", "creating clone!");
    const int numColours = fill(colourRows, getNumColours(), k_MaxSlots, [&](InspectorField& field, int slot) {
        field.bindColourSlot(this, slot);
        if (AM_ViewControl* const swatch = swatches.getRow(slot)) {
            swatch->setLayerMask(k_ShownRow);
            swatch->receiveMessage(this, AM_Message_ColourViewSelectColour, slot, getColour(slot));
        }
    });
    AM_ViewControl* swatch;
    for (int slot = numColours; slot < k_MaxSlots && (swatch = swatches.find("*i*Ctrl_Co%d", slot + 1)); ++slot) {
        swatch->setLayerMask(k_HiddenRow);
        swatch->receiveMessage(this, AM_Message_ColourViewSelectColour, slot, nullptr);
    }
    colourRows.size("*i*ColoursRider", "*i*CtrlColours", numColours);
    AM_STD::debugLog("/COLOURS");

    const Section graphicRows(*viewMan, "*i*CtrlGraphic%d", "creating clone for graphics!");
    const int numGraphics = fill(graphicRows, getNumGraphics(), k_MaxSlots,
                                 [&](InspectorField& field, int slot) { field.bindGraphicSlot(this, slot); });
    graphicRows.size("*i*GraphicsRider", "*i*CtrlGraphics", numGraphics);

    const Section portRows(*viewMan, "*i*CtrlParam%d", "creating clone!");
    const int numPorts = fill(portRows, getNumPorts(), k_MaxPorts,
                              [&](InspectorField& field, int port) { field.bindParameterPort(this, port); });
    portRows.size("*i*ParamsRider", "*i*CtrlParams", numPorts);

    AM_ViewControl* const nameRow = viewMan->findControl("*i*CtrlName");
    const Section propertyRows(*viewMan, "*i*CtrlProperty%d", "creating clone for props!");
    int numProperties = 0;
    if (auto* const field = dynamic_cast<InspectorField*>(nameRow)) {
        field->bindName(this);
        const PropertyRows rows = getShownRows(*this);
        if (!rows.empty())
            propertyRows.getRow(0, nameRow);
        numProperties = fill(propertyRows, static_cast<int>(rows.size()), k_MaxProperties,
                             [&](InspectorField& each, int index) { each.bindProperty(this, rows[index]); });
    }
    propertyRows.size("*i*CtrlRider", "*i*CtrlProps", numProperties + (nameRow ? 1 : 0));
}
