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
    AM_Message_Answer = 26,            // answer me with the message whose id is the value
    AM_Message_StoreBlockB = 41,       // data: 128 bytes
    AM_Message_PassOn = 48,            // with value 1 a circuit passes it on with value 69
    AM_Message_CycleStart = 68,        // value: voice or -1, sent by LFOs
    AM_Message_NotesStart = 70,        // the first voice after silence
    AM_Message_NotesEnd = 71,          // no voice holds a started note any more
    AM_Message_StateText = 76,         // value 0 before the state text is written, 1 after
    AM_Message_PresetRevision = 77,    // value: revision of the preset being read
    AM_Message_ReadModulePreset = 78,  // value: module index, data: zero-terminated preset text
    AM_Message_PatchVersion = 85,      // value: the new patch version
    AM_Message_RenderModeChanged = 97, // value: the new mode
};

/// Which kinds of objects a message reaches; a mask of 0 reaches all.
enum AM_TypeFlag : int {
    AM_Type_AudioManager = 0x1,
    AM_Type_AudioObject = 0x2,
    AM_Type_Circuit = 0x4,
    AM_Type_ParaMan = 0x8,
    AM_Type_PerChannel = 0x10, // may be replicated per channel
    AM_Type_ModSource = 0x20,  // active only while somebody uses its modulation buffers
    AM_Type_MidiReceiver = 0x20000,
    AM_Type_VoiceEventReceiver = 0x40000,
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
