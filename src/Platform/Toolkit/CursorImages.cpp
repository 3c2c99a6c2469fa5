#include "Platform/Toolkit/CursorImages.h"

#include "Foundation/Everlasting.h"

#include <map>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <sstream>

namespace {

constexpr struct
{
    MouseCursor cursor;
    Qt::CursorShape shape;
} Shapes[] = {
    {MouseCursor::Busy, Qt::BusyCursor},
    {MouseCursor::Text, Qt::IBeamCursor},
    {MouseCursor::ActiveText, Qt::PointingHandCursor},
    {MouseCursor::CellName, Qt::PointingHandCursor},
    {MouseCursor::ResizeCell, Qt::SizeFDiagCursor},
    {MouseCursor::ResizeHorizontally, Qt::SizeHorCursor},
    {MouseCursor::ResizeVertically, Qt::SizeVerCursor},
    {MouseCursor::ResizeFallingDiagonal, Qt::SizeFDiagCursor},
    {MouseCursor::ResizeRisingDiagonal, Qt::SizeBDiagCursor},
    {MouseCursor::BoxSelection, Qt::SizeAllCursor},
    {MouseCursor::Pan, Qt::OpenHandCursor},
    {MouseCursor::SelectObject, Qt::SizeAllCursor},
    {MouseCursor::ReshapeObject, Qt::SizeAllCursor},
    {MouseCursor::MoveLabel, Qt::SizeAllCursor},
};

// Lines through points on a grid of 24 by 24, or a circle around the first with the second as its radius.
struct Drawing
{
    MouseCursor cursor;
    QPoint hotSpot;
    char const* lines;
};
constexpr Drawing Drawings[] = {
    {MouseCursor::SelectableCell, {12, 12}, "12,3 12,21; 3,12 21,12"},
    {MouseCursor::Bracket, {3, 12}, "3,12 15,12; 7,8 3,12 7,16; 16,4 20,4 20,20 16,20"},
    {MouseCursor::BetweenCells, {12, 12}, "3,12 21,12; 3,9 3,15; 21,9 21,15"},
    {MouseCursor::Sound, {4, 12}, "3,9 7,9 12,4 12,20 7,15 3,15 3,9; 15,9 16,12 15,15; 18,6 20,12 18,18"},
    {MouseCursor::Spin, {12, 12}, "6,17 4,12 6,7 12,4 18,7 20,12 18,17; 15,17 18,17 18,14"},
    {MouseCursor::Rotate, {12, 12}, "o 12,12 8; 4,12 8,14 16,14 20,12; 12,4 10,8 10,16 12,20"},
    {MouseCursor::Zoom, {9, 9}, "o 9,9 6; 14,14 21,21; 6,9 12,9; 9,6 9,12"},
    {MouseCursor::SelectCoordinate, {12, 12}, "12,2 12,8; 12,16 12,22; 2,12 8,12; 16,12 22,12"},
    {MouseCursor::SelectPart, {12, 12}, "o 12,12 4; 12,2 12,6; 12,18 12,22; 2,12 6,12; 18,12 22,12"},
    {MouseCursor::SelectSegment, {12, 12}, "4,20 20,4; 9,9 15,15"},
    {MouseCursor::SelectFrame, {12, 12}, "5,5 19,5 19,19 5,19 5,5; 12,9 12,15; 9,12 15,12"},
    {MouseCursor::SelectFrameSide, {12, 12}, "12,4 12,20; 4,12 9,12; 15,12 20,12"},
    {MouseCursor::SelectFrameCorner, {12, 12}, "12,20 12,12 20,12; 4,4 9,9"},
    {MouseCursor::Reshape, {3, 3}, "3,3 3,16 7,12 12,12 3,3; 14,14 20,14 20,20 14,20 14,14"},
};

// A cross marks the place, and what the tool makes stands beside it.
constexpr QPoint CrossPlace(8, 8);
constexpr char Cross[] = "8,1 8,6; 8,10 8,15; 1,8 6,8; 10,8 15,8;";
constexpr std::pair<MouseCursor, char const*> Tools[] = {
    {MouseCursor::GetCoordinates, ""},
    {MouseCursor::AddCoordinates, "19,15 19,23; 15,19 23,19"},
    {MouseCursor::DrawLine, "14,23 23,14"},
    {MouseCursor::DrawPolyline, "14,23 17,15 20,21 23,14"},
    {MouseCursor::DrawPolygon, "14,21 17,15 22,15 23,20 18,23 14,21"},
    {MouseCursor::PlaceText, "17,14 21,14; 19,14 19,23; 17,23 21,23"},
    {MouseCursor::DrawRectangle, "14,16 23,16 23,23 14,23 14,16"},
    {MouseCursor::DrawCircle, "o 18,18 4"},
    {MouseCursor::DrawArc, "14,23 15,19 18,16 23,15"},
    {MouseCursor::DrawPoint, "o 18,18 1"},
    {MouseCursor::DrawFreehand, "14,20 16,16 18,17 17,22 20,22 23,17"},
    {MouseCursor::DrawPixel, "17,17 21,17 21,21 17,21 17,17"},
    {MouseCursor::DrawArrow, "14,23 23,14; 18,14 23,14 23,19"},
    {MouseCursor::PlaceFormula, "14,19 16,19 18,23 20,15 23,15"},
};

// The tool "Reshape" shows the same as "Select", except for the plain cursor.
constexpr std::pair<MouseCursor, MouseCursor> Twins[] = {
    {MouseCursor::ReshapeCoordinate, MouseCursor::SelectCoordinate},
    {MouseCursor::ReshapePart, MouseCursor::SelectPart},
    {MouseCursor::ReshapeFrame, MouseCursor::SelectFrame},
    {MouseCursor::ReshapeFrameSide, MouseCursor::SelectFrameSide},
    {MouseCursor::ReshapeFrameCorner, MouseCursor::SelectFrameCorner},
};

constexpr int GridSize = 24;

QPainterPath readLines(char const* lines)
{
    QPainterPath path;
    std::istringstream text(lines);
    for (std::string line; std::getline(text, line, ';');) {
        std::istringstream numbers(line);
        double x = 0, y = 0, radius = 0;
        char separator = 0;
        if ((numbers >> std::ws).peek() == 'o') {
            numbers >> separator >> x >> separator >> y >> radius;
            path.addEllipse(QPointF(x, y), radius, radius);
            continue;
        }
        for (bool isFirst = true; numbers >> x >> separator >> y; isFirst = false)
            if (isFirst)
                path.moveTo(x, y);
            else
                path.lineTo(x, y);
    }
    return path;
}

// Black on a white edge, so that it shows on every ground.
QCursor draw(QPainterPath const& path, QPoint const& hotSpot, double density)
{
    QPixmap image(QSize(GridSize, GridSize) * density);
    image.setDevicePixelRatio(density);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0.5, 0.5);
    for (auto const& [color, width] : {std::pair(Qt::white, 3.5), std::pair(Qt::black, 1.25)})
        painter.strokePath(path, QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.end();
    return QCursor(image, hotSpot.x(), hotSpot.y());
}

QCursor makeCursor(MouseCursor cursor, double density)
{
    for (auto const& [reshape, select] : Twins)
        if (cursor == reshape)
            cursor = select;
    for (auto const& [named, shape] : Shapes)
        if (named == cursor)
            return shape;
    for (Drawing const& drawing : Drawings)
        if (drawing.cursor == cursor)
            return draw(readLines(drawing.lines), drawing.hotSpot, density);
    for (auto const& [tool, lines] : Tools)
        if (tool == cursor)
            return draw(readLines((std::string(Cross) + lines).c_str()), CrossPlace, density);
    if (cursor < MouseCursor::TextUp45 || cursor > MouseCursor::TextUp135)
        return Qt::ArrowCursor;
    constexpr QPoint centre(GridSize / 2, GridSize / 2);
    constexpr double Step = 45;
    QTransform turn;
    turn.translate(centre.x(), centre.y());
    turn.rotate(-Step * (int(cursor) - int(MouseCursor::Text)));
    return draw(turn.map(readLines("-3,-8 3,-8; 0,-8 0,8; -3,8 3,8")), centre, density);
}

}

QCursor CursorImage(MouseCursor cursor, double density)
{
    static Everlasting<std::map<std::pair<MouseCursor, double>, QCursor>> only;
    auto& made = *only;
    const auto [place, isNew] = made.try_emplace({cursor, density});
    if (isNew)
        place->second = makeCursor(cursor, density);
    return place->second;
}
