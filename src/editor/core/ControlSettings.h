/*
 * Holds a control's editable settings as plain values, so that two states can be compared as a
 * whole with ==. Ports, sources and properties are lists of small structs that compare member by
 * member.
 */
#pragma once

#include "editor/graphics/ControlRef.h"

#include <string>
#include <vector>

class AM_Colour;
class AM_Graphic;
class AM_ValueToStringObject;
class AM_ViewControl;
struct AM_ParamInfo;

/// What edit mode can change of a control beside its bounds.
struct ControlSettings {
    struct Port {
        // Compared by address, as is the converter, not by content.
        const AM_ParamInfo* parameter;
        AM_ValueToStringObject* converter;
        bool operator==(const Port&) const = default;
    };
    struct Source { // of a listener port
        ControlRef<AM_ViewControl> control;
        int port;
        bool operator==(const Source&) const = default;
    };
    struct Property {
        // Two numbers that round to the same text still count as different.
        float number; // the text is rounded
        std::string text;
        ControlRef<AM_GuiObject> object;
        bool operator==(const Property&) const = default;
    };

    std::string name, text, caption;
    unsigned layerMask = 0;
    int numLayers = 0;
    bool isLocked = false;
    ControlRef<AM_ViewControl> parent, previous;
    std::vector<ControlRef<AM_Colour>> colours;
    std::vector<ControlRef<AM_Graphic>> graphics;
    std::vector<Port> ports;
    std::vector<Source> sources;
    std::vector<Property> properties;

    // A new member joins the comparison by itself but needs an == of its own. Lists also differ
    // when their order does.
    bool operator==(const ControlSettings&) const = default;
};
