// A base with columns of scripts before and behind it, each a raised and a lowered one: isotopes, tensors.
// Its expression is MultiscriptBox[base, {{raised, lowered}, …}, {{raised, lowered}, …}], with the columns
// before the base first.
#pragma once

#include "Boxes/BoxKinds.h"

#include <vector>

class BoxArguments;

class MultiscriptBox final : public ConcreteBox<MultiscriptBox, NaryBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // The base first, then the raised and the lowered scripts behind it.
    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);
    static BoxSlot read(BoxArguments& arguments);

    // The children are the raised and the lowered scripts of the columns before the base, the base, and the
    // same of the columns behind it.
    int baseIndex() const { return 2 * columnsBefore; }
    Box* base() const { return child(baseIndex()); }

    std::size_t ownBytes() const override;
    NPoint xyOffsetToChild(int index) const override { return places[std::size_t(index)]; }
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    FormatExtent childFormatExtent(FormatExtent const& own) const override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    void recomputeFlags() override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;

    LexicalInfo const* getLexInfo() const override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    int columnsBehind() const;
    bool isRaised(int index) const;
    void placeAcross();
    void placeUpAndDown();

    int columnsBefore = 0;
    std::vector<NPoint> places;
};
