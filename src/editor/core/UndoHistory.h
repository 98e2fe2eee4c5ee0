#pragma once

#include <memory>

class AM_UndoObject;

/// The steps that can be taken back and brought again, and the one that is still open: the changes of a gesture.
class UndoHistory {
public:
    UndoHistory();
    ~UndoHistory();
    UndoHistory(UndoHistory&&) noexcept;
    UndoHistory& operator=(UndoHistory&&) noexcept;

    AM_UndoObject* getFirst() const { return first.get(); } // the oldest step; the others are its siblings
    AM_UndoObject* getOpen() const { return open.get(); }   // its children are the gesture's further changes
    void add(std::unique_ptr<AM_UndoObject> change);        // to the open step
    void close();                                           // a step that has changed nothing isn't kept
    void clear();                                           // the open step stays
    void dropOpen();

private:
    std::unique_ptr<AM_UndoObject> first, open;
};
