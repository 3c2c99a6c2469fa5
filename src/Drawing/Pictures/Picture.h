// Pictures that came from elsewhere: in files, on the clipboard, in old notebooks. They are decoded once and
// drawn at any size.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"
#include "Platform/Sound/Sound.h"

#include <limits>
#include <memory>
#include <span>
#include <string>
#include <vector>

class MoviePlayer;
class Graphics;
struct CellStyle;

// A plot in a picture that tells what its places mean.
struct PicturePart
{
    FloatRect place; // from the picture's top left corner, in points
    // The plot's coordinates at the picture's lower left corner, and how much they grow with each point to
    // the right and upward.
    FloatPoint origin{};
    FloatPoint scale{1, 1};
    CountedRef<Sound> sound{};
};

// A drawing that may take long, and is done piece by piece.
class PictureRun
{
public:
    // A turn as long as this finishes it: pictures that move by themselves go on without pauses. What would
    // never end has a limit of its own, in processor time, so that a busy machine leaves nothing out.
    static constexpr double WholeRun = std::numeric_limits<double>::infinity();

    virtual ~PictureRun() = default;
    // For about so many seconds; true once all is drawn, or as much as there will be.
    bool goOn(double seconds);
    virtual std::vector<PicturePart> parts() const { return {}; }
    // At its end: nobody here can draw it. Who has nothing else to show lets it say what it is.
    bool isMissing() const { return hasFailed || hasNothing(); }
    virtual void drawPlaceholder() const {}

private:
    // What it throws ends the drawing.
    virtual bool drawFor(double seconds) = 0;
    virtual bool hasNothing() const { return false; }

    bool hasFailed = false;
};

class Picture : public CountedObject
{
public:
    // In points; {0, height / width} where no more is known.
    virtual FloatPoint size() const = 0;
    // Fills the rectangle. The cell's style, or null, says how; it is needed for this call only. The drawing
    // object must outlive the run.
    virtual std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                             CellStyle const* style) const = 0;
    // Null for what does not move.
    virtual std::unique_ptr<MoviePlayer> play() const;
    // Runs a loop until it can be drawn at once, for who draws it only once.
    virtual void await() const {}
};

// Says what it is in place of what it shows.
void DrawPicturePlaceholder(Graphics& graphics, FloatRect const& place, std::span<std::string const> lines);

// Draws it whole; false when that never ended.
bool DrawPicture(Picture const& picture, Graphics& graphics, FloatRect const& place,
                 CellStyle const* style = nullptr);
