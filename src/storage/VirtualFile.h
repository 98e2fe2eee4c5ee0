#pragma once

#include "foundation/Format.h"
#include "storage/FileObject.h"

#include <cstdint>
#include <string>

/// What AM_Filesystem::open hands out: a stream of bytes that also knows its whole content.
class AM_VirtualFile {
public:
    virtual ~AM_VirtualFile() = default;

    /// Writes the content buffer back over the file. On a file just opened for writing: whether it can be written.
    virtual bool flush() = 0;
    virtual bool loadContent() = 0;
    virtual bool hasError() = 0;
    virtual int64_t getSize() = 0;
    /// Kind 0: when it was last written, year * 65536 + month * 256 + day.
    virtual int getModificationDate(int kind) = 0;
    /// Origin 0 is the start, 1 the end, 2 the current position. Returns true on failure.
    virtual bool seek(int64_t position, int origin) = 0;
    virtual int64_t tell() = 0;
    virtual int write(const void* bytes, int count) = 0; // the number of bytes written
    /// The whole content with a zero behind it, until the next write. The caller may change it and flush.
    virtual char* getContentBuffer() = 0;

    /// A negative position counts from the end; 0 outside of the content.
    char getByteAt(int64_t position);

    /// Writes a text formatted as by AM_STD::sprintv. One of `maxLen` characters or more is written too, and logged.
    template <class... Values> void fprintf(int maxLen, const char* format, const Values&... values) {
        AM_VarArgs arguments;
        AM_STD::collectVarArgs(arguments, format, values...);
        fprintv(maxLen, format, arguments);
    }
    void fprintv(int maxLen, const char* format, const AM_VarArgs& arguments);
};

/// A file on disk. Its first error is kept: from then on it does nothing.
class AM_VirtualFile_AMFile final : public AM_VirtualFile {
public:
    /// Modes as in AM_File::open.
    AM_VirtualFile_AMFile(const AM_File& file, int mode, bool failed = false);

    bool flush() override;
    bool loadContent() override;
    bool hasError() override { return failed; }
    int64_t getSize() override;
    int getModificationDate(int kind) override;
    bool seek(int64_t position, int origin) override;
    int64_t tell() override;
    int write(const void* bytes, int count) override;
    char* getContentBuffer() override;

private:
    bool check(AM_FileErr error); // keeps it; true when there is none

    AM_File file;
    int mode;
    bool failed;
    bool hasContent = false;
    std::string content;
};

/// Stands for a file that couldn't be opened. Using it as one is an assertion failure.
class AM_VirtualErrorFile final : public AM_VirtualFile {
public:
    bool flush() override { return false; }
    bool loadContent() override { return false; }
    bool hasError() override { return true; }
    int64_t getSize() override { return refuse(); }
    int getModificationDate(int kind) override { return refuse(); }
    bool seek(int64_t position, int origin) override { return refuse(); }
    int64_t tell() override { return refuse(); }
    int write(const void* bytes, int count) override { return refuse(); }
    char* getContentBuffer() override { return refuse(), nullptr; }

private:
    int refuse();
};

/// A text in memory, which must outlive it. It can't be written.
class AM_VirtualMemoryFile final : public AM_VirtualFile {
public:
    explicit AM_VirtualMemoryFile(const char* text) : text(text) {}

    bool flush() override { return false; }
    bool loadContent() override { return true; }
    bool hasError() override { return false; }
    int64_t getSize() override;
    int getModificationDate(int kind) override { return 0; }
    bool seek(int64_t position, int origin) override;
    int64_t tell() override { return position; }
    int write(const void* bytes, int count) override { return 0; }
    char* getContentBuffer() override { return const_cast<char*>(text); }

private:
    const char* text;
    int64_t position = 0;
};
