// Wrappers that say something of what they hold and show just that: the content breaks into lines with the
// text around, and reading goes through them.
#pragma once

#include "Boxes/BoxKinds.h"

class TransparentBox : public IsolationBox
{
public:
    using IsolationBox::IsolationBox;

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    void recomputeFlags() override { ChildedBox::recomputeFlags(); }
    bool containsStretchableSpan() const override { return ChildedBox::containsStretchableSpan(); }
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatInfo* info) override
    {
        ChildedBox::resize(slot, width, ascent, descent, info);
    }

    // The edges belong to the wrapper: nothing goes with them.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    // Without any content the wrapper goes.
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    bool isStrippedOnInput() const override { return false; }
};

// An option with False, True and Automatic, which leaves the style as it is.
sCellStyle* StyleWithPermission(sCellStyle* style, CellStyleCommand option, int permission);
