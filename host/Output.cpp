/*
 * Gives the program private copies of its two output streams and points the common descriptors at
 * /dev/null.
 */
#include "host/Output.h"

#include <fcntl.h>
#include <initializer_list>
#include <unistd.h>

FILE* Output::results = stdout;
FILE* Output::messages = stderr;

void Output::silencePlugins() {
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    if (nowhere < 0)
        return;
    for (FILE** stream : {&results, &messages}) {
        const int common = fileno(*stream);
        // At least 3, so the copy can't land on a standard descriptor.
        const int own = fcntl(common, F_DUPFD_CLOEXEC, 3);
        FILE* const ownStream = own < 0 ? nullptr : fdopen(own, "w");
        if (!ownStream)
            continue;
        // Text still in the buffer would otherwise end up in /dev/null.
        std::fflush(*stream);
        *stream = ownStream;
        dup2(nowhere, common);
    }
    std::setvbuf(messages, nullptr, _IONBF, 0);
    close(nowhere);
}
