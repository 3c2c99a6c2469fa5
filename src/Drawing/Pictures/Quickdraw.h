// Pictures as an older desktop recorded them: drawing operations one after another. A reader walks through
// them and calls a procedure for each.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Images/NBitmap.h"

#include <memory>
#include <QRegion>
#include <string>
#include <string_view>

// What later operations draw with. Lengths are in 1/16 points.
struct QuickdrawPort
{
    NPoint pen;
    NPoint penSize{FixCoordsPerPoint, FixCoordsPerPoint};
    NPoint ovalSize; // of round corners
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
class QuickdrawProcs
{
public:
    virtual ~QuickdrawProcs() = default;

    virtual void clipProc(NRect const&) {}
    virtual void textProc(std::string_view) {}
    // From the pen, which moves there afterwards.
    virtual void lineProc(NPoint) {}
    virtual void rectProc(QuickdrawVerb, NRect const&) {}
    virtual void rRectProc(QuickdrawVerb, NRect const&) {}
    virtual void ovalProc(QuickdrawVerb, NRect const&) {}
    // Degrees, clockwise from twelve o'clock.
    virtual void arcProc(QuickdrawVerb, NRect const&, int /*startAngle*/, int /*arcAngle*/) {}
    virtual void polyProc(QuickdrawVerb, std::span<NPoint const>) {}
    // In points.
    virtual void rgnProc(QuickdrawVerb, QRegion const&) {}
    virtual void bitsProc(FERef<NBitmap> const&, NRect const& /*destination*/) {}
    virtual void commentProc(int /*kind*/, std::string_view) {}

    QuickdrawPort port;
};

// The picture's own rectangle, in points; empty for what is no picture.
QRect GetPictureFrame(std::string_view picture);
// Calls the procedures for a picture, piece by piece. Both must outlive it.
class PicturePlayer
{
public:
    PicturePlayer(std::string_view picture, QuickdrawProcs& procs);
    ~PicturePlayer();

    // For so many seconds; true at the end, which is also where the picture is damaged.
    bool goOn(double seconds);
    // It has found the mark of the end.
    bool isComplete() const;

private:
    struct Reader;
    const std::unique_ptr<Reader> reader;
};
// False for a picture that breaks off.
bool PlayPicture(std::string_view picture, QuickdrawProcs& procs);
