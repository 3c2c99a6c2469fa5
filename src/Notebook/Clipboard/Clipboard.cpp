#include "Notebook/Clipboard/Clipboard.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/NotebookScanner.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/CopyNotebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

bool isNotebookText(std::string_view text)
{
    const std::size_t start = text.find_first_not_of(" \t\r\n{");
    const std::string_view head = text.substr(std::min(start, text.size()));
    return head.starts_with("Cell[") || head.starts_with("Notebook[");
}

// What stands there in the place of cells, and its language.
std::optional<std::pair<std::string_view, ExprRef>> wordsWithLanguage(std::string_view text)
{
    if (!text.starts_with("Notebook[\"") && !text.starts_with("Notebook[TextData["))
        return std::nullopt;
    const ScannedCall call = ScanCall(text, 0);
    if (call.arguments.size() != 2)
        return std::nullopt;
    const auto [words, option] = std::pair(call.arguments[0], call.arguments[1]);
    const ExprRef rule = ParseStringToExpr(text.substr(option.start, option.length));
    const bool isLanguage = rule && rule->length() == 2 && rule->part(1)->isSymbolOrString() &&
                            std::string_view(rule->part(1)->text()) == "DefaultNaturalLanguage" &&
                            rule->part(2)->isString();
    return isLanguage
               ? std::optional(std::pair(text.substr(words.start, words.length), ExprRef(rule->part(2))))
               : std::nullopt;
}

WritingOptions cellsAlone()
{
    WritingOptions options;
    options.writesFileOutlineCache = false;
    return options;
}

}

void Clipboard::clear(ContentOriginRef origin)
{
    empty();
    room->origin = std::move(origin);
}

void Clipboard::empty()
{
    while (Cell* const cell = room->cells.last())
        room->cells.remove(*cell);
    isPiece = false;
    cutPlace = {};
    room->isCopy = false;
    room->filePath.clear();
    room->copiedCounters.clear();
    room->setOwnStyle(CellStyleWithNothingSet(GetGlobalCellStyle())); // what comes next has its own language
}

bool Clipboard::isCutFrom(CaretPlace const& caret) const
{
    return cutPlace.cell && cutPlace.cell.get() == caret.cell.get() && cutPlace.place == caret.place &&
           cutPlace.length == caret.length;
}

void Clipboard::setCells(std::vector<Cell*> const& originals)
{
    clear();
    if (!originals.empty())
        takeLookOf(originals.front()->notebook());
    CopyCells(originals, *room);
}

void Clipboard::setCopyOf(Clipboard const& other)
{
    std::vector<Cell*> originals;
    for (Cell& cell : other.cells())
        originals.push_back(&cell);
    setCells(originals);
    isPiece = other.isPiece;
}

void Clipboard::takeLookOf(Notebook const& source)
{
    BecomeCopyOf(source, *room);
    ReferToSameFiles(*room, source);
    display.setWidth(source.cellAreaWidth());
}

void Clipboard::setCell(CellOwner cell)
{
    empty();
    room->cells.insertBehind(std::move(cell));
}

void Clipboard::setPiece(CellOwner piece, Notebook const* source)
{
    setCell(std::move(piece));
    if (source)
        takeLookOf(*source);
    isPiece = true;
}

void Clipboard::setLanguage(ExprRef language)
{
    room->setOwnStyle(
        SetCellStyleExpr(room->ownStyle(), StyleOption::DefaultNaturalLanguage, language.get()));
}

bool Clipboard::setExpression(std::string text)
{
    empty();
    if (const auto words = wordsWithLanguage(text)) {
        if (!setPieceFromText(words->first))
            return false;
        setLanguage(words->second);
        return true;
    }
    if (isNotebookText(text))
        return ReadNotebookText(*room, CountedRef<StoredText>::make(std::move(text)), room->origin) &&
               !isEmpty();
    return setPieceFromText(text);
}

bool Clipboard::setPieceFromText(std::string_view text)
{
    SYLink* parsed = nullptr;
    ParseTextToLink(text, ParseMode::All, nullptr, &parsed);
    const SYLinkHandle link(parsed);
    CellOwner piece = link ? ReadCellFromExpression(link.get(), *room) : nullptr;
    if (!piece)
        return false;
    setPiece(std::move(piece));
    return true;
}

bool Clipboard::setExpression(ExprObject const* expression)
{
    // A box alone is one of a formula.
    if (char const* const name = expression->isAtom() ? nullptr : expression->head()->text();
        name && std::string_view(name).ends_with("Box") && GetFrontEndServices().isBoxName(name))
        return setExpression(MakeFunctionExpr("BoxData", ExprRef(expression)).get());
    const int count = expression->isList() ? expression->length() : 0;
    ExprObject const* const first = count > 0 ? expression->part(1) : expression;
    const bool isCells = first->hasHead("Cell");
    // Whole notebooks and groups are read as text, which says where groups begin and end.
    if (expression->hasHead("Notebook") || (isCells && expression->containsSymbolNamed("CellGroupData")))
        return setExpression(std::string(ExprToInputText(expression)->text()));
    empty();
    for (int i = 1; i <= (isCells ? std::max(count, 1) : 1); ++i) {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        (isCells && count > 0 ? expression->part(i) : expression)->putToLink(link.get());
        if (CellOwner cell = ReadCellFromExpression(link.get(), *room))
            room->cells.insertBehind(std::move(cell));
    }
    isPiece = !isCells;
    return !isEmpty();
}

std::string Clipboard::expression() const
{
    if (isEmpty())
        return {};
    if (isPiece)
        return WriteToText({}, [this](TextStream* stream) {
            const CellScope scope(*cells().first());
            StreamOrLink target{stream, nullptr};
            scope.shown().write(target, {});
        });
    if (cells().size() == 1)
        return WriteCellText(*cells().first());
    const std::string text = WriteNotebookText(*room, cellsAlone());
    const std::size_t start = text.find("Notebook[");
    if (start == text.npos)
        return text;
    const ScannedCall call = ScanCall(text, start);
    return call.arguments.empty() ? text
                                  : text.substr(call.arguments.front().start, call.arguments.front().length);
}
