// A region of a given size that shows its content: at one side of it, cut off where it is too large, or
// scaled until it fits.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"
#include "Layout/Frames/BoxSizes.h"

class FormatFrame;
struct BoxAlignment;

class PaneBoxMetaclass final
    : public ConcreteBoxMetaclass<PaneBoxMetaclass, OptionCountOf(BoxTypeNumber::PaneBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

    void computeLocalValues() override;

    enum class SizeAction
    {
        Clip,
        ResizeToFit,
        ShrinkToFit
    };
    SizeAction sizeAction = SizeAction::Clip;
    NRect margins;
    FloatPoint alignment; // from -1, left and at the bottom, to 1
    FloatPoint baselinePosition;
    bool isStrippedOnInput = false;
};

class PaneBox final : public ConcreteBox<PaneBox, IsolationBox>
{
public:
    using Metaclass = PaneBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    NPoint xyOffsetToChild(int) const override { return contentPlace; }
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    FormatExtent childFormatExtent(FormatExtent const& own) const override;

    bool drawFunc(int x, int y, int position, DrawData& data) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    bool isStrippedOnInput() const override { return options().isStrippedOnInput; }

private:
    PaneBoxMetaclass const& options() const { return static_cast<PaneBoxMetaclass const&>(*metaclass()); }
    NPoint contentSize() const; // with the margins
    bool fits() const;
    double fillingFactor() const;
    void layOutContent(FormatFrame& frame, double magnification);
    bool isScaled() const;
    void layOutScaled(FormatFrame& frame, double magnification);
    double scaleContent(FormatFrame& frame, double magnification);
    BoxAlignment alignmentOnLine() const;
    void placeContent();

    ImageSize size;
    NPoint contentPlace;
};
