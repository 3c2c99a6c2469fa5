#include "Cells/CellCode.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/HarmlessContent.h"
#include "Boxes/PlainSight.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Expressions/RewriteExpr.h"
#include "Files/NotebookScanner.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"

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

// What a formula means where it shows something else: its text for a kernel tells that in full.
ExprRef withoutMeanings(ExprObject const* content)
{
    constexpr int withoutOptions = 2;
    if (content->isCallOf("InterpretationBox", withoutOptions))
        return withoutMeanings(content->part(1));
    return HasArguments(content) ? ExprMapParts(content, withoutMeanings) : ExprRef(content);
}

std::u16string stringsIn(ExprObject const& content)
{
    if (content.isString())
        return DecodeLinkText(content.text());
    std::u16string strings;
    for (int i = 1; HasArguments(&content) && i <= content.length(); ++i)
        strings += stringsIn(*content.part(i));
    return strings;
}

// A kernel gets notes with the words at which they stand, and evaluates them, too.
bool hidesCallsFromItsText(Cell& input)
{
    const CellScope scope(input);
    CellContent const& content = scope.shown();
    if (BoxDataBox const* const boxes = content.boxTree()) {
        const ExprRef sent = ExpressionFromBox(*boxes, {.isInput = true});
        return !sent || !ShowsItsCalls(*withoutMeanings(sent.get()));
    }
    return std::ranges::any_of(content.inlineCells(),
                               [](Cell* formula) { return hidesCallsFromItsText(*formula); });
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
constexpr std::size_t MostParts = 1000, MostText = 1 << 22;

static void addOnce(std::vector<std::u16string>& list, std::u16string part)
{
    if (std::ranges::find(list, part) == list.end())
        list.push_back(std::move(part));
}

void ReadableCodeList::add(std::u16string code)
{
    addOnce(parts, std::move(code));
}

void ReadableCodeList::add(Cell& cell)
{
    isCut |= parts.size() >= MostParts || examined > MostText;
    if (isCut)
        return;
    if (ExprObject const* const options = groupOptionsWithCode(cell))
        add(ReadableCode(*options));
    const ExprRef content = HoldsPictureData(cell) ? MakeStringExpr("") : contentOf(cell);
    const ExprRef shown = content ? withoutMeanings(content.get()) : nullptr;
    const bool isCode = !shown || !IsHarmless(*shown) || !optionsWithCode(cell.ownStyle()).empty();
    const bool runs = isCode || IsInput(cell);
    if (!HoldsPictureData(cell))
        examined += cell.stored.text().size();
    if (!runs && (words.size() > MostParts || (IsHarmless(*content) && HoldsNoCalls(*content))))
        return;
    std::vector<std::u16string>& list = runs ? parts : words;
    if (isCode || hidesCallsFromItsText(cell))
        return addOnce(list, ReadableCode(*ParseStringToExpr(WriteCellText(cell))));
    addOnce(list, ReadableInput(TextOfCell(cell, TextUse::Input)));
    if (shown != content && !HoldsNoCalls(*shown)) // people evaluate parts of that, too
        addOnce(list, ReadableInput(stringsIn(*shown)));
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
    const auto line = [](TextResource resource) {
        return std::u16string(String(GetTextResourceString(resource)).view()) + u'\n';
    };
    std::u16string lines;
    for (std::u16string const& part : parts)
        lines += part + u'\n';
    if (!words.empty())
        lines += u'\n' + line(TextResource::wordsThatCouldRun);
    for (std::size_t i = 0; i < std::min(words.size(), MostParts); ++i)
        lines += words[i] + u'\n';
    if (isCut || words.size() > MostParts)
        lines += line(TextResource::moreCodeThanShown);
    return lines;
}
