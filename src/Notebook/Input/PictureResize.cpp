#include "Notebook/Input/PictureResize.h"

#include "Cells/CellStyles.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/NotebookView.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MacEvent.h"
#include "Resources/SystemAppearance.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

constexpr FixCoord HandleSide = 6 * FixCoordsPerPoint, Reach = 2 * FixCoordsPerPoint;
constexpr FixCoord LeastSide = 12 * FixCoordsPerPoint;

class PictureResize final : public NotePress
{
public:
    PictureResize(Notebook& notebook, cellRecord& cell, PictureGrip grip, NPoint start, bool keepsProportions)
        : notebook(notebook), cell(cell), grip(grip), start(start), picture(SelectedPictureRect(cell)),
          keepsProportions(keepsProportions), before(cell.cellStyle), size{picture.width(), picture.height()}
    {}

    void dragTo(NotebookView& view, NPoint point) override
    {
        if (!cell || !cell->isLinked())
            return;
        const NPoint place = view.inCell(*cell, point);
        size = ResizedPicture({picture.width(), picture.height()}, grip,
                              {place.x - start.x, place.y - start.y}, keepsProportions);
        SetOwnCellStyle(*cell, resized());
        view.update();
        const NPoint points = sizeAtFullSize();
        view.showStatus(FromUTF8(FormatMessageText(GetTextResourceString(TextResource::resizePictureStatus),
                                                   std::array{MessageArgument(FixCoordToPoints(points.x)),
                                                              MessageArgument(FixCoordToPoints(points.y))})));
    }
    void release(NotebookView& view, NPoint point) override
    {
        dragTo(view, point);
        view.showStatus({});
        if (!cell || !cell->isLinked())
            return;
        // All of it is one change.
        SetOwnCellStyle(*cell, before);
        if (size != NPoint{picture.width(), picture.height()})
            CellListEdit(notebook).setStyle(*cell, cell->styleName, resized());
    }

private:
    sCellStyle* resized() const
    {
        return SetCellStylePoint(before, CellStyleCommand::ImageSize, sizeAtFullSize());
    }
    NPoint sizeAtFullSize() const
    {
        const double magnification = GetNoteFontExactMagnification(cell->effectiveStyle->font);
        return {FixCoord(size.x / magnification), FixCoord(size.y / magnification)};
    }

    Notebook& notebook;
    LiveRef<cellRecord> const cell;
    PictureGrip const grip;
    NPoint const start;
    NRect const picture;
    bool const keepsProportions;
    sCellStyle* before;
    RegisterCachedStyleSlot slot{before, SlotContent::Kept};
    NPoint size;
};

}

NRect SelectedPictureRect(cellRecord const& cell)
{
    auto const* const picture = dynamic_cast<PictureContent const*>(cell.content.get());
    if (cell.selectionLevel != 0 || !cell.isNative || CellIsClosed(cell) || !picture || !picture->bitmap())
        return EmptyRect;
    const NRect content = CellContentBounds(cell);
    return {content.left, content.top, content.left + picture->width(), content.top + picture->height()};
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

PictureGrip PictureGripAt(cellRecord const& cell, NPoint point)
{
    const NRect picture = SelectedPictureRect(cell);
    for (PictureGrip const& grip : PictureGrips) {
        NRect handle = PictureGripRect(picture, grip);
        InsetNRect(handle, -Reach, -Reach);
        if (!picture.isEmpty() && handle.contains(point))
            return grip;
    }
    return {};
}

void DrawPictureGrips(cellRecord const& cell)
{
    constexpr RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF};
    const NRect picture = SelectedPictureRect(cell);
    if (picture.isEmpty())
        return;
    NGraphics* const graphics = GetCurrentGraphics();
    const RGBColor color = FEGetSystemColor("Highlight");
    GFXPenNormal(graphics);
    GFXSetForeground(graphics, color);
    GFXFrameRect(graphics, picture);
    for (PictureGrip const& grip : PictureGrips) {
        NRect handle = PictureGripRect(picture, grip);
        GFXSetForeground(graphics, color);
        GFXPaintRect(graphics, handle);
        InsetNRect(handle, FixCoordsPerPoint, FixCoordsPerPoint);
        GFXSetForeground(graphics, white);
        GFXPaintRect(graphics, handle);
    }
    GFXPenNormal(graphics);
}

MouseCursor CursorOfGrip(PictureGrip grip)
{
    if (grip.down == 0)
        return MouseCursor::ResizeHorizontally;
    if (grip.across == 0)
        return MouseCursor::ResizeVertically;
    return grip.across == grip.down ? MouseCursor::ResizeFallingDiagonal : MouseCursor::ResizeRisingDiagonal;
}

NPoint ResizedPicture(NPoint size, PictureGrip grip, NPoint movement, bool keepsProportions)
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

std::unique_ptr<NotePress> NoteTrackGraphicResize(Notebook& notebook, cellRecord& cell, NPoint point,
                                                  unsigned modifiers)
{
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return nullptr;
    const bool isFixed = GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::AspectRatioFixed);
    const bool keepsProportions = !(modifiers & CommandKey) && isFixed != bool(modifiers & ShiftKey);
    return std::make_unique<PictureResize>(notebook, cell, PictureGripAt(cell, point), point,
                                           keepsProportions);
}
