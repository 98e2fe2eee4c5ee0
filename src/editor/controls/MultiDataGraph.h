#pragma once

#include "editor/controls/DataGraph.h"

/// A data graph whose oscilloscope is a ring that the engine writes round and round.
class AM_View_MultiDataGraph final : public AM_View_DataGraph {
public:
    AM_View_MultiDataGraph(AM_ViewMan* viewMan, const AM_Rect& bounds)
        : AM_View_DataGraph(viewMan, bounds, "MultiDataGraph") {}

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }

private:
    std::vector<uint8_t> readSamples() const override;
};
