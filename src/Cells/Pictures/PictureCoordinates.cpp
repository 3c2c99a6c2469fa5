#include "Cells/Pictures/PictureCoordinates.h"

#include "Cells/Cell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/Graphics.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/Font.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

namespace {

struct PictureMark
{
    // Parts of the picture's width and height, from its upper left corner.
    FloatPoint first, second;
    bool isRectangle;
};

struct MarkedPicture
{
    LiveRef<Cell> cell;
    std::vector<PictureMark> marks;

    static MarkedPicture& shared()
    {
        static Everlasting<MarkedPicture> only;
        return *only;
    }
};

PictureContent const* pictureOf(Cell const* cell)
{
    auto const* const picture = cell ? dynamic_cast<PictureContent const*>(cell->content.get()) : nullptr;
    return picture && picture->showsPicture() ? picture : nullptr;
}

bool isToolChosen()
{
    return CurrentGraphicsTool(Tools2D) == GraphicsTool::GetCoordinates;
}

Point placeOf(FloatPoint const& part, Rect const& picture)
{
    return {picture.left + FixCoord(std::lround(part.x * picture.width())),
            picture.top + FixCoord(std::lround(part.y * picture.height()))};
}

class MarkPress final : public ReleasedPress
{
public:
    MarkPress(Cell& cell, Point start, bool isRectangle)
        : cell(cell), start(start), last(start), isRectangle(isRectangle)
    {}

    void dragTo(Point point) override
    {
        PictureContent const* const picture = pictureOf(cell.get());
        if (!picture)
            return;
        std::vector<PictureMark>& marks = MarkedPicture::shared().marks;
        const Rect place = picture->wholePicture();
        const auto partOf = [&](Point at) {
            return FloatPoint{double(at.x - place.left) / std::max(place.width(), 1),
                              double(at.y - place.top) / std::max(place.height(), 1)};
        };
        if (!std::exchange(hasBegun, true)) {
            if (MarkedPicture::shared().cell.get() != cell.get())
                MarkedPicture::shared() = {cell, {}};
            marks.push_back({partOf(start), partOf(start), isRectangle});
        }
        constexpr FixCoord step = 4 * FixCoordsPerPoint;
        if (isRectangle) {
            marks.back().second = partOf(point);
        } else if (std::abs(point.x - last.x) >= step || std::abs(point.y - last.y) >= step) {
            marks.push_back({partOf(point), partOf(point), false});
            last = point;
        }
        cell->notebook().invalidate(*cell, picture->pictureFrame());
    }
    void release(Point point) override { dragTo(point); }
    bool takesClicks() const override { return true; }
    // So that the marks can be copied.
    bool selects() const override { return true; }

private:
    LiveRef<Cell> const cell;
    Point const start;
    Point last;
    bool const isRectangle;
    bool hasBegun = false;
};

// An exponent as code has it.
std::string numberText(double number)
{
    char text[32];
    std::snprintf(text, sizeof text, "%g", number);
    std::string written = text;
    if (const std::size_t exponent = written.find('e'); exponent != written.npos)
        written.replace(exponent, 1, "*^");
    return written;
}

std::string pairText(double a, double b)
{
    return "{" + numberText(a) + ", " + numberText(b) + "}";
}

}

std::unique_ptr<ReleasedPress> PressPictureCoordinates(Cell& cell, Point point, unsigned modifiers)
{
    PictureContent const* const picture = isToolChosen() ? pictureOf(&cell) : nullptr;
    if (!picture || !picture->pictureFrame().contains(point))
        return nullptr;
    return std::make_unique<MarkPress>(cell, point, modifiers & AltKey);
}

void DrawPictureMarks(Cell const& cell, Graphics& graphics)
{
    MarkedPicture& marked = MarkedPicture::shared();
    PictureContent const* const picture = marked.cell.get() == &cell ? pictureOf(&cell) : nullptr;
    if (!picture)
        return;
    if (!isToolChosen())
        marked = {};
    constexpr FixCoord radius = 2 * FixCoordsPerPoint;
    const Rect place = picture->wholePicture();
    for (PictureMark const& mark : marked.marks) {
        const Point first = placeOf(mark.first, place);
        if (mark.isRectangle)
            graphics.highlightFrame(RectFromCorners(first, placeOf(mark.second, place)));
        else
            graphics.highlightOval({first.x - radius, first.y - radius, first.x + radius, first.y + radius});
    }
}

std::optional<std::u16string> CopiedPictureCoordinates(Notebook& notebook)
{
    MarkedPicture const& marked = MarkedPicture::shared();
    PictureContent const* const picture = pictureOf(marked.cell.get());
    if (!picture || marked.marks.empty() || notebook.selection.anchorCell != marked.cell.get())
        return std::nullopt;
    const Rect place = picture->wholePicture();
    const auto coordinates = [&](FloatPoint const& part) {
        return picture->coordinatesAt(placeOf(part, place)).value_or(FloatPoint());
    };
    std::string text;
    int pointsInRow = 0;
    for (PictureMark const& mark : marked.marks) {
        const FloatPoint a = coordinates(mark.first), b = coordinates(mark.second);
        if (!text.empty())
            text += pointsInRow == 2 || mark.isRectangle ? ",\n" : ", ";
        pointsInRow = mark.isRectangle ? 2 : pointsInRow % 2 + 1;
        text += mark.isRectangle ? "{" + pairText(std::min(a.x, b.x), std::max(a.x, b.x)) + ", " +
                                       pairText(std::min(a.y, b.y), std::max(a.y, b.y)) + "}"
                                 : pairText(a.x, a.y);
    }
    return FromUTF8(marked.marks.size() > 1 ? "{" + text + "}" : text);
}
