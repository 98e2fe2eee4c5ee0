/*
 * Gives files on disk and texts in memory the same stream interface. The disk variant passes the
 * error codes of its AM_File through check, whose flag stays set, so that later calls return
 * neutral values. Its content is read into a string on first demand and kept until a write drops
 * it; flush goes the other way and puts that string back over the file.
 */
#include "storage/VirtualFile.h"
#include "foundation/Log.h"

#include <cstring>
#include <exception>

char AM_VirtualFile::getByteAt(int64_t position) {
    if (hasError())
        return 0;
    const int64_t size = getSize();
    // -1 is the last byte: with 10 bytes it becomes 9, while -11 becomes -1 and gives 0.
    if (position < 0)
        position += size;
    if (position < 0 || position >= size)
        return 0;
    const char* content = getContentBuffer();
    return content ? content[position] : 0;
}

void AM_VirtualFile::fprintv(int maxLen, const char* format, const AM_VarArgs& arguments) {
    if (hasError())
        return;
    const std::string text = AM_STD::formatText_va(format, arguments);
    const int length = static_cast<int>(text.size());
    write(text.data(), length);
    if (length >= maxLen)
        AM_STD::debugLog("fprintv: length exceeded maxLen!: %d >= %d", length, maxLen);
}

AM_VirtualFile_AMFile::AM_VirtualFile_AMFile(const AM_File& source, int mode, bool failed)
    : file(source), mode(mode), failed(failed) {
    if (!failed)
        check(file.open(mode));
}

bool AM_VirtualFile_AMFile::check(AM_FileErr error) {
    failed = failed || error != 0;
    return !failed;
}

bool AM_VirtualFile_AMFile::flush() {
    if (failed || mode == 0)
        return false;
    const int64_t position = tell();
    const int64_t size = getSize();
    const char* buffer = getContentBuffer();
    int64_t written = 0;
    // Fetching the position, size and buffer may have failed, so the flag is tested again before
    // anything is overwritten.
    if (failed || !check(file.seek(0, 0)))
        return false;
    check(file.writeBytes(buffer, size, written));
    seek(position, 0);
    // A true comparison counts as an error code: a short write fails, and so does a file whose
    // size differs from the buffer's.
    return check(written < size || getSize() != size);
}

bool AM_VirtualFile_AMFile::loadContent() {
    if (failed || mode == 1)
        return false;
    getContentBuffer();
    return !failed;
}

int64_t AM_VirtualFile_AMFile::getSize() {
    int64_t size = 0;
    return !failed && check(file.size(size)) ? size : 0;
}

int AM_VirtualFile_AMFile::getModificationDate(int kind) {
    return failed || kind != 0 ? 0 : file.getModificationDate();
}

bool AM_VirtualFile_AMFile::seek(int64_t position, int origin) {
    return failed || !check(file.seek(position, origin));
}

int64_t AM_VirtualFile_AMFile::tell() {
    int64_t position = 0;
    return !failed && check(file.tell(position)) ? position : 0;
}

int AM_VirtualFile_AMFile::write(const void* bytes, int count) {
    if (failed)
        return 0;
    int64_t written = 0;
    check(file.writeBytes(bytes, count, written));
    // The next getContentBuffer reads the file again, so changes made in the buffer but not
    // flushed are lost by a write.
    hasContent = false;
    return static_cast<int>(written);
}

char* AM_VirtualFile_AMFile::getContentBuffer() {
    if (failed)
        return nullptr;
    if (!hasContent) {
        const int64_t position = tell();
        int64_t size = getSize();
        try {
            // A size too large for memory throws here and becomes an ordinary file error. An empty
            // file still gives a valid pointer, to the string's closing zero.
            content.assign(static_cast<size_t>(size), 0);
        } catch (const std::exception&) {
            failed = true;
            return nullptr;
        }
        seek(0, 0);
        if (!failed)
            check(file.readBytes(content.data(), size, size));
        seek(position, 0);
        hasContent = true;
    }
    return content.data();
}

int AM_VirtualErrorFile::refuse() {
    AM_ASSERT(!hasError());
    return 0;
}

int64_t AM_VirtualMemoryFile::getSize() {
    return static_cast<int64_t>(std::strlen(text));
}

// From the end the offset counts backwards: 3 in a text of 10 bytes gives 7. Positions aren't
// clamped.
bool AM_VirtualMemoryFile::seek(int64_t offset, int origin) {
    if (origin == 0)
        position = offset;
    else if (origin == 1)
        position = getSize() - offset;
    else if (origin == 2)
        position += offset;
    return false;
}
