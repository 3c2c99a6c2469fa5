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

class MacEvent;
class NGraphics;
class Notebook;
struct cellRecord;
struct MenuCommandRecord;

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
    EventTracker(MacWindow* window, DistantRef<Notebook> notebook, DistantRef<cellRecord> cell,
                 TrackerPhase phase = TrackerPhase::Before)
        : window(window), notebook(std::move(notebook)), cell(std::move(cell)), phase(phase)
    {}

    // By itself a tracker ends with the first key, which it takes, and with the first command, which goes on.
    // The record is the first command that the key stands for, or none.
    virtual bool trackKeyDown(MacWindow* window, MacEvent const& event, MenuCommandRecord const& record);
    virtual bool trackCommand(MacWindow* window, MenuCommandRecord const& record);
    // In a view of cells; PointerPlace (Notebook/Input) tells on what. Without an event the window was
    // deactivated.
    virtual bool trackMouseDown(MacWindow*, MacEvent const*) { return false; }
    virtual bool trackMouseMoved(MacWindow*, MacEvent const&) { return false; }
    virtual bool trackMouseUp() { return false; }
    virtual bool trackModifiersChanged() { return true; }
    // Over the cells, in the coordinates of the view that shows them.
    virtual void trackDraw(MacWindow*, NGraphics&) {}
    // Asked before each edit of a cell: whether nobody else may change it now.
    virtual bool trackOwnsCell(cellRecord const* other) const { return other == cell.get(); }

    bool acceptsPhase(TrackerPhase asked) const { return phase == asked || phase == TrackerPhase::Both; }

protected:
    friend class EventTrackerList;

    WindowRef const window;
    DistantRef<Notebook> const notebook;
    DistantRef<cellRecord> const cell;

private:
    const TrackerPhase phase;
};

// These ask the trackers of the phase, the oldest first, until one has dealt with the event.
class EventTrackerList
{
public:
    static EventTrackerList& shared();

    void add(LiveOwner<EventTracker> tracker);

    bool trackKeyDown(MacWindow* window, MacEvent const& event, MenuCommandRecord const& record,
                      TrackerPhase phase);
    bool trackCommand(MacWindow* window, MenuCommandRecord const& record, TrackerPhase phase);
    bool trackMouseDown(MacWindow* window, MacEvent const* event, TrackerPhase phase);
    bool trackMouseMoved(MacWindow* window, MacEvent const& event, TrackerPhase phase);
    bool trackMouseUp(TrackerPhase phase);
    bool trackModifiersChanged(TrackerPhase phase);
    bool trackOwnsCell(cellRecord const* cell, TrackerPhase phase);
    // All of them draw.
    void trackDraw(MacWindow* window, NGraphics& graphics, TrackerPhase phase);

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
