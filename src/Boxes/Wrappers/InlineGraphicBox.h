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
    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    bool adjustSelection(Selection& selection, int position) const override;

    // The edges are not deleted: they select the graphic.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;
};
