#include "Cells/Layout/CellLayout.h"

#include "Boxes/EvaluationServices.h"
#include "Boxes/LayoutMoment.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/LongLayout.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

namespace {

constexpr FixCoord LeastContentHeight = FixCoordsPerPoint;
constexpr FixCoord MostContentHeight = (1 << 30) - 1000;

CellStyle* formatStyle(Cell const& cell)
{
    using enum StyleOption;
    CellStyle* const style = CombineCellStyles(nullptr, cell.style(), DefaultContentStyle(false), nullptr,
                                               StyleCombination::NoValues, false);
    const int level = GetCellStyleInt(cell.style(), ScriptLevel);
    // Inherited: what is typed does not say it.
    return level == GetCellStyleInt(style, ScriptLevel)
               ? style
               : MarkCellStyleOption(SetCellStyleInt(style, ScriptLevel, level), ScriptLevel, false);
}

FixCoord baselineOf(Cell const& cell, CellContent const& content)
{
    const FixCoord asked = GetCellStyleInt(cell.style(), StyleOption::CellBaseline);
    switch (CellBaseline(asked)) {
    case CellBaseline::Top:
        return 0;
    case CellBaseline::Bottom:
        return content.height();
    case CellBaseline::Center:
        return content.height() / 2;
    case CellBaseline::Baseline:
    case CellBaseline::Axis:
        return content.baseline();
    default:
        return ScaledLength(cell.style(), asked);
    }
}

FixCoord onWholePoints(Cell const& cell, FixCoord length)
{
    return FontUsesIntegerLineHeights(cell.style()->font) ? length + (-length & (FixCoordsPerPoint - 1))
                                                          : length;
}

void measureContent(Cell& cell, CellContent const& content, CellSides const& sides)
{
    const Point asked = GetCellStylePoint(cell.style(), StyleOption::CellSize);
    // Of a cell among others, the asked size is that of the whole.
    const Rect frame = cell.isInline() ? sides.frame : EmptyRect;
    const auto size = [&](FixCoord length, FixCoord natural, FixCoord insets) {
        return length == AutomaticLength ? natural : ScaledLength(cell.style(), length) - insets;
    };
    CellMeasures& measures = cell.measures;
    measures.contentWidth =
        std::max(size(asked.x, onWholePoints(cell, content.width()), frame.left + frame.right), 0);
    measures.contentHeight =
        std::clamp(size(asked.y, onWholePoints(cell, content.height()), frame.top + frame.bottom),
                   LeastContentHeight, MostContentHeight);
    measures.baseline = onWholePoints(cell, baselineOf(cell, content));
    measures.headerHeight = CellHeaderLineHeight(cell);
}

// A strip, whatever is in it.
void measureClosed(Cell& cell, CellSides const& sides)
{
    constexpr FixCoord leastStrip = 5 * FixCoordsPerPoint;
    const FixCoord height = GetCellStyleInt(cell.style(), StyleOption::CellElementSpacingsClosedCellHeight);
    cell.measures.width = 0;
    cell.measures.headerHeight = 0;
    cell.measures.height =
        std::max(ScaledLength(cell.style(), height), sides.margins.top + sides.margins.bottom + leastStrip);
}

void measureInline(Cell& cell, Rect const& frame)
{
    cell.measures.width = cell.measures.contentWidth + frame.left + frame.right;
    cell.measures.height = cell.measures.contentHeight + frame.top + frame.bottom;
}

// Labels at its sides and a sign that reaches lower can make a cell higher than its content.
FixCoord heightWithAttachedCells(Cell const& cell, Rect const& margins, FixCoord height)
{
    if (!cell.attached)
        return height;
    const auto at = [&](AttachedCells::Place place) { return cell.attached->cells[place].get(); };
    for (Cell const* const label : {at(AttachedCells::LeftLabel), at(AttachedCells::RightLabel)})
        if (label && !IsCellAlignedAtBaseline(*label))
            height = std::max(height, label->measures.height + margins.top + margins.bottom);
    const auto descent = [](Cell const& each) {
        return each.measures.contentHeight - each.measures.baseline;
    };
    if (Cell const* const dingbat = at(AttachedCells::Dingbat))
        height += std::max(descent(*dingbat) - descent(cell), 0);
    return height;
}

void measureOuter(Cell& cell, CellSides const& sides)
{
    const auto spacing = [&](StyleOption option) { return GetCellStyleInt(cell.style(), option); };
    CellMeasures& measures = cell.measures;
    measures.contentHeight =
        std::max(measures.contentHeight, spacing(StyleOption::CellElementSpacingsCellMinHeight));
    const Rect around = sides.sum();
    FixCoord height = measures.contentHeight + measures.headerHeight + around.top + around.bottom;
    if (CellShowsClosedGroup(cell))
        height += spacing(StyleOption::CellElementSpacingsGroupIconBottomMargin);
    measures.height = heightWithAttachedCells(cell, sides.margins, height);
}

// So that the rest of the notebook can still be shown.
void closeForLackOfMemory(Cell& cell)
{
    ReportError(TextResource::cellClosedNoMemory);
    cell.setOwnStyle(SetCellStyleBool(cell.ownStyle(), StyleOption::CellOpen, false));
    cell.notebook().markOptionsChanged();
}

void measure(Cell& cell, CellContent& content, CellSides const& sides)
{
    measureContent(cell, content, sides);
    if (cell.isInline())
        measureInline(cell, sides.frame);
    else if (CellIsClosed(cell))
        measureClosed(cell, sides);
    else
        measureOuter(cell, sides);
    cell.frame = PlaceInCell(cell, sides);
    content.setPlace({cell.frame.content.left, cell.frame.content.top});
    if (cell.isInline() || CellIsClosed(cell))
        return;
    // With as much beside the content as there is now.
    Rect const& place = cell.frame.content;
    const FixCoord shown = std::min(place.right, cell.frame.brackets) - place.left;
    cell.measures.width = std::max(cell.measures.contentWidth - shown, 0);
}

// What the cell keeps evaluated as long as it shows.
void requestOwnValue(Cell& cell)
{
    ExprObject const* const value = GetCellStyleExpr(cell.style(), StyleOption::CellDynamicExpression);
    if (value != BuiltinSymbol(Symbol::Null) && !cell.notebook().isCopy)
        GetEvaluationServices().requestValue(EvaluationContext(cell), value);
}

bool wasLaidOut(Cell const& cell)
{
    return cell.measures.contentHeight > 0;
}

// How far layouts have come that go on in another moment.
struct LongLayout
{
    LiveRef<Cell> cell;
    int character = 0;
};
std::vector<LongLayout>& longLayouts()
{
    static Everlasting<std::vector<LongLayout>> all;
    return *all;
}

// False when the moment was over before.
bool layOut(Cell& cell, LayoutMoment* moment)
{
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    requestOwnValue(cell);
    UpdateAttachedCells(cell);
    cell.formattedStyle = formatStyle(cell);
    cell.surroundings = SurroundingsOf(cell);
    const CellSides sides(cell, cell.surroundings);
    const LayoutMoment::Scope scopeOfMoment(moment);
    try {
        content.format({cell.formattedStyle, ComputeCellFormatWidth(cell, sides),
                        std::exchange(cell.formatsAnew, false)});
    } catch (std::bad_alloc const&) {
        if (cell.isInline())
            throw;
        closeForLackOfMemory(cell);
    }
    if (moment && moment->hasEnded())
        return false;
    measure(cell, content, sides);
    PlaceAttachedCells(cell);
    cell.laidOutGeneration = cell.notebook().generation();
    if (cell.isLinked())
        cell.notebook().cells.contributionChanged(cell);
    if (!cell.isInline())
        cell.notebook().invalidate(cell, CellBounds(cell));
    return true;
}

}

bool IsCellValid(Cell const& cell)
{
    return cell.laidOutGeneration == cell.notebook().generation() &&
           (cell.isInline() || cell.surroundings == SurroundingsOf(cell));
}

void LayoutCell(Cell& cell)
{
    if (!IsCellValid(cell))
        layOut(cell, nullptr);
}

bool IsLayoutLong(Cell const& cell)
{
    constexpr std::size_t usual = 100'000; // in characters
    CellContent const* const content = cell.textForm ? cell.textForm.get() : cell.content.get();
    return !wasLaidOut(cell) && (content ? std::size_t(content->length()) : cell.unreadText().size()) > usual;
}

// To read it takes a moment of its own.
bool LayoutCellWithin(LayoutMoment& moment, Cell& cell)
{
    if (!cell.content && !cell.textForm) {
        const CellScope reading(cell);
        return false;
    }
    std::vector<LongLayout>& all = longLayouts();
    std::erase_if(all, [](LongLayout const& each) { return !each.cell || wasLaidOut(*each.cell); });
    auto known = std::ranges::find(all, &cell, [](LongLayout const& each) { return each.cell.get(); });
    if (known == all.end())
        known = all.insert(known, {cell});
    moment.goOnAt(known->character);
    const bool isDone = IsCellValid(cell) || layOut(cell, &moment);
    known->character = moment.place();
    return isDone;
}

void MeasureCellAnew(Cell& cell)
{
    measure(cell, CellScope(cell).shown(), CellSides(cell, cell.surroundings));
}

void ValidateCell(LiveRef<Cell> cell)
{
    constexpr int mostPasses = 4; // values may depend on the layout that they change
    for (int pass = 0; cell && pass < mostPasses; ++pass) {
        LayoutCell(*cell);
        if (!GetEvaluationServices().awaitValues(*cell))
            return;
    }
}

void InvalidateCellLayout(Cell& cell)
{
    cell.laidOutGeneration = 0;
    if (cell.isLinked())
        cell.notebook().cells.contributionChanged(cell);
    if (cell.notebook().display)
        cell.notebook().display->layoutChanged();
}

void FormatCellAnew(Cell& cell)
{
    cell.formatsAnew = true;
    CellChanged(cell, CellChange::Layout);
}
