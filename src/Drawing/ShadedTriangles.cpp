#include "Drawing/ShadedTriangles.h"

#include "Drawing/GraphicsState.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <QImage>

namespace {

// Red, green, blue and opacity, up to 255.
using Shade = std::array<double, 4>;

struct PixelCorner
{
    double x, y;
    Shade shade;
};

int pixelFrom(double edge)
{
    return int(std::ceil(edge - 0.5));
}

// Where a row crosses an edge. Both triangles beside the edge get the same answer.
double crossing(PixelCorner const& a, PixelCorner const& b, double y)
{
    PixelCorner const &upper = a.y < b.y ? a : b, &lower = a.y < b.y ? b : a;
    return upper.x + (y - upper.y) * (lower.x - upper.x) / (lower.y - upper.y);
}

std::uint32_t pixelOf(Shade const& shade)
{
    const auto whole = [](double part) { return std::uint32_t(std::clamp(part, 0.0, 255.0) + 0.5); };
    const double opacity = std::clamp(shade[3], 0.0, 255.0) / 255;
    return whole(shade[3]) << 24 | whole(shade[0] * opacity) << 16 | whole(shade[1] * opacity) << 8 |
           whole(shade[2] * opacity);
}

std::uint32_t laidOver(std::uint32_t above, std::uint32_t below)
{
    const std::uint32_t rest = 255 - (above >> 24);
    if (rest == 0 || below == 0)
        return above;
    std::uint32_t result = 0;
    for (const int shift : {0, 8, 16, 24})
        result |= ((above >> shift & 0xFF) + ((below >> shift & 0xFF) * rest + 127) / 255) << shift;
    return result;
}

void paintTriangle(QImage& image, std::array<PixelCorner, 3> const& corners)
{
    auto const& [a, b, c] = corners;
    const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    if (area == 0)
        return;
    Shade across, down;
    for (std::size_t i = 0; i < 4; ++i) {
        const double toB = b.shade[i] - a.shade[i], toC = c.shade[i] - a.shade[i];
        across[i] = (toB * (c.y - a.y) - toC * (b.y - a.y)) / area;
        down[i] = (toC * (b.x - a.x) - toB * (c.x - a.x)) / area;
    }
    const auto [top, bottom] = std::ranges::minmax({a.y, b.y, c.y});
    const int firstRow = pixelFrom(std::max(top, 0.0));
    const int endRow = pixelFrom(std::min(bottom, double(image.height())));
    for (int row = firstRow; row < endRow; ++row) {
        const double y = row + 0.5;
        double left = image.width(), right = 0;
        for (std::size_t i = 0; i < 3; ++i) {
            PixelCorner const &from = corners[i], &to = corners[(i + 1) % 3];
            if ((from.y <= y) == (to.y <= y))
                continue;
            const double x = crossing(from, to, y);
            left = std::min(left, x);
            right = std::max(right, x);
        }
        const int end = pixelFrom(std::min(right, double(image.width())));
        auto* const pixels = reinterpret_cast<std::uint32_t*>(image.scanLine(row));
        for (int column = pixelFrom(std::max(left, 0.0)); column < end; ++column) {
            Shade shade;
            for (std::size_t i = 0; i < 4; ++i)
                shade[i] = a.shade[i] + across[i] * (column + 0.5 - a.x) + down[i] * (y - a.y);
            pixels[column] = laidOver(pixelOf(shade), pixels[column]);
        }
    }
}

}

bool AreOpaque(std::span<ShadedCorner const> corners)
{
    return std::ranges::all_of(corners, [](ShadedCorner const& corner) { return corner.opacity >= 1; });
}

Rect BoundsOfTriangles(std::span<ShadedCorner const> corners)
{
    Rect bounds = InvertedRect;
    for (auto const& [point, color, opacity] : corners) {
        bounds.left = std::min(bounds.left, point.x);
        bounds.top = std::min(bounds.top, point.y);
        bounds.right = std::max(bounds.right, point.x);
        bounds.bottom = std::max(bounds.bottom, point.y);
    }
    return bounds;
}

std::vector<ShadedCorner> TrianglesOnDevice(std::span<ShadedCorner const> corners, GraphicsState const& state)
{
    std::vector<ShadedCorner> mapped(corners.begin(), corners.end());
    for (ShadedCorner& corner : mapped) {
        corner.point = state.transform.mapFixPoint(corner.point);
        corner.opacity = float(corner.opacity * state.opacity);
    }
    return mapped;
}

PictureOfTriangles PaintTriangles(std::span<ShadedCorner const> corners, double density, Rect const& area)
{
    Rect shown;
    if (corners.empty() || !IntersectRects(BoundsOfTriangles(corners), area, shown))
        return {};
    const double scale = density / FixCoordsPerPoint;
    const double left = std::floor(shown.left * scale), top = std::floor(shown.top * scale);
    const double width = std::ceil(shown.right * scale) - left,
                 height = std::ceil(shown.bottom * scale) - top;
    constexpr double longestSide = 32'000;
    if (width > longestSide || height > longestSide)
        return PaintTriangles(corners, density / 2, area);
    QImage image(int(width), int(height), QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return {};
    image.fill(Qt::transparent);
    std::array<PixelCorner, 3> triangle;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        auto const& [point, color, opacity] = corners[i];
        triangle[i % 3] = {point.x * scale - left,
                           point.y * scale - top,
                           {color.red / 257.0, color.green / 257.0, color.blue / 257.0, opacity * 255.0}};
        if (i % 3 == 2)
            paintTriangle(image, triangle);
    }
    return {Bitmap::create(image),
            {.left = left / density,
             .right = (left + width) / density,
             .bottom = (top + height) / density,
             .top = top / density}};
}
