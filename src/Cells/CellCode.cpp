#include "Cells/CellCode.h"

#include "Boxes/HarmlessContent.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Files/NotebookScanner.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/TextResources.h"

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
    if (HoldsCode(cell))
        add(ReadableCode(*ParseStringToExpr(WriteCellText(cell))));
    else if (cell.isOn(StyleOption::Evaluatable) && cell.type != CellType::StyleData)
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
