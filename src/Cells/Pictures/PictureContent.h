// Pictures of all formats, as GraphicsData["Bitmap", "…"]. Whatever the program can't draw shows the picture
// that was kept of it in the file, with the option ImageCache, and is written back as it came.
#pragma once

#include "Cells/KeptContent.h"
#include "Drawing/Pictures/StoredBitmap.h"
#include "Images/NBitmap.h"

class MoviePlayer;
enum class FileFormat : std::uint8_t;
enum class SoundMode;
class QueuedPicture;

class PictureContent final : public KeptContent
{
public:
    // The picture that the expression holds, when it is known already.
    PictureContent(cellRecord& cell, ExprRef expression, FERef<Picture> picture = {});
    // A bitmap whose expression is made when somebody asks for it.
    PictureContent(cellRecord& cell, BitmapLiteral bitmap, FERef<Picture> picture = {});
    ~PictureContent() override;

    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    // Of the text of a file, without a look at its pixels; null for what is no compressed bitmap.
    static std::unique_ptr<CellContent> readStored(cellRecord& cell, SharedText const& stored);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    std::size_t dataSize() const override;
    void write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const override;
    // Whoever writes it now waits for a thread. False once that has ended, which it is given some seconds
    // for.
    bool isBeingCompressed(double seconds = 0) const;
    void format(ContentFormat const& format) override;
    FixCoord width() const override { return isPicture ? frame.right : KeptContent::width(); }
    FixCoord height() const override { return isPicture ? frame.bottom + below : KeptContent::height(); }
    FixCoord baseline() const override { return isPicture ? frame.bottom : KeptContent::baseline(); }
    std::vector<FixCoord> pageBreaks() const override;
    void draw(NGraphics& graphics, NRect const& area, ContentSelection const* selection) const override;
    PointedContent pointAt(NPoint point) const override;

    // GraphicsData[…], OLEData[…] or JavaApplet[…], as it stands in the file.
    ExprObject const& data() const;
    // Of the file that it was; empty for a format without files.
    std::string bytes() const;
    // Null for what can't be decoded, and for movies of notebooks that are not trusted.
    Picture const* getPicture()
    {
        openPicture();
        return picture.get();
    }
    // A movie that the user wants to see, wherever it is from.
    void openMovie();
    // Not while it shows its expression, as nobody knows the format.
    bool showsPicture() const { return isPicture; }
    // What shows of the picture, in the cell's coordinates.
    NRect pictureFrame() const;
    // All of it, of which the frame may show a part.
    NRect wholePicture() const;

    // Of the plot there, or in points where there is none; nothing while nobody knows the picture.
    std::optional<FloatPoint> coordinatesAt(NPoint point) const;

    // What was last asked for shows.
    bool isDrawn() const;
    // Has it drawn as the window will show it.
    void prepare();
    // Lays the cell out again when its picture has told its size only while it was drawn.
    void layOutKnownSize();
    // What there is of a picture that is still being drawn, or, when this returns, all that there will be.
    void showUnfinished();
    void finishPicture();
    // What a file keeps of how it looks and sounds, for programs that can't draw it. Rules that the cell has
    // already stay as they are.
    std::vector<ExprRef> keptLooks() const;
    // Its own, and those of the plots in it.
    std::vector<FERef<Sound>> sounds() const;
    // Of the plot there; null without any.
    FERef<Sound> soundAt(NPoint point) const;
    // False without any. They end with the cell.
    bool playSounds(SoundMode mode) const;
    // Movies go on when they are drawn again.
    void stopPlaying() const;

private:
    // These load what they name when it is first needed.
    void openPicture();
    NBitmap* keptPicture() const;
    void drawWhole(NGraphics& graphics, NRect const& place) const;
    void tellLeftOut() const;
    std::vector<PicturePart> parts() const;
    // In points from the picture's corner.
    FloatPoint inPicture(NPoint point) const;
    std::optional<PicturePart> plotAt(FloatPoint const& at) const;
    void playMovie(bool plays) const;
    void stopSounds() const;
    bool tellDisplayFunction(FloatPoint const& at) const;

    BitmapLiteral const bitmap; // in the place of the expression
    mutable ExprRef bitmapExpression;
    FERef<Picture> picture;
    FloatPoint laidOutSize; // of the picture itself
    bool isPicture = false, isOpened = false, isWanted = false;
    std::unique_ptr<QueuedPicture> queued;
    mutable std::unique_ptr<MoviePlayer> movie; // while it plays
    mutable FERef<NBitmap> movieFrame;
    mutable std::vector<FERef<Sound>> played;
    mutable FERef<NBitmap> kept;
    mutable bool isKeptRead = false, isToldLeftOut = false;
    NRect frame;        // from the content's top left corner
    FixCoord below = 0; // the margin there
};

// Runs a loop until the pictures in the cell can be drawn at once, for documents.
void AwaitPictures(cellRecord& cell);

// So many times a document or a bitmap got less than the picture that it should show. Grows only.
int CountOfLeftOutPictures();

// The first one of the notebook that a thread still compresses; null without any.
PictureContent const* FindUnwrittenPicture(Notebook const& notebook);
// What the file keeps of how the cell looked; null without any that still holds.
FERef<NBitmap> CachedPictureOf(cellRecord const& cell);
// Has the file keep it; null changes nothing.
void KeepPictureOf(cellRecord& cell, FERef<NBitmap> const& picture);
// As the cell asks for, or as large as the picture is itself: in points, or {0, height / width} where no more
// is known. No wider than its place, and no higher: a page would cut it.
NPoint SizeOfPicture(FloatPoint const& natural, cellRecord const& cell, ContentFormat const& format,
                     FixCoord mostHeight = UnboundedWidth);
NPoint SizeOfPicture(NBitmap const& picture, cellRecord const& cell, ContentFormat const& format);

// GraphicsData[…]; null for a picture that can't be written.
ExprRef PictureDataExpression(FERef<NBitmap> const& picture);
ExprRef PictureDataExpression(std::string_view format, std::string_view bytes);
// Without content. What somebody has brought belongs to no evaluation above it.
CellHandle NewPictureCell(CellType type, Notebook& notebook);
// A new cell that shows it in its own size, also as Cell[GraphicsData[…], "Graphics", …]; null for a picture
// that can't be written.
CellHandle MakePictureCell(FERef<NBitmap> const& picture, Notebook& notebook);
ExprRef PictureCellExpression(FERef<NBitmap> const& picture);
// Of the bytes of a picture file, which the cell keeps where notebooks know the format; null when they are
// none.
CellHandle MakePictureCell(FileFormat format, std::string_view bytes, Notebook& notebook);
