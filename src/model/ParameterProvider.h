#pragma once

struct AM_ParamInfo;
struct AM_ObjectNameRecord;

/// Descriptions of parameters and modules, offered by the engine and by the view interface.
/// With mapped true an index is the host's (automation) index, else the internal one.
class AM_IParameterProvider {
public:
    virtual ~AM_IParameterProvider() = default;
    virtual AM_ParamInfo* getParameterInfo(int index, bool mapped) = 0; // null outside the table
    virtual int getNumParameters(bool mapped) = 0;
    virtual int getNumParameters() = 0;
    virtual AM_ObjectNameRecord* findModule(const char* shortId) = 0;
    virtual int getNumModules() = 0;
    virtual AM_ObjectNameRecord* getModule(int index) = 0;
};
