#pragma once

#include "bridge/ParameterValue.h"
#include "foundation/Log.h"
#include "model/ParamInfo.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <optional>
#include <type_traits>

// Editors edit plain records. Their parameters hold as many bytes of them as they have room for.

/// Whether a record of this size can stand for the whole parameter; the log says when it can't.
inline bool canHoldBlock(const char* control, const AM_ParamInfo* parameter, size_t recordSize) {
    if (!parameter || parameter->kind() != AM_Param_Complex || parameter->maxValue <= static_cast<float>(recordSize))
        return true;
    AM_STD::debugLog("%s can't edit the %d bytes of %s", control, parameter->capacity(), parameter->name);
    return false;
}

template <class Record> void readBlock(Record& record, const AM_ParameterValue& value) {
    static_assert(std::is_trivially_copyable_v<Record>);
    std::memcpy(&record, value.bytes().data(), std::min(value.bytes().size(), sizeof record));
}

/// As much of the record as the parameter holds.
template <class Record> AM_ParameterValue makeBlock(const Record& record, const AM_ParamInfo* parameter) {
    const size_t capacity = parameter ? static_cast<size_t>(std::max(parameter->capacity(), 0)) : sizeof record;
    return {&record, std::min(capacity, sizeof record)};
}

/// What is copied in one editor can be pasted in any other one of the process, whatever thread its host opened it on.
template <class Content> class SharedClipboard {
public:
    void store(const Content& copied) {
        const std::lock_guard guard(lock);
        content = copied;
    }
    std::optional<Content> load() const {
        const std::lock_guard guard(lock);
        return content;
    }

private:
    mutable std::mutex lock;
    std::optional<Content> content;
};
