/*
 * Checks how parameter values turn into text: each row of a table names a converter, a kind of
 * parameter, a value and the text expected. A fake display hands the converters a provider with
 * one parameter and one module, and its flag switches between the normal and the fine text. A
 * second test looks a converter up by name in a chain of siblings.
 */
#include "model/ParameterProvider.h"
#include "parameters/ValueToString.h"

#include <boost/test/unit_test.hpp>

#include <memory>

namespace {

/// One module with one parameter.
struct Provider final : AM_IParameterProvider {
    AM_ParamInfo cutoff{"Cut", "Cutoff", AM_Param_Continuous, 0, 100, 0};
    AM_ObjectNameRecord filter{"VCF0", "Filter1", 0, 0};

    Provider() { cutoff.moduleIndex = 0; }
    // Index 0 alone exists, so the row that refers to parameter 7 meets null and expects an empty
    // text, while 0 gives "VCF0: Cutoff" from the module's and the parameter's names.
    AM_ParamInfo* getParameterInfo(int index, bool) override { return index == 0 ? &cutoff : nullptr; }
    int getNumParameters(bool) override { return 1; }
    int getNumParameters() override { return 1; }
    AM_ObjectNameRecord* findModule(const char*) override { return &filter; }
    int getNumModules() override { return 1; }
    AM_ObjectNameRecord* getModule(int) override { return &filter; }
};

struct Display final : AM_ValueDisplay {
    Provider provider;
    bool fine = false;
    AM_IParameterProvider* getParameterProvider() override { return &provider; }
    bool wantsFineDisplay() override { return fine; }
};

} // namespace

BOOST_AUTO_TEST_CASE(values_are_shown_with_their_units) {
    AM_ValueToStringObject generic("generic");
    AM_RatioValueToStringObject ratio("ratio");
    AM_HertzValueToStringObject hertz("hertz");
    AM_MsecValueToStringObject msec("msec");
    AM_PercentValueToStringObject percent("percent");
    AM_MixValueToStringObject mix("mix");
    AM_BalanceValueToStringObject balance("balance");
    AM_DBValueToStringObject decibel("dbval");
    AM_IpsValueToStringObject ips("ips");
    AM_BtnValueToStringObject onOff("onoff", "Off", "On");
    AM_EmptyValueToStringObject empty("empty");

    // These go to AM_ParamInfo as plain numbers 0 to 5, in the place where AM_Param_Continuous
    // stands above, so their order has to match those constants.
    enum { integer, real, axis, meter, complex, reference };
    // The rows pin down rounding: the generic converter cuts 2.9 to "2", whereas the ratio rounds
    // 3.6 to "4:1". Units and decimals follow the value before rounding, so 999.9 stays "1000Hz"
    // and 9.999 keeps two decimals as "10.00Hz".
    const struct {
        AM_ValueToStringObject& converter;
        int kind;
        float value;
        const char* text;
        const char* fine = nullptr; // where it differs
    } cases[] = {
        {generic, integer, 2.9f, "2"},
        {generic, axis, -1.5f, "-1.50"},
        {generic, meter, 1, "unknown value"},
        {generic, reference, -1, "none"},
        {generic, reference, 0, "VCF0: Cutoff"},
        {generic, reference, 7, ""},
        {ratio, integer, 3.6f, "4:1"},
        {ratio, real, 1.5f, "1.50 : 1"},
        {ratio, real, 12, "12 : 1"},
        {hertz, integer, 999.4f, "999Hz"},
        {hertz, integer, 1500, "1.50kHz"},
        {hertz, real, 999.9f, "1000Hz"},
        {hertz, real, 1000, "1.00kHz"},
        {hertz, real, 9.999f, "10.00Hz"},
        {msec, real, 0.5f, "0.50ms"},
        {msec, real, 1, "1.0ms"},
        {msec, real, 1500, "1.50s"},
        {percent, integer, 49.5f, "50%"},
        {percent, real, 9.94f, "9.9%", "9.94%"},
        {percent, real, 40, "40%", "40.00%"},
        {mix, real, 30, "70 : 30", "70.00 : 30.00"},
        {balance, integer, 25, "100 : 50", "100.0 : 50.0"},
        {balance, real, 50, "100 : 100", "100.0 : 100.0"},
        {decibel, real, -12.3f, "-12.3dB"},
        {decibel, real, -0.5f, "-0.50dB"},
        {ips, integer, 7.5f, "8ips"},
        {ips, real, 15, "15.0ips"},
        {onOff, integer, 1, "On"},
        {onOff, integer, 0.9f, "Off"},
        {onOff, real, 1, "1.00"},
        {onOff, complex, 1, "unknown value"},
        {empty, complex, 1, ""},
    };
    Display display;
    for (const auto& c : cases) {
        const AM_ParamInfo info("P", "Parameter", c.kind, 0, 100, 0);
        display.fine = false;
        BOOST_TEST(c.converter.valueToString(&display, &info, c.value) == c.text, c.converter.getName()
                                                                                      << " " << c.value);
        display.fine = true;
        BOOST_TEST(c.converter.valueToString(&display, &info, c.value) == (c.fine ? c.fine : c.text),
                   c.converter.getName() << " " << c.value);
        // Without a description of the parameter there is no kind to go by, and the text must be
        // empty.
        BOOST_TEST(c.converter.valueToString(&display, nullptr, c.value).empty());
    }
}

BOOST_AUTO_TEST_CASE(converters_are_found_by_name) {
    AM_ValueToStringObject root("generic");
    auto* hertz = new AM_HertzValueToStringObject("hertz");
    root.addSibling(hertz);
    BOOST_TEST(root.find("hertz") == hertz);
    BOOST_TEST(root.find("her") == nullptr);
    // Taken out of the chain before it is deleted, so that root, which is destroyed later, isn't
    // linked to a dead object.
    hertz->unlink();
    delete hertz;
}
