#include "Controls/ControlPress.h"

#include "Controls/ControlBox.h"

ClickPress::ClickPress(ControlBox& control, ControlPoint const& at)
    : control(control), clickCount(at.clickCount)
{
    control.setPressed(true);
}

bool ClickPress::isOn(ControlPoint const& at) const
{
    return control.boundingRect().contains(at.point);
}

void ClickPress::dragTo(ControlPoint const& at)
{
    control.setPressed(isOn(at));
}

void ClickPress::release(ControlPoint const& at)
{
    control.setPressed(false);
    if (isOn(at))
        click(at);
}
