/*
 * Supplies the data graph with samples unrolled from the engine's ring, or with an empty list
 * while the port yields no ring record.
 */
#include "editor/controls/MultiDataGraph.h"

const AM_ControlTypeInfo AM_View_MultiDataGraph::typeInfo = {"MultiDataGraph", 128, 128, 0,
                                                             createControlOf<AM_View_MultiDataGraph>};

std::vector<uint8_t> AM_View_MultiDataGraph::readSamples() const {
    const std::optional<GraphSampleRing> ring = readPort(k_SamplePort).record<GraphSampleRing>();
    return ring ? readRing(*ring) : std::vector<uint8_t>();
}
