#include "platform/Shell.h"

#include "platform/Files.h"

#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <spawn.h>
#include <sstream>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace platform {

/// The end of a pipe in which a shell reports that xdg-open has failed. That can be the file manager itself, so nobody
/// waits for its end: an editor looks now and then.
struct Opener {
    int report;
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
    int pipe[2];
    if (pipe2(pipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return false;
    // setsid ends at once and leaves the shell to the system, so the host gets no dead child.
    constexpr char command[] = "xdg-open \"$1\" 3>&- || echo >&3";
    const char* arguments[] = {"setsid", "--fork", "sh", "-c", command, "sh", target.c_str(), nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, pipe[1], 3);
    pid_t process = 0;
    int error = posix_spawnp(&process, arguments[0], &actions, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(pipe[1]);
    if (!error)
        waitpid(process, &error, 0);
    if (error) {
        close(pipe[0]);
        return false;
    }
    const std::lock_guard guard(openerLock);
    openers.push_back({pipe[0], target, std::chrono::steady_clock::now()});
    return true;
}

std::vector<std::string> takeFailedOpenings() {
    std::vector<std::string> failed;
    const std::lock_guard guard(openerLock);
    std::erase_if(openers, [&](const Opener& opener) {
        char line;
        const ssize_t size = read(opener.report, &line, 1);
        const bool isLate = std::chrono::steady_clock::now() - opener.start > k_LongestAttempt;
        if (size < 0 && !isLate)
            return false;
        if (size > 0 && !isLate)
            failed.push_back(opener.target);
        close(opener.report);
        return true;
    });
    return failed;
}

} // namespace platform
