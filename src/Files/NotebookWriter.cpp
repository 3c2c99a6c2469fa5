#include "Files/NotebookWriter.h"

#include "Expressions/MakeExpr.h"
#include "Files/FileCache.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

constexpr NMenuCommand OutlineOptions[] = {
    NMenuCommand::CellOpen,
    NMenuCommand::InitializationCell,
    NMenuCommand::Evaluatable,
    NMenuCommand::CellGroupingRules,
    NMenuCommand::PageBreakAbove,
    NMenuCommand::PageBreakWithin,
    NMenuCommand::PageBreakBelow,
    NMenuCommand::ImageCacheValid,
    NMenuCommand::CounterIncrements,
    NMenuCommand::CounterAssignments,
    NMenuCommand::InlineCounterIncrements,
    NMenuCommand::InlineCounterAssignments,
    NMenuCommand::DefinedSymbols,
};

std::string_view groupState(GroupState const* group)
{
    return group && group->kind == GroupState::Closed ? "\n}, Closed]" : "\n}, Open  ]";
}

std::string positionText(FilePosition position)
{
    return std::to_string(position.characters) + ", " + std::to_string(position.lines);
}

// As far as its comments are complete.
std::string_view completeComments(std::string_view text)
{
    std::size_t end = 0;
    int depth = 0;
    for (std::size_t at = 0; at + 1 < text.size() && depth >= 0; ++at) {
        const std::string_view pair = text.substr(at, 2);
        if (pair == "(*") {
            ++depth;
            ++at;
        } else if (pair == "*)") {
            ++at;
            if (--depth == 0)
                end = at + 1;
        }
    }
    return text.substr(0, end);
}

std::string quoted(std::string const& tag)
{
    return WriteToText(PutFileOptions(),
                       [&](sNoteStream* stream) { WriteQuotedStringToNoteStream(stream, tag.c_str()); });
}

}

std::string NotebookWriter::write()
{
    writeLeader();
    writeData();
    writeTrailer();
    return text.take();
}

void NotebookWriter::writeFileText(int resource)
{
    std::string line = GetTextResource(TextResource(resource)).value_or("");
    if (const std::size_t mark = line.find("%s"); mark != line.npos)
        line.replace(mark, 2, std::string(GetProductFrontEndName()) + " " + GetProductVersion());
    if (!line.empty())
        text.write(line + "\n");
}

// What people have written before and behind the notebook in its file stays there.
void NotebookWriter::writeLeader()
{
    if (!options.writesFileCache)
        return;
    if (notebook.stored.text)
        text.write(notebook.stored.text->text().substr(0, notebook.stored.dataStart));
    else
        writeFileText(int(TextResource::standardFileLeader));
}

void NotebookWriter::writeTrailer()
{
    if (!options.writesFileCache)
        return;
    if (notebook.stored.text) {
        text.write(completeComments(notebook.stored.text->text().substr(notebook.stored.dataEnd)));
    } else {
        text.write("\n");
        writeFileText(int(TextResource::standardFileTrailer));
    }
    text.write("\n");
}

void NotebookWriter::writeData()
{
    FileCachePositions positions;
    const std::size_t start = text.length();
    positions.data = text.position();
    if (options.writesFileCache)
        text.write(WriteFileCacheHeader(notebook, positions, false));
    const std::size_t content = text.length();
    text.write("Notebook[");
    writeCells();
    text.write(",\n");
    positions.options = text.position();
    writeOptions();
    text.write("\n]");
    if (!options.writesFileCache)
        return;
    const bool containsDynamic = text.view().substr(content).find("Dynamic") != std::string_view::npos;
    text.write("\n");
    writeFileText(int(TextResource::outlineComment));
    text.write("(*CellTagsOutline\n");
    writeTagOutline();
    text.write("\n*)\n(*CellTagsIndex\n");
    positions.tagIndex = text.position();
    writeTagIndex();
    text.write("\n*)\n(*NotebookFileOutline\n");
    positions.outline = text.position();
    writeOutline();
    text.write("\n*)\n");
    positions.dataLength = text.position() - positions.data;
    text.overwrite(start, WriteFileCacheHeader(notebook, positions, containsDynamic));
}

void NotebookWriter::writeCells()
{
    text.write("{");
    for (cellRecord& cell : notebook.cells) {
        if (CellIsGroupHead(cell))
            text.write("\n\nCell[CellGroupData[{");
        text.write(cell.node.previous ? "\n\n" : "\n");
        writeCell(cell);
        writeGroupEnds(cell);
        if (cell.node.next)
            text.write(",");
    }
    text.write("\n}");
}

void NotebookWriter::writeCell(cellRecord& cell)
{
    const FilePosition start = text.position();
    if (options.copiesStored && cell.stored)
        text.write(cell.stored.text());
    else
        text.write(WriteCellText(cell, options));
    cellPlaces.push_back({&cell, start, text.position() - start});
}

// The innermost first.
void NotebookWriter::writeGroupEnds(cellRecord const& cell)
{
    cellRecord const* const next = cell.node.next;
    for (cellRecord const* head = cell.parentCell; head; head = head->parentCell) {
        if (next && CellIsInGroupOf(*head, *next))
            return;
        text.write(groupState(head->group.get()));
        text.write("]");
    }
}

void NotebookWriter::writeOptions()
{
    text.write(WriteToText(options, [&](sNoteStream* stream) {
        bool needComma = false;
        WriteCellStyleToNoteStream(notebook.style(), {stream, nullptr}, needComma);
        WriteNoteCommandData({NMenuCommand::FrontEndVersion, false, MakeStringExpr(GetLongVersionString())},
                             {stream, nullptr}, needComma);
        if (ExprObject const* const sheet = notebook.getStyleDefinitions())
            WriteNoteCommandData({NMenuCommand::StyleDefinitions, false, sheet}, {stream, nullptr},
                                 needComma);
    }));
}

void NotebookWriter::writeTagOutline()
{
    std::vector<std::pair<std::string, std::vector<std::size_t>>> cellsOfTags;
    for (std::size_t place = 0; place < cellPlaces.size(); ++place)
        for (std::string const& tag : cellPlaces[place].cell->tags) {
            auto known = std::ranges::find(cellsOfTags, tag, [](auto const& entry) { return entry.first; });
            if (known == cellsOfTags.end())
                known = cellsOfTags.insert(known, {tag, {}});
            known->second.push_back(place);
        }
    text.write("CellTagsIndex->{");
    for (auto const& [tag, places] : cellsOfTags) {
        text.write(tags.empty() ? "\n  " : ",\n  ");
        text.write(quoted(tag) + "->");
        tags.emplace_back(tag, text.position());
        text.write("{\n    ");
        for (std::size_t const& place : places) {
            text.write(&place == &places.front() ? "" : ",\n    ");
            writeOutlineCell(place);
        }
        text.write("}");
    }
    text.write("\n  }");
}

void NotebookWriter::writeTagIndex()
{
    text.write("CellTagsIndex->{");
    for (auto const& entry : tags) {
        text.write(&entry == &tags.front() ? "\n  " : ",\n  ");
        text.write("{" + quoted(entry.first) + ", " + positionText(entry.second) + "}");
    }
    text.write("\n  }");
}

void NotebookWriter::writeOutline()
{
    text.write("Notebook[{");
    for (std::size_t place = 0; place < cellPlaces.size(); ++place) {
        cellRecord const& cell = *cellPlaces[place].cell;
        if (CellIsGroupHead(cell))
            text.write("\nCell[CellGroupData[{");
        text.write("\n");
        writeOutlineCell(place);
        writeGroupEnds(cell);
        if (cell.node.next)
            text.write(",");
    }
    text.write("\n}\n]");
}

void NotebookWriter::writeOutlineCell(std::size_t place)
{
    CellPlace const& at = cellPlaces[place];
    cellRecord const& cell = *at.cell;
    text.write("Cell[" + positionText(at.start) + ", " + positionText(at.length) + ", " +
               std::to_string(cell.measures.height / FixCoordsPerPoint) + ", ");
    text.write(cell.styleName ? quoted(cell.styleName) : "InheritFromParent");
    text.write(WriteToText(options, [&](sNoteStream* stream) {
        bool needComma = true;
        for (const NMenuCommand option : OutlineOptions)
            if (CellStyleSetsOption(cell.cellStyle, option)) {
                StyleWriting writing;
                writing.command = option;
                WriteCellStyleToNoteStream(cell.cellStyle, {stream, nullptr}, needComma, writing);
            }
        WriteCellNames(cell, stream, needComma);
    }));
    text.write("]");
}
