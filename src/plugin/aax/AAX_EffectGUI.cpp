/*
 * Ties the host's view calls to the editor. CreateViewContainer makes the view interface, hands it
 * to a new OpenEditor that owns it, and keeps a plain pointer to it; DeleteViewContainer drops
 * both. A parameter change from the host only leaves a mark in that interface.
 */
#include "plugin/aax/AAX_EffectGUI.h"

#include "editor/core/ViewControl.h"
#include "editor/core/ViewMan.h"
#include "foundation/Log.h"
#include "foundation/LogExceptions.h"
#include "plugin/OpenEditor.h"
#include "plugin/aax/AAX_ViewInterface.h"
#include "plugin/aax/CustomData.h"

#include <cmath>

using namespace aax;
using AM_STD::debugLog;

AM_AAX_EffectGUI_Win::AM_AAX_EffectGUI_Win() = default;

AM_AAX_EffectGUI_Win::~AM_AAX_EffectGUI_Win() {
    debugLog("~AM_AAX_EffectGUI_Win");
}

void AM_AAX_EffectGUI_Win::CreateViewContents() {
    debugLog("Hello CreateViewContents");
}

void AM_AAX_EffectGUI_Win::CreateViewContainer() {
    AM_STD::logExceptions([&] {
        AM_ASSERT(getViewContainer() && getViewContainer()->getType() == AAX_IViewContainer::typeWindow);
        DeleteViewContainer(); // the data model knows one editor at a time
        auto newInterface = std::make_unique<AM_AAX_ViewInterface>(*this);
        // Taken before the move, which leaves newInterface empty.
        AM_AAX_ViewInterface* const created = newInterface.get();
        editor = std::make_unique<OpenEditor>(std::move(newInterface), getViewContainer()->getWindow());
        // Set only once the editor stands: if its constructor throws, the pointer stays null.
        viewInterface = created;
        // The height goes first in an AAX_Point, here and in GetViewSize.
        getViewContainer()->SetViewSize(
            {static_cast<float>(editor->getHeight()), static_cast<float>(editor->getWidth())});
        viewInterface->presentPresetChanged();
    });
}

void AM_AAX_EffectGUI_Win::DeleteViewContainer() {
    debugLog("/AM_AAX_EffectGUI_Win::DeleteViewContainer");
    // Cleared first, so that a ParameterUpdated while the editor is being deleted finds nothing to
    // mark.
    viewInterface = nullptr;
    editor.reset();
    debugLog("/AM_AAX_EffectGUI_Win::DeleteViewContainer");
}

Result AM_AAX_EffectGUI_Win::GetViewSize(AAX_Point& size) const {
    debugLog("AM_AAX_EffectGUI_Win::GetViewSize (AAX_Point * oViewSize ) const");
    size = {300, 300};
    if (editor) {
        const AM_ViewMan& viewMan = editor->getViewMan();
        const AM_Rect& bounds = viewMan.getRootControl()->getBounds();
        // The root's bounds are unscaled: a height of 460 at scale 1.5 is reported as 690.
        const float scale = viewMan.getGuiScale();
        size = {std::floor(scale * bounds.height), std::floor(scale * bounds.width)};
    }
    return ok;
}

/// The editor shows it on its next tick.
Result AM_AAX_EffectGUI_Win::ParameterUpdated(const char* id) {
    // The host's id leads to an automation index, but marks go by ParamID.
    const AM_ParamInfo* const info =
        viewInterface ? viewInterface->getParameterInfo(fromParameterId(id), true) : nullptr;
    if (info && info->kind() != AM_Param_Meter && !info->has(AM_ParamFlag_NotResent))
        viewInterface->getMarks().markParameter(info->ParamID);
    return ok;
}
