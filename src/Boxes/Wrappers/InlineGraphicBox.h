// The place of a graphic in text. It is no part of any expression: wherever a graphic stands in typeset
// content, it stands in one of these.
#pragma once

#include "Boxes/BoxKinds.h"

class InlineGraphicBox final : public ConcreteBox<InlineGraphicBox, IsolationBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // The content with the box around the graphic in it, be it within wrappers that belong to no context. Any
    // other content is left as it is.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool adjustSelection(Selection& selection, int position) const override;

    // The edges are not deleted: they select the graphic.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
};
