// Set their value to one of their own when they are clicked, and show whether it has that value.
#pragma once

#include "Controls/MultiValuedControlBox.h"

class Graphics;

// A button that stays down. Those side by side in a grid join into one bar.
class SetterBox final : public ConcreteBox<SetterBox, MultiValuedControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    bool isLabelled() const override { return true; }
    ControlForReaders forReaders() const override
    {
        return {.state = {.role = ReadableControl::Role::RadioButton, .isOn = currentIndex() >= 0},
                .name = {this}};
    }

protected:
    bool labelsPlainValues() const override { return true; }
    ButtonKind frameKind() const override;
    FloatPoint automaticAlignment() const override { return {0, 0}; }
    void drawControl(Graphics& graphics, Rect const& frame) const override;
};

class RadioButtonBox final : public ConcreteBox<RadioButtonBox, GlyphControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;

protected:
    bool isRadio() const override { return true; }
    int state() const override { return currentIndex() >= 0; }
};
