#pragma once

#include "editor/graphics/ControlRef.h"
#include "storage/ScriptLine.h"

#include <deque>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class AM_Colour;
class AM_GuiObject;
class AM_ViewControl;
class AM_ViewMan;

/// What the scripts of a skin have in common while they are read: each can ask for others, and all together have one
/// limit.
struct SkinLoad {
    std::vector<std::string> files; // the one being read and those around it
    int numFiles = 0;
    size_t size = 0; // bytes in them
    int numLines = 0;
    int numPreferences = 0; // of the user, that they have set
    int numUnknown = 0;     // names that were searched for in vain
    /// What they have made, by name: thousands can stand in a row. Null when several have the name.
    std::unordered_map<std::string, ControlRef<AM_ViewControl>> controls;
};

/// Reads the text that describes a skin, and makes what it describes. A line that asks for something impossible is
/// skipped; the next one is read all the same.
///
///     CONTROL type='Knob' name='Cutoff' bounds='10 10 44 44' parent='Filter' layerMask='ffffffff'
///     PARAMETER control='Cutoff' port='Knob Value' module='VCF0' parameter='Cut'
class SkinReader {
public:
    /// What is `editable` belongs to the author's skin: edit mode can change it, and it is saved.
    SkinReader(AM_ViewMan& viewMan, bool editable);

    void read(std::string_view text);

private:
    struct Keyword {
        const char* name;
        bool (SkinReader::*read)();
    };
    static const Keyword keywords[];

    // False: the line asks for something that there isn't, so saving the skin loses it.
    bool readLine();
    bool readProperty();
    bool readParameter();
    bool readControl();
    bool readGraphicProperty();
    bool readGraphic();
    bool readDefault();
    bool readViewProperty();
    bool readColour();
    bool readColourElement();
    bool readColour(AM_Colour* parent);
    bool readListener();
    bool readInclude();
    bool readAlternative();
    bool readTheme();

    const char* getText(const char* attribute); // null when the line doesn't have it
    int getInteger(const char* attribute);
    AM_ViewControl* find(const char* name, std::initializer_list<AM_ViewControl*> places); // the first one wins
    bool hasRoom(const AM_GuiObject& parent) const;
    void mark(AM_GuiObject& object) const; // what plays isn't edited or saved

    AM_ViewMan& viewMan;
    const std::shared_ptr<SkinLoad> load;
    const bool editable;
    AM_ScriptLine line;
    std::deque<std::string> texts; // of the line
    // Where names are looked up first: the control made last, and the one around it.
    ControlRef<AM_ViewControl> current, container;
};
