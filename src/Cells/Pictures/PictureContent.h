// Pictures of all formats, as GraphicsData["Bitmap", "…"]. Whatever the program can't draw shows the picture
// that was kept of it in the file, with the option ImageCache, and is written back as it came.
#pragma once

#include "Cells/ExpressionContent.h"
#include "Drawing/Pictures/StoredBitmap.h"
#include "Images/Bitmap.h"

class MoviePlayer;
enum class FileFormat : std::uint8_t;
enum class SoundMode;
class QueuedPicture;

class PictureContent final : public ExpressionContent
{
public:
    // The picture that the expression holds, when it is known already.
    PictureContent(Cell& cell, ExprRef expression, CountedRef<Picture> picture = {});
    // Data that stand in files as that string. Their expression is made when somebody asks for it.
    PictureContent(Cell& cell, std::string_view form, DataLiteral string, CountedRef<Picture> picture = {});
    ~PictureContent() override;

    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    // Of the text of a file, without a look at its pixels; null for what has to be parsed.
    static std::unique_ptr<CellContent> readStored(Cell& cell, SharedText const& stored);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    std::unique_ptr<CellContent> duplicate(Cell& target) const override;
    std::size_t dataSize() const override;
    void write(StreamOrLink& target, WritingOptions const& options) const override;
    // Whoever writes it now waits for a thread. False once that has ended, which it is given some seconds
    // for.
    bool isBeingCompressed(double seconds = 0) const;
    void format(ContentFormat const& format) override;
    FixCoord width() const override { return isPicture ? frame.right : ExpressionContent::width(); }
    FixCoord height() const override
    {
        return isPicture ? frame.bottom + below : ExpressionContent::height();
    }
    FixCoord baseline() const override { return isPicture ? frame.bottom : ExpressionContent::baseline(); }
    std::vector<FixCoord> pageBreaks() const override;
    void draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const override;
    PointedContent pointAt(Point point) const override;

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
    Rect pictureFrame() const;
    // All of it, of which the frame may show a part.
    Rect wholePicture() const;

    // Of the plot there, or in points where there is none; nothing while nobody knows the picture.
    std::optional<FloatPoint> coordinatesAt(Point point) const;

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
    // The picture's own, and those of the plots in it.
    std::vector<CountedRef<Sound>> sounds() const;
    // Of the plot there; null without any.
    CountedRef<Sound> soundAt(Point point) const;
    // Sounds end with the cell. False when there are none.
    bool playSounds(SoundMode mode) const;
    // Movies go on when they are drawn again.
    void stopPlaying() const;

private:
    // Both load what they name when it is first needed.
    void openPicture();
    Bitmap* keptPicture() const;
    void drawWhole(Graphics& graphics, Rect const& place) const;
    void tellLeftOut() const;
    std::vector<PicturePart> parts() const;
    // In points from the picture's corner.
    FloatPoint inPicture(Point point) const;
    std::optional<PicturePart> plotAt(FloatPoint const& at) const;
    void playMovie(bool plays) const;
    void stopSounds() const;
    bool tellDisplayFunction(FloatPoint const& at) const;

    std::string const form;
    DataLiteral const string; // in the place of the expression
    mutable ExprRef parsedString;
    CountedRef<Picture> picture;
    FloatPoint laidOutSize; // of the picture itself
    bool isPicture = false, isOpened = false, isWanted = false;
    std::unique_ptr<QueuedPicture> queued;
    mutable std::unique_ptr<MoviePlayer> movie; // while it plays
    mutable CountedRef<Bitmap> movieFrame;
    mutable std::vector<CountedRef<Sound>> played;
    mutable CountedRef<Bitmap> kept;
    mutable bool isKeptRead = false, isToldLeftOut = false;
    Rect frame;         // from the content's top left corner
    FixCoord below = 0; // the margin there
};

// Runs a loop until the pictures in the cell can be drawn at once, for documents.
void AwaitPictures(Cell& cell);

// So many times a document or a bitmap got less than the picture that it should show. Grows only.
int CountOfLeftOutPictures();

// The first one of the notebook that a thread still compresses; null without any.
PictureContent const* FindUnwrittenPicture(Notebook const& notebook);
// What the file keeps of how the cell looked; null without any that still holds.
CountedRef<Bitmap> CachedPictureOf(Cell const& cell);
// Has the file keep it; null changes nothing.
void KeepPictureOf(Cell& cell, CountedRef<Bitmap> const& picture);
// As the cell asks for, or as large as the picture is itself: in points, or {0, height / width} where no more
// is known. No wider than its place, and no higher: a page would cut it.
Point SizeOfPicture(FloatPoint const& natural, Cell const& cell, ContentFormat const& format,
                    FixCoord mostHeight = UnboundedWidth);
Point SizeOfPicture(Bitmap const& picture, Cell const& cell, ContentFormat const& format);

// GraphicsData[…]; null for a picture that can't be written.
ExprRef PictureDataExpression(CountedRef<Bitmap> const& picture);
ExprRef PictureDataExpression(std::string_view format, std::string_view bytes);
// Without content. What somebody has brought belongs to no evaluation above it.
CellOwner NewPictureCell(CellType type, Notebook& notebook);
// A new cell that shows it in its own size, also as Cell[GraphicsData[…], "Graphics", …]; null for a picture
// that can't be written.
CellOwner MakePictureCell(CountedRef<Bitmap> const& picture, Notebook& notebook);
// Of the bytes of a picture file, which the cell keeps where notebooks know the format, and for photographs;
// null when they are none.
ExprRef PictureCellExpression(std::string_view bytes);
CellOwner MakePictureCell(FileFormat format, std::string_view bytes, Notebook& notebook);
