#pragma once

#include <string>

/// Translates the presets of another product while they are read. Engines know theirs through registerPresetAdapter.
class PresetAdapter {
public:
    virtual ~PresetAdapter() = default;

    virtual const char* getProductName() const = 0; // without blanks
    virtual void beginPreset() = 0;
    /// Whether parameters that the preset doesn't mention take their defaults.
    virtual bool hasDefaults() = 0;
    virtual void versionRead() = 0;
    /// Changes a module's short id to the one it has here. True when its parameters have other keys here as well.
    virtual bool adaptModuleName(std::string& shortId) = 0;
    virtual std::string adaptParameterKey(const std::string& key) = 0;
    /// All has been read. Values set now don't glide.
    virtual void finishPreset() = 0;
};
