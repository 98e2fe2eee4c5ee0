/*
 * Answers lookups of script names with objects that work on plain numbers in `values`.
 * getObjectAccessor serves the names in that map and getObjectArray the one method; both give the
 * new object to addKeyword and return a raw pointer to it. A property refers to its map entry
 * instead of copying it, so a test can read in `values` what a script has written.
 */
#pragma once

#include "script/KeyWordMan.h"

#include <map>

/// Offers a few modules: "Osc.Level" and "Osc.Wave" (an int), "Voice[1..3].Pan"; "Osc.mix(float, int)" is a method.
class FakeKeyWords : public KeyWordMan {
public:
    struct Property : AMM_ObjectProperty {
        Property(std::map<int, float>& values, bool isInt) : values(values) { valueType = isInt ? Int : Float; }
        int getInt() override { return static_cast<int>(getFloat()); }
        // Asks contains first, because operator[] alone would insert a missing index. Such an
        // index reads as 0, and writing to it does nothing.
        float getFloat() override { return values.contains(indexes[0]) ? values[indexes[0]] : 0; }
        void setInt(int value) override { setFloat(static_cast<float>(value)); }
        void setFloat(float value) override {
            if (values.contains(indexes[0]))
                values[indexes[0]] = value;
        }
        void* resolve() override { return nullptr; }
        std::map<int, float>& values;
    };
    struct Method : AM_AudioObjectMethod {
        Method() { signature = "FFI"; }
        int callInt() override { return 0; }
        float callFloat() override { return arguments[0].number + static_cast<float>(arguments[1].integer); }
    };

    AMM_ObjectProperty* getObjectAccessor(const std::string& name) override {
        if (!values.contains(name))
            return nullptr;
        auto property = std::make_unique<Property>(values[name], name == "Osc.Wave");
        // Taken before the move, which leaves `property` empty.
        AMM_ObjectProperty* answer = property.get();
        addKeyword(std::move(property));
        return answer;
    }
    AM_AudioObjectMethod* getObjectArray(const std::string& name) override {
        if (name != "Osc.mix")
            return nullptr;
        auto method = std::make_unique<Method>();
        AM_AudioObjectMethod* answer = method.get();
        addKeyword(std::move(method));
        return answer;
    }
    int getTextPosition() override { return 0; }
    void setTextPosition(int) override {}
    bool getValue(const std::string&, float&) override { return false; }
    bool setValue(const std::string&, float) override { return false; }

    // The inner keys are what indexes[0] selects: 0 for the two plain names, 1 to 3 for the
    // voices.
    std::map<std::string, std::map<int, float>> values = {
        {"Osc.Level", {{0, 0.5f}}}, {"Osc.Wave", {{0, 2.0f}}}, {"Voice@.Pan", {{1, 10.0f}, {2, 20.0f}, {3, 30.0f}}}};
};
