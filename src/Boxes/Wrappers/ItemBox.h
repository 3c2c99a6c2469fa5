// One item of a grid with options of its own: styles, alignment, background, frame and size. The grid reads
// them; here stands what the item does by itself.
#pragma once

#include "Boxes/BoxKinds.h"

class ItemBox final : public ConcreteBox<ItemBox, PassThroughBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool isPlaceholder() const override { return child() && child()->isPlaceholder(); }
    // An edit never takes the item apart: what changes is its content.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    bool isStrippedOnInput() const override;
};
