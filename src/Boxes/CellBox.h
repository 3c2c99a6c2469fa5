// A whole cell among boxes: three characters, one before the cell, the cell, and one behind it. The tree ends
// here; what is in the cell is a content of its own, and a selection in it is that of the cell.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/EmbeddedCell.h"

class BoxArguments;

class CellBox final : public ConcreteBox<CellBox, LeafBox>
{
public:
    explicit CellBox(std::unique_ptr<EmbeddedCell> cell);
    CellBox(CellBox const& other);
    ~CellBox() override;

    // Only cells make these boxes; expressions made of other boxes are kept.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    EmbeddedCell& embedded() const { return *content; }
    Cell& getCell() const { return content->cell(); }
    // The item of a grid has no room beside the cell for a caret.
    bool fillsGridItem() const;

    std::size_t ownBytes() const override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void recomputeMarks() override;

    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    bool flatten(int position, FlatteningWalk& data) override;
    bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data) override;
    std::u16string_view characters() const override;
    LexicalClass const* getLexicalClass() const override;
    bool equal(Box const& other, BoxComparison how) const override;

    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    bool adjustSelection(Selection& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    Box* computeSelectedBox(Selection const&, int) override { return this; }
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    void markStylesInUse() const override;

private:
    std::unique_ptr<EmbeddedCell> content;
};

// Null for any other box, and for a cell's expression that nobody could read.
CellBox* AsCellBox(Box* box);
