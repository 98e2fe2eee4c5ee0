#pragma once

#include "platform/aax/abi.h"

/// Describes the effects that this library contains.
aax::Result GetEffectDescriptions(aax::AAX_CCollection& collection);
