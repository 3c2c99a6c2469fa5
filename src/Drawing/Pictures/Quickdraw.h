// Pictures as an older desktop recorded them: drawing operations one after another. A reader walks through
// them and calls a procedure for each.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Images/Bitmap.h"

#include <memory>
#include <QRegion>
#include <string>
#include <string_view>

// What later operations draw with. Lengths are in 1/16 points.
struct QuickdrawState
{
    Point pen;
    Point penSize{FixCoordsPerPoint, FixCoordsPerPoint};
    Point ovalSize; // of round corners
    RGBColor foreground;
    RGBColor background{0xFFFF, 0xFFFF, 0xFFFF};
    std::string fontFamily;
    int textFace = 0; // bits: bold, italic, underline, outline, shadow, condensed, extended
    FixCoord textSize = 12 * FixCoordsPerPoint;
};

enum class QuickdrawVerb
{
    Frame,
    Paint,
    Erase,
    Invert,
    Fill
};

// Those of the base do nothing.
class QuickdrawHandler
{
public:
    virtual ~QuickdrawHandler() = default;

    virtual void handleClip(Rect const&) {}
    virtual void handleText(std::string_view) {}
    // From the pen, which moves there afterwards.
    virtual void handleLine(Point) {}
    virtual void handleRect(QuickdrawVerb, Rect const&) {}
    virtual void handleRoundRect(QuickdrawVerb, Rect const&) {}
    virtual void handleOval(QuickdrawVerb, Rect const&) {}
    // Degrees, clockwise from twelve o'clock.
    virtual void handleArc(QuickdrawVerb, Rect const&, int /*startAngle*/, int /*arcAngle*/) {}
    virtual void handlePolygon(QuickdrawVerb, std::span<Point const>) {}
    // In points.
    virtual void handleRegion(QuickdrawVerb, QRegion const&) {}
    virtual void handleBitmap(CountedRef<Bitmap> const&, Rect const& /*destination*/) {}
    virtual void handleComment(int /*kind*/, std::string_view) {}

    QuickdrawState port;
};

// The picture's own rectangle, in points; empty for what is no picture.
QRect GetPICTFrame(std::string_view picture);
// Calls the procedures for a picture, piece by piece. Both must outlive it.
class PICTPlayer
{
public:
    PICTPlayer(std::string_view picture, QuickdrawHandler& procs);
    ~PICTPlayer();

    // For so many seconds; true at the end, which is also where the picture is damaged.
    bool goOn(double seconds);
    // It has found the mark of the end.
    bool isComplete() const;

private:
    struct Reader;
    const std::unique_ptr<Reader> reader;
};
// False for a picture that breaks off.
bool PlayPICT(std::string_view picture, QuickdrawHandler& procs);
