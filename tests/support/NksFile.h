#pragma once

#include "nks/NKS_Data.h"
#include "nks/NKS_File.h"
#include "support/Sandbox.h"

#include <libgig/RIFF.h>

/// Data with everything that a file must have, and that state.
inline NKS_Data createNksData(const std::string& state) {
    NKS_Data data;
    data.setSoundInfoString(&SoundInfoChunkProperty::NAME, "Lead");
    data.setSoundInfoString(&SoundInfoChunkProperty::VENDOR, "A maker of sounds whose name is long");
    data.setSoundInfoString(&SoundInfoChunkProperty::DEVICE_TYPE, "INST");
    data.addBankChainEntry("Bank");
    data.controllerAssignment.addPage();
    data.setPluginState(state.data(), state.size());
    return data;
}

/// The content of the file that the data makes.
inline std::string writeNksFile(const Sandbox& sandbox, NKS_Data& data) {
    RIFF::File file(0x534b494e); // "NIKS"
    NKS_File::addMissingChunks(&file);
    NKS_File(&file, &data).write((sandbox.path / "written.nksf").string());
    return sandbox.read("written.nksf");
}
