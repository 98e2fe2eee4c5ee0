#include "editor/core/ViewMan.h"

#include "bridge/ViewInterface.h"
#include "editor/core/ProductLinks.h"
#include "editor/core/Undo.h"
#include "editor/core/ViewControl.h"
#include "editor/graphics/Colour.h"
#include "foundation/Log.h"
#include "storage/FileObject.h"

#include <algorithm>
#include <map>

static constexpr struct {
    const char* name;
    uint32_t rgba;
} k_Palette[] = {
    {"black", 0x000000FF},       {"white", 0xFFFFFFFF},       {"grey", 0x7F7F7FFF},      {"red", 0xFF0000FF},
    {"green", 0x00FF00FF},       {"blue", 0x0000FFFF},        {"yellow", 0xFFFF00FF},    {"orange", 0xFF8800FF},
    {"trans white", 0xFFFFFF80}, {"trans black", 0x00000080}, {"trans red", 0xFF000080}, {"trans green", 0x00FF0080},
    {"trans blue", 0x0000FF80},  {"trans grey", 0x7F7F7F80},  {"invisible", 0x00000000}, {"grey20", 0x202020FF},
    {"grey40", 0x404040FF},      {"grey60", 0x606060FF},      {"greyA0", 0xA0A0A0FF},    {"greyC0", 0xC0C0C0FF},
};

// Skins hold these.
static constexpr struct {
    const char* name;
    uint32_t rgba;
} k_SkinColours[] = {
    {"WireC1", 0xFF8800FF},   {"WireC2", 0x8080FFFF}, {"WireC3", 0xFF0000FF},
    {"WireC4", 0xFFFF00FF},   {"WireC5", 0x60FF60FF}, {"WireC6", 0xAFAFAFFF},
    {"CC unset", 0x00FF003F}, {"CC set", 0x00FF005F}, {"CC select", 0x00FF00FF},
};

// In colours of the palette: those of a skin stay as they are.
static constexpr const char k_MessagePane[] =
    "CONTROL type='Pane' name='MsgPane' bounds='0.00 0.00 600.00 400.00' parent='root' layerMask='ffffffff'\n"
    "PROPERTY control='MsgPane' name='colours' id='0' value='greyC0'\n"
    "PROPERTY control='MsgPane' name='colours' id='1' value='black'\n"
    "PROPERTY control='MsgPane' name='colours' id='2' value='none'\n"
    "PROPERTY control='MsgPane' name='colours' id='3' value='none'\n"
    "PROPERTY control='MsgPane' name='layer' id='0' value='Layer 1'\n"
    "CONTROL type='Label' name='Message3' bounds='000.00 000.00 600.00 100.00' parent='MsgPane' layerMask='ffffffff'\n"
    "CONTROL type='Label' name='Message' bounds='000.00 100.00 600.00 100.00' parent='MsgPane' layerMask='ffffffff'\n"
    "CONTROL type='Label' name='Message2' bounds='000.00 200.00 600.00 100.00' parent='MsgPane' layerMask='ffffffff'\n";

void AM_ViewMan::createBuiltInColours() {
    for (const auto& row : k_Palette) {
        auto colour = std::make_unique<AM_Colour>(this, row.name, row.rgba);
        colour->setStateFlags(true, true, false);
        addColour(std::move(colour));
    }
    for (const auto& row : k_SkinColours)
        addColour(std::make_unique<AM_Colour>(this, row.name, row.rgba));

    registerValueToString(std::make_unique<AM_ValueToStringObject>("generic"));
    registerValueToString(std::make_unique<AM_RatioValueToStringObject>("ratio"));
    registerValueToString(std::make_unique<AM_HertzValueToStringObject>("hertz"));
    registerValueToString(std::make_unique<AM_MsecValueToStringObject>("msec"));
    registerValueToString(std::make_unique<AM_PercentValueToStringObject>("percent"));
    registerValueToString(std::make_unique<AM_MixValueToStringObject>("mix"));
    registerValueToString(std::make_unique<AM_BalanceValueToStringObject>("balance"));
    registerValueToString(std::make_unique<AM_DBValueToStringObject>("dbval"));
    registerValueToString(std::make_unique<AM_IpsValueToStringObject>("ips"));
    registerValueToString(std::make_unique<AM_BtnValueToStringObject>("onoff", "Off", "On"));
    registerValueToString(std::make_unique<AM_EmptyValueToStringObject>("empty"));
    registerValueToString(std::make_unique<AM_BtnValueToStringObject>("onetwo", "1", "2"));
    registerValueToString(std::make_unique<AM_BtnValueToStringObject>("bipolarUnipolar", "Bipolar", "Unipolar"));
}

void AM_ViewMan::showBuiltInMessagePane(std::string_view message, bool centre) {
    static constexpr float k_Width = 600, k_Height = 400;
    parseSetup(k_MessagePane, false);
    const std::string missingFolder = getMissingDataFolder();
    const std::string help = !missingFolder.empty() ? "Missing folder: " + missingFolder
                             : *k_SupportAddress
                                 ? AM_STD::formatText("Please contact our support: %s", k_SupportAddress)
                                 : "Please contact our support.";
    const std::pair<const char*, std::string> texts[] = {
        {"Message", message.empty() ? "unspecified error" : std::string(message)},
        {"Message2", help},
        {"Message3", getSkinBaseName()},
    };
    for (const auto& [name, text] : texts)
        if (AM_ViewControl* const label = findControl(name)) {
            label->setProperty("colours", 0, "none");
            label->setProperty("colours", 1, "black");
            label->setProperty("labeltext", 0, text.c_str());
            label->setProperty("displayTextSize", 0, "20");
        }
    AM_ViewControl* const pane = findControl("MsgPane");
    if (pane && centre) {
        const AM_Rect around = getBounds();
        pane->moveBy((around.width - k_Width) / 2, (around.height - k_Height) / 2, false, false);
    }
}

/// Controls in rows for the parameters of a module that no skin shows.
void AM_ViewMan::createGenericControls(AM_ViewControl* parent, int moduleIndex) {
    static constexpr float k_Margin = 12;
    const AM_Rect around = parent->getBounds();
    float x = k_Margin, y = k_Margin, tallest = 0;
    std::map<std::string_view, AM_ViewControl*> lastOfType;

    for (int i = 0; i < viewInterface.getNumParameters(); ++i) {
        const AM_ParamInfo* const parameter = viewInterface.getParameterInfo(i, false);
        if (!parameter || parameter->has(AM_ParamFlag_Hidden) || parameter->moduleIndex != moduleIndex)
            continue;
        AM_STD::debugLog("Parameter %s", parameter->shortName);
        const int kind = parameter->kind();
        if (kind != AM_Param_Integer && kind != AM_Param_Continuous && kind != AM_Param_XYAxis)
            continue;
        const bool isSwitch = kind == AM_Param_Integer && parameter->minValue == 0 && parameter->maxValue == 1;
        const std::string_view typeName = isSwitch ? "Button On-Off" : kind == AM_Param_Integer ? "Display" : "Knob";

        std::unique_ptr<AM_ViewControl> created = createControl(typeName);
        if (!created)
            continue;
        AM_Rect bounds = created->getBounds();
        if (x + bounds.width > around.width - k_Margin && x > k_Margin) {
            x = k_Margin;
            y += tallest + 2 * k_Margin;
            tallest = 0;
        }
        // The first of a kind is the pattern for the others.
        AM_ViewControl*& last = lastOfType[typeName];
        AM_ViewControl* control = last ? last->cloneControl(false, parent, 0, 0) : nullptr;
        if (!control) {
            created->setFreeName(created->getName());
            control = parent->addControl(std::move(created), ~0u, true);
            if (const AM_ControlTypeInfo* type = control->getControlType(); type && (type->labelFlags & k_LabelPlaces))
                control->addLabel(type->labelFlags);
        }
        control->moveTo({around.x + x, around.y + y});
        last = control;
        control->connectParameterPort(0, parameter);
        control->setEditMode(editMode);
        control->show();
        if (editorEnabled)
            addUndoObject(std::make_unique<CreateUndo>(*control, "create control"));
        tallest = std::max(tallest, bounds.height);
        x += bounds.width + k_Margin;
    }
}
