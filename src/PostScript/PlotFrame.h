// How a picture's plots are fitted into their places, and the coordinates that they have there.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "PostScript/PSGraphics.h"

// A point of the data, and a fixed distance from it that does not grow with the picture.
struct PlotPoint
{
    FloatPoint data, offset;
};

class PlotFrame
{
public:
    explicit PlotFrame(FloatPoint const& page) : area{0, page.x, page.y, 0}, pageHeight(page.y) {}

    // The place of the plot, in the program's coordinates.
    FloatRect areaIn(Transform2D const& ctm) const;
    // Scales the plot so that all points lie in its place, and tells what its coordinates are. `original`
    // maps those to the data. The last two points are the corners of the plot range.
    void fit(Transform2D& ctm, Transform2D const& original, std::span<PlotPoint const> points,
             bool keepsAspectRatio);
    // By how much lengths of the picture differ from those of the data.
    double absoluteUnit() const { return absolute.a / data.a; }

    FloatRect area; // on the page, in points
    // The coordinates of labels, of the data, and of absolute lengths, and from those before scaling to the
    // data.
    Transform2D text, data, absolute, original;
    std::vector<PicturePart> parts;
    double aspectRatio = 0.618034;
    bool isFitted = false;

    // Room beside labels for others that were measured before: taken by the next label box.
    double labelWidth = 0, labelHeight = 0;
    PSTextBox margins{};
    bool hasMargins = false;

private:
    double pageHeight;
};
