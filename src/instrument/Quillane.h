#pragma once

#include "engine/AudioMan.h"

/// The code by which hosts and stored states know the instrument: "Quil"
constexpr int32_t k_QuillaneCode = 0x5175696C;
constexpr int k_QuillaneVersion[3] = {1, 2, 1};

/// Quillane's engine: what the instrument is made of. One per plug-in instance.
class Quillane_AudioMan final : public AM_AudioMan {
public:
    /// Any other code gives an engine without modules.
    explicit Quillane_AudioMan(int32_t productCode);
    ~Quillane_AudioMan() override;

    void init() override;
    void createModules() override;
    void setupParameters() override;

    /// 64 words that all instances of the process share; null for another product.
    int64_t* getSharedTable();
};
