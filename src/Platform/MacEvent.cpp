#include "Platform/MacEvent.h"

#include "Foundation/System/MainLoop.h"
#include "Foundation/Ticks.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/WindowOrder.h"

#include <algorithm>

MacEvent::MacEvent(EventKind kind) : kind(kind), time(TickCount())
{}

const std::any* MacEvent::parameter(EventParameter name) const
{
    const auto found =
        std::ranges::find(parameters_, name, [](auto const& parameter) { return parameter.first; });
    return found == parameters_.end() ? nullptr : &found->second;
}

void MacEvent::setParameter(EventParameter name, std::any value)
{
    std::erase_if(parameters_, [name](auto const& parameter) { return parameter.first == name; });
    parameters_.emplace_back(name, std::move(value));
}

bool MacEvent::isInput() const
{
    return kind >= EventKind::MouseDown && kind <= EventKind::KeyUp;
}

void MacEvent::post(MacUIObject* target) const
{
    MainLoop* const loop = GetMainLoop();
    if (!loop)
        return;
    auto deliver = [event = *this, held = FERef<MacUIObject>(target)]() mutable {
        if (event.window && !WindowOrder::holds(event.window))
            return;
        if (held)
            held->handleEvent(event);
        else if (event.isInput())
            SendInput(event);
        else
            MacQuorvelline::shared().handleEvent(event);
    };
    // Whoever looks at waiting input sees what is posted too.
    if (isInput() && !target)
        CallWithinPolls(std::move(deliver));
    else
        loop->call(std::move(deliver));
}

void MacEvent::setCurrentModifiers()
{
    modifiers = GetCurrentModifiers();
}
