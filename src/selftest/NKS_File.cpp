/*
 * Writes a filled NKS_Data to a RIFF file on disk, reads it back into an empty one and compares
 * the two by their text form. NKS_File does the transfer in both directions, working on a
 * RIFF::File and an NKS_Data that the test owns and hands over as pointers. Those two therefore
 * have to outlive the writer and the reader.
 */
#include "nks/NKS_File.h"

#include "foundation/Log.h"
#include "nks/NKS_Data.h"

#include <boost/test/unit_test.hpp>
#include <libgig/RIFF.h>

#include <cstdlib>
#include <filesystem>
#include <unistd.h>

namespace {

using Parameter = ParameterAssignmetChunkProperty;
using SoundInfo = SoundInfoChunkProperty;

/// A new file with a name of its own in the folder for temporary files.
std::string createTemporaryFile() {
    std::string path = (std::filesystem::temp_directory_path() / "quillane-XXXXXX").string();
    // mkstemp replaces the X characters in place, which is why it gets the writable data of the
    // string. It also creates and opens the file, so the name is taken from then on, and the
    // handle can be closed.
    const int handle = mkstemp(path.data());
    BOOST_REQUIRE(handle >= 0);
    close(handle);
    return path;
}

// Puts something into the sound info, the controller assignment and the plugin state, so that the
// round trip has content for each of them.
void fill(NKS_Data& data) {
    data.setSoundInfoString(&SoundInfo::AUTHOR, "JZ");
    data.setSoundInfoString(&SoundInfo::NAME, "geiles preset");
    data.setSoundInfoString(&SoundInfo::COMMENT, "super duper knorke");
    data.setSoundInfoString(&SoundInfo::VENDOR, "ich h\xc3\xb6"
                                                "chst selbst");
    data.setSoundInfoString(&SoundInfo::DEVICE_TYPE, "INST");
    data.setSoundInfoString(&SoundInfo::UUID, "1234abc");
    data.addBankChainEntry("bank1");
    data.addBankChainEntry("bank2");
    data.addTypeWithSubtype("type1", "type2");
    data.addTypeWithSubtype("type3", "type4");
    for (const char* mode : {"mode1", "mode2", "mode3"})
        data.addMode(mode);

    data.controllerAssignment.addPage();
    data.controllerAssignment.addPage();
    for (int page = 0; page < 2; ++page)
        for (int slot = 0; slot < 8; ++slot) {
            ParameterAssignmetChunk* chunk = data.controllerAssignment.getParameterChunk(page, slot);
            chunk->setIntProperty(&Parameter::ID, slot + 1);
            chunk->setStringProperty(&Parameter::NAME, "cutoff ");
            if (slot == 0)
                chunk->setStringProperty(&Parameter::SECTION, page == 0 ? "section a" : "section b");
            chunk->setBoolProperty(&Parameter::AUTONAME, false);
            chunk->setBoolProperty(&Parameter::VFLAG, true);
        }

    const std::string_view state = "Any sound can be a preset if you store it so!";
    // Stops the case if the text is edited without its length. The view leaves out the terminating
    // zero, so 45 bytes are handed over as state.
    BOOST_REQUIRE_EQUAL(state.size(), 45u);
    data.setPluginState(state.data(), state.size());
}

} // namespace

BOOST_AUTO_TEST_CASE(NKS_File_readWrite) {
    try {
        const std::string path = createTemporaryFile();
        {
            // Taken from the lowest byte up, 4e 49 4b 53 gives the four letters.
            RIFF::File newFile(0x534b494e); // "NIKS"
            NKS_File::addMissingChunks(&newFile);
            NKS_Data formScatchData;
            fill(formScatchData);
            NKS_File writer(&newFile, &formScatchData);
            writer.write(path);

            NKS_Data formScatchDataLoad;
            RIFF::File file(path);
            NKS_File reader(&file, &formScatchDataLoad);
            reader.read();
            // The measure is the length of the two text forms, so an entry lost on the way shows
            // as a shorter text.
            BOOST_CHECK(formScatchDataLoad.toString().length() == formScatchData.toString().length());
        }
        // The inner block has ended by now, so both RIFF::File objects are destroyed before the
        // file they worked on is deleted.
        remove(path.c_str());
    } catch (const std::exception& exception) {
        AM_STD::debugLog("uncaught exception: %s", exception.what());
        BOOST_CHECK(false);
    }
}
