#include "Foundation/System/NTimer.h"

#include "Containers/NList.h"
#include "Foundation/Everlasting.h"

namespace {

NList<NTimer*>& allTimers()
{
    static Everlasting<NList<NTimer*>> only;
    return *only;
}

}

NTimer::NTimer(double interval, bool repeating) : interval(interval), repeating(repeating)
{
    allTimers().add(this);
    if (MainLoop* const loop = GetMainLoop())
        timer = loop->makeTimer([this] {
            isDone = !this->repeating;
            fire();
        });
    setSuspended(false);
}

NTimer::~NTimer()
{
    allTimers().remove(this);
}

void NTimer::setSuspended(bool suspend)
{
    suspended = suspend;
    if (!timer)
        return;
    if (suspend) {
        timer->stop();
        return;
    }
    isDone = false;
    timer->start(interval, repeating);
}

void NTimer::setAllSuspended(bool suspend)
{
    for (NTimer* timer : allTimers())
        if (suspend || !timer->isDone)
            timer->setSuspended(suspend);
}

void NCallbackTimer::fire()
{
    // The callback may set another one, or delete the timer.
    if (const Callback current = callback)
        current(*this);
}
