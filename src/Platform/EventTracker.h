// A tracker sees keys, presses, commands and drawing before or after the program's own handling, as long as
// it and the cell that it was made for live: for a field that is being edited, a polygon that is being drawn,
// an animation.
//
//     tracker = StartTracker<FieldTracker>(cell, field);
//     …
//     tracker->dispose();
#pragma once

#include "Foundation/DistantRef.h"
#include "Foundation/Geometry.h"
#include "Platform/WindowRef.h"

#include <vector>

class DesktopEvent;
class Graphics;
class Notebook;
struct Cell;
struct CommandRecord;

enum class TrackerPhase
{
    Before = 0,
    After = 1, // only what nobody else has dealt with
    Both = 2
};

// Each operation answers whether the event is dealt with; any may dispose of the tracker. What a tracker does
// at its end stands in letGo: by then its cell may have gone.
class EventTracker : public LiveObject
{
public:
    EventTracker(DesktopWindow* window, DistantRef<Notebook> notebook, DistantRef<Cell> cell,
                 TrackerPhase phase = TrackerPhase::Before)
        : window(window), notebook(std::move(notebook)), cell(std::move(cell)), phase(phase)
    {}

    // By itself a tracker ends with the first key, which it takes, and with the first command, which goes on.
    // The record is the first command that the key stands for, or none.
    virtual bool trackKeyDown(DesktopWindow* window, DesktopEvent const& event, CommandRecord const& record);
    virtual bool trackCommand(DesktopWindow* window, CommandRecord const& record);
    // In a view of cells; PointerPlace (Notebook/Input) tells on what. Without an event the window was
    // deactivated.
    virtual bool trackMouseDown(DesktopWindow*, DesktopEvent const*) { return false; }
    virtual bool trackMouseMoved(DesktopWindow*, DesktopEvent const&) { return false; }
    virtual bool trackMouseUp() { return false; }
    virtual bool trackModifiersChanged() { return true; }
    // Over the cells, in the coordinates of the view that shows them.
    virtual void trackDraw(DesktopWindow*, Graphics&) {}
    // Asked before each edit of a cell: whether nobody else may change it now.
    virtual bool trackOwnsCell(Cell const* other) const { return other == cell.get(); }

    bool acceptsPhase(TrackerPhase asked) const { return phase == asked || phase == TrackerPhase::Both; }

protected:
    friend class EventTrackerList;

    WindowRef const window;
    DistantRef<Notebook> const notebook;
    DistantRef<Cell> const cell;

private:
    const TrackerPhase phase;
};

// These ask the trackers of the phase, the oldest first, until one has dealt with the event.
class EventTrackerList
{
public:
    static EventTrackerList& shared();

    void add(LiveOwner<EventTracker> tracker);

    bool trackKeyDown(DesktopWindow* window, DesktopEvent const& event, CommandRecord const& record,
                      TrackerPhase phase);
    bool trackCommand(DesktopWindow* window, CommandRecord const& record, TrackerPhase phase);
    bool trackMouseDown(DesktopWindow* window, DesktopEvent const* event, TrackerPhase phase);
    bool trackMouseMoved(DesktopWindow* window, DesktopEvent const& event, TrackerPhase phase);
    bool trackMouseUp(TrackerPhase phase);
    bool trackModifiersChanged(TrackerPhase phase);
    bool trackOwnsCell(Cell const* cell, TrackerPhase phase);
    // All of them draw.
    void trackDraw(DesktopWindow* window, Graphics& graphics, TrackerPhase phase);

private:
    template <class Offer>
    bool offer(TrackerPhase phase, Offer offer);

    std::vector<LiveOwner<EventTracker>> trackers_;
};

template <class Tracker, class... Arguments>
LiveRef<Tracker> StartTracker(Arguments&&... arguments)
{
    auto owner = LiveOwner<Tracker>::make(std::forward<Arguments>(arguments)...);
    const LiveRef<Tracker> tracker(*owner);
    EventTrackerList::shared().add(std::move(owner));
    return tracker;
}
