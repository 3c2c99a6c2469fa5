#include "Controls/ExtentHistory.h"

#include "Options/OptionValue.h"

bool ExtentHistory::widen(Rect& extent, double delay, double now)
{
    if (delay == OptionCode::Infinity) {
        slots[0].extent.unionWith(extent);
        extent = slots[0].extent;
        return false;
    }
    if (now > slots[current].start + delay / double(slots.size())) {
        current = (current + 1) % slots.size();
        slots[current] = {now, now, extent};
    }
    slots[current].last = now;
    slots[current].extent.unionWith(extent);
    const Rect own = extent;
    for (Slot const& slot : slots)
        if (slot.last >= now - delay)
            extent.unionWith(slot.extent);
    return extent != own;
}
