/*
 * Checks how graphs turn raw data into lines, first in the plain functions and then in controls
 * inside an editor. Sample pictures, rings, blocks of curves and spectra are traced into a
 * GraphTrace, whose points and count are compared with numbers worked out by hand. A
 * SpectrumAnalyser keeps its held peaks and the end of its axis between calls, so tests that look
 * at those reuse one object. The tests of the control feed a parameter's bytes through the
 * fixture, wait some ticks and read pixels, traces or the count of painted pixels.
 */
#include "editor/controls/DataGraph.h"
#include "editor/core/MenuView.h"
#include "editor/core/Overlay.h"
#include "support/EditorFixture.h"

#include <boost/test/unit_test.hpp>

#include <cstring>
#include <memory>
#include <vector>

namespace {

// A head with the two counts, then the bare floats. The counts are not compared with the number of
// values, so that a test can build a block whose head promises more than follows.
std::string makeCurves(int curves, int points, const std::vector<float>& values) {
    const GraphCurveBlock head{curves, points};
    std::string block(reinterpret_cast<const char*>(&head), sizeof(head));
    return block.append(reinterpret_cast<const char*>(values.data()), values.size() * sizeof(float));
}

/// A tone of this amplitude in one bin, otherwise silence.
std::unique_ptr<GraphSpectrum> makeTone(int bin, float amplitude, float rate = 44100) {
    auto spectrum = std::make_unique<GraphSpectrum>();
    spectrum->length = 2048;
    spectrum->sampleRate = rate;
    // The amplitude is scaled by the length of the transform, so that amplitude 1 comes out as 0
    // dB.
    spectrum->real[bin] = amplitude * 2048;
    return spectrum;
}

constexpr GraphSize k_Size{300, 129};

} // namespace

BOOST_AUTO_TEST_SUITE(Graphs)

BOOST_AUTO_TEST_CASE(samples_run_from_edge_to_edge) {
    GraphSamples samples{};
    samples.back() = 255;
    GraphTrace trace;
    // The trace keeps 2 units free on the left and right: 512 samples run from 2 to 102 in a width
    // of 104. Sample 0 lies on the lower edge and 255 on the upper one.
    traceSamples(trace, samples, {104, 50});
    BOOST_REQUIRE(trace.count == 512);
    BOOST_TEST((trace.points[0] == AM_Vec2{2, 50}));
    BOOST_TEST(std::fabs(trace.points[511].x - 102) < 0.001f);
    BOOST_TEST(trace.points[511].y == 0);
}

BOOST_AUTO_TEST_CASE(a_ring_is_read_from_its_start_whatever_that_says) {
    const std::vector<uint8_t> memory = {1, 2, 3, 4, 5};
    using Samples = std::vector<uint8_t>;
    const auto read = [&](const uint8_t* samples, uint32_t length, uint32_t start) {
        return readRing({0, length, 0, samples, 0, start});
    };
    BOOST_TEST(read(memory.data(), 5, 3) == Samples({4, 5, 1, 2, 3}));
    BOOST_TEST(read(memory.data(), 5, 5) == Samples({1, 2, 3, 4, 5}));
    // The start counts on without being wrapped and may exceed a signed 32-bit number. 4000000001
    // modulo 5 is 1, so reading begins at the second byte.
    BOOST_TEST(read(memory.data(), 5, 4000000001u) == Samples({2, 3, 4, 5, 1}));
    BOOST_TEST(read(memory.data(), 0, 3).empty());
    BOOST_TEST(read(nullptr, 5, 0).empty());
    const Samples large(5000, 7);
    // However long the ring is, no more than 1024 samples are read.
    BOOST_TEST(read(large.data(), 5000, 4999).size() == 1024);
}

BOOST_AUTO_TEST_CASE(curves_follow_each_other_and_have_a_split) {
    GraphTrace trace;
    // The result is the number of points in one curve, while the trace holds all curves one after
    // the other. Half a unit stays free at each edge, so value 0 lies at 50.5 and value 1 at 0.5
    // in a height of 51. The split of 0.5 falls on the middle of three points, index 1.
    BOOST_TEST(traceCurves(trace, makeCurves(2, 3, {0, 0.5f, 1, 1, 1, 0}), 0.5f, {101, 51}) == 3);
    BOOST_REQUIRE(trace.count == 6);
    BOOST_TEST(trace.split == 1);
    BOOST_TEST((trace.points[0] == AM_Vec2{0.5f, 50.5f}));
    BOOST_TEST((trace.points[2] == AM_Vec2{100.5f, 0.5f}));
    BOOST_TEST((trace.points[3] == AM_Vec2{0.5f, 0.5f}));

    trace.clear();
    // One point has no distance to a next one, and dividing the width by the number of points
    // minus one would divide by zero. It stays at the left edge.
    BOOST_TEST(traceCurves(trace, makeCurves(2, 1, {0, 1}), 0, {101, 51}) == 1);
    BOOST_TEST(trace.points[1].x == 0.5f);
    trace.clear();
    traceCurves(trace, makeCurves(3, 1000, std::vector<float>(3000)), 0, {101, 51});
    BOOST_TEST(trace.count == 1024);
}

/// Other blocks of bytes can be connected, too.
BOOST_AUTO_TEST_CASE(what_is_no_block_of_curves_draws_nothing) {
    // The heads are wrong in different ways. Seven bytes are too few for two counts; -1 times -1
    // is 1 and would match the single value; 65536 times 65536 is 0 in 32 bits and would pass a
    // check of the product; the last block promises three values and has two.
    GraphTrace trace;
    for (const std::string& block :
         {std::string(), std::string(7, 1), std::string(512, '\x7F'), makeCurves(-1, -1, {1}), makeCurves(0, 5, {}),
          makeCurves(65536, 65536, {1}), makeCurves(1, 3, {1, 1})})
        BOOST_TEST(traceCurves(trace, block, 0.5f, {101, 51}) == 0);
    BOOST_TEST(trace.count == 0);
}

BOOST_AUTO_TEST_CASE(a_spectrum_has_its_peak_at_the_tones_frequency) {
    for (const int bin : {20, 300}) {
        SpectrumAnalyser analyser;
        GraphTrace trace;
        // A scale of 48 dB that begins at -24 has 0 dB in its middle. With 120 units for it and
        // its top at -9, that is -9 + 60 = 51.
        analyser.analyse(trace, makeTone(bin, 1).get(), k_Size, -24, 48);
        BOOST_REQUIRE(trace.count == 301);
        BOOST_TEST((trace.points[0] == trace.points[1]));
        const auto peak = std::min_element(trace.points.begin() + 1, trace.points.begin() + trace.count,
                                           [](AM_Vec2 a, AM_Vec2 b) { return a.y < b.y; });
        // The axis is logarithmic from 50 to 21000 Hz. Bin 20 is 20 * 44100 / 2048, about 431 Hz,
        // which gives column 107 of 300.
        const double expected = 300 * std::log(bin * 44100 / 2048. / 50) / std::log(21000 / 50.);
        BOOST_TEST(std::fabs(peak->x - expected) < 2, peak->x << " instead of " << expected);
        // 0 dB: 120 units are 48 dB, and the scale begins 9 units above the upper edge.
        BOOST_TEST(std::fabs(peak->y - 51) < 1, peak->y);
    }
}

BOOST_AUTO_TEST_CASE(without_a_usable_spectrum_the_line_is_flat) {
    const auto wrongLength = makeTone(20, 1), wrongRate = makeTone(20, 1, 10000);
    wrongLength->length = 2049;
    const GraphSpectrum* const spectra[] = {nullptr, wrongLength.get(), wrongRate.get()};
    for (const GraphSpectrum* const spectrum : spectra) {
        SpectrumAnalyser analyser;
        GraphTrace trace;
        analyser.analyse(trace, spectrum, k_Size, -24, 48);
        for (int i = 0; i < trace.count; ++i)
            BOOST_REQUIRE(std::fabs(trace.points[i].y - trace.points[0].y) < 0.01f);
    }
    // A length like these must leave the trace empty instead of being used to work out a bin.
    for (const int length : {-5, 600000}) { // its first bin is none
        wrongLength->length = length;
        GraphTrace trace;
        SpectrumAnalyser().analyse(trace, wrongLength.get(), k_Size, -24, 48);
        BOOST_TEST(trace.count == 0, length);
    }
}

BOOST_AUTO_TEST_CASE(labels_stand_on_the_axis_and_its_end_only_sinks) {
    SpectrumAnalyser analyser;
    GraphTrace trace;
    analyser.analyse(trace, makeTone(20, 1).get(), k_Size, -24, 48);
    const auto labels = analyser.getLabels();
    // The labels are 23 columns apart: the thirteenth stands at 12 + 12 * 23 = 288, and another
    // one would lie beyond 300.
    BOOST_REQUIRE(labels.size() == 13);
    BOOST_TEST(labels[0].column == 12);
    BOOST_TEST(labels[1].column == 35);
    BOOST_TEST(labels[2].column == 58);
    for (const auto& label : labels) {
        const double expected = 50 * std::pow(21000 / 50., label.column / 300.);
        // One column is a factor of about 1.02 in frequency, so 3 percent allows for an error of
        // roughly one and a half columns.
        BOOST_TEST(std::fabs(label.frequency / expected - 1) < 0.03, label.frequency << " instead of " << expected);
    }
    // A rate of 32000 has nothing above 16000 Hz, which shortens the axis. The higher rate that
    // follows must not lengthen it again.
    analyser.analyse(trace, makeTone(20, 1, 32000).get(), k_Size, -24, 48);
    analyser.analyse(trace, makeTone(20, 1, 48000).get(), k_Size, -24, 48);
    BOOST_TEST(analyser.getEndFrequency() == 16000);
}

BOOST_AUTO_TEST_CASE(peaks_are_held_for_200_pictures) {
    SpectrumAnalyser analyser;
    const auto analyse = [&](float amplitude) {
        GraphTrace trace;
        analyser.analyse(trace, makeTone(20, amplitude).get(), k_Size, -24, 48);
        // Column 107 is where the tone in bin 20 has its peak.
        return analyser.getPeak(107);
    };
    const float peak = analyse(100);
    for (int i = 0; i < 200; ++i)
        BOOST_REQUIRE(analyse(1) == peak);
    // Amplitude 100 is 40 dB above amplitude 1, so the fall must show clearly in the first picture
    // after the 200 held ones.
    BOOST_TEST(analyse(1) < peak - 20);
}

BOOST_AUTO_TEST_CASE(sizes_beyond_the_tables_are_clipped) {
    SpectrumAnalyser analyser;
    for (const float width : {0.f, 0.5f, 1.f, 22.f, 1023.f, 5000.f, 1e9f}) {
        GraphTrace trace;
        analyser.analyse(trace, makeTone(1023, 1).get(), {width, 100}, -24, 48);
        // A width of n gives n + 1 points, with both edges counted; below 1 there are none, and
        // from 1023 on the count stays at 1024. One analyser serves all widths, so it also has to
        // cope with a change of size.
        BOOST_TEST(trace.count == (width < 1 ? 0 : std::min<int>(width, 1023) + 1));
        BOOST_TEST(analyser.getLabels().size() <= 32);
    }
}

// --- The control. The tuning table has the size of an oscilloscope's picture.

struct GraphFixture : EditorFixture {
    GraphFixture()
        : EditorFixture("CONTROL type='Pane' name='Skin' bounds='0 0 600 450' parent='root' layerMask='1'\n"
                        "COLOUR name='black' rgba='000000FF'\nCOLOUR name='white' rgba='FFFFFFFF'\n"
                        "CONTROL type='DataGraph' name='G' bounds='10 10 104 104' parent='Skin' layerMask='1'\n"
                        "CONTROL type='DataGraph' name='G2' bounds='200 10 104 104' parent='Skin' layerMask='1'\n"
                        "CONTROL type='MultiDataGraph' name='M' bounds='200 210 104 104' parent='Skin' layerMask='1'\n"
                        "PROPERTY control='G' name='colours' id='0' value='black'\n"
                        "PROPERTY control='G' name='colours' id='1' value='none'\n"
                        "PROPERTY control='G' name='colours' id='2' value='white'\n"
                        "PROPERTY control='G' name='colours' id='3' value='none'\n"
                        "PROPERTY control='G' name='graphics' id='0' value='none'\n"
                        "PROPERTY control='G' name='graphics' id='1' value='none'\n") {}

    // Fills the whole table with one byte, which the oscilloscope shows as a level line: 128 runs
    // through the middle of the graph, 0 along its lower edge.
    void setLevel(int level) {
        interface().view_setParameter(parameter("VCC:MTunT").ParamID,
                                      AM_ParameterValue(std::string(512, static_cast<char>(level))));
    }
    void connect(const char* name, const char* port = "Oscilloscope") {
        find(name).connectParameter(port, "VCC", "MTunT", "");
    }
    /// "eco fast glow"
    std::string getOfferedModes(const char* name) {
        std::vector<AM_PreferenceDescription> list;
        find(name).collectPreferences(list);
        std::string modes;
        for (const std::string& choice : list.at(0).choices)
            modes += (modes.empty() ? "" : " ") + choice;
        return modes;
    }
    void chooseMode(const char* name, int index) {
        click(name, platform::ModifierSecondary);
        // The menu must have been opened by the click before. The index follows the order of
        // getOfferedModes: 0 is eco, 1 fast, 2 glow, 3 fire. The cast to a reference throws if
        // another kind of view is open.
        dynamic_cast<MenuView&>(*viewMan().getOverlays().getMenu()).choose(1 + index); // behind the menu itself
        viewMan().getOverlays().closeMenu();
    }
    // Reads one pixel near the middle column of G, whose upper edge is at 10. The graph is drawn
    // in black and white, so one colour channel is enough.
    int getBrightness(float y) { return pixel({60, 10 + y}) & 0xFF; }
};

BOOST_FIXTURE_TEST_CASE(a_graph_shows_the_samples_and_what_is_left_of_them, GraphFixture) {
    connect("G");
    chooseMode("G", 1);
    setLevel(128);
    tick(4);
    BOOST_TEST(getBrightness(51) > 100);
    setLevel(0);
    tick(4);
    BOOST_TEST(getBrightness(51) == 0);

    setLevel(128);
    chooseMode("G", 2); // glows for a while
    tick(4);
    setLevel(0);
    // Two ticks after the line has moved away, its trail must still be visible; the long wait
    // below then proves that it fades to full black and leaves no rest.
    tick(2);
    BOOST_TEST(getBrightness(51) > 0);
    tick(200);
    BOOST_TEST(getBrightness(51) == 0);
}

BOOST_FIXTURE_TEST_CASE(all_graphs_of_a_class_share_their_mode, GraphFixture) {
    BOOST_TEST(getOfferedModes("G") == "eco fast glow");
    connect("G");
    // Two of the modes are offered only once the graph has a connection.
    BOOST_TEST(getOfferedModes("G") == "eco fast glow fire wind");
    const auto getMode = [&](const char* group) {
        const char* const mode = viewMan().getPreferencesStorage().getPreference(group, "Graph Mode", 1);
        // A preference that was never stored can come back as null, from which no string may be
        // built.
        return std::string(mode ? mode : "");
    };
    chooseMode("G", 3);
    BOOST_TEST(getMode("DataGraph") == "fire");
    BOOST_TEST(getMode("MultiDataGraph") != "fire");
    close();
    open();
    BOOST_TEST(getMode("DataGraph") == "fire");
}

BOOST_FIXTURE_TEST_CASE(blocks_of_another_size_draw_nothing, GraphFixture) {
    connect("M"); // no ring, whose pointer would be followed
    connect("G2", "DataGraph Value");
    // Read as a block of curves, bytes of 255 give -1 curves of -1 points.
    setLevel(255);
    find("G").connectParameter("Oscilloscope", "VCC", "KeyP", "");
    tick(10);
    for (const char* const name : {"G", "G2", "M"})
        BOOST_TEST(find<AM_View_DataGraph>(name).getTrace().count == 0, name);

    find("G").connectParameter("Plain Spectrum", "PCore", "updCplx", "");
    BOOST_TEST(!find("G").getParamInfo(3));
}

BOOST_FIXTURE_TEST_CASE(a_border_grows_no_thicker_when_it_is_painted_again, GraphFixture) {
    find("Skin").setProperty("colours", 0, "black");
    find("G2").setProperty("colours", 1, "white");
    connect("G2");
    setLevel(128);
    viewMan().setGuiScale(1.3f); // its lines fall between pixels
    tick(4);
    const std::vector<uint8_t> picture = desktop.picture;
    // At this scale the border's edge pixels are blended with what lies below. If a repaint didn't
    // cover the old picture first, they would grow brighter each time, and the copy taken before
    // would no longer match.
    for (int i = 0; i < 10; ++i) {
        viewMan().invalidate();
        viewMan().draw();
    }
    BOOST_TEST((desktop.picture == picture));
}

/// Nothing is drawn again as long as nothing is connected.
BOOST_FIXTURE_TEST_CASE(an_idle_graph_costs_nothing, GraphFixture) {
    // The first pictures after opening are let through and their pixels taken from the count, so
    // that only the idle time is measured.
    tick(10);
    takePaintedPixels();
    tick(40);
    BOOST_TEST(takePaintedPixels() == 0);
}

BOOST_AUTO_TEST_SUITE_END()
