// Points, rectangles and texts as the toolkit has them. For the sources of this floor only.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/String.h"

#include <QPoint>
#include <QRect>
#include <QString>

// One point is one pixel that does not depend on the screen.
inline QPoint ToQPoint(Point const& point)
{
    return {FixCoordToShort(point.x), FixCoordToShort(point.y)};
}
inline Point ToPoint(QPoint const& point)
{
    return {point.x() * FixCoordsPerPoint, point.y() * FixCoordsPerPoint};
}
inline Point ToPoint(QPointF const& point)
{
    return {PointsToFixCoord(point.x()), PointsToFixCoord(point.y())};
}

// The pixels that the rectangle touches.
inline QRect ToQRect(Rect const& rect)
{
    const auto up = [](FixCoord edge) { return FixCoordToShort(CeilToPoint(edge)); };
    const int left = FixCoordToShort(rect.left), top = FixCoordToShort(rect.top);
    return {left, top, up(rect.right) - left, up(rect.bottom) - top};
}
inline Rect ToRect(QRect const& rect)
{
    return {rect.x() * FixCoordsPerPoint, rect.y() * FixCoordsPerPoint,
            (rect.x() + rect.width()) * FixCoordsPerPoint, (rect.y() + rect.height()) * FixCoordsPerPoint};
}

inline QString ToQString(std::u16string_view text)
{
    return QString::fromUtf16(text.data(), qsizetype(text.size()));
}
inline String ToString(QString const& text)
{
    return String(
        std::u16string_view(reinterpret_cast<const char16_t*>(text.utf16()), std::size_t(text.size())));
}
