// Cells as documents and pictures: copies of them, drawn as others shall see them.
//
//     DrawnCells(clipboard.notebook(), {.look = DocumentLook::Paper}).document(FileFormat::PDF)
#pragma once

#include "Export/DocumentAppearance.h"
#include "Export/PlacedCells.h"
#include "Resources/FileFormats.h"

#include <functional>
#include <optional>
#include <string>

class DocumentGraphics;
class Bitmap;
enum class DrawingPurpose : std::uint8_t;
struct Cell;

struct ExportSettings
{
    DocumentLook look = DocumentLook::Window;
    bool showsBrackets = false;
    enum Area
    {
        Contents,
        Elements, // with brackets, labels and frames
        Cells
    };
    Area area = Contents;
    std::optional<Rect> bounds = {}; // in the place of these

    bool hasAlpha = false; // of bitmaps
    bool isInterlaced = false;
    std::optional<RGBColor> transparentColor = {};
};

class DrawnCells
{
public:
    DrawnCells(Notebook& notebook, ExportSettings const& settings);

    ExportSettings settings; // of these, what concerns the area may change later

    bool isEmpty() const { return !sheet || sheet->isEmpty() || area().isEmpty(); }
    PlacedCells const& measures() const { return *sheet; }
    Rect area() const; // that the picture shows
    Cell& firstCell() const { return *copy.notebook()->cells.first(); }

    // What the drawing touches, and the areas in it that annotations make: {{data, type}, {{left, right},
    // {bottom, top}}} in points.
    struct Ink
    {
        Rect bounds = EmptyRect;
        std::vector<ExprRef> regions;
    };
    Ink ink() const;

    // Of one page: PDF, SVG, PNG. Empty when it can't be drawn.
    std::string document(FileFormat format) const;
    // With a name the cell itself goes along under it, and can be edited when the picture is pasted back.
    std::string writtenBy(DocumentGraphics&& graphics, char const* cellName = nullptr) const;
    // A pixel for each point. Null when it would be too large.
    CountedRef<Bitmap> bitmap() const;

    // Its expression. Empty for several, which can't be put where a picture stands, and for pictures.
    std::string carriedCell() const;

private:
    void draw(Graphics& graphics) const;
    DrawingPurpose pixelPurpose() const;

    DocumentCopy const copy;
    std::optional<PlacedCells> sheet;
};

// What is in one cell between two heights, wherever that stands, as a PNG picture for print without a ground.
// What comes back compresses it, on any thread; null when there is nothing to draw.
std::function<std::string()> PictureOfCellContent(Cell& cell, FixCoord top, FixCoord bottom);
