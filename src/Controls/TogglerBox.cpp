#include "Controls/TogglerBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Controls/ControlPress.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Options/Dynamic/DynamicState.h"
#include "Platform/DesktopEvent.h"

namespace {

bool isTrue(MultiValuedControlBox const& toggler)
{
    return toggler.value()->value() == BuiltinSymbol(Symbol::True);
}

ExprRef valueAfter(MultiValuedControlBox const& toggler, int step)
{
    if (toggler.entries().empty())
        return isTrue(toggler) ? Symbol::False : Symbol::True;
    return toggler.entries()[std::size_t(toggler.nextIndex(step))].value;
}

int stepFor(ControlPoint const& at)
{
    return at.modifiers & ShiftKey ? -1 : 1;
}

class TogglePress final : public ClickPress
{
public:
    TogglePress(MultiValuedControlBox& toggler, ControlPoint const& at)
        : ClickPress(toggler, at), toggler(toggler)
    {}

private:
    void click(ControlPoint const& at) override { toggler.setValue(valueAfter(toggler, stepFor(at))); }

    MultiValuedControlBox& toggler;
};

// One value while the pointer is on the control, another while it is not. What stays is said at the end.
class FollowingPress final : public ClickPress
{
public:
    FollowingPress(MultiValuedControlBox& toggler, ControlPoint const& at, ExprRef on, ExprRef off,
                   bool staysOn)
        : ClickPress(toggler, at), toggler(toggler), on(std::move(on)), off(std::move(off)), staysOn(staysOn)
    {
        follow(at);
    }
    ~FollowingPress() override { SetControlDraggingFlag(false); }

    void dragTo(ControlPoint const& at) override
    {
        ClickPress::dragTo(at);
        follow(at);
    }
    void release(ControlPoint const& at) override
    {
        control.setPressed(false);
        toggler.setValue(staysOn && isOn(at) ? on : off, ChangePhase::End);
    }

private:
    void click(ControlPoint const&) override {}
    void follow(ControlPoint const& at)
    {
        ExprRef const& wanted = isOn(at) ? on : off;
        if (wanted == sent)
            return;
        const ChangePhase phase = sent ? ChangePhase::Drag : ChangePhase::Start;
        sent = wanted;
        toggler.setValue(wanted, phase);
    }

    MultiValuedControlBox& toggler;
    ExprRef const on, off;
    bool const staysOn;
    ExprRef sent;
};

bool isMomentary(MultiValuedControlBox const& toggler)
{
    static_assert(int(CheckboxBoxOption::Momentary) == TogglerBoxOption::Momentary &&
                  int(OpenerBoxOption::Momentary) == TogglerBoxOption::Momentary);
    return toggler.optionValues()->indexedOption(TogglerBoxOption::Momentary)->boolValue();
}

std::unique_ptr<ControlPress> pressOn(MultiValuedControlBox& toggler, ControlPoint const& at)
{
    if (isMomentary(toggler)) {
        const auto values = toggler.entries();
        const ExprRef off = values.empty() ? ExprRef(Symbol::False) : values[0].value;
        const ExprRef on = values.size() < 2 ? ExprRef(Symbol::True) : values[1].value;
        return std::make_unique<FollowingPress>(toggler, at, on, off, false);
    }
    if (toggler.option(ControlOption::ContinuousAction).boolValue())
        return std::make_unique<FollowingPress>(toggler, at, valueAfter(toggler, stepFor(at)),
                                                ExprRef(toggler.value()->value()), true);
    return std::make_unique<TogglePress>(toggler, at);
}

bool toggleByKey(MultiValuedControlBox& toggler, KeyAction key)
{
    if (IsSideways(key))
        return false;
    toggler.setValue(valueAfter(toggler, key == KeyAction::Up ? -1 : 1));
    return true;
}

}

BoxSlot TogglerBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.leastValues = 2;
    return readInto(std::make_unique<TogglerBox>(BoxTypeNumber::TogglerBox, nullptr), arguments, taken);
}

std::unique_ptr<ControlPress> TogglerBox::press(ControlPoint const& at)
{
    return pressOn(*this, at);
}

bool TogglerBox::doKeyAction(KeyAction key)
{
    return toggleByKey(*this, key);
}

BoxSlot CheckboxBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.leastValues = 2;
    taken.takesBoxes = taken.takesLabel = false;
    return readInto(std::make_unique<CheckboxBox>(BoxTypeNumber::CheckboxBox, nullptr), arguments, taken);
}

std::unique_ptr<ControlPress> CheckboxBox::press(ControlPoint const& at)
{
    return pressOn(*this, at);
}

bool CheckboxBox::doKeyAction(KeyAction key)
{
    return toggleByKey(*this, key);
}

int CheckboxBox::state() const
{
    constexpr int neither = 2;
    if (!entries().empty())
        return currentIndex() < 0 ? neither : currentIndex();
    return isTrue(*this) ? 1 : value()->value() == BuiltinSymbol(Symbol::False) ? 0 : neither;
}

BoxSlot OpenerBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.leastValues = 2;
    taken.takesBoxes = taken.takesLabel = false;
    return readInto(std::make_unique<OpenerBox>(BoxTypeNumber::OpenerBox, nullptr), arguments, taken);
}

std::unique_ptr<ControlPress> OpenerBox::press(ControlPoint const& at)
{
    return pressOn(*this, at);
}

bool OpenerBox::doKeyAction(KeyAction key)
{
    return toggleByKey(*this, key);
}

int OpenerBox::state() const
{
    if (!entries().empty())
        return currentIndex() > 0;
    ExprObject const* const shown = value()->value();
    return isTrue(*this) || (shown && shown->isSymbol() && std::string_view(shown->text()) == "Open");
}

Point OpenerBox::glyphSize() const
{
    OpenerInfo info;
    describe(info, EmptyRect);
    info.open = true;
    return ControlMeasures().controlSize(info);
}

void OpenerBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    OpenerInfo info;
    describe(info, frame);
    info.open = state() != 0;
    graphics.drawControl(info);
}
