#include "Files/NotebookWriter.h"

#include "Cells/Pictures/PictureText.h"
#include "Cells/TemporaryCells.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileOutlineCache.h"
#include "Files/MergeConflicts.h"
#include "Files/NamedFiles.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Temporarily.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/CommandNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr CommandOrOption OutlineOptions[] = {
    CommandOrOption::CellOpen,
    CommandOrOption::InitializationCell,
    CommandOrOption::Evaluatable,
    CommandOrOption::CellGroupingRules,
    CommandOrOption::PageBreakAbove,
    CommandOrOption::PageBreakWithin,
    CommandOrOption::PageBreakBelow,
    CommandOrOption::ImageCacheValid,
    CommandOrOption::CounterIncrements,
    CommandOrOption::CounterAssignments,
    CommandOrOption::InlineCounterIncrements,
    CommandOrOption::InlineCounterAssignments,
    CommandOrOption::DefinedSymbols,
};

bool setsOutlineOptions(CellStyle const* style)
{
    return std::ranges::any_of(OutlineOptions,
                               [&](CommandOrOption option) { return CellStyleSetsOption(style, option); });
}

// One that is left open would go on to the end of what comes there one day.
std::string commentsIn(std::string_view text)
{
    std::string comments;
    bool isBehindWords = false;
    int depth = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const std::string_view pair = text.substr(at, 2);
        const bool opens = pair == "(*", closes = pair == "*)" && depth > 0;
        const bool isBlank = std::uint8_t(text[at]) <= ' ';
        isBehindWords = depth == 0 && !opens && (isBehindWords || !isBlank);
        if (!isBehindWords)
            comments += opens || closes ? pair : text.substr(at, 1);
        depth += opens - closes;
        at += opens || closes;
    }
    for (; depth > 0; --depth)
        comments += "*)";
    return comments;
}

// In a comment, which no name may end.
std::string quoted(std::string_view name)
{
    const auto isPlain = [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\' && c != '*'; };
    if (std::ranges::all_of(name, isPlain))
        return '"' + std::string(name) + '"';
    return WriteToText(WritingOptions(), [&](TextStream* stream) {
        SetTextStreamRawStar(stream, true);
        WriteQuotedLinkTextToTextStream(stream, std::string(name).c_str());
    });
}

// From that cell on; null behind the last one.
Cell* nextWritten(Cell* cell)
{
    while (cell && IsTemporary(*cell) && !CellIsGroupHead(*cell))
        cell = cell->node().next;
    return cell;
}

// A sheet that is missing or chosen for a while groups nothing below the cell: what was closed is closed
// again when its own sheet is there.
bool remembersGroup(Cell const& cell)
{
    return cell.group && cell.group->kind != GroupState::Open && !CellIsGroupHead(cell);
}

bool beginsGroup(Cell const& cell, Cell const* next)
{
    return remembersGroup(cell) || (next && CellIsGroupHead(cell) && CellIsInGroupOf(cell, *next));
}

void writeGroupOption(ExprObject const& option, TextStream* stream)
{
    if (!option.isRule())
        return WriteExprToTextStream(&option, stream);
    WriteExprToTextStream(option.part(1), stream);
    WriteStringToTextStream(stream, option.isCallOf("RuleDelayed") ? ":>" : "->");
    WriteExprToTextStream(option.part(2), stream);
}

}

NotebookWriter::NotebookWriter(Notebook& notebook, WritingOptions const& options)
    : NotebookWriter(notebook, options, SplitPath(notebook.filePath).directory)
{}

NotebookWriter::NotebookWriter(Notebook& notebook, WritingOptions const& options, std::string folder)
    : notebook(notebook), options(options), folder(std::move(folder)),
      namesFilesAnew(!NamesFilesAsSeenFrom(notebook, this->folder))
{}

ReferringText NotebookWriter::writeReferring()
{
    const auto& old = notebook.stored;
    if (old.text)
        text.reserve(old.text->text().size());
    if (old.dataEnd > 0) {
        // Comments that people have written before and behind the notebook in its file stay there. Anything
        // else would be code that nobody sees.
        text.write(commentsIn(old.text->text().substr(0, old.dataStart)));
        writeData();
        text.write(commentsIn(old.text->text().substr(old.dataEnd)));
        if (!text.endsLine())
            text.write("\n");
    } else {
        writeParts();
        text.write("\n");
    }
    return text.take();
}

void NotebookWriter::writeWith(std::function<void(TextStream*)> const& write)
{
    text.write(WriteToText(options, [&](TextStream* stream) {
        SetTextStreamRawStar(stream, isInComment);
        write(stream);
    }));
}

void NotebookWriter::writeParts()
{
    ExprObject const* const parts = GetCellStyleExpr(notebook.style(), StyleOption::FileContents);
    for (int i = 1; parts && i <= parts->length(); ++i)
        if (char const* const name = parts->text(i))
            writePart(name);
    if (notebookEnd == 0)
        writeData();
}

void NotebookWriter::writePart(std::string_view name)
{
    const auto writeOption = [&](StyleOption option) {
        char const* const value = GetCellStyleString(notebook.style(), option);
        if (value && *value)
            text.write(commentsIn(value) + "\n");
    };
    if (name == "FileLeader") {
        writeOption(StyleOption::FileLeader);
    } else if (name == "FileTrailer") {
        writeOption(StyleOption::FileTrailer);
    } else if (name == "NotebookData" && notebookEnd == 0) {
        writeData();
        text.write("\n");
    } else if (options.writesFileOutlineCache) {
        if (name == "StandardFileLeader")
            writeFileText(int(TextResource::standardFileLeader));
        else if (name == "StandardFileTrailer")
            writeFileText(int(TextResource::standardFileTrailer));
    }
}

void NotebookWriter::writeFileText(int resource)
{
    std::string line = GetTextResource(TextResource(resource)).value_or("");
    if (const std::size_t mark = line.find("%s"); mark != line.npos)
        line.replace(mark, 2, std::string(GetProductFrontEndName()) + " " + GetProductVersion());
    if (!line.empty())
        text.write(line + "\n");
}

void NotebookWriter::writeData()
{
    FileOutlineCachePositions positions;
    notebookStart = text.length();
    positions.data = text.position();
    if (options.writesFileOutlineCache)
        text.write(WriteFileOutlineCacheHeader(notebook, positions, false));
    const std::size_t content = text.length();
    text.write("Notebook[");
    writeCells();
    text.write(",\n");
    positions.options = text.position();
    writeOptions();
    text.write("\n]");
    if (options.writesFileOutlineCache) {
        const bool containsDynamic = text.holds("Dynamic", content);
        writeComments(positions);
        positions.dataLength = text.position() - positions.data;
        text.overwrite(notebookStart, WriteFileOutlineCacheHeader(notebook, positions, containsDynamic));
    }
    notebookEnd = text.length();
}

void NotebookWriter::writeComments(FileOutlineCachePositions& positions)
{
    text.write("\n");
    writeFileText(int(TextResource::outlineComment));
    const Temporarily inComment(isInComment, true);
    text.write("(*CellTagsOutline\n");
    writeTagOutline();
    text.write("\n*)\n(*CellTagsIndex\n");
    positions.tagIndex = text.position();
    writeTagIndex();
    text.write("\n*)\n(*NotebookFileOutline\n");
    positions.outline = text.position();
    writeOutline();
    text.write("\n*)\n");
}

void NotebookWriter::writeCells()
{
    text.write("{");
    for (Cell* cell = nextWritten(notebook.cells.first()); cell;) {
        Cell* const next = nextWritten(cell->node().next);
        if (beginsGroup(*cell, next))
            text.write("\n\nCell[CellGroupData[{");
        text.write(cellPlaces.empty() ? "\n" : "\n\n");
        writeCell(*cell);
        writeGroupEnds(*cell, next);
        if (next)
            text.write(",");
        cell = next;
    }
    text.write("\n}");
}

void NotebookWriter::writeCell(Cell& cell)
{
    const FilePosition start = text.position();
    const std::string_view copied = CopiedCellText(cell, options);
    const std::string named = withFilesNamedAnew(copied);
    const bool isCopied = named.empty() && !copied.empty();
    if (isCopied)
        text.refer(cell.stored.source->shared(cell.stored.start, cell.stored.length));
    else if (named.empty())
        writeAnew(cell);
    else
        text.write(named);
    cellPlaces.push_back({&cell, start, text.position() - start, isCopied});
}

// Empty where nothing changes. What is found from there keeps its name, for whole books are saved elsewhere
// one notebook after the other.
std::string NotebookWriter::withFilesNamedAnew(std::string_view cellText) const
{
    if (!namesFilesAnew)
        return {};
    return NameFilesFrom(folder, cellText, [this](std::string const& name) {
        const bool isFound = !IsAbsoluteFileName(name) && !IsRememberedFileThere(notebook, name) &&
                             IsRegularFile(AppendPathComponent(folder, name));
        return isFound ? std::string() : FileMeantBy(notebook, name);
    });
}

void NotebookWriter::writeAnew(Cell& cell)
{
    std::vector<LongText> longTexts;
    WritingOptions without = options;
    // Names of files are sought in the whole text. A picture has none.
    without.longTexts = HasPictureText(cell.type) || !namesFilesAnew ? &longTexts : nullptr;
    std::string written = WriteCellText(cell, without);
    if (std::string named = longTexts.empty() ? withFilesNamedAnew(written) : std::string(); !named.empty())
        written = std::move(named);
    std::size_t done = 0;
    for (auto const& [place, inside] : longTexts) {
        text.write(WithoutConflictMarks(written.substr(done, place - done)));
        done = place;
        text.refer({inside, *inside});
    }
    text.write(done == 0 ? written : WithoutConflictMarks(written.substr(done)));
}

static std::string stateText(GroupState const* group)
{
    if (!group || group->kind == GroupState::Open)
        return "Open  ";
    if (group->kind == GroupState::Closed)
        return "Closed";
    std::string places;
    for (const int place : group->shownPlaces)
        places += (places.empty() ? "" : ", ") + std::to_string(place);
    return "{" + places + "}";
}

// The innermost first.
void NotebookWriter::writeGroupEnds(Cell const& cell, Cell const* next)
{
    if (remembersGroup(cell))
        writeGroupEnd(cell.group.get());
    for (Cell const* head = cell.parentCell; head; head = head->parentCell) {
        if (next && CellIsInGroupOf(*head, *next))
            return;
        writeGroupEnd(head->group.get());
    }
}

void NotebookWriter::writeGroupEnd(GroupState const* group)
{
    if (!group || !group->expression) {
        text.write("\n}, " + stateText(group) + "]");
    } else {
        text.write("\n}, ");
        writeWith([&](TextStream* stream) { WriteExprToTextStream(group->expression.get(), stream); });
        text.write("]");
    }
    for (int i = 1; group && group->options && i <= group->options->length(); ++i) {
        text.write(",\n");
        writeWith([&](TextStream* stream) { writeGroupOption(*group->options->part(i), stream); });
    }
    text.write("]");
}

void NotebookWriter::writeOptions()
{
    writeWith([&](TextStream* stream) {
        bool needComma = false;
        WriteCellStyle(notebook.ownStyle(), {stream, nullptr}, needComma);
        WriteOptionRule({CommandOrOption::FrontEndVersion, false, MakeStringExpr(GetLongVersionString())},
                        {stream, nullptr}, needComma);
        if (ExprObject const* const mark = MarkOfOthers(notebook))
            WriteOptionRule({CommandOrOption::NotebookSecurityOptions, false, mark}, {stream, nullptr},
                            needComma);
        if (ExprObject const* const sheet = notebook.getStyleDefinitions())
            WriteOptionRule({CommandOrOption::StyleDefinitions, false, sheet}, {stream, nullptr}, needComma);
        for (const CommandOrOption option : NotebookVariables::Options)
            if (const ExprRef value = notebook.variables().option(option))
                WriteOptionRule({option, false, value}, {stream, nullptr}, needComma);
    });
}

void NotebookWriter::writeTagOutline()
{
    // Each tag of a cell names it again: with all tags each time that would take their square.
    constexpr std::size_t mostRepeatedTags = 16;
    // In the order in which they come.
    std::vector<std::pair<std::string, std::vector<std::size_t>>> cellsOfTags;
    std::unordered_map<std::string, std::size_t> known;
    for (std::size_t place = 0; place < cellPlaces.size(); ++place)
        for (std::string const& tag : cellPlaces[place].cell->tags) {
            const auto [entry, isNew] = known.try_emplace(tag, cellsOfTags.size());
            if (isNew)
                cellsOfTags.push_back({tag, {}});
            cellsOfTags[entry->second].second.push_back(place);
        }
    text.write("CellTagsIndex->{");
    for (auto const& [tag, places] : cellsOfTags) {
        text.write(tags.empty() ? "\n  " : ",\n  ");
        text.write(quoted(tag) + "->");
        tags.emplace_back(tag, text.position());
        text.write("{\n    ");
        for (std::size_t const& place : places) {
            text.write(&place == &places.front() ? "" : ",\n    ");
            writeOutlineCell(place, cellPlaces[place].cell->tags.size() <= mostRepeatedTags);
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
        text.write("{" + quoted(entry.first) + ", ");
        text.write(entry.second);
        text.write("}");
    }
    text.write("\n  }");
}

void NotebookWriter::writeOutline()
{
    text.write("Notebook[{");
    for (std::size_t place = 0; place < cellPlaces.size(); ++place) {
        Cell const& cell = *cellPlaces[place].cell;
        Cell const* const next = nextWritten(cell.node().next);
        if (beginsGroup(cell, next))
            text.write("\nCell[CellGroupData[{");
        text.write("\n");
        writeOutlineCell(place);
        writeGroupEnds(cell, next);
        if (next)
            text.write(",");
    }
    text.write("\n}\n]");
}

void NotebookWriter::writeOutlineCell(std::size_t place, bool hasOptions)
{
    CellPlace const& at = cellPlaces[place];
    Cell const& cell = *at.cell;
    text.write("Cell[");
    text.write(at.start);
    text.write(", ");
    text.write(at.length);
    text.write(", ");
    text.write(cell.measures.height / FixCoordsPerPoint);
    text.write(", ");
    text.write(cell.styleName ? quoted(cell.styleName) : "InheritFromParent");
    if (hasOptions && hasOutlineOptions(cell))
        writeOutlineOptions(cell);
    text.write("]");
}

bool NotebookWriter::hasOutlineOptions(Cell const& cell)
{
    const auto [known, isNew] = outlineStyles.try_emplace(cell.ownStyle());
    if (isNew)
        known->second = setsOutlineOptions(known->first);
    return known->second || !cell.tags.empty() || cell.cellID;
}

void NotebookWriter::writeOutlineOptions(Cell const& cell)
{
    writeWith([&](TextStream* stream) {
        bool needComma = true;
        for (const CommandOrOption option : OutlineOptions)
            if (CellStyleSetsOption(cell.ownStyle(), option)) {
                StyleWriting writing;
                writing.command = option;
                WriteCellStyle(cell.ownStyle(), {stream, nullptr}, needComma, writing);
            }
        WriteCellNames(cell, stream, needComma);
    });
}
