#include "Cells/CellCode.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/HarmlessContent.h"
#include "Cells/CellContent.h"
#include "Cells/CellLegibility.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Expressions/ParseExpr.h"
#include "Files/NotebookScanner.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Hash.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <unordered_map>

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

struct ContentFacts
{
    bool isHarmless = false, showsWhatItSays = false, holdsCalls = true;
};

// What stands in files is asked about at each save, and found out once. Nobody can write two texts that are
// the same here.
template <auto findOut>
auto remembered(Cell& cell)
{
    static Everlasting<std::unordered_map<std::uint64_t, decltype(findOut(cell))>> known;
    const std::string_view text = cell.stored.text();
    if (text.empty())
        return findOut(cell);
    const std::size_t half = text.size() / 2;
    const std::uint64_t hash =
        MixHash(HashBytes(text.data(), half), HashBytes(text.data() + half, text.size() - half));
    if (const auto found = known->find(hash); found != known->end())
        return found->second;
    return known->emplace(hash, findOut(cell)).first->second;
}

ContentFacts findFacts(Cell& cell)
{
    const ExprRef content = contentOf(cell);
    ContentFacts facts;
    facts.isHarmless = content && IsHarmless(*content) && !HidesCalls(*content);
    facts.showsWhatItSays = facts.isHarmless && ShowsWhatItSays(*content);
    facts.holdsCalls = !content || HoldsCalls(*content);
    return facts;
}

ContentFacts factsOf(Cell& cell)
{
    return remembered<findFacts>(cell);
}

bool isPicture(Cell const& cell)
{
    return IsGraphicsType(cell.type) && cell.type != CellType::Applet && cell.isNative;
}

bool isContentHarmless(Cell& cell)
{
    if (isPicture(cell) || cell.stored.isKnownHarmless)
        return true;
    const bool isHarmless = factsOf(cell).isHarmless;
    cell.stored.isKnownHarmless = isHarmless && !cell.stored.text().empty();
    return isHarmless;
}

bool isRuleHarmless(OptionRule const& rule)
{
    return !rule.value || IsHarmlessOption(CommandOwnName(rule.command), *rule.value);
}

bool hasLongGap(Cell& cell)
{
    return HoldsLongGap(TextOfCell(cell, TextUse::Input));
}

bool hasLongLine(Cell& cell)
{
    return HoldsLongLine(TextOfCell(cell, TextUse::Input));
}

// In a closed group, or far behind what people see of it.
bool isOutOfSight(Cell& cell)
{
    return cell.isHidden || remembered<hasLongGap>(cell);
}

// Equal styles are one object, and most cells have one of a few.
class CodeSearch
{
public:
    explicit CodeSearch(Notebook& notebook) : looks(notebook) {}

    bool isStyleHarmless(CellStyle const* style)
    {
        const auto [known, isNew] = styles.try_emplace(style);
        if (isNew) {
            OptionRuleArray rules;
            GetCellStyleRules(style, EverySetOption, rules);
            known->second = std::ranges::all_of(rules, isRuleHarmless);
        }
        return known->second;
    }
    bool isHarmless(Cell& cell)
    {
        GroupState const* const group = cell.group.get();
        return isStyleHarmless(cell.ownStyle()) &&
               (!group || !group->options || IsHarmless(*group->options)) && isContentHarmless(cell) &&
               (cell.type == CellType::StyleData ||
                (cell.isOn(StyleOption::Evaluatable) ? isReadableInput(cell) : showsItsCalls(cell)));
    }

private:
    bool isReadableInput(Cell& cell)
    {
        return looks.canBeRead(cell) &&
               (isPicture(cell) || (factsOf(cell).showsWhatItSays && !isOutOfSight(cell)));
    }
    // People make inputs of texts and results, too.
    static bool showsItsCalls(Cell& cell)
    {
        return isPicture(cell) || !factsOf(cell).holdsCalls ||
               !(MayHidePart(cell) || remembered<hasLongGap>(cell) ||
                 (HasEndlessLines(cell.style()) && remembered<hasLongLine>(cell)));
    }

    std::unordered_map<CellStyle const*, bool> styles;
    CellLegibility looks;
};

}

bool ContentHoldsCode(Cell& cell)
{
    return !isContentHarmless(cell);
}

bool HoldsCode(Cell& cell)
{
    return !CodeSearch(cell.notebook()).isHarmless(cell);
}

bool HoldsCode(Notebook& notebook)
{
    CodeSearch search(notebook);
    ExprObject const* const sheet = notebook.getStyleDefinitions();
    const auto isVariableHarmless = [&](CommandOrOption option) {
        const ExprRef value = notebook.variables().option(option);
        return !value || IsHarmless(*value);
    };
    return !search.isStyleHarmless(notebook.ownStyle()) || (sheet && !IsHarmless(*sheet)) ||
           !std::ranges::all_of(NotebookVariables::Options, isVariableHarmless) ||
           !std::ranges::all_of(notebook.cells, [&](Cell& cell) { return search.isHarmless(cell); });
}

std::vector<Cell*> UnreadCellsWithCode(Notebook& notebook)
{
    // More than anybody reads, or waits for.
    constexpr std::size_t mostFound = 1000, mostText = 1 << 19;
    CodeSearch search(notebook);
    std::vector<Cell*> found;
    std::size_t examined = 0;
    for (Cell& cell : notebook.cells) {
        if (cell.content)
            continue;
        examined += cell.stored.text().size();
        if (examined > mostText || found.size() == mostFound)
            break;
        if (!search.isHarmless(cell))
            found.push_back(&cell);
    }
    return found;
}

CellStyle* StyleWithoutCode(CellStyle* style)
{
    OptionRuleArray rules, harmless;
    GetCellStyleRules(style, EverySetOption, rules);
    for (OptionRule const& rule : rules)
        if (isRuleHarmless(rule))
            harmless.add(rule);
    return harmless.getSize() == rules.getSize() ? style : AddToCellStyle(GetBaseCellStyle(), harmless);
}

static bool hasStyledWords(Cell& cell)
{
    const CellScope scope(cell);
    BoxDataBox const* const boxes = scope.shown().boxTree();
    const auto isStyled = [](Box const& box) { return box.is(BoxTypeNumber::StyleBox); };
    return boxes ? bool(FindOuterBox(*boxes, 0, boxes->characterCount, isStyled))
                 : !scope.shown().isPlainText();
}

bool HoldsUnseenWords(Cell& cell)
{
    if (!hasStyledWords(cell))
        return false;
    LayoutCell(cell); // which finds out what shows
    const CellScope scope(cell);
    if (StyledText const* const text = scope.shown().styledText()) {
        for (int i = 0; i < text->runs().count(); ++i)
            if (CellStyle const* const style = text->runs()[i].style;
                style && AreWordsHidden(style, &cell.notebook()))
                return true;
        return false;
    }
    BoxDataBox const* const boxes = scope.shown().boxTree();
    return boxes && WithoutHiddenBoxes(*boxes);
}

bool HidesCode(Cell& cell)
{
    if (isOutOfSight(cell) || CellIsClosed(cell) || !CellLegibility(cell.notebook()).canBeRead(cell) ||
        HoldsUnseenWords(cell))
        return true;
    return !factsOf(cell).showsWhatItSays;
}

bool HidesCodeInInput(Cell& piece)
{
    const ExprRef content = contentOf(piece);
    return !content || !ShowsWhatItSays(*content, StyledWords::Examined) || hasLongGap(piece);
}
