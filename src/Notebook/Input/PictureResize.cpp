#include "Notebook/Input/PictureResize.h"

#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/DrawingCalls.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Resources/SystemAppearance.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr FixCoord HandleSide = 6 * FixCoordsPerPoint, Reach = 2 * FixCoordsPerPoint;
constexpr FixCoord LeastSide = 12 * FixCoordsPerPoint;

PictureContent const* pictureOf(Cell const& cell)
{
    return dynamic_cast<PictureContent const*>(cell.content.get());
}

// The one that is selected alone in the content of this cell; null without any.
Cell* inlineCellSelectedIn(Cell& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    if (selection.type != NotebookSelection::Content || &OutermostCell(*selection.anchorCell) != &cell)
        return nullptr;
    const ContentSelection::Range selected = selection.content->range();
    const CellScope scope(*selection.anchorCell);
    for (Cell* const inside : scope.shown().inlineCells()) {
        const ContentSelection::Range place = scope.shown().rangeOfInlineCell(*inside);
        if (place.start == selected.start && place.end == selected.end)
            return inside;
    }
    return nullptr;
}

// Whose picture has handles on this cell.
Cell* selectedPicture(Cell& cell)
{
    Cell* const chosen = cell.selectionLevel == 0 ? &cell : inlineCellSelectedIn(cell);
    const bool isShown = chosen && chosen->isNative && !CellIsClosed(cell);
    PictureContent const* const picture = isShown ? pictureOf(*chosen) : nullptr;
    return picture && picture->showsPicture() ? chosen : nullptr;
}

// Counted from the corner of the content.
Rect inContent(Cell const& cell, Rect rect)
{
    const Rect content = cell.frame.content;
    OffsetRect(rect, -content.left, -content.top);
    return rect;
}

// How the whole picture lies in its frame, in parts of that, upwards from below.
FloatRect regionIn(Rect const& frame, Rect const& whole)
{
    const double width = std::max(frame.width(), 1), height = std::max(frame.height(), 1);
    return {(whole.left - frame.left) / width, (whole.right - frame.left) / width,
            (frame.bottom - whole.bottom) / height, (frame.bottom - whole.top) / height};
}

class PictureResize final : public NotebookPress
{
public:
    PictureResize(Notebook& notebook, Cell& cell, PictureHandle grip, Point start, PictureChange change)
        : notebook(notebook), cell(cell), grip(grip), start(start), change(change), before(cell.ownStyle()),
          picture(inContent(cell, pictureOf(cell)->pictureFrame())),
          whole(inContent(cell, pictureOf(cell)->wholePicture())), frame(picture)
    {}

    void dragTo(CellsView& view, Point point) override
    {
        if (!isThere())
            return;
        const Point place = PointFromOutermostCell(*cell, view.inCell(OutermostCell(*cell), point));
        const Rect wanted = ResizedPicture(picture, grip, {place.x - start.x, place.y - start.y}, change);
        if (std::exchange(frame, wanted) == wanted)
            return;
        SetOwnCellStyle(*cell, changed());
        notebook.display->update();
        showStatus(view);
    }
    void release(CellsView& view, Point point) override
    {
        dragTo(view, point);
        view.showStatus({});
        if (!isThere())
            return;
        // All of it is one change.
        CellStyle* const after = changed();
        SetOwnCellStyle(*cell, before);
        if (frame != picture)
            CellListEdit(notebook).setStyle(*cell, cell->styleName, after);
    }

private:
    bool isThere() const { return cell && OutermostCell(*cell).isLinked(); }
    FixCoord unscaled(FixCoord length) const
    {
        return FixCoord(std::lround(length / GetFontMagnificationRatio(cell->style()->font)));
    }
    // Says no more than what has changed.
    CellStyle* changed() const
    {
        CellStyle* style = before;
        if (frame.width() != picture.width() || frame.height() != picture.height())
            style = SetCellStylePoint(style, StyleOption::ImageSize,
                                      {unscaled(frame.width()), unscaled(frame.height())});
        if (!cell->isInline() && (frame.left != picture.left || frame.top != picture.top)) {
            Rect margins = GetCellStyleRect(cell->style(), StyleOption::ImageMargins);
            margins.left = unscaled(frame.left);
            margins.top = unscaled(frame.top);
            style = SetCellStyleRect(style, StyleOption::ImageMargins, margins);
        }
        if (change == PictureChange::Crop)
            style = SetCellStyleFloatRect(style, StyleOption::ImageRegion, regionIn(frame, whole));
        return style;
    }
    void showStatus(CellsView& view) const
    {
        const Point shown =
            grip.isPicture() ? Point{frame.left, frame.top} : Point{frame.width(), frame.height()};
        const TextResource text =
            grip.isPicture() ? TextResource::movePictureStatus : TextResource::resizePictureStatus;
        const std::array lengths = {MessageArgument(FixCoordToPoints(unscaled(shown.x))),
                                    MessageArgument(FixCoordToPoints(unscaled(shown.y)))};
        view.showStatus(String(FormatMessageText(GetTextResourceString(text), lengths)).view());
    }

    Notebook& notebook;
    LiveRef<Cell> const cell;
    PictureHandle const grip;
    Point const start;
    PictureChange const change;
    CellStyle* before;
    CachedStyleSlot slot{before, SlotContent::Kept};
    Rect const picture, whole; // when the button went down
    Rect frame;
};

}

Rect SelectedPictureRect(Cell& cell)
{
    Cell const* const picture = selectedPicture(cell);
    return picture ? RectInOutermostCell(*picture, pictureOf(*picture)->pictureFrame()) : EmptyRect;
}

Rect PictureHandleRect(Rect const& picture, PictureHandle grip)
{
    const auto middle = [](FixCoord start, FixCoord end, int side) {
        return side < 0 ? start : side > 0 ? end : (start + end) / 2;
    };
    const FixCoord x = middle(picture.left, picture.right, grip.across) - HandleSide / 2;
    const FixCoord y = middle(picture.top, picture.bottom, grip.down) - HandleSide / 2;
    return {x, y, x + HandleSide, y + HandleSide};
}

std::optional<PictureHandle> PictureHandleAt(Cell& cell, Point point)
{
    const Rect picture = SelectedPictureRect(cell);
    if (picture.isEmpty())
        return std::nullopt;
    for (PictureHandle const& grip : PictureHandles) {
        Rect handle = PictureHandleRect(picture, grip);
        InsetRect(handle, -Reach, -Reach);
        if (handle.contains(point))
            return grip;
    }
    const bool isMarking = CurrentGraphicsTool(Tools2D) == GraphicsTool::GetCoordinates;
    const bool isMovable = cell.selectionLevel == 0 && !isMarking;
    return picture.contains(point) && isMovable ? std::optional(PictureHandle()) : std::nullopt;
}

void DrawPictureHandles(Graphics& graphics, Cell& cell)
{
    constexpr RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF};
    const Rect picture = SelectedPictureRect(cell);
    if (picture.isEmpty())
        return;
    const RGBColor color = GetSystemColor("Highlight");
    ResetPen(graphics);
    graphics.setForeground(color);
    graphics.frameRect(picture);
    for (PictureHandle const& grip : PictureHandles) {
        Rect handle = PictureHandleRect(picture, grip);
        graphics.setForeground(color);
        graphics.paintRect(handle);
        InsetRect(handle, FixCoordsPerPoint, FixCoordsPerPoint);
        graphics.setForeground(white);
        graphics.paintRect(handle);
    }
    ResetPen(graphics);
}

MouseCursor CursorOfPictureHandle(PictureHandle grip)
{
    if (grip.isPicture())
        return MouseCursor::BoxSelection;
    if (grip.down == 0)
        return MouseCursor::ResizeHorizontally;
    if (grip.across == 0)
        return MouseCursor::ResizeVertically;
    return grip.across == grip.down ? MouseCursor::ResizeFallingDiagonal : MouseCursor::ResizeRisingDiagonal;
}

static Point resized(Point size, PictureHandle grip, Point movement, bool keepsProportions)
{
    const double ratio = size.x > 0 && size.y > 0 ? double(size.y) / size.x : 1;
    const Point least = {ratio > 1 ? LeastSide : FixCoord(LeastSide / ratio),
                         ratio > 1 ? FixCoord(LeastSide * ratio) : LeastSide};
    Point resized = {std::max(size.x + grip.across * movement.x, least.x),
                     std::max(size.y + grip.down * movement.y, least.y)};
    if (!keepsProportions)
        return resized;
    // The width leads, except where only the height was taken hold of.
    if (grip.across == 0)
        resized.x = FixCoord(resized.y / ratio);
    else
        resized.y = FixCoord(resized.x * ratio);
    return resized;
}

Rect ResizedPicture(Rect const& frame, PictureHandle grip, Point movement, PictureChange change)
{
    Rect moved = frame;
    if (grip.isPicture()) {
        OffsetRect(moved, std::max(movement.x, -frame.left), std::max(movement.y, -frame.top));
        return moved;
    }
    const Point size =
        resized({frame.width(), frame.height()}, grip, movement, change == PictureChange::ScaleBothSides);
    (grip.across < 0 ? moved.left : moved.right) =
        grip.across < 0 ? frame.right - size.x : frame.left + size.x;
    (grip.down < 0 ? moved.top : moved.bottom) = grip.down < 0 ? frame.bottom - size.y : frame.top + size.y;
    const Point beyond = {std::max(-moved.left, 0), std::max(-moved.top, 0)};
    // What would grow out of the cell grows to the other side.
    if (change != PictureChange::Crop)
        OffsetRect(moved, beyond.x, beyond.y);
    else
        moved = {moved.left + beyond.x, moved.top + beyond.y, moved.right, moved.bottom};
    return moved;
}

std::unique_ptr<NotebookPress> PressPictureHandle(Notebook& notebook, Cell& cell, Point point,
                                                  unsigned modifiers)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return nullptr;
    const std::optional<PictureHandle> grip = PictureHandleAt(cell, point);
    if (!grip)
        return nullptr;
    Cell& picture = *selectedPicture(cell);
    const bool isFixed = picture.isOn(StyleOption::AspectRatioFixed);
    const PictureChange change = modifiers & CtrlKey && !grip->isPicture() ? PictureChange::Crop
                                 : isFixed != bool(modifiers & ShiftKey)   ? PictureChange::ScaleBothSides
                                                                           : PictureChange::Scale;
    return std::make_unique<PictureResize>(notebook, picture, *grip, PointFromOutermostCell(picture, point),
                                           change);
}
