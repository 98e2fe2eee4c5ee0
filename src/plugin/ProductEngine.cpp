#include "plugin/ProductEngine.h"

#include "instrument/Quillane.h"

std::unique_ptr<AM_AudioMan> createProductEngine(int32_t productCode) {
    return std::make_unique<Quillane_AudioMan>(productCode);
}
