// One item of a grid with options of its own: styles, alignment, background, frame and size. The grid reads
// them; here stands what the item does by itself.
#pragma once

#include "Boxes/BoxKinds.h"

class ItemBox final : public ConcreteBox<ItemBox, AdminBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool isPlaceholder() const override { return child() && child()->isPlaceholder(); }
    // An edit never takes the item apart: what changes is its content.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;
    bool isStrippedOnInput() const override;
};
