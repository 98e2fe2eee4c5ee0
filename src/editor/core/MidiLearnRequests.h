#pragma once

#include <vector>

class AM_ViewMan;

/// What an editor asks of the engine about MIDI controllers, and the parameters that wait for one. Parameters are
/// indexes.
class MidiLearnRequests {
public:
    explicit MidiLearnRequests(AM_ViewMan& viewMan) : viewMan(viewMan) {}

    bool isWaiting() const { return !targets.empty(); }
    bool isTarget(int parameter) const;
    void clearTargets() { targets.clear(); }
    void setTarget(int parameter) { targets = {parameter}; }

    void start(int parameter);
    void add(int parameter);
    void cancel();
    void abandon(); // the same, if one is waited for
    void unlearn(int parameter);
    void unlearnAll();
    /// Every tick: says what is waited for until a controller has moved.
    void watch();
    void infoShown() { ticksSinceInfo = 0; } // it gets time to be read

private:
    enum class Request { Remove = 0, Learn = 1, Add = 3, RemoveAll = 4 };
    bool send(int parameter, Request request); // false when the instrument learns nothing
    void showWaiting();

    AM_ViewMan& viewMan;
    std::vector<int> targets; // at most 8
    int ticksSinceInfo = 0;
};
