/*
 * Gathers failed file operations into one sentence for the user. `add` turns a system error number
 * into words and hands it to `addFailure`, which logs each failure and counts it but keeps the
 * details of the first one for `getText`.
 */
#include "storage/SaveReport.h"

#include "foundation/Format.h"
#include "foundation/Log.h"

#include <system_error>

bool SaveReport::add(const std::string& diskPath, int error) {
    if (error != 0)
        addFailure(diskPath, std::system_category().message(error));
    return error == 0;
}

void SaveReport::addFailure(const std::string& diskPath, const std::string& newReason) {
    AM_STD::debugLog("%s: %s", diskPath, newReason);
    if (++numFailures == 1) {
        // Slashes at the end are no separator: "/a/b/" gives the folder "/a/" and the name "b/".
        const size_t separator = diskPath.find_last_not_of('/') == std::string::npos
                                     ? std::string::npos
                                     : diskPath.rfind('/', diskPath.find_last_not_of('/'));
        name = diskPath.substr(separator + 1);
        folder = diskPath.substr(0, separator + 1);
        reason = newReason;
    }
}

std::string SaveReport::getText(const char* action) const {
    const std::string others = numFailures > 1 ? AM_STD::formatText(" and %d more", numFailures - 1) : "";
    return AM_STD::formatText("\"%s\"%s couldn't be %s %s: %s.", name, others, action, folder, reason);
}
