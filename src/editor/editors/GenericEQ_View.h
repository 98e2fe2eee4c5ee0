/*
 * An EqEditor that supplies the drawing, the handle places and the list of modes, while the base
 * class keeps the port values. The current mode is held as bandTypes and bandCount, which
 * useFilterTypes changes together.
 */
#pragma once

#include "editor/editors/EqEditor.h"

#include <array>

/// An equaliser of up to eight bands in any size. The texts of its mode parameter say which bands there are.
class AM_View_GenericEQ_View final : public EqEditor {
public:
    AM_View_GenericEQ_View(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    void timer() override;
    void draw(AM_Context& context) override;
    void boundsChanged() override;
    void getProperties(PropertyRows& rows) override;

    // --- Modes
    void initializeFilterConfigurations();
    void switchEqMode(int id);
    int getNumBands() const override { return bandCount; }

private:
    // The handle colours and their enum in the source file are written out for 8 bands and have to
    // change with this number.
    static constexpr int k_NumBands = 8;

    /// The bands of one value of the mode parameter.
    struct FilterConfiguration {
        int id;
        // Refers to types kept elsewhere; nothing is copied.
        std::span<const EQFilterType> filterTypes;
    };

    void addFilterConfigurationForName(int id, const std::string& name);
    void useFilterTypes(std::span<const EQFilterType> types);
    AM_Rect getHandleRect(int band) const override;
    AM_Rect getGainHandleRect() const override;
    void resetToModulation() override;
    void addModes(ControlMenu& menu) override;

    std::span<const EQFilterType> getBandTypes() const { return {bandTypes.data(), static_cast<size_t>(bandCount)}; }
    float getBaseline() const;
    void drawValueCurve(AM_Context& context);
    void drawMeterCurve(AM_Context& context);
    void drawHandle(AM_Context& context, int band);
    void drawGainHandle(AM_Context& context);
    void drawLine(AM_Context& context);

    std::vector<FilterConfiguration> filterConfigurations;
    bool isFilterConfigurationInitialized = false;
    // -1 until the first switch, so that the first id is not taken for the current one.
    int currentModeId = -1;
    std::array<EQFilterType, k_NumBands> bandTypes{};
    int bandCount = 0;

    // curve holds the sum and is used for both lines in turn; bandCurve holds one band at a time.
    EqCurve curve, bandCurve;
    // A member so that its memory is used again from band to band and frame to frame.
    std::vector<AM_Vec2> fillPoints;
    float meterLineWidth = 1, fillEQAlpha = 0.25f;
};
