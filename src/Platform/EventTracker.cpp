#include "Platform/EventTracker.h"

#include "Foundation/Everlasting.h"

bool EventTracker::trackKeyDown(DesktopWindow*, DesktopEvent const&, CommandRecord const&)
{
    dispose();
    return true;
}

bool EventTracker::trackCommand(DesktopWindow*, CommandRecord const&)
{
    dispose();
    return false;
}

EventTrackerList& EventTrackerList::shared()
{
    static Everlasting<EventTrackerList> only;
    return *only;
}

void EventTrackerList::add(LiveOwner<EventTracker> tracker)
{
    trackers_.push_back(std::move(tracker));
}

template <class Offer>
bool EventTrackerList::offer(TrackerPhase phase, Offer offer)
{
    if (trackers_.empty())
        return false;
    // Trackers come and go meanwhile.
    std::vector<LiveRef<EventTracker>> present;
    for (LiveOwner<EventTracker> const& tracker : trackers_)
        present.emplace_back(tracker.get());
    bool isDone = false;
    for (LiveRef<EventTracker> const& tracker : present) {
        if (tracker && (tracker->notebook.isGone() || tracker->cell.isGone()))
            tracker->dispose();
        isDone = isDone || (tracker && tracker->acceptsPhase(phase) && offer(*tracker));
    }
    std::erase_if(trackers_, [](auto const& tracker) { return tracker->isDisposed(); });
    return isDone;
}

bool EventTrackerList::trackKeyDown(DesktopWindow* window, DesktopEvent const& event,
                                    CommandRecord const& record, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackKeyDown(window, event, record); });
}

bool EventTrackerList::trackCommand(DesktopWindow* window, CommandRecord const& record, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackCommand(window, record); });
}

bool EventTrackerList::trackMouseDown(DesktopWindow* window, DesktopEvent const* event, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackMouseDown(window, event); });
}

bool EventTrackerList::trackMouseMoved(DesktopWindow* window, DesktopEvent const& event, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackMouseMoved(window, event); });
}

bool EventTrackerList::trackMouseUp(TrackerPhase phase)
{
    return offer(phase, [](EventTracker& tracker) { return tracker.trackMouseUp(); });
}

bool EventTrackerList::trackModifiersChanged(TrackerPhase phase)
{
    return offer(phase, [](EventTracker& tracker) { return tracker.trackModifiersChanged(); });
}

bool EventTrackerList::trackOwnsCell(Cell const* cell, TrackerPhase phase)
{
    return offer(phase, [cell](EventTracker const& tracker) { return tracker.trackOwnsCell(cell); });
}

void EventTrackerList::trackDraw(DesktopWindow* window, Graphics& graphics, TrackerPhase phase)
{
    offer(phase, [&](EventTracker& tracker) {
        tracker.trackDraw(window, graphics);
        return false;
    });
}
