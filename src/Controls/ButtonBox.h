// A frame around some content that does something when it is clicked.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/EvaluationServices.h"
#include "Controls/ControlWithContent.h"

class Graphics;

class ButtonBoxOptions final
    : public ConcreteBoxOptions<ButtonBoxOptions, OptionCountOf(BoxTypeNumber::ButtonBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    // ButtonExpandable is the older name of an ImageSize.
    void optionsChanged() override;
};

class ButtonBox final : public ConcreteBox<ButtonBox, ControlWithContent>
{
public:
    using OwnOptions = ButtonBoxOptions;
    using ConcreteBox::ConcreteBox;

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool isButton() const override { return true; }
    void takeAnswer(ObjectValueNumber, ExprObject const*, bool) override {} // what its function gives
    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override;
    void drawOverlay(int x, int y, int position, DrawingWalk& data) const override;

    // The text of a link is text.
    bool isLabelled() const override { return hasFrame(); }
    ControlForReaders forReaders() const override { return {.state = {}, .name = {this}}; }

    // ButtonFunction[source, data, clicks, modifiers]
    ExprRef call(ControlPoint const& at) const;
    ActionMethod method() const;
    // Whether all it does is to ask the program to go somewhere.
    bool isLink() const;
    // What it tells of itself while the pointer is on it; empty for nothing.
    std::u16string note() const;

protected:
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ButtonKind frameKind() const override;
    FixCoord automaticFrameMargin() const override;
    FloatPoint automaticAlignment() const override { return {0, 0}; }
    bool standsOnBaseline() const override { return true; }
    ImageSize resolveSize(FormatLimits const& available) const override;
    Rect contentBounds() const override;

private:
    using Option = ButtonBoxOption;
    OptionValue const& option(Option::Place which) const { return *optionValues()->indexedOption(which); }
    ExprRef source() const;
};
