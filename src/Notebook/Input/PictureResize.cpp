#include "Notebook/Input/PictureResize.h"

#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/GFX.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MacEvent.h"
#include "Resources/SystemAppearance.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr FixCoord HandleSide = 6 * FixCoordsPerPoint, Reach = 2 * FixCoordsPerPoint;
constexpr FixCoord LeastSide = 12 * FixCoordsPerPoint;

PictureContent const* pictureOf(cellRecord const& cell)
{
    return dynamic_cast<PictureContent const*>(cell.content.get());
}

// The one that is selected alone in the content of this cell; null without any.
cellRecord* inlineCellSelectedIn(cellRecord& cell)
{
    NoteSelection const& selection = cell.notebook().selection;
    if (selection.type != NoteSelection::Content || &OutermostCell(*selection.theCell) != &cell)
        return nullptr;
    const ContentSelection::Range selected = selection.content->range();
    const CellScope scope(*selection.theCell);
    for (cellRecord* const inside : scope.shown().inlineCells()) {
        const ContentSelection::Range place = scope.shown().rangeOfInlineCell(*inside);
        if (place.start == selected.start && place.end == selected.end)
            return inside;
    }
    return nullptr;
}

// Whose picture has handles on this cell.
cellRecord* selectedPicture(cellRecord& cell)
{
    cellRecord* const chosen = cell.selectionLevel == 0 ? &cell : inlineCellSelectedIn(cell);
    const bool isShown = chosen && chosen->isNative && !CellIsClosed(cell);
    PictureContent const* const picture = isShown ? pictureOf(*chosen) : nullptr;
    return picture && picture->showsPicture() ? chosen : nullptr;
}

// Counted from the corner of the content.
NRect inContent(cellRecord const& cell, NRect rect)
{
    const NRect content = cell.frame.content;
    OffsetNRect(rect, -content.left, -content.top);
    return rect;
}

// How the whole picture lies in its frame, in parts of that, upwards from below.
FloatRect regionIn(NRect const& frame, NRect const& whole)
{
    const double width = std::max(frame.width(), 1), height = std::max(frame.height(), 1);
    return {(whole.left - frame.left) / width, (whole.right - frame.left) / width,
            (frame.bottom - whole.bottom) / height, (frame.bottom - whole.top) / height};
}

class PictureResize final : public NotePress
{
public:
    PictureResize(Notebook& notebook, cellRecord& cell, PictureGrip grip, NPoint start, PictureChange change)
        : notebook(notebook), cell(cell), grip(grip), start(start), change(change), before(cell.ownStyle()),
          picture(inContent(cell, pictureOf(cell)->pictureFrame())),
          whole(inContent(cell, pictureOf(cell)->wholePicture())), frame(picture)
    {}

    void dragTo(CellsView& view, NPoint point) override
    {
        if (!isThere())
            return;
        const NPoint place = PointFromOutermostCell(*cell, view.inCell(OutermostCell(*cell), point));
        const NRect wanted = ResizedPicture(picture, grip, {place.x - start.x, place.y - start.y}, change);
        if (std::exchange(frame, wanted) == wanted)
            return;
        SetOwnCellStyle(*cell, changed());
        notebook.display->update();
        showStatus(view);
    }
    void release(CellsView& view, NPoint point) override
    {
        dragTo(view, point);
        view.showStatus({});
        if (!isThere())
            return;
        // All of it is one change.
        sCellStyle* const after = changed();
        SetOwnCellStyle(*cell, before);
        if (frame != picture)
            CellListEdit(notebook).setStyle(*cell, cell->styleName, after);
    }

private:
    bool isThere() const { return cell && OutermostCell(*cell).isLinked(); }
    FixCoord unscaled(FixCoord length) const
    {
        return FixCoord(std::lround(length / GetNoteFontMagnificationRatio(cell->style()->font)));
    }
    // Says no more than what has changed.
    sCellStyle* changed() const
    {
        sCellStyle* style = before;
        if (frame.width() != picture.width() || frame.height() != picture.height())
            style = SetCellStylePoint(style, CellStyleCommand::ImageSize,
                                      {unscaled(frame.width()), unscaled(frame.height())});
        if (!cell->isInline() && (frame.left != picture.left || frame.top != picture.top)) {
            NRect margins = GetCellStyleRect(cell->style(), CellStyleCommand::ImageMargins);
            margins.left = unscaled(frame.left);
            margins.top = unscaled(frame.top);
            style = SetCellStyleRect(style, CellStyleCommand::ImageMargins, margins);
        }
        if (change == PictureChange::Crop)
            style = SetCellStyleFloatRect(style, CellStyleCommand::ImageRegion, regionIn(frame, whole));
        return style;
    }
    void showStatus(CellsView& view) const
    {
        const NPoint shown =
            grip.isPicture() ? NPoint{frame.left, frame.top} : NPoint{frame.width(), frame.height()};
        const TextResource text =
            grip.isPicture() ? TextResource::movePictureStatus : TextResource::resizePictureStatus;
        const std::array lengths = {MessageArgument(FixCoordToPoints(unscaled(shown.x))),
                                    MessageArgument(FixCoordToPoints(unscaled(shown.y)))};
        view.showStatus(NString(FormatMessageText(GetTextResourceString(text), lengths)).view());
    }

    Notebook& notebook;
    LiveRef<cellRecord> const cell;
    PictureGrip const grip;
    NPoint const start;
    PictureChange const change;
    sCellStyle* before;
    RegisterCachedStyleSlot slot{before, SlotContent::Kept};
    NRect const picture, whole; // when the button went down
    NRect frame;
};

}

NRect SelectedPictureRect(cellRecord& cell)
{
    cellRecord const* const picture = selectedPicture(cell);
    return picture ? RectInOutermostCell(*picture, pictureOf(*picture)->pictureFrame()) : EmptyRect;
}

NRect PictureGripRect(NRect const& picture, PictureGrip grip)
{
    const auto middle = [](FixCoord start, FixCoord end, int side) {
        return side < 0 ? start : side > 0 ? end : (start + end) / 2;
    };
    const FixCoord x = middle(picture.left, picture.right, grip.across) - HandleSide / 2;
    const FixCoord y = middle(picture.top, picture.bottom, grip.down) - HandleSide / 2;
    return {x, y, x + HandleSide, y + HandleSide};
}

std::optional<PictureGrip> PictureGripAt(cellRecord& cell, NPoint point)
{
    const NRect picture = SelectedPictureRect(cell);
    if (picture.isEmpty())
        return std::nullopt;
    for (PictureGrip const& grip : PictureGrips) {
        NRect handle = PictureGripRect(picture, grip);
        InsetNRect(handle, -Reach, -Reach);
        if (handle.contains(point))
            return grip;
    }
    const bool isMarking = CurrentGraphicsTool(Tools2D) == GraphicsTool::GetCoordinates;
    const bool isMovable = cell.selectionLevel == 0 && !isMarking;
    return picture.contains(point) && isMovable ? std::optional(PictureGrip()) : std::nullopt;
}

void DrawPictureGrips(NGraphics& graphics, cellRecord& cell)
{
    constexpr RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF};
    const NRect picture = SelectedPictureRect(cell);
    if (picture.isEmpty())
        return;
    const RGBColor color = FEGetSystemColor("Highlight");
    GFXPenNormal(graphics);
    graphics.setForeground(color);
    graphics.frameRect(picture);
    for (PictureGrip const& grip : PictureGrips) {
        NRect handle = PictureGripRect(picture, grip);
        graphics.setForeground(color);
        graphics.paintRect(handle);
        InsetNRect(handle, FixCoordsPerPoint, FixCoordsPerPoint);
        graphics.setForeground(white);
        graphics.paintRect(handle);
    }
    GFXPenNormal(graphics);
}

MouseCursor CursorOfGrip(PictureGrip grip)
{
    if (grip.isPicture())
        return MouseCursor::BoxSelection;
    if (grip.down == 0)
        return MouseCursor::ResizeHorizontally;
    if (grip.across == 0)
        return MouseCursor::ResizeVertically;
    return grip.across == grip.down ? MouseCursor::ResizeFallingDiagonal : MouseCursor::ResizeRisingDiagonal;
}

static NPoint resized(NPoint size, PictureGrip grip, NPoint movement, bool keepsProportions)
{
    const double ratio = size.x > 0 && size.y > 0 ? double(size.y) / size.x : 1;
    const NPoint least = {ratio > 1 ? LeastSide : FixCoord(LeastSide / ratio),
                          ratio > 1 ? FixCoord(LeastSide * ratio) : LeastSide};
    NPoint resized = {std::max(size.x + grip.across * movement.x, least.x),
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

NRect ResizedPicture(NRect const& frame, PictureGrip grip, NPoint movement, PictureChange change)
{
    NRect moved = frame;
    if (grip.isPicture()) {
        OffsetNRect(moved, std::max(movement.x, -frame.left), std::max(movement.y, -frame.top));
        return moved;
    }
    const NPoint size =
        resized({frame.width(), frame.height()}, grip, movement, change == PictureChange::ScaleBothSides);
    (grip.across < 0 ? moved.left : moved.right) =
        grip.across < 0 ? frame.right - size.x : frame.left + size.x;
    (grip.down < 0 ? moved.top : moved.bottom) = grip.down < 0 ? frame.bottom - size.y : frame.top + size.y;
    const NPoint beyond = {std::max(-moved.left, 0), std::max(-moved.top, 0)};
    // What would grow out of the cell grows to the other side.
    if (change != PictureChange::Crop)
        OffsetNRect(moved, beyond.x, beyond.y);
    else
        moved = {moved.left + beyond.x, moved.top + beyond.y, moved.right, moved.bottom};
    return moved;
}

std::unique_ptr<NotePress> NoteTrackGraphicResize(Notebook& notebook, cellRecord& cell, NPoint point,
                                                  unsigned modifiers)
{
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return nullptr;
    const std::optional<PictureGrip> grip = PictureGripAt(cell, point);
    if (!grip)
        return nullptr;
    cellRecord& picture = *selectedPicture(cell);
    const bool isFixed = picture.isOn(CellStyleCommand::AspectRatioFixed);
    const PictureChange change = modifiers & CommandKey && !grip->isPicture() ? PictureChange::Crop
                                 : isFixed != bool(modifiers & ShiftKey)      ? PictureChange::ScaleBothSides
                                                                              : PictureChange::Scale;
    return std::make_unique<PictureResize>(notebook, picture, *grip, PointFromOutermostCell(picture, point),
                                           change);
}
