#include "Cells/ConvertCell.h"

#include "Boxes/Tokens/TextBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/String.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventLoop.h"
#include "Platform/PendingTasks.h"
#include "Synaptor/Handles.h"
#include "Text/Editing/TextSearch.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <utility>
#include <vector>

namespace {

// BoxData[…], TextData[…] or a text.
ExprRef expressionOf(CellContent const& content)
{
    const WritingOptions options;
    return ParseStringToExpr(WriteToText(options, [&](TextStream* stream) {
        StreamOrLink target{stream, nullptr};
        content.write(target, options);
    }));
}

std::unique_ptr<CellContent> contentOf(Cell& cell, CellType type, ExprRef const& data)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    return link && data->putToLink(link.get()) ? KindOfCellType(type).read(cell, link.get()) : nullptr;
}

bool isRow(ExprObject const& boxes)
{
    return boxes.isList() || boxes.isCallOf("RowBox", 1);
}

// A formula as styled text: the characters in its rows, and cells for what is more.
class TextRuns
{
public:
    explicit TextRuns(ExprObject const& boxes)
    {
        add(boxes);
        endRun();
    }

    // Without a blank among its characters it is no text with formulas, but one formula.
    bool isFormula() const { return hasCells && !hasBlanks; }

    ExprRef expression()
    {
        if (runs.empty())
            return MakeStringExpr("");
        return runs.size() == 1 && runs.front()->isString()
                   ? runs.front()
                   : MakeFunctionExpr("TextData", MakeListExpr(std::span<ExprRef const>(runs)));
    }

private:
    void add(ExprObject const& boxes)
    {
        if (const std::optional<std::u16string> characters = CharactersOf(boxes)) {
            text += *characters;
            hasBlanks |= characters->find_first_of(u" \n") != characters->npos;
            return;
        }
        if (isRow(boxes)) {
            ExprObject const& row = boxes.isList() ? boxes : *boxes.part(1);
            for (int i = 1; i <= row.length(); ++i)
                add(*row.part(i));
            return;
        }
        endRun();
        runs.push_back(objectOf(boxes));
    }

    // What a text can hold stays as it is, and styles go around the characters or the cell.
    ExprRef objectOf(ExprObject const& boxes)
    {
        const bool isStyled = boxes.hasHead("StyleBox") || boxes.hasHead("ButtonBox");
        ExprObject const* const inside = isStyled ? boxes.part(1) : nullptr;
        if (const std::optional<std::u16string> characters = inside ? CharactersOf(*inside) : std::nullopt)
            return ExprReplacePart(&boxes, 1, MakeStringExprFromUnicode(*characters));
        for (char const* const head : {"Cell", "CounterBox", "ValueBox", "OptionValueBox"})
            if (boxes.hasHead(head))
                return &boxes;
        hasCells = true;
        if (!inside || !boxes.hasHead("StyleBox"))
            return MakeFunctionExpr("Cell", MakeFunctionExpr("BoxData", ExprRef(&boxes)));
        std::vector<ExprRef> arguments = ArgumentsOf(&boxes);
        arguments.front() = MakeFunctionExpr("BoxData", arguments.front());
        return MakeFunctionExpr("Cell", std::span(arguments));
    }

    void endRun()
    {
        if (!text.empty())
            runs.push_back(MakeStringExprFromUnicode(std::exchange(text, {})));
    }

    std::u16string text;
    std::vector<ExprRef> runs;
    bool hasCells = false, hasBlanks = false;
};

ExprRef textOfFormula(ExprObject const& data)
{
    ExprObject const* const boxes = data.isCallOf("BoxData") ? data.part(1) : &data;
    if (!boxes)
        return MakeStringExpr("");
    TextRuns runs(*boxes);
    return runs.isFormula() ? MakeFunctionExpr("TextData", MakeFunctionExpr("Cell", ExprRef(&data)))
                            : runs.expression();
}

// Who types a program first and then chooses its kernel has got arrows for them, which no other language
// knows.
void takeBackArrows(StyledText& text)
{
    ReplaceText(text, {.pattern = u"\uF522"}, u"->");
    ReplaceText(text, {.pattern = u"\uF51F"}, u":>");
}

std::unique_ptr<CellContent> formulaOfText(Cell& cell, CellContent const& text)
{
    const DefaultFormat form = GetStyleDefaultFormatType(cell.style(), false);
    return std::make_unique<TypesetContent>(cell, MakeBoxDataBox(text.asBoxes(), form.name));
}

// In a text a formula is one character. Once the text is a formula itself, all of that formula's count.
std::vector<Cell*> formulasIn(CellContent const& content)
{
    std::vector<Cell*> cells = content.inlineCells();
    std::erase_if(cells, [&](Cell const* inside) {
        return content.type() != CellType::Text || inside->type != CellType::Typeset;
    });
    return cells;
}

int placeAmongAll(CellContent const& content, int place)
{
    int all = place;
    for (Cell* const formula : formulasIn(content))
        if (content.rangeOfInlineCell(*formula).end <= place)
            all += CellScope(*formula).shown().length() - 1;
    return all;
}

int placeFromAll(CellContent const& content, int all)
{
    int place = all;
    for (Cell* const formula : formulasIn(content)) {
        const int start = content.rangeOfInlineCell(*formula).start;
        if (place > start)
            place = std::max(place - CellScope(*formula).shown().length() + 1, start + 1);
    }
    return std::clamp(place, 0, content.length());
}

// Counted from the end of the cell, among all characters: there it is the same place in each form.
std::optional<ContentSelection::Range> selectedBefore(Cell& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    if (!selection.content)
        return std::nullopt;
    CellContent const* content = &CellScope(*selection.anchorCell).shown();
    const ContentSelection::Range own = selection.content->range();
    ContentSelection::Range all = {placeAmongAll(*content, own.start), placeAmongAll(*content, own.end)};
    for (Cell const* inside = selection.anchorCell; inside != &cell; inside = inside->parentCell) {
        if (!inside->isInline() || !inside->parentCell)
            return std::nullopt;
        content = &CellScope(*inside->parentCell).shown();
        const int start = placeAmongAll(*content, content->rangeOfInlineCell(*inside).start);
        all = {start + all.start, start + all.end};
    }
    const int length = placeAmongAll(*content, content->length());
    return ContentSelection::Range{length - all.start, length - all.end};
}

void selectBefore(Cell& cell, ContentSelection::Range behind)
{
    CellContent const& content = CellScope(cell).shown();
    const int length = placeAmongAll(content, content.length());
    SelectContent(cell.notebook(), cell, placeFromAll(content, length - behind.start),
                  placeFromAll(content, length - behind.end));
}

}

std::optional<std::u16string> CharactersOf(ExprObject const& boxes)
{
    if (!boxes.isString() && !isRow(boxes))
        return std::nullopt;
    if (boxes.isString()) {
        std::u16string text = WithoutLineMarks(std::u16string(ExprToUnicode(&boxes).view()));
        std::ranges::replace(text, IndentingNewlineCharacter, u'\n');
        return text;
    }
    std::u16string text;
    ExprObject const& row = boxes.isList() ? boxes : *boxes.part(1);
    for (int i = 1; i <= row.length(); ++i) {
        const std::optional<std::u16string> part = CharactersOf(*row.part(i));
        if (!part)
            return std::nullopt;
        text += *part;
    }
    return text;
}

std::unique_ptr<CellContent> ContentInForm(Cell& cell, CellType form)
{
    const CellScope scope(cell);
    CellContent const* const content = cell.isNative ? scope.native() : nullptr;
    if (!content || content->type() == form)
        return nullptr;
    if (form == CellType::Text && content->type() == CellType::Typeset) {
        std::unique_ptr<CellContent> text = contentOf(cell, form, textOfFormula(*expressionOf(*content)));
        if (text && IsCodeInOtherLanguage(cell.style()))
            takeBackArrows(*text->styledText());
        return text;
    }
    if (form == CellType::Typeset && content->type() == CellType::Text)
        return formulaOfText(cell, *content);
    return nullptr;
}

// Nothing where the cell has that form.
static std::optional<CellForm> formAskedFor(Cell& cell)
{
    if (cell.isInline())
        return std::nullopt;
    const auto asked = CellType(GetStyleDefaultFormatType(cell.style(), false).kind);
    if (cell.storedContent) {
        const bool isOther = asked != cell.type && (asked == CellType::Text || asked == CellType::Typeset);
        return isOther ? std::optional(CellForm{asked, nullptr, cell.storedContent}) : std::nullopt;
    }
    std::unique_ptr<CellContent> content = ContentInForm(cell, asked);
    return content ? std::optional(CellForm{asked, std::move(content)}) : std::nullopt;
}

std::optional<CellForm> FormForStyle(Cell& cell)
{
    const bool isToCome = &cell == cell.notebook().selection.prospectiveCell.get();
    return isToCome || cell.isOn(StyleOption::FormatTypeAutoConvert) ? formAskedFor(cell) : std::nullopt;
}

std::optional<CellForm> FormForKernel(Cell& cell)
{
    return cell.isOn(StyleOption::Evaluatable) ? formAskedFor(cell) : std::nullopt;
}

CellForm ExchangeForm(Cell& cell, CellForm form)
{
    const std::optional<ContentSelection::Range> selected = selectedBefore(cell);
    if (selected)
        DeselectAll(cell.notebook());
    LetGoOfStoredText(cell);
    std::swap(cell.type, form.type);
    std::swap(cell.content, form.content);
    std::swap(cell.storedContent, form.written);
    FinishConversionWhenIdle(cell);
    CellChanged(cell, CellChange::Options);
    if (selected)
        selectBefore(cell, *selected);
    return form;
}

bool IsConversionPending(Cell const& cell)
{
    return cell.storedContent && CellTypeOfText(cell.storedContent.text()) != cell.type;
}

void FinishConversion(Cell& cell)
{
    if (IsConversionPending(cell))
        const CellScope scope(cell);
}

namespace {

// Cells whose forms are still to come.
class FormsToCome
{
public:
    void add(Cell& cell)
    {
        if (cells.empty()) {
            AddPendingTask({.nextStep = [this] { return settleSome(); }});
            RequestIdlePass();
        }
        cells.emplace_back(cell);
    }

private:
    // For a moment. True when none is left.
    bool settleSome()
    {
        constexpr std::chrono::milliseconds moment(5);
        const auto end = std::chrono::steady_clock::now() + moment;
        while (!cells.empty() && std::chrono::steady_clock::now() < end) {
            const LiveRef<Cell> cell = std::exchange(cells.back(), {});
            cells.pop_back();
            if (!cell || !IsConversionPending(*cell))
                continue;
            // Programs tell by their stored texts what stands in the file as it did.
            if (cell->notebook().fileKind == Notebook::FileKind::Package)
                FinishConversion(*cell);
            else
                StoreChangedCell(*cell);
        }
        return cells.empty();
    }

    std::vector<LiveRef<Cell>> cells;
};

}

void FinishConversionWhenIdle(Cell& cell)
{
    static Everlasting<FormsToCome> forms;
    if (IsConversionPending(cell))
        forms->add(cell);
}
