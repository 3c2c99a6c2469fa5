#include "Notebook/View/CaretBlink.h"

#include "Platform/DesktopTheme.h"

#include <utility>

CaretBlink::CaretBlink(std::function<void(bool)> changed) : changed(std::move(changed))
{
    if (GetMainLoop())
        timer = GetMainLoop()->makeTimer([this] { show(!isShown); });
}

void CaretBlink::restart()
{
    const double interval = GetCaretBlinkTime();
    if (timer && interval > 0)
        timer->start(interval, true);
    show(true);
}

void CaretBlink::stop()
{
    if (timer)
        timer->stop();
    show(false);
}

void CaretBlink::show(bool isNowShown)
{
    if (std::exchange(isShown, isNowShown) != isNowShown)
        changed(isNowShown);
}
