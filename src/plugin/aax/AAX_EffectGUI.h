/*
 * Declares the view for AAX hosts, which owns the open editor and keeps a second, typed pointer to
 * the view interface inside it.
 */
#pragma once

#include "platform/aax/abi.h"

#include <memory>

class AM_AAX_ViewInterface;
class OpenEditor;

/// The editor that AAX hosts get.
class AM_AAX_EffectGUI_Win final : public aax::AAX_CEffectGUI {
public:
    AM_AAX_EffectGUI_Win();
    ~AM_AAX_EffectGUI_Win() override;

    void CreateViewContents() override;
    void CreateViewContainer() override;
    void DeleteViewContainer() override;
    aax::Result GetViewSize(aax::AAX_Point& size) const override;
    aax::Result ParameterUpdated(const char* id) override;

    OpenEditor* getEditor() const { return editor.get(); }

private:
    // Not to be deleted here, and null while no editor is open.
    AM_AAX_ViewInterface* viewInterface = nullptr; // the open editor's
    std::unique_ptr<OpenEditor> editor;
};
