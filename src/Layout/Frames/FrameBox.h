// A frame around its content, with space inside and outside of the lines.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class FrameBoxMetaclass final
    : public ConcreteBoxMetaclass<FrameBoxMetaclass, OptionCountOf(BoxTypeNumber::FrameBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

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
    using Metaclass = FrameBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    NPoint xyOffsetToChild(int) const override { return contentPlace; }
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    FormatExtent childFormatExtent(FormatExtent const& own) const override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;

    // Only with BoxExpandable. The content stays in the middle.
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatInfo* info) override;
    bool containsStretchableSpan() const override { return options().isExpandable; }

    void drawUnderlay(int x, int y, int position, DrawData& data) const override;
    void drawSigns(int x, int y, DrawData& data) const override;

    bool isStrippedOnInput() const override { return options().isStrippedOnInput; }
    void markStylesInUse() const override;

private:
    FrameBoxMetaclass const& options() const { return static_cast<FrameBoxMetaclass const&>(*metaclass()); }
    NRect lineThicknesses() const;
    NRect insets() const;
    NRect frameRect(int x, int y) const;
    sCellStyle* styleOfFrame(FormatInfo& info);

    NPoint contentPlace;
    sCellStyle* frameStyle = nullptr;
};
