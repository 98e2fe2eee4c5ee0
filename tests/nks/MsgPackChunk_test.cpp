/*
 * Packs chunks into MessagePack bytes, parses bytes back and compares the results with byte
 * strings written out by hand. A test chunk with one key per value type covers the general
 * handling of maps; the sound info and controller chunks add rules of their own. Packing and
 * parsing go through small helpers that also check the reported size and the limits of the byte
 * range. Exceptions are turned into short texts, so a table can list bytes, expected error and
 * resulting value side by side.
 */
#include "nks/ControllerAssignmetChunk.h"
#include "nks/Exception.h"
#include "nks/PluginInfoChunk.h"
#include "nks/SoundInfoChunk.h"

#include <boost/test/unit_test.hpp>
#include <msgpack.hpp>

#include <climits>
#include <sstream>

using namespace std::string_literals;

namespace {

/// A key of every type.
class TestKey final : public MsgPackKeyValuePairDefinition {
public:
    using MsgPackKeyValuePairDefinition::MsgPackKeyValuePairDefinition;
    static const TestKey INT, BOOL, FLOAT, STRING, ARRAY;
    std::span<const SmartEnum* const> getValues() const override {
        static constexpr const SmartEnum* values[] = {&INT, &BOOL, &FLOAT, &STRING, &ARRAY};
        return values;
    }
};

// constinit demands initialisation at compile time, so the keys are ready before any static object
// whose initialiser runs code, whatever the link order.
constinit const TestKey TestKey::INT(kInt, "i", false);
constinit const TestKey TestKey::BOOL(kBool, "b", false);
constinit const TestKey TestKey::FLOAT(kFloat, "f", false);
constinit const TestKey TestKey::STRING(kString, "s", false);
constinit const TestKey TestKey::ARRAY(kArray, "a", true);

struct TestChunk final : MsgPackChunk {
    TestChunk() : MsgPackChunk(TestKey::INT) {}
    int pack(std::ostream& stream) const override { return packProperties(stream); }
    // No property is required here, so a test can pack a map that holds any part of the keys.
    bool validateState() const override { return true; }
    bool parseArray(const std::string& key, const msgpack::object& array) override { return true; }
};

std::string pack(const MsgPackChunk& chunk) {
    std::stringstream stream;
    const int size = chunk.pack(stream);
    // pack() returns the number of bytes it wrote, which must agree with what arrived in the
    // stream.
    BOOST_TEST(size == static_cast<int>(stream.str().size()));
    return stream.str();
}

bool parse(MsgPackChunk& chunk, const std::string& bytes) {
    // Two foreign bytes stand on either side: a parser that ignores the offset 2 or reads past the
    // given size meets them.
    return chunk.parse(std::stringstream("xx" + bytes + "yy"), 2, bytes.size());
}

/// The name of the exception that the call throws, or "".
template <class Call> std::string getError(Call call) {
    // An exception of a type not listed below escapes and fails the test case.
    try {
        call();
    } catch (const ValueTypeException&) {
        return "value type";
    } catch (const ValueNotSetException&) {
        return "not set";
    } catch (const IndexOutOfBoundsException& exception) {
        return exception.what();
    } catch (const NotStandardConformException&) {
        return "not standard conform";
    } catch (const msgpack::unpack_error& exception) {
        return exception.what();
    } catch (const msgpack::type_error&) {
        return "type";
    } catch (const std::out_of_range& exception) {
        return exception.what();
    }
    return "";
}

// A chunk that a static initialiser builds accepts its keys, whichever file is linked first.
const std::string packedAtStart = [] {
    std::stringstream stream;
    PluginInfoChunk().pack(stream);
    return stream.str();
}();

} // namespace

BOOST_AUTO_TEST_CASE(values_have_their_shortest_old_form) {
    // \x81 opens a map of one entry, \xa9 a text of nine bytes, and \xce a 32-bit number whose
    // four bytes read Quil.
    BOOST_TEST(packedAtStart == "\x81\xa9VST.magic\xceQuil");
    const auto check = [](const std::string& bytes, const auto& set) {
        // The copy is parsed from the expected bytes and packed again, so reading and writing are
        // held to the same form.
        TestChunk chunk, copy;
        set(chunk);
        BOOST_TEST(pack(chunk) == bytes);
        parse(copy, bytes);
        BOOST_TEST(pack(copy) == bytes);
    };
    // The suffix s keeps the full length of literals with a zero byte; without it the string would
    // end at the first zero. Numbers from 0 up take the unsigned forms, even INT_MAX with \xce,
    // and negative ones the signed forms: -32 still fits in one byte, -33 needs \xd0 and a second.
    const std::pair<int, std::string> integers[] = {
        {0, "\0"s},
        {127, "\x7f"},
        {128, "\xcc\x80"},
        {255, "\xcc\xff"},
        {256, "\xcd\x01\0"s},
        {65535, "\xcd\xff\xff"},
        {65536, "\xce\0\x01\0\0"s},
        {INT_MAX, "\xce\x7f\xff\xff\xff"},
        {-1, "\xff"},
        {-32, "\xe0"},
        {-33, "\xd0\xdf"},
        {-128, "\xd0\x80"},
        {-129, "\xd1\xff\x7f"},
        {-32768, "\xd1\x80\0"s},
        {-32769, "\xd2\xff\xff\x7f\xff"},
        {INT_MIN, "\xd2\x80\0\0\0"s},
    };
    for (const auto& [value, bytes] : integers)
        check("\x81\xa1i" + bytes,
              [&, value = value](TestChunk& chunk) { chunk.setIntProperty(&TestKey::INT, value); });
    // 32 is the first length past the one-byte header and goes straight to the 16-bit form \xda.
    // The form \xd9 with an 8-bit length is not written and, as the next test shows, not read
    // either.
    const std::pair<int, std::string> texts[] = {
        {0, "\xa0"}, {31, "\xbf"}, {32, "\xda\0\x20"s}, {65535, "\xda\xff\xff"}, {65536, "\xdb\0\x01\0\0"s},
    };
    for (const auto& [length, header] : texts) {
        // The text consists of the byte \xd9 itself, which must pass as plain content.
        const std::string text(length, '\xd9');
        check("\x81\xa1s" + header + text, [&](TestChunk& chunk) { chunk.setStringProperty(&TestKey::STRING, text); });
    }
    // Set as s, f, b but packed as b, f, s, so the order of the calls does not show. The literal
    // is split because the letters b and f are hex digits and would otherwise join the escape
    // before them. \x3f\x80\0\0 is 1.0 as a 32-bit float.
    check("\x83\xa1"
          "b\xc3\xa1"
          "f\xca\x3f\x80\0\0\xa1s\xa1x"s,
          [](TestChunk& chunk) {
              chunk.setStringProperty(&TestKey::STRING, "x");
              chunk.setFloatProperty(&TestKey::FLOAT, 1);
              chunk.setBoolProperty(&TestKey::BOOL, true);
          });
}

BOOST_AUTO_TEST_CASE(maps_from_strangers) {
    const struct {
        std::string bytes, error;
        int value = 7; // of the integer, which was 7 before
    } cases[] = {
        {"\x81\xa1i\x05", "", 5},
        {"\x82\xa1i\x01\xa1i\x02", "", 2},       // the last of equal keys
        {"\x82\xa1u\x01\xa1i\x05", "", 5},       // an unknown key
        {"\x82\xa1s\x01\xa1i\xca\0\0\0\0"s, ""}, // other types than the keys'
        {"\x82\xa1i\x05\xa1s\xc0", "", 5},       // nil
        {"\x82\xa1"
         "b\x80\xa1i\x05",
         ""},                                 // a map ends the walk, which goes by key
        {"\x82\xa1u\x80\xa1i\x05", "", 5},    // but not under an unknown key
        {"\x81\xa1s\xce\x80\0\0\0"s, "type"}, // too large an integer, whatever the key
        {"", "type"},
        {"\x05", "type"},
        {"\x81\x05\x05", "type"},  // a key that is no text
        {"\x82\xa1i\x05", "type"}, // cut off
        {"\x81\xa1s\xa5xxxx", "type"},
        {"\x81\xa1s\xdb\xff\xff\xff\xff", "type"},
        {"\xdd\xff\xff\xff\xff", "type"},
        {"\xdf\xff\xff\xff\xff", "type"},
        {"\x81\xa1s\xd9\x01x", "parse error"}, // a text with a one-byte length
        {"\x81\xa1s\xc4\x01x", "parse error"},
        {"\x81\xa1s\xd4\x01x", "parse error"},
        {"\xc1", "parse error"},
    };
    for (const auto& c : cases) {
        BOOST_TEST_CONTEXT("case " << &c - cases) {
            TestChunk chunk;
            chunk.setIntProperty(&TestKey::INT, 7);
            // The value is checked after failures too: the map that is cut off after i = 5 throws
            // and leaves the 7 in place.
            BOOST_TEST(getError([&] { parse(chunk, c.bytes); }) == c.error);
            BOOST_TEST(chunk.getIntProperty(&TestKey::INT) == c.value);
        }
    }
    // Every array claims as much as there is: together that would be terabytes.
    std::string nested;
    // The header announces 0x70000 or 458752 entries, while 100000 headers of five bytes make
    // 500000 bytes. A claim alone thus looks possible next to the input's size, and the parser has
    // to fail without reserving room for them all.
    for (int i = 0; i < 100000; ++i)
        nested += "\xdd\0\x07\0\0"s;
    TestChunk chunk;
    BOOST_TEST(getError([&] { parse(chunk, nested); }) == "type");
}

BOOST_AUTO_TEST_CASE(properties_keep_to_their_keys) {
    SoundInfoChunk chunk;
    // A null key and a key of another chunk class fail alike, although the second is a text key
    // too.
    BOOST_TEST(getError([&] { chunk.setStringProperty(nullptr, ""); }) == "value type");
    BOOST_TEST(getError([&] { chunk.setStringProperty(&ParameterAssignmetChunkProperty::NAME, "x"); }) == "value type");
    BOOST_TEST(getError([&] { chunk.getStringProperty(&SoundInfoChunkProperty::NAME); }) == "not set");
    BOOST_TEST(getError([&] { pack(chunk); }) == "not set");
    for (const auto* key :
         {&SoundInfoChunkProperty::VENDOR, &SoundInfoChunkProperty::DEVICE_TYPE, &SoundInfoChunkProperty::NAME})
        chunk.setStringProperty(key, "x");
    BOOST_TEST(getError([&] { pack(chunk); }) == "not set"); // no bank chain
    BOOST_TEST(getError([&] { chunk.setBankChainEntry("x", 3); }) == "max index is 2");
    // The chain has three places. Of the five names b, c and d remain: a is gone, and e finds no
    // fourth place.
    chunk.setBankChainEntry("a", 2);
    chunk.setBankChainEntry("b", 0);
    for (const char* name : {"c", "d", "e"})
        chunk.addBankChainEntry(name);
    chunk.addType("t");
    BOOST_TEST(chunk.toString() == "bankChain: 0 b\nbankChain: 1 c\nbankChain: 2 d\ntypes: t\n");
    // The texts were set as vendor, device type and name but are packed in an order of their own.
    // The types are nested arrays: a list of one type, which itself is a list of one text.
    BOOST_TEST(pack(chunk) == "\x85\xa4name\xa1x\xa6vendor\xa1x\xaa"
                              "deviceType\xa1x\xa9"
                              "bankchain\x93\xa1"
                              "b\xa1"
                              "c\xa1"
                              "d\xa5types\x91\x91\xa1t");
}

BOOST_AUTO_TEST_CASE(controller_pages) {
    ControllerAssignmetChunk chunk;
    BOOST_TEST(getError([&] { pack(chunk); }) == "not set");
    BOOST_TEST(getError([&] { chunk.getParameterChunk(0, 0); }) == "invalid vector<T> subscript");
    // A page of 3 knobs and one of 10
    std::string page = "\xa3ni8\x92\x93\x80\x80\x80\x9a";
    BOOST_TEST(parse(chunk, "\x81" + page + std::string(10, '\x80')));
    // A page index outside 0 to 1 and knob 8 are refused with a text that names the limit,
    // although ten knobs were sent. Index 3 on the short page is below 8 but past its three knobs,
    // so it fails with the other text, as does -1.
    const struct {
        int page, parameter;
        const char* error;
    } places[] = {
        {0, 2, ""},
        {1, 7, ""},
        {0, 3, "invalid vector<T> subscript"},
        {0, -1, "invalid vector<T> subscript"},
        {1, 8, "Error: index 8 out of bounds, only 8 params exist"},
        {2, 0, "Error: index 2 out of bounds, only 2 pages exist"},
        {-1, 0, "Error: index -1 out of bounds, only 2 pages exist"},
    };
    for (const auto& place : places)
        BOOST_TEST(getError([&] { chunk.getParameterChunk(place.page, place.parameter); }) == place.error);
    // A knob that came as an empty map still has a name to read.
    BOOST_TEST(chunk.getParameterChunk(1, 7)->getStringProperty(&ParameterAssignmetChunkProperty::NAME) ==
               "unassigned");

    const auto setSection = [&](int page, int parameter, const char* name) {
        chunk.getParameterChunk(page, parameter)->setStringProperty(&ParameterAssignmetChunkProperty::SECTION, name);
    };
    // The last knob of page 0 and the first of page 1 are neighbours, so one section may run
    // across the page border.
    setSection(0, 2, "A");
    setSection(1, 0, "A");
    BOOST_TEST(getError([&] { pack(chunk); }) == "");
    setSection(1, 5, "A"); // those in between have none
    BOOST_TEST(getError([&] { pack(chunk); }) == "not standard conform");
    // With B at 3, the A at 5 begins a new section instead of resuming the old one after a gap,
    // and packing succeeds again.
    setSection(1, 3, "B");
    BOOST_TEST(getError([&] { pack(chunk); }) == "");
}
