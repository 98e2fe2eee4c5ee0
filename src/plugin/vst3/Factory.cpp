// Where a VST 3 host comes in: what the library holds, and objects of it.

#include "editor/core/ProductLinks.h"
#include "engine/PlugDef.h"
#include "foundation/Format.h"
#include "foundation/LogExceptions.h"
#include "model/ProcessDescription.h"
#include "plugin/ProductEngine.h"
#include "plugin/vst3/VST3_Controller.h"
#include "plugin/vst3/VST3_Processor.h"

#include <mutex>
#include <string>

using namespace vst3;
