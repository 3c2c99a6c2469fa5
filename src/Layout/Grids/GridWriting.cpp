// A grid as expression and as text: GridBox[{{item, …}, …}, options].
#include "Boxes/Writing/BoxText.h"
#include "Foundation/Streams/TextStream.h"
#include "Layout/Grids/GridBox.h"
#include "Synaptor/Synaptor.h"

namespace {

// Calls `putItem` with each item inside the head, its lists and options.
template <class PutItem>
void putGrid(GridBox const& grid, SYLink* link, PutItem putItem)
{
    SYPutFunction(link, grid.type().name, 1 + CountOptionsToWrite(grid));
    SYPutFunction(link, "List", grid.rowCount());
    for (int item = 0; item < grid.childCount(); ++item) {
        if (item % grid.columnCount() == 0)
            SYPutFunction(link, "List", grid.columnCount());
        putItem(*grid.child(item));
    }
    PutBoxOptions(grid, link);
}

// Tabs between the items of a row, and an empty line behind the grid.
void writeTable(GridBox const& grid, TextStream* stream, BoxTextWriting const& info)
{
    for (int item = 0; item < grid.childCount(); ++item) {
        if (!grid.spans().isCovered(item))
            grid.child(item)->writeToTextStream(stream, info);
        const bool isLastOfRow = grid.placeOf(item).column == grid.columnCount() - 1;
        WriteStringToTextStream(stream, isLastOfRow ? "\n" : "\t");
    }
    WriteStringToTextStream(stream, "\n");
}

}

void GridBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    putGrid(*this, link, [&](Box const& item) { item.writeToLink(link, info); });
}

void GridBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    int place = type().charactersBefore;
    putGrid(*this, link, [&](Box const& item) {
        item.writeFragmentToLink(link, start - place, end - place, info);
        place += item.characterCount + type().charactersBetween;
    });
}

// Each row on a line of its own.
void GridBox::writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    ChangeTextStreamIndentLevel(stream, 1);
    WriteStringToTextStream(stream, "{\n");
    ChangeTextStreamIndentLevel(stream, 1);
    for (int item = 0; item < childCount(); ++item) {
        const bool isFirstOfRow = item % columnNumber == 0;
        WriteStringToTextStream(stream, item == 0 ? "{" : isFirstOfRow ? ",\n{" : ", ");
        child(item)->writeToTextStream(stream, info);
        if ((item + 1) % columnNumber == 0)
            WriteMarkToTextStream(stream, "}");
    }
    ChangeTextStreamIndentLevel(stream, -2);
    WriteStringToTextStream(stream, "\n}");
}

bool GridBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (info.mode == BoxTextMode::PlainText) {
        writeTable(*this, stream, info);
        return false;
    }
    if (!info.isReadable())
        return NaryBox::writeToTextStream(stream, info);
    const bool isIndented = GetTextStreamIndentAfterNewline(stream);
    SetTextStreamIndentAfterNewline(stream, true);
    writeArgumentsToTextStream(stream, info);
    SetTextStreamIndentAfterNewline(stream, isIndented);
    return false;
}
