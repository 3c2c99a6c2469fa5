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
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    // The children are the raised and the lowered scripts of the columns before the base, the base, and the
    // same of the columns behind it.
    int baseIndex() const { return 2 * columnsBefore; }
    Box* base() const { return child(baseIndex()); }

    std::size_t ownBytes() const override;
    Point pointOffsetToChild(int index) const override { return places[std::size_t(index)]; }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    FormatLimits childFormatLimits(FormatLimits const& own) const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    void recomputeMarks() override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

    LexicalClass const* getLexicalClass() const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    int columnsBehind() const;
    bool isRaised(int index) const;
    void placeAcross();
    void placeUpAndDown();

    int columnsBefore = 0;
    std::vector<Point> places;
};
