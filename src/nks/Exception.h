#pragma once

#include "foundation/Format.h"

#include <exception>
#include <string>

/// What reading and writing NKS presets throws, beside the exceptions of msgpack and of the RIFF library.
class AM_Exception : public std::exception {
public:
    explicit AM_Exception(std::string message) : message(std::move(message)) {}
    const char* what() const noexcept override { return message.c_str(); }

private:
    std::string message;
};

/// A value of the wrong type, or a key that the chunk doesn't know.
struct ValueTypeException : AM_Exception {
    using AM_Exception::AM_Exception;
};

struct ValueNotSetException : AM_Exception {
    using AM_Exception::AM_Exception;
};

struct IndexOutOfBoundsException : AM_Exception {
    using AM_Exception::AM_Exception;
};

/// Readable, but not what NKS hosts accept.
struct NotStandardConformException : AM_Exception {
    using AM_Exception::AM_Exception;
};

struct NullPointerException : AM_Exception {
    using AM_Exception::AM_Exception;
};

/// Not an NKS file, or a broken one.
struct FormatException : AM_Exception {
    using AM_Exception::AM_Exception;
};

template <class... Values> std::string formatString(const std::string& format, const Values&... values) {
    return AM_STD::formatText(format.c_str(), values...);
}
