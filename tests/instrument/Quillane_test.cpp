/*
 * Checks what can be seen without listening: names and version, the table that instances share,
 * the record of used modulation sources and the order of the modules. Nothing is rendered here, so
 * whatever is asked for has to be right after construction, init or a change of parameter alone.
 */
#include "instrument/Quillane.h"
#include "support/Sandbox.h"

#include <bit>
#include <boost/test/unit_test.hpp>

BOOST_AUTO_TEST_SUITE(Instrument)

BOOST_AUTO_TEST_CASE(has_a_name_only_with_its_own_code) {
    Sandbox sandbox;
    Quillane_AudioMan instrument(k_QuillaneCode), other(0x4F746872);
    other.init();
    const AM_ProcessDescription &own = *instrument.getPluginDescription(), &others = *other.getPluginDescription();
    BOOST_TEST(own.productName == std::string("Quillane 1.2.1"));
    BOOST_TEST(own.pluginName == std::string("Quillane"));
    // One byte for each part of the version: 1, 2 and 1.
    BOOST_TEST(own.vendorVersion == 0x10201);
    BOOST_TEST(others.pluginName == std::string("AM_Plugin"));
    BOOST_TEST(others.fileBaseName == std::string("Quillane"));
    // With a foreign code the engine has neither the parameters nor the table.
    BOOST_TEST(other.findParameterInfo("OSC1", "Tune") == nullptr);
    BOOST_TEST(other.getSharedTable() == nullptr);
}

BOOST_AUTO_TEST_CASE(shares_its_table_while_one_lives) {
    Sandbox sandbox;
    {
        Quillane_AudioMan first(k_QuillaneCode);
        first.getSharedTable()[63] = 5;
        Quillane_AudioMan second(k_QuillaneCode);
        BOOST_TEST(second.getSharedTable()[63] == 5);
    }
    // Both others are gone by now, so the table is made anew and the 5 is forgotten.
    Quillane_AudioMan third(k_QuillaneCode);
    BOOST_TEST(third.getSharedTable()[63] == -1);
}

BOOST_AUTO_TEST_CASE(tells_which_sources_are_used_before_it_renders) {
    Sandbox sandbox;
    Quillane_AudioMan instrument(k_QuillaneCode);
    instrument.init();
    const auto isTold = [&] {
        const uint32_t* usage = instrument.getProcessContext()->modUsage;
        // The parameter carries the 32 bits of the mask in a float, so the bits are compared and
        // not the number.
        return std::bit_cast<uint32_t>(
                   instrument.getParameterValue(instrument.getParameterIndex("PCore", "ModU1"), false)) == usage[0];
    };
    BOOST_TEST(isTold());
    instrument.setParameterValue(instrument.getParameterIndex("VCF0", "FS1"), 5, false);
    BOOST_TEST(isTold());
}

BOOST_AUTO_TEST_CASE(runs_its_modules_in_order) {
    Sandbox sandbox;
    Quillane_AudioMan instrument(k_QuillaneCode);
    instrument.init();
    AM_CircuitObject& circuit = *instrument.getMainCircuit();
    std::string order;
    for (int i : circuit.getOrder()) {
        const AM_ModuleEntry& entry = circuit.getEntry(i);
        order += entry.module->getShortId();
        order += std::to_string(entry.inputChannel) + std::to_string(entry.outputChannel) + ' ';
    }
    // Short name, then input and output channel: "Dly122" is Dly1 with 2 and 2.
    BOOST_TEST(order == "PCore00 LFOG00 VCC00 Chrs00 Dly122 DlyW120 ");
}

BOOST_AUTO_TEST_SUITE_END()
