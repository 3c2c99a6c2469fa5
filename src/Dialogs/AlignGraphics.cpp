#include "Dialogs/AlignGraphics.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/ForEachGraphic.h"
#include "Graphics/GraphicSize.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <algorithm>
#include <optional>

namespace {

using enum StyleOption;

Point withoutMagnification(Rect const& shown, CellStyle const* style)
{
    const double ratio = GetFontMagnificationRatio(style->font);
    return {FixCoord(shown.width() / ratio), FixCoord(shown.height() / ratio)};
}

GraphicPlace placeOf(GraphicRoot const& graphic)
{
    const FloatRect margins = GraphicMargins(graphic);
    return {{PointsToFixCoord(margins.left), PointsToFixCoord(margins.top), PointsToFixCoord(margins.right),
             PointsToFixCoord(margins.bottom)},
            graphic.option(GraphicOption::PlotRegion).doubleRectValue(),
            withoutMagnification(graphic.imageRect(), graphic.resolvedStyle)};
}

// Nothing for a cell without a graphic. The first one speaks for all in a formula.
std::optional<GraphicPlace> placeOf(Cell& cell)
{
    ValidateCell(cell);
    const CellScope scope(cell);
    CellStyle const* const style = cell.style();
    if (auto const* const picture = dynamic_cast<PictureContent const*>(scope.native())) {
        const Rect margins = GetCellStyleRect(style, ImageMargins);
        return GraphicPlace{{ResolveLengthKeyword(margins.left), ResolveLengthKeyword(margins.top),
                             ResolveLengthKeyword(margins.right), ResolveLengthKeyword(margins.bottom)},
                            GetCellStyleFloatRect(style, ImageRegion),
                            withoutMagnification(picture->pictureFrame(), style)};
    }
    std::optional<GraphicPlace> found;
    if (BoxDataBox* const boxes = scope.shown().boxTree())
        ForEachGraphic(*boxes, [&](GraphicRoot const& graphic) {
            if (!found)
                found = placeOf(graphic);
        });
    return found;
}

ExprRef pairs(double a, double b, double c, double d)
{
    return MakeListExpr(MakeListExpr({a, b}), MakeListExpr({c, d}));
}

void move(GraphicRoot& graphic, GraphicPlace const& place)
{
    const auto points = FixCoordToPoints;
    const GraphicPlace before = placeOf(graphic);
    Rect const& margins = place.margins;
    FloatRect const& region = place.region;
    std::vector<OptionRule> options;
    const auto set = [&](CommandOrOption option, bool isChanged, ExprRef value) {
        if (isChanged)
            options.push_back({option, false, std::move(value)});
    };
    set(CommandOrOption::GraphicsBoxOptionsImageMargins, margins != before.margins,
        pairs(points(margins.left), points(margins.right), points(margins.bottom), points(margins.top)));
    set(CommandOrOption::GraphicsBoxOptionsPlotRegion, region != before.region,
        pairs(region.left, region.right, region.bottom, region.top));
    set(CommandOrOption::GraphicsBoxOptionsImageSize, place.size != before.size,
        MakeListExpr({points(place.size.x), points(place.size.y)}));
    ChangeGraphicOptions(graphic, options);
}

Cell& move(CellListEdit& edit, Cell& cell, GraphicPlace const& place)
{
    if (IsGraphicsType(cell.type)) {
        CellStyle* style = SetCellStyleFloatRect(cell.ownStyle(), ImageRegion, place.region);
        style = SetCellStyleRect(style, ImageMargins, place.margins);
        edit.setStyle(cell, cell.styleName, SetCellStylePoint(style, ImageSize, place.size));
        return cell;
    }
    CellOwner moved = DuplicateCell(cell, cell.notebook());
    {
        const CellScope scope(*moved);
        ForEachGraphic(*scope.shown().boxTree(), [&](GraphicRoot& graphic) { move(graphic, place); });
    }
    CellChanged(*moved);
    return edit.replace(cell, std::move(moved));
}

struct Graphic
{
    Cell* cell;
    GraphicPlace place;
};

// The cell that shows it from now on.
Cell& align(CellListEdit& edit, Graphic const& graphic, GraphicPlace const& model, AlignedEdges const& edges)
{
    Cell& cell = *graphic.cell;
    const GraphicPlace aligned =
        AlignGraphic(model, graphic.place, edges, GetCellStyleBool(cell.style(), AspectRatioFixed));
    return aligned == graphic.place ? cell : move(edit, cell, aligned);
}

std::vector<Graphic> selectedGraphics(Notebook& notebook)
{
    std::vector<Graphic> graphics;
    for (Cell* const cell : SelectedCells(notebook))
        if (const std::optional<GraphicPlace> place = placeOf(*cell))
            graphics.push_back({cell, *place});
    return graphics;
}

bool alignSelected(Notebook& notebook, AlignedEdges const& edges)
{
    std::vector<Graphic> graphics = selectedGraphics(notebook);
    if (graphics.size() < 2) {
        ReportError(graphics.empty() ? TextResource::nothingToAlign : TextResource::onlyOneGraphic);
        return false;
    }
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    graphics = selectedGraphics(notebook); // cells may have come and gone while the user was asked
    if (graphics.empty())
        return false;
    std::vector<LiveRef<Cell>> aligned = {*graphics.front().cell};
    {
        CellListEdit edit(notebook);
        for (std::size_t i = 1; i < graphics.size(); ++i)
            aligned.emplace_back(align(edit, graphics[i], graphics.front().place, edges));
    }
    SelectCells(notebook, aligned);
    return true;
}

class AlignGraphicsDialog final : public ItemDialog
{
public:
    explicit AlignGraphicsDialog(Notebook& notebook) : ItemDialog(DialogID::AlignGraphics), notebook(notebook)
    {}

private:
    bool fillItems(bool) override
    {
        for (const int edge : {AlignGraphicsItem::Left, AlignGraphicsItem::Top, AlignGraphicsItem::Right,
                               AlignGraphicsItem::Bottom})
            item(edge).setValue(1);
        return true;
    }
    bool itemUsed(int used, bool) override
    {
        const auto isOn = [this](int edge) { return item(edge).value() != 0; };
        const bool isAligning = used == AlignGraphicsItem::OK || used == AlignGraphicsItem::Apply;
        const bool isDone =
            isAligning && notebook &&
            alignSelected(*notebook, {isOn(AlignGraphicsItem::Left), isOn(AlignGraphicsItem::Top),
                                      isOn(AlignGraphicsItem::Right), isOn(AlignGraphicsItem::Bottom)});
        return (isDone && used == AlignGraphicsItem::OK) || used == AlignGraphicsItem::Cancel ||
               used == CancelItem;
    }

    LiveRef<Notebook> const notebook;
};

// One side and the part of the picture along it.
struct Side
{
    FixCoord& margin;
    FixCoord& size;
    double &first, &last; // the edges of the region at this margin and across from it
};

void align(Side const& own, Side const& model, bool isNear, bool isFar)
{
    if (isNear) {
        own.margin = model.margin;
        own.first = model.first;
    }
    if (!isFar)
        return;
    own.last = model.last;
    if (isNear)
        own.size = model.size;
    else
        own.margin = model.margin + model.size - own.size;
}

}

GraphicPlace AlignGraphic(GraphicPlace const& reference, GraphicPlace place, AlignedEdges const& edges,
                          bool keepsProportions)
{
    GraphicPlace model = reference;
    const Point before = place.size;
    align({place.margins.left, place.size.x, place.region.left, place.region.right},
          {model.margins.left, model.size.x, model.region.left, model.region.right}, edges.left, edges.right);
    place.margins.left = std::max(place.margins.left, 0);
    align({place.margins.top, place.size.y, place.region.top, place.region.bottom},
          {model.margins.top, model.size.y, model.region.top, model.region.bottom}, edges.top, edges.bottom);
    const bool hasWidth = edges.left && edges.right, hasHeight = edges.top && edges.bottom;
    if (!keepsProportions || hasWidth == hasHeight || before.x <= 0 || before.y <= 0)
        return place;
    if (hasWidth)
        place.size.y = FixCoord(double(place.size.x) * before.y / before.x);
    else
        place.size.x = FixCoord(double(place.size.y) * before.x / before.y);
    return place;
}

bool OpenAlignGraphics(Notebook& notebook)
{
    return ItemDialog::create(CountedRef<AlignGraphicsDialog>::make(notebook), {.owner = notebook.window()});
}
