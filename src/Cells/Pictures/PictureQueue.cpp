#include "Cells/Pictures/PictureQueue.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Transform2D.h"
#include "Images/Bitmap.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/PendingTasks.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <chrono>
#include <cmath>

// Bitmaps that nobody has looked at for long go when they take more than this.
constexpr std::size_t MostBytes = std::size_t(512) << 20;

using Clock = std::chrono::steady_clock;

struct QueuedPicture::Drawing
{
    CountedRef<Bitmap> bitmap;
    std::unique_ptr<Graphics> graphics;
    std::unique_ptr<PictureRun> run;
    Clock::time_point const start = Clock::now();
};

class PictureQueue
{
public:
    static PictureQueue& shared()
    {
        static Everlasting<PictureQueue> only;
        return *only;
    }

    void add(QueuedPicture& picture) { pictures.push_back(&picture); }
    void remove(QueuedPicture& picture) { std::erase(pictures, &picture); }

    void note(QueuedPicture& picture) { picture.lastSeen = ++looks; }

    void wake()
    {
        if (std::exchange(isAwake, true))
            return;
        AddPendingTask({.nextStep = [this] { return step(); }});
        // Nothing else may happen by itself.
        if (GetMainLoop())
            GetMainLoop()->requestIdlePass();
    }

private:
    // One turn of the drawing seen last that does not wait for another program or thread.
    bool step()
    {
        constexpr double turn = 0.01, rest = 0.03;
        const bool hasRoomForUnseen = bytes() < MostBytes / 2;
        std::vector<QueuedPicture*> waiting;
        for (QueuedPicture* const picture : pictures) {
            if (picture->lastSeen == 0 && !hasRoomForUnseen && picture->isWaiting())
                picture->forget();
            if (picture->isWaiting())
                waiting.push_back(picture);
        }
        std::ranges::stable_sort(waiting, std::greater(), &QueuedPicture::lastSeen);
        // One by one, as each may take a program of its own.
        if (auto const unseen = std::ranges::find(waiting, 0u, &QueuedPicture::lastSeen);
            unseen != waiting.end())
            waiting.erase(unseen + 1, waiting.end());
        const bool isMoving =
            std::ranges::any_of(waiting, [](QueuedPicture* picture) { return picture->goOn(turn); });
        if (isMoving) {
            dropUnseen();
            return false;
        }
        isAwake = false;
        if (!waiting.empty() && GetMainLoop()) {
            timer = GetMainLoop()->makeTimer([this] {
                const std::unique_ptr<MainLoop::Timer> ended = std::move(timer);
                wake();
            });
            timer->start(rest, false);
        }
        return true;
    }

    std::size_t bytes() const
    {
        std::size_t bytes = 0;
        for (QueuedPicture const* const picture : pictures)
            bytes += picture->bytes();
        return bytes;
    }

    void dropUnseen()
    {
        std::size_t bytes = this->bytes();
        while (bytes > MostBytes) {
            QueuedPicture* oldest = nullptr;
            for (QueuedPicture* const picture : pictures)
                if (picture->bitmap && (!oldest || picture->lastSeen < oldest->lastSeen))
                    oldest = picture;
            if (!oldest || oldest->lastSeen == looks)
                return;
            bytes -= oldest->bytes();
            oldest->forget();
        }
    }

    std::vector<QueuedPicture*> pictures;
    std::uint64_t looks = 0;
    bool isAwake = false;
    std::unique_ptr<MainLoop::Timer> timer;
};

QueuedPicture::QueuedPicture(CountedRef<Picture> picture, std::function<CellStyle const*()> style,
                             std::function<void()> changed)
    : picture(std::move(picture)), style(std::move(style)), changed(std::move(changed))
{
    PictureQueue::shared().add(*this);
}

QueuedPicture::~QueuedPicture()
{
    PictureQueue::shared().remove(*this);
}

std::size_t QueuedPicture::bytes() const
{
    return bitmap && bitmap->pixels ? bitmap->pixels->stride() * std::size_t(bitmap->pixels->height()) : 0;
}

void QueuedPicture::forget()
{
    bitmap = nullptr;
    drawing.reset();
    wanted = shown = {};
}

void QueuedPicture::want(FloatPoint const& size, double magnification, double density)
{
    // More pixels than this nobody sees at once.
    constexpr double longestSide = 8192;
    const double most = std::max(std::max(size.x, size.y) * density, 1.0);
    const double fitting = density * std::min(longestSide / most, 1.0);
    const auto pixels = [&](double length) { return std::max(int(std::ceil(length * fitting)), 1); };
    CellStyle const* const style = this->style();
    Look look{pixels(size.x), pixels(size.y), magnification, fitting};
    for (const StyleOption option :
         {StyleOption::AspectRatioFixed, StyleOption::RenderingOptionsRenderFilledAreas,
          StyleOption::RenderingOptionsRenderLines, StyleOption::RenderingOptionsRenderThickness,
          StyleOption::RenderingOptionsDrawDummyGraphics})
        look.options = look.options << 1 | GetCellStyleBool(style, option);
    if (look != wanted) {
        wanted = look;
        drawing.reset();
        PictureQueue::shared().wake();
    }
}

void QueuedPicture::expect(FloatPoint const& size, double magnification, double density)
{
    if (bitmap || isWaiting())
        return;
    lastSeen = 0;
    want(size, magnification, density);
}

// Nothing is drawn here: while the user scrolls, most pictures have gone before their turn comes.
Bitmap* QueuedPicture::look(FloatPoint const& size, double magnification, double density)
{
    PictureQueue::shared().note(*this);
    want(size, magnification, density);
    if (drawing && !bitmap && GetCellStyleBool(style(), StyleOption::RenderingOptionsRenderIncrementally))
        showUnfinished();
    return bitmap.get();
}

FloatRect QueuedPicture::place() const
{
    const double points = wanted.density * wanted.magnification;
    return {0, wanted.width / points, wanted.height / points, 0};
}

std::unique_ptr<QueuedPicture::Drawing> QueuedPicture::emptyDrawing() const
{
    auto next = std::make_unique<Drawing>();
    next->bitmap = Bitmap::create(PixelBuffer::create(wanted.width, wanted.height, true));
    if (!next->bitmap)
        return nullptr;
    next->bitmap->pixels->clear({}, 0);
    next->bitmap->pixels->drawingSurface()->setScale(wanted.density);
    next->graphics = CreateGraphics(nullptr, next->bitmap->pixels->drawingSurface(), true);
    Transform2D magnified;
    magnified.scale(wanted.magnification, wanted.magnification);
    next->graphics->concatTransform(magnified);
    return next;
}

void QueuedPicture::begin()
{
    drawing = emptyDrawing();
    if (drawing)
        drawing->run = picture->draw(*drawing->graphics, place(), style());
}

// Otherwise there would be an empty place for as long as it takes.
void QueuedPicture::showThatItIsDrawn()
{
    const std::unique_ptr<Drawing> sign = emptyDrawing();
    if (!sign)
        return;
    const std::string line[] = {String(GetTextResourceString(TextResource::titleRenderingMark)).toUTF8()};
    DrawPicturePlaceholder(*sign->graphics, place(), line);
    sign->graphics->flush();
    bitmap = sign->bitmap;
    hasNothing = true;
    changed();
}

bool QueuedPicture::goOn(double seconds)
{
    constexpr std::chrono::microseconds leastWork(500);
    constexpr std::chrono::seconds longestWait(1);
    const Clock::time_point start = Clock::now();
    if (!drawing)
        begin();
    if (!drawing) {
        shown = wanted; // no memory for it
        return true;
    }
    if (!drawing->run->goOn(seconds)) {
        const Clock::time_point now = Clock::now();
        if (!bitmap && now - drawing->start > longestWait)
            showThatItIsDrawn();
        return now - start > leastWork;
    }
    hasNothing = drawing->run->isMissing();
    if (hasNothing)
        drawing->run->drawPlaceholder();
    drawing->graphics->flush();
    finishedParts = drawing->run->parts();
    drawing->run.reset();
    bitmap = std::move(drawing->bitmap);
    shown = wanted;
    drawing.reset();
    changed();
    return true;
}

void QueuedPicture::showUnfinished()
{
    if (!drawing)
        return;
    drawing->graphics->flush();
    bitmap = drawing->bitmap;
}

void QueuedPicture::finish()
{
    if (isWaiting())
        goOn(PictureRun::WholeRun);
}
