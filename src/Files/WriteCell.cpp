#include "Files/WriteCell.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EditCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/MergeConflicts.h"
#include "Files/NotebookScanner.h"
#include "Files/NotebookWriter.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

std::string WriteToText(PutFileOptions const& options, std::function<void(sNoteStream*)> const& write)
{
    NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w"));
    SetNoteStreamLineWidth(stream.get(), options.lineWidth);
    SetNoteStreamLongTexts(stream.get(), options.longTexts);
    write(stream.get());
    return std::string(GetNoteStreamText(stream.get()));
}

void WriteCellLabel(cellRecord const& cell, sNoteStream* stream, bool& needComma)
{
    if (!cell.label.empty())
        WriteNoteCommandData({NMenuCommand::CellLabel, false, MakeStringExprFromUnicode(cell.label)},
                             {stream, nullptr}, needComma);
}

void WriteCellNames(cellRecord const& cell, sNoteStream* stream, bool& needComma)
{
    const auto write = [&](NMenuCommand property, ExprRef value) {
        WriteNoteCommandData({property, false, std::move(value)}, {stream, nullptr}, needComma);
    };
    if (cell.tags.size() == 1) {
        write(NMenuCommand::CellTags, MakeStringExpr(cell.tags.front()));
    } else if (!cell.tags.empty()) {
        std::vector<ExprRef> tags;
        for (std::string const& tag : cell.tags)
            tags.push_back(MakeStringExpr(tag));
        write(NMenuCommand::CellTags, MakeListExpr(std::span(tags)));
    }
    if (cell.cellID)
        write(NMenuCommand::CellID, MakeIntegerExpr(cell.cellID));
}

std::string_view CopiedCellText(cellRecord const& cell, PutFileOptions const& options)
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
static std::vector<ExprRef> writeContent(cellRecord& cell, sNoteStreamOrSYLink& target,
                                         PutFileOptions const& options)
{
    if (cell.storedContent && !IsFormToCome(cell) && options.copiesStored && target.theStream) {
        const std::string_view copied = cell.storedContent.text();
        WriteBytesToNoteStreamRaw(target.theStream, copied.data(), int(copied.size()));
        return {};
    }
    const CellScope scope(cell);
    // Graphics in files bring the pictures that they keep.
    if (target.theStream)
        SetNoteStreamClientFlag(target.theStream, options.writesFileCache);
    scope.shown().write(target, options);
    auto const* const picture = dynamic_cast<PictureContent const*>(&scope.shown());
    return picture && target.theStream ? picture->keptLooks() : std::vector<ExprRef>();
}

void WriteCell(cellRecord& cell, sNoteStreamOrSYLink& target, PutFileOptions const& options)
{
    const std::string_view copied = CopiedCellText(cell, options);
    if (!copied.empty() && target.theStream) {
        WriteBytesToNoteStreamRaw(target.theStream, copied.data(), int(copied.size()));
        return;
    }
    const NoLoopScope walk;
    const PlaceScope place(cell);
    WriteStringToNoteStream(target.theStream, "Cell[");
    const std::vector<ExprRef> looks = writeContent(cell, target, options);
    if (cell.styleName) {
        WriteStringToNoteStream(target.theStream, ", ");
        WriteQuotedStringToNoteStream(target.theStream, cell.styleName, false, false, true);
    }
    bool needComma = true;
    StyleWriting writing;
    writing.maintainDynamicCaches = options.maintainDynamicCaches;
    WriteCellStyleToNoteStream(cell.ownStyle(), {target.theStream, target.theLink}, needComma, writing);
    if (target.theStream) {
        for (ExprRef const& rule : looks)
            WriteStringToNoteStream(target.theStream,
                                    ",\n" + std::string(ExprToInputText(rule.get())->text()));
        WriteCellLabel(cell, target.theStream, needComma);
        WriteCellNames(cell, target.theStream, needComma);
    }
    WriteStringToNoteStream(target.theStream, "]");
}

std::string WriteCellText(cellRecord& cell, PutFileOptions const& options)
{
    std::string text = WriteToText(options, [&](sNoteStream* stream) {
        sNoteStreamOrSYLink target{stream, nullptr};
        WriteCell(cell, target, options);
    });
    const bool isWhole = !options.longTexts || options.longTexts->empty();
    return isWhole ? WithoutConflictMarks(std::move(text)) : text;
}

void StoreCellText(cellRecord& cell, bool forFileCache)
{
    PutFileOptions options;
    options.copiesStored = bool(cell.storedContent);
    options.writesFileCache = forFileCache;
    SetStoredText(cell, WriteCellText(cell, options));
}

static bool holdsBitmap(cellRecord const& cell)
{
    return cell.type == CellType::Bitmap || (cell.type == CellType::Text && cell.content &&
                                             std::ranges::any_of(
                                                 cell.content->inlineCells(), holdsBitmap,
                                                 [](cellRecord * inside) -> auto& { return *inside; }));
}

bool StoreChangedCell(cellRecord& cell)
{
    const bool isUnread = !cell.unreadText().empty();
    if (holdsBitmap(cell) || cell.type == CellType::PostScript || HoldsWhatIsLive(cell))
        return false;
    StoreCellText(cell, cell.notebook().isOn(CellStyleCommand::PrivateNotebookOptionsFileOutlineCache));
    if (isUnread) {
        cell.content = nullptr;
        cell.textForm = nullptr;
        cell.forgetStyle();
    }
    return true;
}

std::string WriteNotebookText(Notebook& notebook, PutFileOptions const& options)
{
    return NotebookWriter(notebook, options).write();
}
