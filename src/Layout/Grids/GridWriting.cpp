// A grid as expression and as text: GridBox[{{item, …}, …}, options].
#include "Boxes/Writing/BoxText.h"
#include "Foundation/Streams/NoteStream.h"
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
void writeTable(GridBox const& grid, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    for (int item = 0; item < grid.childCount(); ++item) {
        if (!grid.spans().isCovered(item))
            grid.child(item)->writeToNoteStream(stream, info);
        const bool isLastOfRow = grid.placeOf(item).column == grid.columnCount() - 1;
        WriteStringToNoteStream(stream, isLastOfRow ? "\n" : "\t");
    }
    WriteStringToNoteStream(stream, "\n");
}

}

void GridBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    putGrid(*this, link, [&](Box const& item) { item.writeToSynaptor(link, info); });
}

void GridBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                              BoxToSynaptorInfo const& info) const
{
    int place = type().charactersBefore;
    putGrid(*this, link, [&](Box const& item) {
        item.writeMarkedUpFragmentToSynaptor(link, start - place, end - place, info);
        place += item.nChars + type().charactersBetween;
    });
}

// Each row on a line of its own.
void GridBox::writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    AdvanceNoteStreamPosition(stream, 1);
    WriteStringToNoteStream(stream, "{\n");
    AdvanceNoteStreamPosition(stream, 1);
    for (int item = 0; item < childCount(); ++item) {
        const bool isFirstOfRow = item % columnNumber == 0;
        WriteStringToNoteStream(stream, item == 0 ? "{" : isFirstOfRow ? ",\n{" : ", ");
        child(item)->writeToNoteStream(stream, info);
        if ((item + 1) % columnNumber == 0)
            WriteMarkToNoteStream(stream, "}");
    }
    AdvanceNoteStreamPosition(stream, -2);
    WriteStringToNoteStream(stream, "\n}");
}

bool GridBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    if (info.mode == BoxTextMode::PlainText) {
        writeTable(*this, stream, info);
        return false;
    }
    if (!info.isReadable())
        return NaryBox::writeToNoteStream(stream, info);
    const bool isIndented = GetNoteStreamIndentAfterNewline(stream);
    SetNoteStreamIndentAfterNewline(stream, true);
    writeArgumentsToNoteStream(stream, info);
    SetNoteStreamIndentAfterNewline(stream, isIndented);
    return false;
}
