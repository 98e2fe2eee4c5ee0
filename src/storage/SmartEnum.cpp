/*
 * Walks the family's values in order, comparing names by content.
 */
#include "storage/SmartEnum.h"

const SmartEnum* SmartEnum::findByName(std::string_view text) const {
    for (const SmartEnum* value : getValues())
        if (text == value->getName())
            return value;
    return nullptr;
}
