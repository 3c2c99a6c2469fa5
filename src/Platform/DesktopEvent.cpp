#include "Platform/DesktopEvent.h"

#include "Foundation/System/MainLoop.h"
#include "Foundation/Ticks.h"
#include "Platform/Application.h"
#include "Platform/EventUtilities.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/WindowOrder.h"

#include <algorithm>

DesktopEvent::DesktopEvent(EventKind kind) : kind(kind), time(TickCount())
{}

const std::any* DesktopEvent::parameter(EventParameter name) const
{
    const auto found =
        std::ranges::find(parameters_, name, [](auto const& parameter) { return parameter.first; });
    return found == parameters_.end() ? nullptr : &found->second;
}

void DesktopEvent::setParameter(EventParameter name, std::any value)
{
    std::erase_if(parameters_, [name](auto const& parameter) { return parameter.first == name; });
    parameters_.emplace_back(name, std::move(value));
}

bool DesktopEvent::isInput() const
{
    return kind >= EventKind::MouseDown && kind <= EventKind::KeyUp;
}

void DesktopEvent::post(EventTarget* target) const
{
    MainLoop* const loop = GetMainLoop();
    if (!loop)
        return;
    auto deliver = [event = *this, held = CountedRef<EventTarget>(target)]() mutable {
        if (event.window && !WindowOrder::holds(event.window))
            return;
        if (held)
            held->handleEvent(event);
        else if (event.isInput())
            SendInput(event);
        else
            Application::shared().handleEvent(event);
    };
    // Whoever looks at waiting input sees what is posted too.
    if (isInput() && !target)
        CallWithinPolls(std::move(deliver));
    else
        loop->call(std::move(deliver));
}

void DesktopEvent::setCurrentModifiers()
{
    modifiers = GetCurrentModifiers();
}
