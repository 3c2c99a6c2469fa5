// Shows one of its values, and all of them in a menu when it is clicked.
#pragma once

#include "Controls/MultiValuedControlBox.h"

class Graphics;

class PopupMenuBox final : public ConcreteBox<PopupMenuBox, MultiValuedControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    // The next one whose words begin with the text. False when there is none.
    bool chooseByText(std::u16string_view text);
    bool isLabelled() const override { return true; }
    ControlForReaders forReaders() const override { return toldAs(ReadableControl::Role::Menu); }
    bool opensBelow() const { return frameKind() == ButtonKind::ActionMenu; }
    Rect const& frame() const { return frameRect; }

protected:
    void measureContent(ControlFrame& frame) override;
    ButtonKind frameKind() const override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    FixCoord automaticFrameMargin() const override { return 0; }
    FloatPoint automaticAlignment() const override { return {-1, 0}; }
    bool listsEntries() const override { return true; }
    BoxSlot boxOfPlainValue(ExprObject const* value) const override;
};
