// A picture of pixels, as GraphicsData["Bitmap", "…"]. Pictures of kinds that the program can't draw show the
// one that was kept of them in the file, with the option ImageCache; without it their expression.
#pragma once

#include "Cells/KeptContent.h"
#include "Images/NBitmap.h"

class NGraphics;

class PictureContent final : public KeptContent
{
public:
    // The picture that the expression holds; null for none that can be drawn.
    PictureContent(cellRecord& cell, ExprRef expression, FERef<NBitmap> picture);

    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    void format(ContentFormat const& format) override;
    FixCoord width() const override { return picture ? frame.right : KeptContent::width(); }
    FixCoord height() const override { return picture ? frame.bottom + below : KeptContent::height(); }
    FixCoord baseline() const override { return picture ? frame.bottom : KeptContent::baseline(); }
    std::vector<FixCoord> pageBreaks() const override;
    void draw(NGraphics& graphics, NRect const& area, ContentSelection const* selection) const override;

    // Null while it shows its expression.
    FERef<NBitmap> const& bitmap() const { return picture; }
    // What shows of the picture, in the cell's coordinates.
    NRect pictureFrame() const;
    // All of it, of which the frame may show a part.
    NRect wholePicture() const;

private:
    FERef<NBitmap> picture;
    bool isCacheRead = false;
    NRect frame;        // from the content's top left corner
    FixCoord below = 0; // the margin there
};

// What the file keeps of how the cell looked; null without any that still holds.
FERef<NBitmap> CachedPictureOf(cellRecord const& cell);
// As the cell asks for, or as many points as the picture has pixels; no wider than its place.
NPoint SizeOfPicture(NBitmap const& picture, cellRecord const& cell, ContentFormat const& format);

// A new cell that shows it in its own size; null for a picture that can't be written.
// The same as Cell[GraphicsData[…], "Graphics", …].
ExprRef PictureCellExpression(FERef<NBitmap> const& picture);
CellHandle MakePictureCell(FERef<NBitmap> const& picture, Notebook& notebook);
