/*
 * Hands a folder or a web or mail address to the desktop's opener, after checking the target's
 * form and that the opener is in PATH.
 */
#include "platform/Shell.h"

#include "platform/Files.h"

#include <cstdlib>
#include <spawn.h>
#include <sstream>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {

static bool isInstalled(const std::string& program) {
    const char* const folders = getenv("PATH");
    std::istringstream list(folders ? folders : "");
    for (std::string folder; std::getline(list, folder, ':');)
        if (::access((folder + "/" + program).c_str(), X_OK) == 0)
            return true;
    return false;
}

bool openInDesktop(const std::string& target) {
    bool isAllowed = target.starts_with('/') && getFileKind(target) == FileKind::Folder;
    for (const std::string scheme : {"http://", "https://", "mailto:"})
        isAllowed |= strncasecmp(target.c_str(), scheme.c_str(), scheme.size()) == 0 && target.size() > scheme.size();
    // The opener is looked up beforehand because the exit status below comes from setsid, which
    // has forked by then and doesn't report whether xdg-open could start.
    if (!isAllowed || !isInstalled("xdg-open"))
        return false;
    // setsid ends at once and leaves the opener to the system, so the host gets no dead child.
    const char* arguments[] = {"setsid", "--fork", "xdg-open", target.c_str(), nullptr};
    pid_t process = 0;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) != 0)
        return false;
    int status = 0;
    // This wait is short and collects setsid itself, which would otherwise remain as a dead child.
    waitpid(process, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

} // namespace platform
