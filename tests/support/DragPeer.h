/*
 * Runs a Tcl script in a child process and reads what it prints through a pipe. The constructor
 * waits for "ready", so the window is set up when it returns. After that a drop gives a line with
 * "dropped" and the path, and the end of a drag gives "dragged". The child inherits DISPLAY, which
 * must be set before.
 */
#pragma once

#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

/// A program of other people's making that knows drag and drop. Its window of 200 x 200 stands at (800, 50). Pressed,
/// it drags the file `give` out; files that are dropped on it are told by `readLine`.
class DragPeer {
public:
    explicit DragPeer(const std::string& give)
        : script(std::filesystem::temp_directory_path() / ("drag-peer-" + std::to_string(getpid()) + ".tcl")) {
        // Tcl buffers output to a pipe, so each line is flushed; otherwise readLine would keep
        // waiting.
        std::ofstream(script) << R"(
            package require tkdnd
            wm geometry . 200x200+800+50
            wm overrideredirect . 1
            label .target -text target
            pack .target -fill both -expand 1
            tkdnd::drop_target register .target DND_Files
            bind .target <<Drop:DND_Files>> {puts "dropped [lindex %D 0]"; flush stdout; return copy}
            tkdnd::drag_source register .target DND_Files
            bind .target <<DragInitCmd>> {list copy DND_Files [list [lindex $argv 0]]}
            bind .target <<DragEndCmd>> {puts dragged; flush stdout}
            update
            puts ready
            flush stdout
        )";
        int ends[2];
        if (pipe(ends) != 0)
            throw std::runtime_error("no pipe");
        process = fork();
        if (process == 0) {
            dup2(ends[1], STDOUT_FILENO);
            execlp("wish8.6", "wish8.6", script.c_str(), give.c_str(), nullptr);
            _exit(127);
        }
        // With this end still open here, readLine would hang instead of meeting the end of the
        // output when the child dies.
        close(ends[1]);
        output = fdopen(ends[0], "r");
        if (readLine() != "ready")
            throw std::runtime_error("wish8.6 or tkdnd doesn't start");
    }
    ~DragPeer() {
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
        fclose(output);
        std::filesystem::remove(script);
    }
    DragPeer(const DragPeer&) = delete;
    DragPeer& operator=(const DragPeer&) = delete;

    // Blocks until a line comes; empty once the output has ended.
    std::string readLine() {
        char line[1000] = "";
        return fgets(line, sizeof(line), output) ? std::string(line, strcspn(line, "\n")) : "";
    }

private:
    const std::filesystem::path script;
    pid_t process;
    FILE* output;
};
