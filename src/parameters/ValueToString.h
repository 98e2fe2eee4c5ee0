#pragma once

#include "model/Object.h"
#include "model/ParamInfo.h"

#include <span>
#include <string>

class AM_IParameterProvider;

/// What a converter asks of whoever shows the text.
class AM_ValueDisplay {
public:
    virtual ~AM_ValueDisplay() = default;
    virtual AM_IParameterProvider* getParameterProvider() = 0; // may be null
    virtual bool wantsFineDisplay() = 0;                       // the control being edited shows more decimals
};

/// Turns parameter values into the texts that the editor shows. The view manager keeps one converter of each kind in a
/// chain of siblings and finds them by name.
class AM_ValueToStringObject : public AM_Tree {
public:
    explicit AM_ValueToStringObject(const char* name = "noSetATValueToStringObject");

    const char* getName() const override { return name.c_str(); }
    /// This subtree, then the following siblings.
    AM_ValueToStringObject* find(const char* text) { return static_cast<AM_ValueToStringObject*>(findByName(text)); }
    virtual bool acceptsParameter(const AM_ParamInfo&) { return true; }
    /// Empty without `info`. The display may be null.
    virtual std::string valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value);

private:
    std::string name;
};

/// One range of values and how it is written.
struct AM_ValueFormat {
    float from;
    const char* format;
    float factor = 1;
};

/// A number with its unit, with fewer decimals the larger it is.
class AM_UnitValueToStringObject : public AM_ValueToStringObject {
public:
    std::string valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) override;

protected:
    using Formats = std::span<const AM_ValueFormat>; // the highest range first; the last one takes the rest

    AM_UnitValueToStringObject(const char* name, Formats integerFormats, Formats realFormats, bool bySize = false,
                               const char* fineFormat = nullptr)
        : AM_ValueToStringObject(name), integerFormats(integerFormats), realFormats(realFormats), bySize(bySize),
          fineFormat(fineFormat) {}

private:
    Formats integerFormats, realFormats;
    bool bySize; // ranges go by the value without its sign
    const char* fineFormat;
};

struct AM_RatioValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_RatioValueToStringObject(const char* name);
};
struct AM_HertzValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_HertzValueToStringObject(const char* name);
};
struct AM_MsecValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_MsecValueToStringObject(const char* name);
};
struct AM_PercentValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_PercentValueToStringObject(const char* name);
};
struct AM_DBValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_DBValueToStringObject(const char* name);
};
struct AM_IpsValueToStringObject final : AM_UnitValueToStringObject {
    explicit AM_IpsValueToStringObject(const char* name);
};

/// Two parts of a whole: "70 : 30".
class AM_MixValueToStringObject final : public AM_ValueToStringObject {
public:
    using AM_ValueToStringObject::AM_ValueToStringObject;
    std::string valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) override;
};

/// The levels of two sides, both full in the middle: "100 : 50".
class AM_BalanceValueToStringObject final : public AM_ValueToStringObject {
public:
    using AM_ValueToStringObject::AM_ValueToStringObject;
    std::string valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) override;
};

/// A word for each state of a switch. The words must outlive it.
class AM_BtnValueToStringObject final : public AM_ValueToStringObject {
public:
    AM_BtnValueToStringObject(const char* name, const char* off, const char* on)
        : AM_ValueToStringObject(name), off(off), on(on) {}
    std::string valueToString(AM_ValueDisplay* display, const AM_ParamInfo* info, float value) override;

private:
    const char* off;
    const char* on;
};

class AM_EmptyValueToStringObject final : public AM_ValueToStringObject {
public:
    using AM_ValueToStringObject::AM_ValueToStringObject;
    std::string valueToString(AM_ValueDisplay*, const AM_ParamInfo*, float) override { return {}; }
};
