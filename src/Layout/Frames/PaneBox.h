// A region of a given size that shows its content: at one side of it, cut off where it is too large, or
// scaled until it fits.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"
#include "Layout/Frames/BoxSizes.h"
#include "Options/KeywordTypes.h"

class FormatFrame;
struct BoxAlignment;

class PaneBoxOptions final : public ConcreteBoxOptions<PaneBoxOptions, OptionCountOf(BoxTypeNumber::PaneBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    bool isScaled() const
    {
        return sizeAction == ImageSizeAction::ResizeToFit || sizeAction == ImageSizeAction::ShrinkToFit;
    }

    ImageSizeAction sizeAction = ImageSizeAction::Clip;
    Rect margins;
    FloatPoint alignment; // from -1, left and at the bottom, to 1
    FloatPoint baselinePosition;
    bool isStrippedOnInput = false;
};

class PaneBox final : public ConcreteBox<PaneBox, IsolationBox>
{
public:
    using OwnOptions = PaneBoxOptions;
    using ConcreteBox::ConcreteBox;

    Point pointOffsetToChild(int) const override { return contentPlace; }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    FormatLimits childFormatLimits(FormatLimits const& own) const override;

    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    bool isStrippedOnInput() const override { return options().isStrippedOnInput; }

private:
    PaneBoxOptions const& options() const { return static_cast<PaneBoxOptions const&>(*optionValues()); }
    Point contentSize() const; // with the margins
    bool fits() const;
    double fillingFactor() const;
    void layOutContent(FormatFrame& frame, double magnification);
    bool isScaled() const;
    void layOutScaled(FormatFrame& frame, double magnification);
    double scaleContent(FormatFrame& frame, double magnification);
    BoxAlignment alignmentOnLine() const;
    void placeContent();

    ImageSize size;
    Point contentPlace;
};
