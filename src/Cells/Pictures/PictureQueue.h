// Pictures in windows that take long to draw. They are drawn into bitmaps, a little at a time beside
// everything else, so that nobody waits for them; the one seen last comes first.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Foundation/Geometry.h"

#include <functional>
#include <memory>

class Bitmap;
class Notebook;
struct CellStyle;

// How one picture looks in one place. Belongs to what shows it.
class QueuedPicture
{
public:
    // The style is that of the cell, whenever a drawing begins; `changed` is called when there is more to
    // see.
    QueuedPicture(CountedRef<Picture> picture, std::function<CellStyle const*()> style,
                  std::function<void()> changed);
    ~QueuedPicture();
    QueuedPicture(QueuedPicture const&) = delete;
    QueuedPicture& operator=(QueuedPicture const&) = delete;

    // What there is of it at present; null for nothing. A size or a style that it was not drawn for yet asks
    // for a new drawing, and the old one is shown meanwhile. The size is in points, at this magnification and
    // density of pixels.
    Bitmap* look(FloatPoint const& size, double magnification, double density);
    // Somebody may look at the picture like this soon: it is drawn after all that somebody has seen, while
    // there is room.
    void expect(FloatPoint const& size, double magnification, double density);
    // What there is without asking for anything.
    Bitmap* latest() const { return bitmap.get(); }
    // Only its placeholder shows.
    bool isMissing() const { return hasNothing; }
    // Shows what there is so far, or all that there will be.
    void showUnfinished();
    void finish();

    // For its turn, or until it is drawn.
    bool isWaiting() const { return wanted != shown; }
    std::vector<PicturePart> const& parts() const { return finishedParts; }

private:
    friend class PictureQueue;

    // Whatever makes another drawing of it.
    struct Look
    {
        int width = 0, height = 0;
        double magnification = 1, density = 1;
        unsigned options = 0;

        bool operator==(Look const&) const = default;
    };
    struct Drawing;

    void want(FloatPoint const& size, double magnification, double density);
    void forget();
    FloatRect place() const;
    std::unique_ptr<Drawing> emptyDrawing() const;
    void begin();
    void showThatItIsDrawn();
    // False when it waits for others.
    bool goOn(double seconds);
    std::size_t bytes() const;

    const CountedRef<Picture> picture;
    const std::function<CellStyle const*()> style;
    const std::function<void()> changed;
    Look wanted, shown;
    std::unique_ptr<Drawing> drawing;
    CountedRef<Bitmap> bitmap;
    bool hasNothing = false;
    std::vector<PicturePart> finishedParts;
    std::uint64_t lastSeen = 0;
};
