/*
 * Checks the reading and writing of NKS files against RIFF bytes that are put together by hand.
 * chunk and riff build such content from the inside out, packed supplies the MessagePack bodies,
 * and load turns a FormatException into its text so that a table can hold the expected outcome.
 * Two cases write real files into a Sandbox, while the table of broken content works on strings in
 * memory.
 */
#include "support/FullDisk.h"
#include "support/NksFile.h"

#include "nks/Exception.h"

#include <boost/test/unit_test.hpp>

#include <sstream>

using namespace std::string_literals;

namespace {

// Copies the number as it lies in memory. RIFF is little-endian, so the expected bytes are right
// on a little-endian machine: 1 becomes 01 00 00 00.
std::string toBytes(uint32_t number) {
    return {reinterpret_cast<const char*>(&number), sizeof(number)};
}

/// A chunk, which may claim another size than it has.
std::string chunk(const char* id, const std::string& body, int64_t size = -1) {
    // The claimed size leaves out the padding byte that brings an odd body to an even length: a
    // body of 7 bytes claims 7 and takes 8.
    return id + toBytes(size < 0 ? body.size() : size) + body + std::string(body.size() % 2, '\0');
}

// The size includes the four letters NIKS but not the eight bytes before them, so an empty list of
// chunks claims 4.
std::string riff(const std::string& chunks, int64_t size = -1) {
    return "RIFF" + toBytes(size < 0 ? chunks.size() + 4 : size) + "NIKS" + chunks;
}

std::string load(const std::string& content, NKS_Data& data) {
    try {
        NKS_File::load(content, data);
    } catch (const FormatException& exception) {
        return exception.what();
    }
    return "";
}

std::string packed(const MsgPackChunk& content) {
    std::stringstream stream;
    content.pack(stream);
    return stream.str();
}

} // namespace

BOOST_AUTO_TEST_CASE(written_files_are_exact_and_come_back_whole) {
    Sandbox sandbox;
    // The suffix s keeps the zero byte inside the third state. With the four bytes of the version,
    // "odd" makes a body of 7, which needs padding.
    for (const std::string& state : {""s, "odd"s, "a state\0of any bytes"s}) {
        NKS_Data data = createNksData(state), copy;
        const std::string content = writeNksFile(sandbox, data);
        const std::string version = toBytes(1);
        BOOST_TEST(content ==
                   riff(chunk("NISI", version + packed(data.soundInfo)) +
                        chunk("NICA", version + packed(data.controllerAssignment)) +
                        chunk("PLID", version + "\x81\xa9VST.magic\xceQuil") + chunk("PCHK", version + state)));
        NKS_File::load(content, copy);
        BOOST_TEST(copy.pluginState == state);
        BOOST_TEST(writeNksFile(sandbox, copy) == content);
    }
    NKS_Data data = createNksData("");
    data.controllerAssignment = {};
    // The loop above has left a file of this name; without removing it, the last check could not
    // tell whether the failed save created one.
    std::filesystem::remove(sandbox.path / "written.nksf");
    BOOST_CHECK_THROW(writeNksFile(sandbox, data), ValueNotSetException);
    BOOST_TEST(!std::filesystem::exists(sandbox.path / "written.nksf"));
}

BOOST_AUTO_TEST_CASE(a_failed_save_keeps_the_old_file) {
    Sandbox sandbox;
    NKS_Data small = createNksData(""), large = createNksData(std::string(100000, 'x'));
    const std::string content = writeNksFile(sandbox, small);

    {
        const FullDisk fullDisk(4096);
        BOOST_CHECK_THROW(writeNksFile(sandbox, large), RIFF::Exception);
    }
    BOOST_TEST(sandbox.read("written.nksf") == content);
}

BOOST_AUTO_TEST_CASE(broken_and_unusual_files) {
    const NKS_Data original = createNksData("");
    const std::string version = toBytes(7);
    const std::string nisi = chunk("NISI", version + packed(original.soundInfo));
    const std::string nica = chunk("NICA", version + packed(original.controllerAssignment));
    const std::string plid = chunk("PLID", version + packed(original.pluginInfo));
    const std::string pchk = chunk("PCHK", version + "state");
    const std::string missingState = "Broken NKS file (missing PCHK chunk)";
    const std::string cutOff = "Broken NKS file (cut off)";
    // An empty error means that the file loads. A refused file must leave pluginState empty. A
    // PCHK chunk that claims 5 bytes but has 4 counts as missing, while a RIFF header that claims
    // more than there is makes the file cut off.
    const struct {
        std::string content, error, state = "";
    } cases[] = {
        {riff(nisi + nica + plid + pchk), "", "state"},
        {riff(pchk + chunk("LIST", "junkJUNK") + plid + chunk("JUNK", "x") + nica + nisi), "", "state"},
        {riff(nisi + nica + plid + pchk + chunk("PCHK", "1234other")), "", "state"}, // the first counts
        {"", "Not a RIFF file"},
        {"#AM=Quillane\n", "Not a RIFF file"},
        {"RIFF" + toBytes(12) + "WAVE" + chunk("data", ""), "Not a NKS file"},
        {riff(""), "Broken NKS file (missing NISI chunk)"},
        {riff(nisi + plid + pchk), "Broken NKS file (missing NICA chunk)"},
        {riff(nisi + nica + pchk), "Broken NKS file (missing PLID chunk)"},
        {riff(nisi + nica + plid), missingState},
        {riff(nisi + nica + plid + chunk("PCHK", "123")), missingState},
        {riff(nisi + nica + plid + chunk("PCHK", "1234", 5)), missingState},
        {riff(nisi + nica + plid + chunk("PCHK", "1234", 0xffffffff)), missingState},
        {riff(chunk("NISI", "1234", 0xfffffff0) + nica + plid + pchk), "Broken NKS file (missing NISI chunk)"},
        {riff(nisi + nica + plid + pchk, 0xffffffff), cutOff},
        {riff(nisi + nica + plid + pchk).substr(0, 100), cutOff},
    };
    for (const auto& c : cases) {
        BOOST_TEST_CONTEXT("case " << &c - cases) {
            NKS_Data data;
            BOOST_TEST(load(c.content, data) == c.error);
            BOOST_TEST(data.pluginState == c.state);
        }
    }

    NKS_Data data;
    BOOST_CHECK_THROW(NKS_File(nullptr, &data), NullPointerException);
    BOOST_CHECK_THROW(NKS_File::addMissingChunks(nullptr), NullPointerException);
    RIFF::File file(0x45564157); // "WAVE"
    // The file has the wrong form type too, so this also fixes the order of the checks: null
    // pointers come before the format.
    BOOST_CHECK_THROW(NKS_File(&file, nullptr), NullPointerException);
    BOOST_CHECK_THROW(NKS_File(&file, &data), FormatException);
    BOOST_CHECK_THROW(NKS_File::addMissingChunks(&file), FormatException);
}
