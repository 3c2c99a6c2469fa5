#include "Layout/Grids/GridMerging.h"

#include "Boxes/Tokens/BasicBox.h"
#include "Editing/ReplaceCharacters.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"

namespace {

// Puts the box behind the text, which is read again around the seam.
void append(BoxSlot& text, BoxSlot box, CellStyle* style)
{
    if (!text) {
        text = std::move(box);
        return;
    }
    CharacterRange selected;
    ReplaceCharacters(text, text->characterCount, text->characterCount, std::move(box), selected, nullptr,
                      style);
}

}

BoxSlot MergeGridItems(GridBox const& grid, GridBlock const& block)
{
    BoxSlot content;
    int lastRow = block.firstRow;
    for (int row = block.firstRow; row <= block.lastRow; ++row) {
        for (int column = block.firstColumn; column <= block.lastColumn; ++column) {
            const int item = grid.indexOf({row, column});
            Box const& box = *grid.child(item);
            if (grid.spans().isCovered(item) || IsPlaceholder(box) || box.isEmpty())
                continue;
            if (content)
                append(content,
                       row == lastRow ? BasicBox::create(u' ', WhitespaceLexicalClass)
                                      : BasicBox::create(u'\n', NewlineLexicalClass),
                       grid.resolvedStyle);
            append(content, box.clone(), grid.resolvedStyle);
            lastRow = row;
        }
    }

    std::vector<BoxSlot> items;
    for (int row = block.firstRow; row <= block.lastRow; ++row)
        for (int column = block.firstColumn; column <= block.lastColumn; ++column)
            items.push_back(MakeSpanMarker(SpanMarkerAt(block, {row, column})));
    items.front() = content ? std::move(content) : grid.child(grid.indexOf(block.first()))->clone();
    return MakeGridBox(items, block.columnCount());
}

BoxSlot SplitGridItem(GridBox const& grid, int item)
{
    GridBlock const* const block = grid.spans().at(item);
    std::vector<BoxSlot> items;
    items.push_back(grid.child(block ? grid.indexOf(block->first()) : item)->clone());
    if (block)
        for (int place = 1; place < block->rowCount() * block->columnCount(); ++place)
            items.push_back(grid.newDefaultItem());
    return MakeGridBox(items, block ? block->columnCount() : 1);
}
