/*
 * Cuts the program's file name at the first ".exe"; without one it stays whole.
 */
#include "plugin/HostName.h"

#include "foundation/Text.h"
#include "platform/System.h"

std::string getHostProgramName() {
    const std::string path = platform::programPath();
    const std::string name = AM_STD::getFileName(path.c_str());
    return name.substr(0, name.find(".exe")); // under Wine
}
