// A thumb is dragged on a slider or a pad. What it stands for is sent when it has changed; a short click
// sends one change alone.
#pragma once

#include "Controls/ControlPress.h"
#include "Foundation/Ticks.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/OptionValue.h"

#include <cstdint>
#include <optional>

template <class Control, class Value>
class ThumbPress : public ControlPress
{
public:
    ThumbPress(Control& control, ControlPoint const& at) : control(control), clicked(at.point)
    {
        control.setPressed(true);
    }
    // Whatever ends the press.
    ~ThumbPress() override
    {
        if (sent)
            SetControlDraggingFlag(false);
    }

    void dragTo(ControlPoint const& at) final
    {
        constexpr std::uint32_t shortClick = 9;
        if (!sent && at.point == clicked && TickCount() - begun < shortClick)
            return;
        const Value value = follow(at);
        if (sent == value)
            return;
        const ChangePhase phase = sent ? ChangePhase::Drag : ChangePhase::Start;
        sent = value;
        set(value, phase);
    }
    void release(ControlPoint const& at) final
    {
        const Value value = sent && at.point == last ? *sent : follow(at);
        control.setPressed(false);
        set(value, sent ? ChangePhase::End : ChangePhase::AllAtOnce);
    }

protected:
    virtual Value valueAt(ControlPoint const& at) = 0;
    virtual void set(Value const& value, ChangePhase phase) = 0;

    // How far along its way the thumb is, with its middle under the pointer.
    static double alongWay(FixCoord distance, FixCoord length, FixCoord thumb)
    {
        return length > thumb ? double(distance - thumb / 2) / (length - thumb) : 0;
    }

    Control& control;

private:
    Value follow(ControlPoint const& at)
    {
        last = at.point;
        return valueAt(at);
    }

    Point const clicked;
    Point last;
    std::uint32_t const begun = TickCount();
    std::optional<Value> sent;
};
