#include "Files/WriteCell.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/Styles/StyleRules.h"

#include <cstdio>

namespace {

void writeOptions(sCellStyle const* style, sNoteStreamOrSYLink& target, PutFileOptions const& options)
{
    bool needComma = true;
    StyleWriting writing;
    writing.maintainDynamicCaches = options.maintainDynamicCaches;
    WriteCellStyleToNoteStream(style, {target.theStream, target.theLink}, needComma, writing);
}

template <class Write>
std::string written(PutFileOptions const& options, Write write)
{
    NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w"));
    SetNoteStreamLineWidth(stream.get(), options.lineWidth);
    sNoteStreamOrSYLink target{stream.get(), nullptr};
    write(target);
    return std::string(GetNoteStreamText(stream.get()));
}

void writeCells(Notebook& notebook, sNoteStreamOrSYLink& target, PutFileOptions const& options)
{
    sNoteStream* const stream = target.theStream;
    for (cellRecord& cell : notebook.cells) {
        WriteStringToNoteStream(stream, cell.node.previous ? "\n\n" : "\n");
        if (CellIsGroupHead(cell))
            WriteStringToNoteStream(stream, "Cell[CellGroupData[{\n");
        WriteCell(cell, target, options);
        cellRecord const* const next = cell.node.next;
        for (cellRecord const* head = CellIsGroupHead(cell) ? &cell : cell.parentCell; head;
             head = head->parentCell) {
            if (next && CellIsInGroupOf(*head, *next))
                break;
            const bool isClosed = head->group && head->group->kind == GroupState::Closed;
            WriteStringToNoteStream(stream, isClosed ? "\n}, Closed]]" : "\n}, Open  ]]");
        }
        if (next)
            WriteStringToNoteStream(stream, ",");
    }
}

}

void WriteCell(cellRecord& cell, sNoteStreamOrSYLink& target, PutFileOptions const& options)
{
    if (options.copiesStored && cell.stored && target.theStream) {
        const std::string_view text = cell.stored.text();
        WriteBytesToNoteStreamRaw(target.theStream, text.data(), int(text.size()));
        return;
    }
    const CellScope scope(cell);
    WriteStringToNoteStream(target.theStream, "Cell[");
    (scope.native() ? *scope.native() : scope.shown()).write(target, options);
    if (cell.styleName) {
        WriteStringToNoteStream(target.theStream, ", ");
        WriteQuotedStringToNoteStream(target.theStream, cell.styleName);
    }
    writeOptions(cell.cellStyle, target, options);
    WriteStringToNoteStream(target.theStream, "]");
}

std::string WriteCellText(cellRecord& cell, PutFileOptions const& options)
{
    return written(options, [&](sNoteStreamOrSYLink& target) { WriteCell(cell, target, options); });
}

std::string WriteNotebookText(Notebook& notebook, PutFileOptions const& options)
{
    return written(options, [&](sNoteStreamOrSYLink& target) {
        WriteStringToNoteStream(target.theStream, "Notebook[{");
        writeCells(notebook, target, options);
        WriteStringToNoteStream(target.theStream, "\n}");
        writeOptions(notebook.style(), target, options);
        WriteStringToNoteStream(target.theStream, "\n]\n");
    });
}

bool SaveNotebookToPath(Notebook& notebook, std::string const& path)
{
    const std::string text = WriteNotebookText(notebook);
    FileReplacement replacement(path.c_str());
    FILE* const file = replacement.file();
    if (!file || std::fwrite(text.data(), 1, text.size(), file) != text.size() || !replacement.commit()) {
        ReportError(TextResource::fileNotFound, path);
        return false;
    }
    notebook.filePath = path;
    notebook.setModified(false);
    return true;
}
