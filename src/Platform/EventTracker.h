// A tracker sees keys, presses, commands and drawing before or after the program's own handling, as long as
// it lives: for a field that is being edited, a polygon that is being drawn.
//
//     tracker = StartTracker<FieldTracker>(environment.window, environment.notebook, environment.cell);
//     …
//     tracker->dispose();
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/LiveRef.h"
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
    After = 1,
    Both = 2
};

// Each operation answers whether the event is dealt with; any may dispose of the tracker. What a tracker does
// at its end stands in letGo.
class EventTracker : public LiveObject
{
public:
    EventTracker(MacWindow* window, Notebook* notebook, cellRecord* cell,
                 TrackerPhase phase = TrackerPhase::Before)
        : window(window), notebook(notebook), cell(cell), phase(phase)
    {}

    // By itself a tracker ends with the first key, which it takes, and with the first command, which goes on.
    virtual bool trackKeyDown(MacWindow* window, MacEvent const& event, MenuCommandRecord const& record);
    virtual bool trackCommand(MacWindow* window, MenuCommandRecord const& record);
    // Without an event the window was deactivated.
    virtual bool trackMouseDown(MacWindow*, const MacEvent*) { return false; }
    virtual bool trackMouseMoved(MacWindow*, NPoint const&) { return false; }
    virtual bool trackMouseUp() { return false; }
    virtual bool trackModifiersChanged() { return true; }
    virtual void trackDraw(MacWindow*, NGraphics&) {}
    // Whether nobody else may edit the cell now.
    virtual bool trackOwnsCell(cellRecord const* other) const { return other == cell; }

    bool acceptsPhase(TrackerPhase asked) const { return phase == asked || phase == TrackerPhase::Both; }

protected:
    friend class EventTrackerList;

    WindowRef window;
    // Null once they have gone; then the tracker ends.
    Notebook* notebook;
    cellRecord* cell;

private:
    const TrackerPhase phase;
};

// These ask the trackers of the phase, the oldest first, until one has dealt with the event.
class EventTrackerList
{
public:
    static EventTrackerList& shared();

    void add(LiveOwner<EventTracker> tracker);
    // For whoever disposes of a cell or a notebook.
    void forgetCell(cellRecord const* cell);
    void forgetNotebook(Notebook const* notebook);

    bool trackKeyDown(MacWindow* window, MacEvent const& event, MenuCommandRecord const& record,
                      TrackerPhase phase);
    bool trackCommand(MacWindow* window, MenuCommandRecord const& record, TrackerPhase phase);
    bool trackMouseDown(MacWindow* window, const MacEvent* event, TrackerPhase phase);
    bool trackMouseMoved(MacWindow* window, NPoint const& point, TrackerPhase phase);
    bool trackMouseUp(TrackerPhase phase);
    bool trackModifiersChanged(TrackerPhase phase);
    bool trackOwnsCell(cellRecord const* cell, TrackerPhase phase);
    // All of them draw.
    void trackDraw(MacWindow* window, NGraphics& graphics, TrackerPhase phase);

private:
    template <class Offer>
    bool offer(TrackerPhase phase, Offer offer);
    template <class Test>
    void forget(Test isGone);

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
