#include "Files/ReadCell.h"

#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/ConvertCell.h"
#include "Cells/Pictures/ExtractedPictures.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureText.h"
#include "Cells/Styled/CellTextForm.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkReaders.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/LineEnds.h"
#include "Files/NotebookScanner.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/Place.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Synaptor/Handles.h"

#include <algorithm>

namespace {

SYLinkHandle parse(std::string_view text, ParseMode mode, ParserOffsets* offsets = nullptr)
{
    SYLink* link = nullptr;
    ParseTextToLink(text, mode, offsets, &link);
    return SYLinkHandle(link);
}

void setStyleName(Cell& cell, std::string_view name)
{
    cell.styleName = name == "InheritFromParent" ? nullptr : InternText(name);
}

bool isPlain(char c)
{
    return c >= ' ' && c <= '~' && c != '\\';
}

// The first of the names that the options bring is the cell's style, where it has none yet.
void takeStyleName(Cell& cell)
{
    constexpr StyleOption option = StyleOption::StyleNames;
    ExprObject const* const names = GetCellStyleExpr(cell.ownStyle(), option);
    if (!CellStyleSetsOption(cell.ownStyle(), option) || !names->isList() || !names->text(1))
        return;
    setStyleName(cell, names->text(1));
    std::vector<ExprRef> others;
    for (int i = 2; i <= names->length(); ++i)
        others.emplace_back(names->part(i));
    cell.setOwnStyle(others.empty() ? MarkCellStyleOption(cell.ownStyle(), option, false)
                                    : SetCellStyleExprUncached(cell.ownStyle(), option,
                                                               MakeListExpr(std::span(others)).get()));
}

// The arguments behind the content. Further names of styles stand among the options.
void readOptions(Cell& cell, SYLink* link, int count, bool hasName = false)
{
    if (count > 0 && !hasName && SYGetType(link) != SYTypeFunction) {
        char const* const name = ReadInternedText(link);
        if (name)
            setStyleName(cell, name);
        hasName = true;
        --count;
    }
    if (count <= 0)
        return;
    if (CellStyle* const style = ReadCellStyleFromLink(link, count, cell.ownStyle(), {cell}))
        cell.setOwnStyle(style);
    if (!hasName)
        takeStyleName(cell);
}

bool readSequence(Cell& cell, std::string_view text, bool hasName)
{
    const SYLinkHandle link = text.empty() ? nullptr : parse(text, ParseMode::Sequence);
    int count = 0;
    if (!link || !SYTestHead(link.get(), "List", &count))
        return false;
    readOptions(cell, link.get(), count, hasName);
    return true;
}

CellType typeOfExpression(SYLink* link)
{
    if (SYGetType(link) != SYTypeFunction)
        return CellType::Text;
    SYScopedMark mark(link);
    SYToken head;
    CellType type = CellType::Typeset;
    if (SYReadToken(link, &head) && SYReadToken(link, &head) && head.type == SYTypeSymbol) {
        type = CellTypeFromDataHeadOrDefault(head.text);
        if (type == CellType::Bitmap && SYReadToken(link, &head))
            type = CellTypeFromGraphicsFormat(head.text);
    }
    mark.seek();
    return type;
}

// Of a cell that shows its expression it is the text of that.
bool readContent(Cell& cell, SYLink* link)
{
    const PlaceScope environment(cell);
    int count = 0;
    cell.isNative = !SYTestHead(link, "RawData", &count);
    if (cell.isNative) {
        cell.content = KindOfCellType(cell.type).read(cell, link);
        return bool(cell.content);
    }
    const ExprRef text = count == 1 ? ReadExprFromLink(link) : nullptr;
    if (!text)
        return false;
    cell.textForm = MakeTextForm(cell, *text);
    return true;
}

}

// Whoever scrolls to photographs in a text does not wait until all that they hold is parsed.
static bool readWithPicturesApart(Cell& cell, SharedText const& content)
{
    const ExtractedPictures pictures(content);
    if (pictures.isEmpty())
        return false;
    const SYLinkHandle link = parse(pictures.text(), ParseMode::All);
    return link && readContent(cell, link.get()) && cell.content && SYError(link.get()) == SYErrorNone &&
           pictures.areAllIn(cell.content->inlineCells());
}

std::string ReadableArguments(std::string_view text)
{
    std::string readable;
    for (const ScannedRange range : ScanArguments(text)) {
        const std::string_view argument = text.substr(range.start, range.length);
        if (!argument.empty() && ParseStringToExpr(argument, TextEncoding::Bytes, UnparsedAsNull))
            readable.append(readable.empty() ? "" : ", ").append(argument);
    }
    return readable;
}

CellOwner ReadCellFromExpression(SYLink* link, Notebook& notebook)
{
    int count = 0;
    const bool isCell = SYTestHead(link, "Cell", &count);
    if ((isCell && count < 1) || SYGetType(link) == SYTypeError)
        return nullptr;
    CellOwner cell = CellOwner::make(notebook, nullptr, typeOfExpression(link));
    if (!readContent(*cell, link))
        return nullptr;
    if (isCell)
        readOptions(*cell, link, count - 1);
    return cell;
}

ReadRemark CellSyntaxError(std::string_view text, ParserOffsets const& offsets)
{
    constexpr std::size_t mostQuoted = 40;
    const std::size_t start = std::clamp<std::size_t>(std::max(offsets.first, 0L), 0, text.size());
    return {TextResource::syntaxErrorInCell, {offsets.line, std::string(text.substr(start, mostQuoted))}};
}

StoredRange StoredContentOf(Cell const& cell)
{
    const std::string_view text = cell.stored.text();
    const ScannedCall call = ScanCall(text, 0);
    const bool isWhole = call.isClosed && call.head == "Cell" && !call.arguments.empty();
    // Programs are written as their cells look.
    if (!isWhole || cell.notebook().fileKind == Notebook::FileKind::Package)
        return {};
    // Other contents have a say in how the cell looks, or keep some of its options.
    const ScannedRange range = call.arguments[0];
    const std::string_view content = text.substr(range.start, range.length);
    if (!content.starts_with('"') && !content.starts_with("TextData[") && !content.starts_with("BoxData["))
        return {};
    return {cell.stored.source, cell.stored.start + range.start, range.length};
}

void LoadStoredCell(Cell& cell)
{
    const StoredRange contentAlone = std::exchange(cell.storedContent, {});
    const std::string_view text = (contentAlone ? contentAlone : cell.stored).text();
    const ScannedCall call = contentAlone ? ScannedCall() : ScanCall(text, 0);
    const bool isCell = call.head == "Cell" && !call.arguments.empty();
    const std::string_view content =
        isCell ? text.substr(call.arguments[0].start, call.arguments[0].length) : text;
    if (HasPictureText(cell.type) && cell.stored) {
        const auto start = std::size_t(content.data() - text.data());
        cell.content = PictureContent::readStored(
            cell, cell.stored.source->shared(cell.stored.start + start, content.size()));
        if (cell.content)
            return;
    }
    const CellType form = cell.type;
    if (contentAlone)
        cell.type = CellTypeOfText(content);
    ParserOffsets offsets;
    StoredRange const& source = contentAlone ? contentAlone : cell.stored;
    SYLinkHandle link;
    bool isRead = source && cell.type == CellType::Text &&
                  readWithPicturesApart(
                      cell, source.source->shared(source.start + std::size_t(content.data() - text.data()),
                                                  content.size()));
    if (!isRead) {
        link = parse(content, ParseMode::All, &offsets);
        // What the user did not wait for stays as it was written.
        isRead = link && readContent(cell, link.get()) && SYError(link.get()) != SYErrorInterrupted;
    }
    if (isRead) {
        if (std::unique_ptr<CellContent> converted = contentAlone ? ContentInForm(cell, form) : nullptr) {
            cell.content = std::move(converted);
            cell.type = form;
        }
        return;
    }
    cell.content = nullptr;
    if (!link) {
        char const* const file = (contentAlone ? contentAlone : cell.stored).source->text().data();
        offsets.line += long(CountLines({file, content.data()}));
        TellOfReading({.remarks = {CellSyntaxError(content, offsets)}});
    }
    ShowAsText(cell, text);
}

void ShowAsText(Cell& cell, std::string_view text)
{
    cell.textForm = MakeTextForm(cell, text);
    cell.isNative = false;
}

bool ShowsExpression(std::string_view content)
{
    return content.starts_with("RawData[");
}

CellType CellTypeOfText(std::string_view content)
{
    const std::string_view head = content.substr(0, content.find('['));
    if (head.size() == content.size())
        return CellType::Text;
    if (head == "GraphicsData") {
        const std::size_t quote = content.find('"'), end = content.find('"', quote + 1);
        return CellTypeFromGraphicsFormat(end < content.size() ? content.substr(quote + 1, end - quote - 1)
                                                               : std::string_view());
    }
    return content.starts_with('"') ? CellType::Text : CellTypeFromDataHeadOrDefault(head);
}

void ReadCellOptions(Cell& cell, std::string_view text)
{
    const std::size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
    text.remove_prefix(start);
    bool hasName = false;
    // Most cells have a style and nothing else.
    if (const std::size_t end = text.find('"', 1);
        text.starts_with('"') && end != text.npos && std::ranges::all_of(text.substr(0, end), isPlain)) {
        setStyleName(cell, text.substr(1, end - 1));
        hasName = true;
        text.remove_prefix(end + 1);
        const std::size_t comma = text.find(',');
        if (comma == text.npos)
            return;
        text.remove_prefix(comma + 1);
    }
    if (!text.empty() && !readSequence(cell, text, hasName))
        readSequence(cell, ReadableArguments(text), hasName);
}
