#include "Cells/Layout/CellLayout.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <utility>

namespace {

constexpr FixCoord LeastContentHeight = FixCoordsPerPoint;
constexpr FixCoord MostContentHeight = (1 << 30) - 1000;
constexpr FixCoord AutomaticSize = -32014;

sCellStyle* formatStyle(cellRecord const& cell)
{
    return CombineCellStyles(nullptr, cell.effectiveStyle, DefaultContentStyle(false), nullptr,
                             StyleCombination::NoValues, false);
}

FixCoord sizeOr(cellRecord const& cell, FixCoord asked, FixCoord natural)
{
    return asked == AutomaticSize ? natural : ScaledLength(cell.effectiveStyle, asked);
}

void measure(cellRecord& cell, CellContent& content)
{
    const NPoint size = GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellSize);
    CellMeasures& measures = cell.measures;
    measures.contentWidth = sizeOr(cell, size.x, content.width());
    measures.contentHeight =
        std::clamp(sizeOr(cell, size.y, content.height()), LeastContentHeight, MostContentHeight);
    measures.baseline = content.baseline();
    const NRect frame = CellFrameRect(cell), inside = CellContentBounds(cell);
    measures.width = inside.left + measures.contentWidth + (frame.right - inside.right);
    measures.height = frame.bottom + CellBottomInset(cell);
}

}

bool IsCellValid(cellRecord const& cell)
{
    return cell.laidOutGeneration == cell.notebook().generation();
}

void LayoutCell(cellRecord& cell)
{
    if (IsCellValid(cell))
        return;
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    CellFullFormQuery(cell);
    cell.formattedStyle = formatStyle(cell);
    content.format(
        {cell.formattedStyle, ComputeCellFormatWidth(cell), std::exchange(cell.formatsAnew, false)});
    measure(cell, content);
    const NRect inside = CellContentBounds(cell);
    content.setPlace({inside.left, inside.top});
    cell.laidOutGeneration = cell.notebook().generation();
    if (cell.isLinked())
        cell.notebook().cells.contributionChanged(cell);
}

void ValidateCell(LiveRef<cellRecord> cell)
{
    constexpr int mostPasses = 4; // values may depend on the layout that they change
    for (int pass = 0; cell && pass < mostPasses; ++pass) {
        LayoutCell(*cell);
        if (!GetEvaluationServices().awaitValues(*cell))
            return;
    }
}

void InvalidateCellLayout(cellRecord& cell)
{
    cell.laidOutGeneration = 0;
    if (cell.isLinked())
        cell.notebook().cells.contributionChanged(cell);
    if (cell.notebook().display)
        cell.notebook().display->layoutChanged();
}
