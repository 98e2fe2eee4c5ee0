/*
 * Checks how the NKS chunks convert to and from MessagePack and how they refuse bad use. The round
 * trips pack a reference buffer by hand with msgpack, parse it into a chunk, pack that chunk again
 * and compare the bytes. A second chunk built through setters must give the same bytes, so parsing
 * and setting are tested against one reference. The remaining cases expect a particular exception
 * and fail when none comes.
 */
#include "foundation/Log.h"
#include "nks/ControllerAssignmetChunk.h"
#include "nks/Exception.h"
#include "nks/SoundInfoChunk.h"

#include <boost/test/unit_test.hpp>
#include <msgpack.hpp>

#include <sstream>

namespace {

using Parameter = ParameterAssignmetChunkProperty;
using SoundInfo = SoundInfoChunkProperty;

/// Runs the body; an exception is a failed check.
template <class Body> void guarded(Body body) {
    try {
        body();
    } catch (const std::exception& exception) {
        AM_STD::debugLog("uncaught exception: %s", exception.what());
        BOOST_CHECK(false);
    }
}

// The length is that of the whole content, so the chunk is given the buffer from its first byte to
// its last.
bool parse(MsgPackChunk& chunk, const std::stringstream& buffer) {
    return chunk.parse(buffer, 0, buffer.str().size());
}

// Compares as std::string, length included, so zero bytes inside the packed data do not end the
// comparison early.
bool haveEqualBytes(const std::stringstream& a, const std::stringstream& b) {
    return a.str().compare(b.str()) == 0;
}

const char* getSectionName(int page) {
    return page == 0 ? "section 1" : "section 2";
}

// Sets the same five keys that the reference buffer of the round trip holds. A null section leaves
// that key unset, which gives a map of four entries instead of five.
void fillParameterChunk(ParameterAssignmetChunk* chunk, int id, const char* section) {
    chunk->setIntProperty(&Parameter::ID, id);
    chunk->setStringProperty(&Parameter::NAME, "freq ");
    if (section)
        chunk->setStringProperty(&Parameter::SECTION, section);
    chunk->setBoolProperty(&Parameter::AUTONAME, false);
    chunk->setBoolProperty(&Parameter::VFLAG, true);
}

} // namespace

BOOST_AUTO_TEST_CASE(MsgPackChunk_getValueWithWrongType) {
    SoundInfoChunk chunk;
    chunk.setStringProperty(&SoundInfo::VENDOR, "grelk audio");
    try {
        // The value was stored as a string, so reading it as an integer must throw. An exception
        // of another type is not caught here and fails the case through Boost.
        chunk.getIntProperty(&SoundInfo::VENDOR);
    } catch (const ValueTypeException&) {
        return;
    }
    // Reached only when nothing was thrown.
    BOOST_CHECK(false);
}

BOOST_AUTO_TEST_CASE(MsgPackChunk_setValueWithWrongType) {
    SoundInfoChunk chunk;
    try {
        // Nothing is stored yet, so the mismatch has to be found from the definition of the
        // property and not from an earlier value.
        chunk.setIntProperty(&SoundInfo::VENDOR, 12);
    } catch (const ValueTypeException&) {
        return;
    }
    BOOST_CHECK(false);
}

BOOST_AUTO_TEST_CASE(MsgPackChunk_readWriteNKSSoundInfoChunk) {
    // The order of the entries is the order of the keys in the reference buffer, and the byte
    // comparisons below depend on it. The vendor literal is split after its last escape because
    // the following c is a hex digit and would be read as part of that escape.
    const std::pair<const SoundInfo*, std::string> texts[] = {
        {&SoundInfo::AUTHOR, "JZ"},
        {&SoundInfo::NAME, "geiles preset"},
        {&SoundInfo::COMMENT, "super duper knorke"},
        {&SoundInfo::VENDOR, "ich h\xc3\xb6"
                             "chst selbst"},
        {&SoundInfo::DEVICE_TYPE, "INST"},
        {&SoundInfo::UUID, "1234abc"},
    };
    std::stringstream buffer;
    msgpack::packer packer(buffer);
    // MessagePack writes the entry count ahead of the entries, so it must match what follows: six
    // texts plus bankchain, types and modes make 9. A new entry needs a new count.
    packer.pack_map(9);
    for (const auto& [definition, text] : texts)
        packer.pack(std::string(definition->getName())).pack(text);
    packer.pack(std::string("bankchain")).pack(std::vector<std::string>{"bank1", "bank2"});
    packer.pack(std::string("types"));
    packer.pack(std::vector<std::vector<std::string>>{{"type1", "type2"}, {"type3", "type4"}});
    packer.pack(std::string("modes")).pack(std::vector<std::string>{"mode1", "mode2", "mode3"});

    guarded([&] {
        SoundInfoChunk soundInfo1;
        bool success = parse(soundInfo1, buffer);
        BOOST_CHECK(success);
        std::stringstream writtenBuffer;
        soundInfo1.pack(writtenBuffer);
        // Equal bytes mean that the key order and the encoding of the values survive too, not just
        // the contents.
        BOOST_CHECK(haveEqualBytes(writtenBuffer, buffer));

        SoundInfoChunk soundInfo2;
        success = parse(soundInfo2, writtenBuffer);
        BOOST_CHECK(success);

        // Filled without parsing, so this checks the setters and the packing alone against the
        // reference.
        SoundInfoChunk soundInfo3;
        for (const auto& [definition, text] : texts)
            soundInfo3.setStringProperty(definition, text);
        soundInfo3.addBankChainEntry("bank1");
        soundInfo3.addBankChainEntry("bank2");
        soundInfo3.addType("type1", "type2");
        soundInfo3.addType("type3", "type4");
        for (const char* mode : {"mode1", "mode2", "mode3"})
            soundInfo3.addMode(mode);
        std::stringstream writtenBuffer2;
        soundInfo3.pack(writtenBuffer2);
        BOOST_CHECK(haveEqualBytes(writtenBuffer2, buffer));

        BOOST_CHECK(soundInfo3.getStringProperty(&SoundInfo::AUTHOR).compare("JZ") == 0);
        BOOST_CHECK(soundInfo3.getStringProperty(&SoundInfo::NAME).compare("geiles preset") == 0);
        BOOST_CHECK(soundInfo3.getStringProperty(&SoundInfo::COMMENT).compare("super duper knorke") == 0);
        const auto& bc = *soundInfo3.getBankChain();
        BOOST_CHECK(bc.at(0).compare("bank1") == 0);
        BOOST_CHECK(bc.at(1).compare("bank2") == 0);
        // The types and modes are read from the parsed chunk, while the texts and the bank chain
        // above come from the one filled by setters.
        const auto& types = *soundInfo1.getTypes();
        BOOST_CHECK(types.at(0).at(0).compare("type1") == 0);
        BOOST_CHECK(types.at(0).at(1).compare("type2") == 0);
        BOOST_CHECK(types.at(1).at(0).compare("type3") == 0);
        BOOST_CHECK(types.at(1).at(1).compare("type4") == 0);
        const auto& modes = *soundInfo1.getModes();
        BOOST_CHECK(modes.at(0).compare("mode1") == 0);
        BOOST_CHECK(modes.at(1).compare("mode2") == 0);
        BOOST_CHECK(modes.at(2).compare("mode3") == 0);
    });
}

BOOST_AUTO_TEST_CASE(MsgPackChunk_readWriteNKSControlAssignChunk) {
    guarded([] {
        std::stringstream cabuffer;
        msgpack::packer packer(cabuffer);
        // The layout is one map entry, ni8, holding an array of two pages, and each page is an
        // array of eight parameter maps.
        packer.pack_map(1).pack(std::string("ni8")).pack_array(2);
        for (int page = 0; page < 2; ++page) {
            packer.pack_array(8);
            for (int k = 1; k <= 8; ++k) {
                // The first parameter of a page also carries the section name, so its map has 5
                // entries and the other seven have 4.
                packer.pack_map(k == 1 ? 5 : 4);
                packer.pack(std::string("id")).pack(k);
                packer.pack(std::string("name")).pack(std::string("freq "));
                if (k == 1)
                    packer.pack(std::string("section")).pack(std::string(getSectionName(page)));
                packer.pack(std::string("autoname")).pack(false);
                packer.pack(std::string("vflag")).pack(true);
            }
        }

        ControllerAssignmetChunk cac;
        parse(cac, cabuffer);
        std::stringstream caWrittenBuffer;
        cac.pack(caWrittenBuffer);
        BOOST_CHECK(haveEqualBytes(caWrittenBuffer, cabuffer));

        ParameterAssignmetChunk* paramChunk = cac.getParameterChunk(0, 0);
        paramChunk->setIntProperty(&Parameter::ID, 333);
        BOOST_CHECK(paramChunk->getIntProperty(&Parameter::ID) == 333);

        ControllerAssignmetChunk cac2;
        // Both pages are added before their parameter chunks are fetched by page index.
        cac2.addPage();
        cac2.addPage();
        // The ids run from 1 to 8 but the slots from 0 to 7, so id 8 goes to slot 7. The section
        // is passed for the first slot alone, as in the reference buffer.
        for (int page = 0; page < 2; ++page)
            for (int k = 1; k <= 8; ++k)
                fillParameterChunk(cac2.getParameterChunk(page, k - 1), k, k == 1 ? getSectionName(page) : nullptr);
        std::stringstream cac2WrittenBuffer;
        cac2.pack(cac2WrittenBuffer);
        if (!haveEqualBytes(cac2WrittenBuffer, cabuffer))
            BOOST_CHECK(false);
    });
}

BOOST_AUTO_TEST_CASE(MsgPackChunk_MessUpControllerSections) {
    bool expectedExceptionCaught = false;
    try {
        ControllerAssignmetChunk chunk;
        chunk.addPage();
        chunk.addPage();
        // Page 0 stays unfilled and all eight slots of page 1 name a section, whereas the round
        // trip above names one in the first slot of a page. The chunk must answer this with
        // NotStandardConformException.
        for (int k = 1; k <= 8; ++k)
            fillParameterChunk(chunk.getParameterChunk(1, k - 1), k, "break it section");
        std::stringstream buffer;
        chunk.pack(buffer);
    } catch (const NotStandardConformException&) {
        expectedExceptionCaught = true;
    }
    BOOST_CHECK(expectedExceptionCaught);
}
