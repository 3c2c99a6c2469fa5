// A frame around some content that does something when it is clicked.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/EvaluationServices.h"
#include "Controls/ChildedControlBox.h"

class NGraphics;

class ButtonBoxMetaclass final
    : public ConcreteBoxMetaclass<ButtonBoxMetaclass, OptionCountOf(BoxTypeNumber::ButtonBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

    // ButtonExpandable is the older name of an ImageSize.
    void optionsChanged() override;
};

class ButtonBox final : public ConcreteBox<ButtonBox, ChildedControlBox>
{
public:
    using Metaclass = ButtonBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool isButton() const override { return true; }
    void takeAnswer(EvaluationSubID, ExprObject const*, bool) override {} // what its function gives
    sCellStyle* ownStyle(sCellStyle* style, FormatInfo* info) override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatInfo* info) override;
    void drawOverlay(int x, int y, int position, DrawData& data) const override;

    // The text of a link is text.
    bool isLabelled() const override { return hasFrame(); }

    // ButtonFunction[source, data, clicks, modifiers]
    ExprRef call(ControlPoint const& at) const;
    ActionMethod method() const;
    // Whether all it does is to ask the program to go somewhere.
    bool isLink() const;
    // What it tells of itself while the pointer is on it; empty for nothing.
    std::u16string note() const;

protected:
    void drawControl(NGraphics& graphics, NRect const& frame) const override;
    ButtonKind frameKind() const override;
    FixCoord automaticFrameMargin() const override;
    FloatPoint automaticAlignment() const override { return {0, 0}; }
    bool standsOnBaseline() const override { return true; }
    ImageSize resolveSize(FormatExtent const& available) const override;
    NRect contentBounds() const override;

private:
    using Option = ButtonBoxOption;
    FullFormPlusCache const& option(Option::Place which) const { return *metaclass()->indexedOption(which); }
    ExprRef source() const;
};
