#pragma once

#include "plugin/ProductEngine.h"
#include "plugin/vst2/VST_base.h"

/// The plug-in that VST 2.4 hosts get.
class AM_VST_Edit : public AM_VST_base {
public:
    explicit AM_VST_Edit(audioMasterCallback host) : AM_VST_base(host, k_ProductCode) {}
};
