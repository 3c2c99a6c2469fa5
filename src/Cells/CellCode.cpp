#include "Cells/CellCode.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/HarmlessContent.h"
#include "Boxes/PlainSight.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/LegibleText.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Files/NotebookScanner.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/TextResources.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

// BoxData[…], TextData[…] or a text. A cell that is only stored stays so.
ExprRef contentOf(Cell& cell)
{
    if (cell.storedContent)
        return ParseStringToExpr(cell.storedContent.text(), TextEncoding::Bytes, UnparsedAsNull);
    const std::string_view stored = CopiedCellText(cell, {});
    const ScannedCall call = stored.empty() ? ScannedCall() : ScanCall(stored, 0);
    if (!call.arguments.empty()) {
        const ScannedRange range = call.arguments.front();
        return ParseStringToExpr(stored.substr(range.start, range.length), TextEncoding::Bytes,
                                 UnparsedAsNull);
    }
    const CellScope scope(cell);
    return ParseStringToExpr(WriteToText({}, [&](TextStream* stream) {
        StreamOrLink target{stream, nullptr};
        scope.shown().write(target, {});
    }));
}

ExprRef written(OptionRule const& rule)
{
    return MakeRuleExpr(MakeSymbolExpr(CommandOwnName(rule.command)), rule.value);
}

std::vector<ExprRef> optionsWithCode(CellStyle const* style)
{
    OptionRuleArray rules;
    GetCellStyleRules(style, EverySetOption, rules);
    std::vector<ExprRef> found;
    for (OptionRule const& rule : rules)
        if (rule.value && !IsHarmlessOption(CommandOwnName(rule.command), *rule.value))
            found.push_back(written(rule));
    return found;
}

// What is set for all of its cells.
std::vector<ExprRef> optionsWithCode(Notebook& notebook)
{
    std::vector<ExprRef> found = optionsWithCode(notebook.ownStyle());
    if (ExprObject const* const sheet = notebook.getStyleDefinitions(); sheet && !IsHarmless(*sheet))
        found.emplace_back(sheet);
    for (const CommandOrOption option : NotebookVariables::Options)
        if (const ExprRef value = notebook.variables().option(option); value && !IsHarmless(*value))
            found.push_back(value);
    return found;
}

ExprObject const* groupOptionsWithCode(Cell const& cell)
{
    ExprObject const* const options = cell.group ? cell.group->options.get() : nullptr;
    return options && !IsHarmless(*options) ? options : nullptr;
}

// A kernel gets notes with the words at which they stand, and evaluates them, too.
bool hidesCallsFromItsText(Cell& input)
{
    const CellScope scope(input);
    CellContent const& content = scope.shown();
    if (BoxDataBox const* const boxes = content.boxTree()) {
        const ExprRef sent = ExpressionFromBox(*boxes, {.isInput = true});
        return !sent || HidesCalls(*sent);
    }
    return std::ranges::any_of(content.inlineCells(),
                               [](Cell* formula) { return hidesCallsFromItsText(*formula); });
}

// Letters that stand upright beside each other, as large and as dark as others.
bool isReadable(Font const& font)
{
    constexpr double tightest = -0.1; // of their size, and a little more than any name of it says
    if (font.rotationAngle != 0 ||
        GetFontTracking(&font) < tightest * font.size * GetFontMagnificationRatio(&font))
        return false;
    const RGBColor paper = {0xFFFF, 0xFFFF, 0xFFFF};
    const RGBColor ground =
        font.background.isColor() ? TypedColorBlendToRGBColor(font.background, paper) : paper;
    const RGBColor shown = TypedColorBlendToRGBColor(TypedColor(font.color), ground, font.opacity);
    return double(font.size) * font.magnification >= SmallestLegibleSize * FixCoordsPerPoint &&
           IsSeenOn(shown, ground);
}

// The usual font, which can be null, is the user's own choice.
bool isSeen(CellStyle const* style, Font const* usual)
{
    return GetCellStyleBool(style, StyleOption::ShowContents) &&
           (style->font == usual || isReadable(*style->font));
}

// Of words and results people evaluate parts, copy them into inputs, or make inputs of them.
bool hidesCallsFromReaders(Cell& cell)
{
    const ExprRef content = HoldsPictureData(cell) ? nullptr : contentOf(cell);
    if (!content || HoldsNoCalls(*content))
        return false;
    const bool hasLooks = cell.type == CellType::Text && !content->isString(); // of its own for some letters
    return hasLooks ? !AreLettersReadable(cell, nullptr)
                    : HidesCalls(*content) || !isSeen(cell.style(), nullptr);
}

}

bool HoldsPictureData(Cell const& cell)
{
    return IsGraphicsType(cell.type) && cell.type != CellType::Applet && cell.isNative;
}

bool ContentHoldsCode(Cell& cell)
{
    if (HoldsPictureData(cell))
        return false;
    const ExprRef content = contentOf(cell);
    return !content || !IsHarmless(*content);
}

bool IsContentPlainToSee(Cell& cell)
{
    const ExprRef content = contentOf(cell);
    return content && IsPlainToSee(*content);
}

bool AreLettersReadable(Cell& text, Font const* usual)
{
    LayoutCell(text); // which gives the letters their styles
    const CellScope scope(text);
    CellContent& content = scope.shown();
    const auto isRunSeen = [&](TextRun const& run) {
        return isSeen(run.style ? run.style : text.style(), usual);
    };
    const auto isFormulaSeen = [&](Cell* formula) {
        return isSeen(formula->style(), usual) && IsContentPlainToSee(*formula);
    };
    return !content.styledText() || (std::ranges::all_of(content.styledText()->runs().all(), isRunSeen) &&
                                     std::ranges::all_of(content.inlineCells(), isFormulaSeen));
}

bool HoldsCode(Cell& cell)
{
    return !optionsWithCode(cell.ownStyle()).empty() || groupOptionsWithCode(cell) || ContentHoldsCode(cell);
}

bool HoldsCode(Notebook& notebook)
{
    return !optionsWithCode(notebook).empty() ||
           std::ranges::any_of(notebook.cells, [](Cell& cell) { return HoldsCode(cell); });
}

CellStyle* StyleWithoutCode(CellStyle* style)
{
    OptionRuleArray rules, harmless;
    GetCellStyleRules(style, EverySetOption, rules);
    for (OptionRule const& rule : rules)
        if (!rule.value || IsHarmlessOption(CommandOwnName(rule.command), *rule.value))
            harmless.add(rule);
    return harmless.getSize() == rules.getSize() ? style : AddToCellStyle(GetBaseCellStyle(), harmless);
}

// More than anybody reads, or waits for.
bool ReadableCodeList::isFull() const
{
    constexpr std::size_t mostParts = 1000, mostText = 1 << 22;
    return parts.size() >= mostParts || examined > mostText;
}

void ReadableCodeList::add(std::u16string code)
{
    if (std::ranges::find(parts, code) == parts.end())
        parts.push_back(std::move(code));
}

void ReadableCodeList::add(Cell& cell)
{
    isCut |= isFull();
    if (isCut)
        return;
    if (!HoldsPictureData(cell))
        examined += cell.stored.text().size();
    if (ExprObject const* const options = groupOptionsWithCode(cell))
        add(ReadableCode(*options));
    const bool isInput = IsInput(cell);
    if (HoldsCode(cell) || (isInput ? hidesCallsFromItsText(cell) : hidesCallsFromReaders(cell)))
        add(ReadableCode(*ParseStringToExpr(WriteCellText(cell))));
    else if (isInput)
        add(ReadableInput(TextOfCell(cell, TextUse::Input)));
}

void ReadableCodeList::add(Notebook& notebook)
{
    for (ExprRef const& option : optionsWithCode(notebook))
        add(ReadableCode(*option));
    for (Cell& cell : notebook.cells)
        add(cell);
}

std::u16string ReadableCodeList::text() const
{
    std::u16string lines;
    for (std::u16string const& part : parts)
        lines += part + u'\n';
    if (isCut)
        lines += String(GetTextResourceString(TextResource::moreCodeThanShown)).view();
    return lines;
}
