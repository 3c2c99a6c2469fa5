#include "Files/WriteCell.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EditCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Pictures/PictureText.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/MergeConflicts.h"
#include "Files/NotebookScanner.h"
#include "Files/NotebookWriter.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

std::string WriteToText(WritingOptions const& options, std::function<void(TextStream*)> const& write)
{
    TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    SetTextStreamLineWidth(stream.get(), options.lineWidth);
    SetTextStreamLongTexts(stream.get(), options.longTexts);
    write(stream.get());
    return std::string(GetTextStreamText(stream.get()));
}

void WriteCellLabel(Cell const& cell, TextStream* stream, bool& needComma)
{
    if (!cell.label.empty())
        WriteOptionRule({CommandOrOption::CellLabel, false, MakeStringExprFromUnicode(cell.label)},
                        {stream, nullptr}, needComma);
}

void WriteCellNames(Cell const& cell, TextStream* stream, bool& needComma)
{
    const auto write = [&](CommandOrOption property, ExprRef value) {
        WriteOptionRule({property, false, std::move(value)}, {stream, nullptr}, needComma);
    };
    if (cell.tags.size() == 1) {
        write(CommandOrOption::CellTags, MakeStringExpr(cell.tags.front()));
    } else if (!cell.tags.empty()) {
        std::vector<ExprRef> tags;
        for (std::string const& tag : cell.tags)
            tags.push_back(MakeStringExpr(tag));
        write(CommandOrOption::CellTags, MakeListExpr(std::span(tags)));
    }
    if (cell.cellID)
        write(CommandOrOption::CellID, MakeIntegerExpr(cell.cellID));
}

std::string_view CopiedCellText(Cell const& cell, WritingOptions const& options)
{
    if (!options.copiesStored || !cell.stored)
        return {};
    const std::string_view text = cell.stored.text();
    // One that nothing closes goes to the end of its file. Copied, it would swallow all that comes behind it.
    const std::string_view whole = cell.stored.source->text();
    const bool isLast = whole.find_first_not_of(" \n", cell.stored.start + text.size()) == whole.npos;
    if (!isLast)
        return text;
    const ScannedCall call = ScanCall(text, 0);
    return call.isClosed && call.end == text.size() ? text : std::string_view();
}

// Answers the looks that a picture keeps of the cell.
static std::vector<ExprRef> writeContent(Cell& cell, StreamOrLink& target, WritingOptions const& options)
{
    if (cell.storedContent && !IsConversionPending(cell) && options.copiesStored && target.theStream) {
        const std::string_view copied = cell.storedContent.text();
        WriteRawBytesToTextStream(target.theStream, copied.data(), int(copied.size()));
        return {};
    }
    const CellScope scope(cell);
    // Graphics in files bring the pictures that they keep.
    if (target.theStream)
        SetTextStreamWritesFileOutlineCache(target.theStream, options.writesFileOutlineCache);
    scope.shown().write(target, options);
    auto const* const picture = dynamic_cast<PictureContent const*>(&scope.shown());
    return picture && target.theStream ? picture->keptLooks() : std::vector<ExprRef>();
}

void WriteCell(Cell& cell, StreamOrLink& target, WritingOptions const& options)
{
    const std::string_view copied = CopiedCellText(cell, options);
    if (!copied.empty() && target.theStream) {
        WriteRawBytesToTextStream(target.theStream, copied.data(), int(copied.size()));
        return;
    }
    const NoLoopScope walk;
    const PlaceScope place(cell);
    WriteStringToTextStream(target.theStream, "Cell[");
    const std::vector<ExprRef> looks = writeContent(cell, target, options);
    if (cell.styleName) {
        WriteStringToTextStream(target.theStream, ", ");
        WriteQuotedLinkTextToTextStream(target.theStream, cell.styleName);
    }
    bool needComma = true;
    StyleWriting writing;
    writing.maintainDynamicCaches = options.maintainDynamicCaches;
    WriteCellStyle(cell.ownStyle(), {target.theStream, target.theLink}, needComma, writing);
    if (target.theStream) {
        for (ExprRef const& rule : looks)
            WriteStringToTextStream(target.theStream,
                                    ",\n" + std::string(ExprToInputText(rule.get())->text()));
        WriteCellLabel(cell, target.theStream, needComma);
        WriteCellNames(cell, target.theStream, needComma);
    }
    WriteStringToTextStream(target.theStream, "]");
}

std::string WriteCellText(Cell& cell, WritingOptions const& options)
{
    std::string text = WriteToText(options, [&](TextStream* stream) {
        StreamOrLink target{stream, nullptr};
        WriteCell(cell, target, options);
    });
    const bool isWhole = !options.longTexts || options.longTexts->empty();
    return isWhole ? WithoutConflictMarks(std::move(text)) : text;
}

void StoreCellText(Cell& cell, bool forFileOutlineCache)
{
    WritingOptions options;
    options.copiesStored = bool(cell.storedContent);
    options.writesFileOutlineCache = forFileOutlineCache;
    SetStoredText(cell, WriteCellText(cell, options));
}

static bool holdsPicture(Cell const& cell)
{
    return HasPictureText(cell.type) ||
           (cell.type == CellType::Text && cell.content &&
            std::ranges::any_of(
                cell.content->inlineCells(), holdsPicture, [](Cell * inside) -> auto& { return *inside; }));
}

bool StoreChangedCell(Cell& cell)
{
    const bool isUnread = !cell.unreadText().empty();
    if (holdsPicture(cell) || cell.type == CellType::PostScript || HoldsDynamicContent(cell))
        return false;
    StoreCellText(cell, cell.notebook().isOn(StyleOption::PrivateNotebookOptionsFileOutlineCache));
    if (isUnread) {
        cell.content = nullptr;
        cell.textForm = nullptr;
        cell.forgetStyle();
    }
    return true;
}

std::string WriteNotebookText(Notebook& notebook, WritingOptions const& options)
{
    return NotebookWriter(notebook, options).write();
}
