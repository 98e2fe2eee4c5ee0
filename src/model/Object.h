#pragma once

#include <cstdint>
#include <string>
#include <vector>

class AM_ObjectHost;

/// What a message asks for. The value and the data pointer that come with it are described per id.
enum AM_Message : int {
    AM_Message_HostGone = 0,           // data: the host
    AM_Message_InterCom = 3,           // sender: the carrier of the message's subject and payload
    AM_Message_FillNames = 5,          // data: AM_ObjectNameRecord[], by object index
    AM_Message_AssignModOutputs = 6,   // data: int counter
    AM_Message_AssignModBuffers = 7,   // data: int counter
    AM_Message_FillModOutputNames = 8, // value 1, data: AM_ModSourceRecord[], by modulation output
    AM_Message_AssignObjects = 9,      // data: int counter
    AM_Message_FillObjects = 10,       // data: AM_AudioObject*[], by object index
    AM_Message_RefreshProcess = 11,    // value: object index, data: parameter block, null for every module
    AM_Message_StoreBlockA = 12,       // data: 128 bytes
    AM_Message_CountMe = 19,           // the answer to AM_Message_Answer with value 19
    AM_Message_AssignCircuits = 20,    // data: int counter
    AM_Message_FillCircuits = 21,      // data: int[], object index by circuit index
    AM_Message_BecomeWatcher = 22,     // the sender watches the receiving circuit
    AM_Message_PrintDiagnostics = 25,
    AM_Message_Answer = 26,           // answer me with the message whose id is the value
    AM_Message_AnswerIfSelected = 27, // the same for controls selected for editing
    AM_Message_ModuleSwitched = 28,   // value: 1 on or 0 off, data: zero-terminated name
    AM_Message_AnnounceDisposed = 30, // deleted controls tell with AM_Message_ObjectGone that they are
    AM_Message_ObjectGone = 31,
    AM_Message_WriteSkin = 32,             // data: std::string, the skin text to append to
    AM_Message_WriteSkinProperties = 33,   // the same
    AM_Message_PrototypeResized = 35,      // data: float[4], how far the left, top, right and bottom edges moved out
    AM_Message_PrototypeGraphic = 36,      // value: slot, data: graphic
    AM_Message_PrototypeColour = 37,       // value: slot, data: colour
    AM_Message_LayerSwitched = 38,         // value: layer
    AM_Message_ButtonGroupValue = 39,      // value: the new value, sent by the group's master
    AM_Message_ListLayerPanes = 40,        // data: AM_AttachRequest
    AM_Message_ListControlsOfType = 42,    // the same
    AM_Message_ListPanes = 43,             // the same
    AM_Message_ListColours = 44,           // the same: the answer of colours
    AM_Message_ListPorts = 45,             // data: SlotMenu
    AM_Message_PortChanged = 46,           // value: port, data: AM_ParameterValue
    AM_Message_GraphicChanged = 47,        // data: the graphic
    AM_Message_ColourChanged = 49,         // data: the colour
    AM_Message_OfferColour = 50,           // the answer of colours for the colour view's menu
    AM_Message_PaneEmbedToLayerReply = 52, // value: layer mask
    AM_Message_InfoChanged = 53,           // value: number of the info record, data: AM_InfoRecord
    AM_Message_PresetNameChanged = 54,     // data: zero-terminated name
    AM_Message_ToggleGrid = 55,
    AM_Message_TextInputEnded = 58,    // value: the tag given to startTextInput, data: zero-terminated text
    AM_Message_ParameterOffset = 59,   // value: parameter without offset, data: int, the new offset
    AM_Message_PresetChanged = 61,     // data: zero-terminated module name
    AM_Message_PresetListChanged = 62, // the same
    AM_Message_ViewInitialized = 63,   // data: int, how many editors were open before; may be null
    AM_Message_ScaleChanged = 64,
    AM_Message_KeyText = 65,          // data: a key as text, '@' before it is Alt, '^' is Shift
    AM_Message_Highlight = 66,        // value 1 on, 0 off, data: zero-terminated name
    AM_Message_StoreBlockB = 41,      // data: 128 bytes
    AM_Message_PassOn = 48,           // with value 1 a circuit passes it on with value 69
    AM_Message_CycleStart = 68,       // value: voice or -1, sent by LFOs
    AM_Message_NotesStart = 70,       // the first voice after silence
    AM_Message_NotesEnd = 71,         // no voice holds a started note any more
    AM_Message_OfferParameter = 75,   // the answer of selected controls to a pad that takes over their parameters
    AM_Message_StateText = 76,        // value 0 before the state text is written, 1 after
    AM_Message_PresetRevision = 77,   // value: revision of the preset being read
    AM_Message_ReadModulePreset = 78, // value: module index, data: zero-terminated preset text
    AM_Message_CountWires = 79,       // value 99 for all, data: int counter
    AM_Message_FindWireBoss = 80,     // data: slot for the wire input that leads
    AM_Message_RegisterWire = 81,     // data: table of wires
    AM_Message_WireSourceMoved = 82,
    AM_Message_WireProxyMoved = 83,
    AM_Message_PatchVersion = 85, // value: the new patch version
    AM_Message_PlaceInRack = 86,  // data: name of the rack's unit, for the sender
    AM_Message_Reveal = 87,       // show the sender, which is on a hidden layer
    AM_Message_WirePrefsChanged = 88,
    AM_Message_HotspotExport = 91,          // value: phase
    AM_Message_ColourViewSelectColour = 94, // value: slot, or -1 to only show the colour, data: the colour
    AM_Message_TakeColour = 95,             // value: slot, data: the colour
    AM_Message_FieldEdited = 96,            // a field of the inspector has changed something of the receiver
    AM_Message_RenderModeChanged = 97,      // value: the new mode
    AM_Message_AskShowJunk = 98,            // data: bool, set by a preset list that shows junk
    AM_Message_SkinLine = 161,              // value: number of words, data: char words with a zero after each
    AM_Message_ListLinkable = 162,          // data: AM_AttachRequest
    AM_Message_MidiAssignChanged = 163,
};

/// Which kinds of objects a message reaches; a mask of 0 reaches all.
enum AM_TypeFlag : int {
    AM_Type_AudioManager = 0x1,
    AM_Type_AudioObject = 0x2,
    AM_Type_Circuit = 0x4,
    AM_Type_ParaMan = 0x8,
    AM_Type_PerChannel = 0x10, // may be replicated per channel
    AM_Type_ModSource = 0x20,  // active only while somebody uses its modulation buffers
    AM_Type_ViewMan = 0x200,
    AM_Type_GuiObject = 0x400,
    AM_Type_Control = 0x800,
    AM_Type_Graphic = 0x1000,
    AM_Type_Colour = 0x2000,
    AM_Type_Surface = 0x4000,
    AM_Type_ImageFilter = 0x8000,
    AM_Type_Light = 0x10000, // lights and primitives
    AM_Type_MidiReceiver = 0x20000,
    AM_Type_VoiceEventReceiver = 0x40000,
    AM_Type_TimerChain = 0x80000,
    AM_Type_Editable = 0x100000, // GUI objects made in edit mode
    AM_Type_NotSaved = 0x200000, // GUI objects that skins leave out
    AM_Type_Shape = 0x400000,
    AM_Type_DisplayChain = 0x800000, // shows the info line and the preset's name
    AM_Type_Bypassable = 0x1000000,
    AM_Type_AlwaysActive = 0x2000000,
};

/// The root of everything that exchanges messages through an AM_ObjectHost.
class AM_Object {
public:
    AM_Object() = default;
    explicit AM_Object(AM_ObjectHost* host);
    virtual ~AM_Object();
    AM_Object(const AM_Object&) = delete;
    AM_Object& operator=(const AM_Object&) = delete;

    virtual void setHost(AM_ObjectHost* host);
    virtual void sendMessage(int typeMask, int message, int value, void* data);
    virtual void receiveMessage(AM_Object* sender, int message, int value, void* data);
    virtual const char* getName() const { return "Object"; }

    AM_ObjectHost* getHost() const { return host; }
    int getTypeFlags() const { return typeFlags; }

protected:
    friend class AM_ObjectHost;
    int typeFlags = 0;
    AM_ObjectHost* host = nullptr;
};

/// An object with a parent, siblings and children. A node owns its first child and its next sibling:
/// destroying it destroys its children and every sibling behind it, so take it out with unlink first
/// when only that node is to go.
class AM_Tree : public AM_Object {
public:
    AM_Tree() = default;
    explicit AM_Tree(AM_ObjectHost* host) : AM_Object(host) {}
    ~AM_Tree() override;

    void setHost(AM_ObjectHost* host) override; // also hosts the subtree and all following siblings
    const char* getName() const override { return "Tree Object"; }
    virtual void addSibling(AM_Tree* node); // takes ownership
    virtual void addChild(AM_Tree* node);   // takes ownership
    virtual int getNumChildren() const;
    virtual AM_Tree* findByName(const char* text); // this subtree, then the following siblings

    void unlink();
    void moveAfter(AM_Tree* other);
    void moveBefore(AM_Tree* other);
    void moveToFirst();
    void moveToLast();

    AM_Tree* getParent() const { return parent; }
    AM_Tree* getFirstChild() const { return firstChild; }
    AM_Tree* getNext() const { return next; }
    AM_Tree* getPrevious() const { return prev; }

protected:
    AM_Tree* prev = nullptr;
    AM_Tree* next = nullptr;
    AM_Tree* parent = nullptr;
    AM_Tree* firstChild = nullptr;
};

/// The registry through which objects reach each other. It owns none of them.
class AM_ObjectHost {
public:
    explicit AM_ObjectHost(int capacity);
    virtual ~AM_ObjectHost(); // tells every object left that the host is gone
    AM_ObjectHost(const AM_ObjectHost&) = delete;
    AM_ObjectHost& operator=(const AM_ObjectHost&) = delete;

    virtual void registerObject(AM_Object* object);
    virtual void unregisterObject(AM_Object* object);
    /// Receivers may register and unregister objects meanwhile.
    virtual void broadcast(AM_Object* sender, int typeMask, int message, int value, void* data);

    int getCount() const { return static_cast<int>(entries.size()); }
    int getCapacity() const { return capacity; }
    AM_Object* getObject(int index) const { return entries[index].object; }

    std::string name = "ObjectHost";

private:
    struct Entry {
        AM_Object* object;
        int typeFlags; // as they were at registration
    };
    std::vector<Entry> entries;
    int capacity;
};

/// How a module is called: written by message AM_Message_FillNames.
struct AM_ObjectNameRecord {
    char shortId[8];
    char longName[24];
    int32_t objectIndex;
    int32_t groupIndex;
};
