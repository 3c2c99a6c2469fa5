#include "Foundation/System/CallbackTimer.h"

CallbackTimer::CallbackTimer(double interval, bool repeating, Callback callback)
    : callback(std::move(callback))
{
    MainLoop* const loop = GetMainLoop();
    if (!loop)
        return;
    timer = loop->makeTimer([this] {
        const Callback current = this->callback;
        current(*this);
    });
    timer->start(interval, repeating);
}
