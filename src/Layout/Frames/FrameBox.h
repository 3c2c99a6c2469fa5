// A frame around its content, with space inside and outside of the lines.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class FrameBoxOptions final
    : public ConcreteBoxOptions<FrameBoxOptions, OptionCountOf(BoxTypeNumber::FrameBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    FloatRect lines;                      // how thick, times a rule of the font
    FloatRect outerMargins, innerMargins; // in points
    bool isDrawn = true;
    bool isExpandable = false;
    bool isStrippedOnInput = true;
};

class FrameBox final : public ConcreteBox<FrameBox, IsolationBox>
{
public:
    using OwnOptions = FrameBoxOptions;
    using ConcreteBox::ConcreteBox;

    Point pointOffsetToChild(int) const override { return contentPlace; }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    FormatLimits childFormatLimits(FormatLimits const& own) const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;

    // Only with BoxExpandable. The content stays in the middle.
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override;
    bool containsStretchableSpan() const override { return options().isExpandable; }

    void drawUnderlay(int x, int y, int position, DrawingWalk& data) const override;
    void drawSigns(int x, int y, DrawingWalk& data) const override;

    bool isStrippedOnInput() const override { return options().isStrippedOnInput; }
    void markStylesInUse() const override;

private:
    FrameBoxOptions const& options() const { return static_cast<FrameBoxOptions const&>(*optionValues()); }
    Rect lineThicknesses() const;
    Rect insets() const;
    Rect frameRect(int x, int y) const;
    CellStyle* styleOfFrame(FormatPass& info);

    Point contentPlace;
    CellStyle* frameStyle = nullptr;
};
