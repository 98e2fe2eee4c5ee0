#pragma once

#include "editor/core/ViewControl.h"
#include "editor/editors/WaveSet.h"

class AM_View_Multipoint;

/// A strip of thumbnails of the 16 waves that a multi-wave editor, its client, edits. Thumbnails are pressed to choose
/// a wave and dragged to order, blend and copy them; the client holds the waves.
class AM_View_MultiOrder final : public AM_ViewControl {
public:
    AM_View_MultiOrder(AM_ViewMan* viewMan, const AM_Rect& bounds);

    static const AM_ControlTypeInfo typeInfo;
    const AM_ControlTypeInfo* getControlType() const override { return &typeInfo; }
    void setParameterValue(int, const AM_ParameterValue&) override {} // the client follows the same parameters

    bool mouseDown(AM_Point point, int modifiers) override;
    void mouseDrag(AM_Point point) override;
    void mouseUp(AM_Point point) override;
    void mouseWheel(int, int) override {}
    void timer() override;
    void buildContextMenu(ControlMenu& menu) override;
    void draw(AM_Context& context) override;
    void boundsChanged() override;

    void getProperties(PropertyRows& rows) override;
    void settingsChanged() override;

    // --- What the client tells
    void waveChanged(int wave);
    void currentWaveChanged(int wave);

    int getHighlight() const { return highlight; }
    const AM_Rect& getThumbnailRect(int index) const { return thumbnails[static_cast<size_t>(index)].rect; }

private:
    static constexpr int k_OverviewSize = 20;
    enum class Drag { Select, Reorder, Range };

    struct Thumbnail {
        float position = 8 / 17.f; // where it stands, as a part of the strip
        float target = 0;          // where it slides to
        AM_Rect rect;
        bool isOutdated = false;
        std::array<float, k_OverviewSize> overview; // heights, 0 at the top
    };

    void changeVisibility(bool visible, unsigned layers, bool withSiblings) override;
    Thumbnail& at(int index) { return thumbnails[static_cast<size_t>(index)]; }
    void layoutThumbnail(int index);
    int findThumbnail(AM_Point point) const; // -1 without one
    int findWaveAt(float x) const;
    bool showMenu(AM_Point point, int wave);
    void chooseWave(int wave);
    void blend(int from, int to); // the waves between both
    void dragThumbnail(float distance);
    void dropThumbnail();
    bool slide();
    void walkHighlight();
    bool refreshOverview();

    std::array<Thumbnail, k_NumWaves> thumbnails;
    ControlRef<AM_View_Multipoint> client;
    ControlRef<AM_View_Multipoint> told; // that it has this one to tell
    int currentWave = 0;
    int highlight = 0;          // the other end of the marked range; walks back to the current wave
    int highlightCountdown = 0; // ticks

    // The gesture under way
    Drag dragMode = Drag::Select;
    AM_Point lastPoint{};
    int dropIndex = 0;
};
