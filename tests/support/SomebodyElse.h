#pragma once

#include "support/ProductFolder.h"

#include <boost/test/results_collector.hpp>
#include <boost/test/unit_test.hpp>

#include <functional>
#include <grp.h>
#include <sys/wait.h>
#include <unistd.h>

/// Runs a function in a process of its own, as a user who owns nothing here. Tests may run as root, who may do all.
inline bool isTrueForOthers(const std::function<bool()>& function) {
    const pid_t child = ::fork();
    if (child == 0) {
        constexpr int nobody = 65534;
        const bool isOther =
            ::getuid() != 0 || (::setgroups(0, nullptr) == 0 && ::setgid(nobody) == 0 && ::setuid(nobody) == 0);
        try {
            ::_exit(isOther && function() ? 0 : 1);
        } catch (...) {
            ::_exit(1); // else two processes would go on with the tests
        }
    }
    int status = 1;
    ::waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

/// A data folder as a package installs it: whoever plays can read it, not write.
struct SharedInstallation : ProductFolder {
    SharedInstallation() {
        using std::filesystem::perms;
        std::filesystem::permissions(path, perms::owner_all | perms::group_all | perms::others_all);
        for (const char* folder : {"home", "share"})
            std::filesystem::permissions(path / folder, perms::all);
        std::filesystem::create_directory(data / "Data");
    }
    ~SharedInstallation() { setWritable(true); }

    /// Checks what a process of such a player sees and does.
    void play(const std::function<void()>& checks) const {
        setWritable(false);
        BOOST_TEST(isTrueForOthers([&] {
            checks();
            using namespace boost::unit_test;
            return results_collector.results(framework::current_test_case_id()).p_assertions_failed == 0u;
        }));
        setWritable(true);
    }

private:
    /// Root, who usually runs the tests, isn't kept out by this; other owners are.
    void setWritable(bool isWritable) const {
        namespace fs = std::filesystem;
        const auto change = [&](const fs::path& entry) {
            fs::permissions(entry, fs::perms::owner_write,
                            isWritable ? fs::perm_options::add : fs::perm_options::remove);
        };
        change(data);
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(data))
            change(entry);
    }
};
