// Wrappers that say something of what they hold and show just that: the content breaks into lines with the
// text around, and reading goes through them.
#pragma once

#include "Boxes/BoxKinds.h"

class TransparentBox : public IsolationBox
{
public:
    using IsolationBox::IsolationBox;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void recomputeMarks() override { SingleChildBox::recomputeMarks(); }
    bool containsStretchableSpan() const override { return SingleChildBox::containsStretchableSpan(); }
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override
    {
        SingleChildBox::resize(slot, width, ascent, descent, info);
    }

    // The edges belong to the wrapper: nothing goes with them.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    // Without any content the wrapper goes.
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    bool isStrippedOnInput() const override { return false; }
};

// An option with False, True and Automatic, which leaves the style as it is.
CellStyle* StyleWithPermission(CellStyle* style, StyleOption option, Decision permission);
