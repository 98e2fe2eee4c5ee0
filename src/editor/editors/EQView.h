#pragma once

#include "editor/editors/EqEditor.h"

/// An equaliser with a fixed number of bands, drawn in one size. What its bands do follows from its mode.
class FixedEqView : public EqEditor {
public:
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void draw(AM_Context& context) override;

protected:
    using EqEditor::EqEditor;

    AM_Rect getHandleRect(int band) const override;
    AM_Rect getGainHandleRect() const override;

    int eqMode = 0;

private:
    void drawCurve(AM_Context& context, bool isModulated);

    EqCurve curve;
};

/// Low shelf, two mids, high shelf; or the same bands as peaks or filters.
class AM_View_EQView final : public FixedEqView {
public:
    AM_View_EQView(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

private:
    void addModes(ControlMenu& menu) override;
};

/// Low shelf, four mids, high shelf.
class AM_View_EQ6_View final : public FixedEqView {
public:
    AM_View_EQ6_View(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

private:
    void addModes(ControlMenu& menu) override;
};
