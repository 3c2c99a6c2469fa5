#include "Platform/EventTracker.h"

#include "Foundation/Everlasting.h"

#include <algorithm>

bool EventTracker::trackKeyDown(MacWindow*, MacEvent const&, MenuCommandRecord const&)
{
    dispose();
    return true;
}

bool EventTracker::trackCommand(MacWindow*, MenuCommandRecord const&)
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
    std::vector<LiveRef<EventTracker>> asked;
    for (LiveOwner<EventTracker> const& tracker : trackers_)
        if (tracker->acceptsPhase(phase))
            asked.emplace_back(tracker.get());
    const bool isDone =
        std::ranges::any_of(asked, [&](auto const& tracker) { return tracker && offer(*tracker); });
    std::erase_if(trackers_, [](auto const& tracker) { return tracker->isDisposed(); });
    return isDone;
}

template <class Test>
void EventTrackerList::forget(Test isGone)
{
    for (std::size_t i = 0; i < trackers_.size(); ++i) {
        const LiveRef<EventTracker> tracker(trackers_[i].get());
        if (!tracker || !isGone(*tracker))
            continue;
        tracker->cell = nullptr;
        tracker->notebook = nullptr;
        tracker->dispose();
    }
}

void EventTrackerList::forgetCell(cellRecord const* cell)
{
    forget([cell](EventTracker const& tracker) { return tracker.cell == cell; });
}

void EventTrackerList::forgetNotebook(Notebook const* notebook)
{
    forget([notebook](EventTracker const& tracker) { return tracker.notebook == notebook; });
}

bool EventTrackerList::trackKeyDown(MacWindow* window, MacEvent const& event, MenuCommandRecord const& record,
                                    TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackKeyDown(window, event, record); });
}

bool EventTrackerList::trackCommand(MacWindow* window, MenuCommandRecord const& record, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackCommand(window, record); });
}

bool EventTrackerList::trackMouseDown(MacWindow* window, const MacEvent* event, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackMouseDown(window, event); });
}

bool EventTrackerList::trackMouseMoved(MacWindow* window, NPoint const& point, TrackerPhase phase)
{
    return offer(phase, [&](EventTracker& tracker) { return tracker.trackMouseMoved(window, point); });
}

bool EventTrackerList::trackMouseUp(TrackerPhase phase)
{
    return offer(phase, [](EventTracker& tracker) { return tracker.trackMouseUp(); });
}

bool EventTrackerList::trackModifiersChanged(TrackerPhase phase)
{
    return offer(phase, [](EventTracker& tracker) { return tracker.trackModifiersChanged(); });
}

bool EventTrackerList::trackOwnsCell(cellRecord const* cell, TrackerPhase phase)
{
    return offer(phase, [cell](EventTracker const& tracker) { return tracker.trackOwnsCell(cell); });
}

void EventTrackerList::trackDraw(MacWindow* window, NGraphics& graphics, TrackerPhase phase)
{
    offer(phase, [&](EventTracker& tracker) {
        tracker.trackDraw(window, graphics);
        return false;
    });
}
