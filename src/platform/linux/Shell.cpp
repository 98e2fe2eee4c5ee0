#include "platform/Shell.h"

#include "platform/Files.h"

#include <chrono>
#include <cstdlib>
#include <mutex>
#include <spawn.h>
#include <sstream>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace platform {

/// A program that has been asked to open something. It can be the file manager itself, so nobody waits for its end:
/// an editor asks now and then.
struct Opener {
    pid_t process;
    std::string target;
    std::chrono::steady_clock::time_point start;
};
static std::mutex openerLock;
static std::vector<Opener> openers;
static constexpr std::chrono::seconds k_LongestAttempt{30}; // who ends later has opened it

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
    if (!isAllowed || !isInstalled("xdg-open"))
        return false;
    const char* arguments[] = {"xdg-open", target.c_str(), nullptr};
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID); // it outlives the host
    pid_t process = 0;
    const int error =
        posix_spawnp(&process, arguments[0], nullptr, &attributes, const_cast<char**>(arguments), environ);
    posix_spawnattr_destroy(&attributes);
    if (error)
        return false;
    const std::lock_guard guard(openerLock);
    openers.push_back({process, target, std::chrono::steady_clock::now()});
    return true;
}

std::vector<std::string> takeFailedOpenings() {
    std::vector<std::string> failed;
    const std::lock_guard guard(openerLock);
    std::erase_if(openers, [&](const Opener& opener) {
        int status = 0;
        const pid_t ended = waitpid(opener.process, &status, WNOHANG);
        const bool isLate = std::chrono::steady_clock::now() - opener.start > k_LongestAttempt;
        if (ended == opener.process && status != 0 && !isLate)
            failed.push_back(opener.target);
        return ended != 0;
    });
    return failed;
}

} // namespace platform
