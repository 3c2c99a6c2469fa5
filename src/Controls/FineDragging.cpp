#include "Controls/FineDragging.h"

#include "Foundation/Time1900.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <utility>

int FineDragging::slownessOf(unsigned modifiers)
{
    constexpr int slower = 20;
    if (!(modifiers & AltKey))
        return 1;
    return slower * (modifiers & ShiftKey ? slower : 1) * (modifiers & SuperKey ? slower : 1);
}

int FineDragging::positionsOn(FixCoord length, int slowness)
{
    const double finest = slowness == 1 ? 1.0 : slowness * 0.5;
    return int(std::min(finest * length / FixCoordsPerPoint + 0.5, 1e9));
}

double FineDragging::follow(double pointed, double present, int newSlowness, double beyond, double length)
{
    const double now = GetSteadyTime1900();
    const double passed = std::min(now - std::exchange(time, now), 1.0);
    const bool isAnew = std::exchange(slowness, newSlowness) != newSlowness;
    if (newSlowness == 1)
        return pointed;
    // Without a jump, whatever the keys were before.
    if (isAnew) {
        anchor = present;
        pointedAtAnchor = pointed;
        drift = 0;
        return present;
    }
    constexpr double perSecond = 1 / 3000.0;
    drift += passed * beyond * perSecond * length / slowness;
    return anchor + (pointed - pointedAtAnchor) / slowness + drift;
}
