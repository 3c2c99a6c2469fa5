#include "Controls/SetterBox.h"

#include "Boxes/BoxTree.h"
#include "Controls/ControlPress.h"
#include "Drawing/Graphics.h"
#include "Layout/Grids/GridBox.h"

#include <algorithm>

namespace {

// A double click gives the second value, and so on up to the last.
class SetterPress final : public ClickPress
{
public:
    SetterPress(MultiValuedControlBox& setter, ControlPoint const& at)
        : ClickPress(setter, at), setter(setter)
    {}

private:
    void click(ControlPoint const&) override
    {
        const int last = int(setter.entries().size()) - 1;
        if (last >= 0)
            setter.setValue(setter.entries()[std::size_t(std::clamp(clickCount - 1, 0, last))].value);
    }

    MultiValuedControlBox& setter;
};

bool setFirst(MultiValuedControlBox& setter, KeyAction key)
{
    if (key != KeyAction::Press || setter.entries().empty())
        return false;
    setter.setValue(setter.entries().front().value);
    return true;
}

}

BoxSlot SetterBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.takesSingleValue = true;
    return readInto(std::make_unique<SetterBox>(BoxTypeNumber::SetterBox, nullptr), arguments, taken);
}

std::unique_ptr<ControlPress> SetterBox::press(ControlPoint const& at)
{
    return std::make_unique<SetterPress>(*this, at);
}

bool SetterBox::doKeyAction(KeyAction key)
{
    return setFirst(*this, key);
}

ButtonKind SetterBox::frameKind() const
{
    const ButtonKind given = MultiValuedControlBox::frameKind();
    if (given != ButtonKind::Automatic)
        return given;
    auto* const grid =
        static_cast<GridBox const*>(const_cast<SetterBox*>(this)->findAncestorOfType(BoxTypeNumber::GridBox));
    if (!grid)
        return ButtonKind::Palette;
    const int column =
        grid->placeOf(BoxIndexInEnclosingType(const_cast<SetterBox*>(this), BoxTypeNumber::GridBox)).column;
    return column == 0                         ? ButtonKind::AbuttingRight
           : column == grid->columnCount() - 1 ? ButtonKind::AbuttingLeft
                                               : ButtonKind::AbuttingLeftRight;
}

void SetterBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (!hasFrame())
        return;
    ButtonInfo info;
    describe(info, frame);
    info.kind = frameKind();
    info.on = currentIndex() >= 0;
    graphics.drawControl(info);
}

BoxSlot RadioButtonBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.takesSingleValue = true;
    taken.takesBoxes = taken.takesLabel = false;
    return readInto(std::make_unique<RadioButtonBox>(BoxTypeNumber::RadioButtonBox, nullptr), arguments,
                    taken);
}

std::unique_ptr<ControlPress> RadioButtonBox::press(ControlPoint const& at)
{
    return std::make_unique<SetterPress>(*this, at);
}

bool RadioButtonBox::doKeyAction(KeyAction key)
{
    return setFirst(*this, key);
}
