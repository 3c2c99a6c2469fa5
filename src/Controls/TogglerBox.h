// Go on to their next value with each click, or with Shift back to the one before. Without a list the values
// are False and True.
#pragma once

#include "Controls/MultiValuedControlBox.h"

class Graphics;

// Shows the box of its value.
class TogglerBox final : public ConcreteBox<TogglerBox, UndividedControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;

protected:
    ButtonKind frameKind() const override { return ButtonKind::None; }
};

class CheckboxBox final : public ConcreteBox<CheckboxBox, GlyphControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;

protected:
    int state() const override;
};

// The triangle that opens and closes something. Every value but the first is open.
class OpenerBox final : public ConcreteBox<OpenerBox, GlyphControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    bool takesAnswers() const override { return false; }

protected:
    int state() const override;
    Point glyphSize() const override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
};
