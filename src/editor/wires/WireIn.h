#pragma once

#include "editor/core/ValueMenu.h"
#include "editor/core/ViewControl.h"
#include "editor/wires/WireCacheUpdater.h"
#include "editor/wires/WireOut.h"
#include "foundation/Dictionary.h"

#include <chrono>
#include <memory>
#include <string>
#include <vector>

struct WireDesk;

/// The plug at the receiving end of a modulation wire. Its first port selects the source. The wire runs from the
/// source's plug, or from another input of the same source that it follows, its proxy.
///
/// Where the instrument keeps them, one input of the editor is the boss: it stores who follows whom and the colours of
/// all wires, and applies what presets bring.
class AM_View_WireIn final : public AM_ViewControl {
public:
    AM_View_WireIn(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override;

    void connectParameterPort(int port, const AM_ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_ParameterValue& value) override;
    bool setProperty(std::string_view name, int id, std::string_view value) override;
    void getProperties(PropertyRows& rows) override;
    void collectPreferences(std::vector<AM_PreferenceDescription>& list) override;
    bool listensToPreference(const char* key) override;
    void notifyPreferenceChanged(const char* key, const char* value) override;

    AM_View_WireOut* getSource() const { return source.get(); }
    /// Who has got another source than its proxy goes alone, until it is back.
    AM_View_WireIn* getProxy() const { return value != 0 && proxy && proxy->value == value ? proxy.get() : nullptr; }
    const WirePath& getWirePath() const { return path; }
    int getColourIndex() const { return colourIndex; }
    const std::string& getWireId() const { return wireId; }
    std::vector<std::string> getSourceNames() const;
    void connectTo(const AM_View_WireOut& plug, int colour);

    // What the user does (WireIn_input.cpp)
    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseDoubleClick(AM_Point point, int modifiers) override;
    void buildContextMenu(ControlMenu& menu) override;

    // Drawing (WireIn_draw.cpp)
    void draw(AM_Context& context) override;
    void drawDisplayPass(AM_Context& context, const AM_Rect& area) override;
    AM_Rect getDisplayBounds() const override;
    void boundsChanged() override;
    void updateControlOrder(ControlList& order, bool inserted, bool extra) override;
    void invalidateWire();
    /// The colour with this number; they come again and again.
    static AM_Colour* pickWireColour(const AM_ViewMan& viewMan, int number);
    /// Wires that begin at this plug have to be drawn anew.
    static void updateWiresFrom(const AM_ViewControl& plug);

    // The boss (WireIn_boss.cpp)
    void timer() override;
    /// Three letters, the same in every skin: presets name wires by them. Later attempts give other ones.
    static std::string makeWireId(const char* parameter, const char* module, uint32_t attempt = 0);
    AM_View_WireIn* findWireById(std::string_view id) const;
    void notifyBossAboutWireConnection(AM_View_WireIn& wire);
    void notifyBossAboutWireColourChange(AM_View_WireIn& wire);
    void notifyBossAboutWireColourRemoval(AM_View_WireIn& wire);
    void reSequenceWires();

protected:
    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;

private:
    enum Port { Port_Source, Port_Sequence, Port_Colours };
    static constexpr int k_WireColourSlot = 3;
    static constexpr int k_AllWires = 99; // AM_Message_CountWires
    class ProxyUndo;
    struct WireEntry {
        std::string id;
        ControlRef<AM_View_WireIn> wire;
    };

    // The wire
    void showValue(int newValue);
    bool findSource();
    void setProxy(AM_View_WireIn* wire);
    AM_ViewControl* getStart() const;
    void disconnect();
    void wireUp(std::string_view plugName);
    void setWireColour(std::string_view number);
    void setColourIndex(int number);
    void pickNextWireColour();
    void updateWirePath();
    void readWireStyle();
    void viewInitialized();
    void sourceMoved(const char* plugName);
    void proxyMoved(AM_View_WireIn& from, AM_View_WireIn* to);

    // What the user does
    void addSourceMenuItems(ControlMenu& menu);
    void dropOn(AM_View_WireIn* target);
    void finishNewWire(AM_Point point);
    void createWireSources();

    bool needsCacheUpdate() const;
    void drawCached(AM_Context& context, const WireLook& wire);

    // The boss
    bool keepsSequence() const { return getParamInfo(Port_Sequence); }
    bool isStoringDrag() const;
    bool keepsColours() const { return getParamInfo(Port_Colours); }
    void findBoss();
    void buildWireTable();
    void registerWire(AM_View_WireIn& newBoss, std::vector<WireEntry>& table);
    void storeSequence();
    void storeColours();
    void removeOrphanWires();

    const std::shared_ptr<WireDesk> desk;

    ValueNames sourceNames;                   // texts of the parameter's values
    const AM_ValueMenu* sourceMenu = nullptr; // the same in the order of a menu, when there is one
    int value = 0;                            // 0: not connected
    bool sourceLookupPending = false;         // its plug may still come
    ControlRef<AM_View_WireOut> source;
    ControlRef<AM_View_WireIn> proxy;
    ControlRef<ProxyUndo> proxyUndo; // of the open gesture
    int colourIndex = 0;
    bool hasSkinColour = false; // until the skin is complete

    AM_Point startPoint = {}, endPoint = {}; // while an end is dragged
    WirePath path;
    bool pressed = false;
    bool endDragged = false;
    ControlRef<AM_View_WireOut> pressedPlug; // a copy of the wire is dragged out of it
    std::chrono::steady_clock::time_point pressTime;

    WireLook cachedWire; // what the picture shows
    int cacheNumber = 0; // of the job for a better one, 0 without any
    WireImage cache;

    ControlRef<AM_View_WireIn> boss;
    std::string wireId;
    bool sequenced = false; // the boss has given it its place

    // Of the boss only
    std::vector<WireEntry> wireTable;
    std::string sequenceText;
    AM_SerializableDictionary colourMap{128}; // colour indexes by wire
    bool resequencePending = false;
    bool isStoring = false; // what comes back meanwhile is known
};
