// bench on document
// Scrolling through pictures beside scrolling through formulas.
#include "Bench.h"

#include "Cells/Pictures/PictureContent.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Files/WriteCell.h"
#include "Foundation/System/MainLoop.h"
#include "Notebook/Animation/CellAnimation.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandTypes.h"
#include "Platform/EventTracker.h"
#include "Platform/PendingTasks.h"
#include "Resources/FileFormats.h"
#include "Support/NotebookScript.h"

#include <cmath>
#include <optional>
#include <thread>

namespace {

constexpr int cellCount = 1000;

std::string plot(int number)
{
    std::string text = "%!\n%%Creator: Quorvelline\n%%AspectRatio: .5\nQuorPictureStart\n"
                       "[[0 0 0 0] [1 1 0 0]] Qscale 1 Qabswid 0 0 m\n";
    for (int i = 1; i <= 200; ++i)
        text += std::to_string(i / 200.0) + " " + std::to_string((i * (number + 7)) % 97 / 97.0) + " L\n";
    return text + "s QuorPictureEnd\n";
}

// A notebook in its window, which draws all of itself.
class Screen
{
public:
    explicit Screen(Notebook& notebook) : window(CountedRef<NotebookWindow>::make(notebook)) {}

    NotebookView& view() const { return window->view(); }
    void draw()
    {
        view().update();
        view().drawTo(*graphics);
        graphics->flush();
    }

private:
    CountedRef<NotebookWindow> const window;
    CountedRef<Bitmap> const bitmap = Bitmap::create(view().bounds().width() / FixCoordsPerPoint,
                                                     view().bounds().height() / FixCoordsPerPoint, false);
    std::unique_ptr<Graphics> const graphics =
        CreateGraphics(window.get(), bitmap->pixels->drawingSurface(), false);
};

// The slowest of many steps down, in seconds.
double slowestStep(Notebook& notebook)
{
    Screen screen(notebook);
    screen.draw();
    std::vector<double> steps;
    for (int i = 0; i < 400; ++i) {
        auto step = [&] {
            screen.view().scrollBy(60 * FixCoordsPerPoint);
            screen.draw();
        };
        steps.push_back(bench::secondsFor(step, 1));
        RunOnePendingTask();
    }
    // The machine has other work, too.
    std::ranges::sort(steps);
    return steps[steps.size() * 95 / 100];
}

// Time goes on when it is told to.
class FrameClock final : public MainLoop
{
public:
    FrameClock() { SetMainLoop(this); }
    ~FrameClock() override { SetMainLoop(nullptr); }

    void next()
    {
        if (started)
            std::exchange(started, nullptr)->fired();
    }

    std::unique_ptr<Timer> makeTimer(std::function<void()> fired) override
    {
        return std::make_unique<FrameTimer>(*this, std::move(fired));
    }
    std::unique_ptr<Watcher> watch(int, std::function<void()>) override { return nullptr; }
    void call(std::function<void()> function) override { function(); }
    void requestIdlePass() override {}

private:
    struct FrameTimer final : Timer
    {
        FrameTimer(FrameClock& clock, std::function<void()> fired) : clock(clock), fired(std::move(fired)) {}
        ~FrameTimer() override { stop(); }
        void start(double, bool) override { clock.started = this; }
        void stop() override
        {
            if (clock.started == this)
                clock.started = nullptr;
        }

        FrameClock& clock;
        std::function<void()> const fired;
    };

    FrameTimer* started = nullptr;
};

// The longest time for which the window stands still while a photograph of 12 million pixels appears.
double longestPause()
{
    const CountedRef<Bitmap> photograph = Bitmap::create(4000, 3000, false);
    for (int y = 0; y < 3000; ++y) {
        auto* const row = reinterpret_cast<std::uint32_t*>(photograph->pixels->row(y));
        for (int x = 0; x < 4000; ++x)
            row[x] = 0xFF000000 | std::uint32_t(x / 16 << 16 | y / 12 << 8 | (x * y) % 7);
    }
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const std::string text = WriteCellText(*MakePictureCell(photograph, *made));
    const LiveOwner<Notebook> notebook = test::makeNotebook(text);
    double longest = 0;
    const auto measure = [&](auto step) { longest = std::max(longest, bench::secondsFor(step, 1)); };
    FrameClock clock;
    std::optional<Screen> screen;
    measure([&] { screen.emplace(*notebook); });
    auto const& picture = static_cast<PictureContent const&>(*notebook->cells.first()->content);
    do {
        measure([&] { screen->draw(); });
        measure([] { RunOnePendingTask(); });
        clock.next();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    } while (!picture.isDrawn());
    measure([&] { screen->draw(); });
    return longest;
}

// Of an animation whose frames are plots of 1,000 points with axes.
double usualFrame()
{
    std::string plots;
    for (int plot = 0; plot < 30; ++plot) {
        plots += plot ? ",Cell[BoxData[GraphicsBox[LineBox[{" : "Cell[BoxData[GraphicsBox[LineBox[{";
        for (int i = 0; i < 1000; ++i)
            plots += (i ? ",{" : "{") + std::to_string(i / 100.0) + "," +
                     std::to_string(std::sin(i / 50.0 + plot / 5.0)) + "}";
        plots += "}],Axes->True]],\"Output\"]";
    }
    const LiveOwner<Notebook> notebook = test::makeNotebook(plots);
    FrameClock clock;
    Screen screen(*notebook);
    SelectAllCells(*notebook);
    AnimateSelection(*notebook);
    std::vector<double> frames;
    for (int i = 0; i < 150; ++i) {
        auto frame = [&] {
            clock.next();
            screen.draw();
        };
        frames.push_back(bench::secondsFor(frame, 1));
    }
    EventTrackerList::shared().trackCommand(notebook->window(), {}, TrackerPhase::Before);
    std::ranges::sort(frames);
    return frames[frames.size() / 2];
}

}

int main()
{
    const LiveOwner<Notebook> pictures = test::makeNotebook("");
    for (int i = 0; i < cellCount; ++i)
        pictures->cells.insertBehind(MakePictureCell(FileFormat::EPS, plot(i), *pictures));
    std::string formulas;
    for (int i = 0; i < cellCount; ++i)
        formulas += std::string(i ? "," : "") + R"(Cell[BoxData[FractionBox["a+b", SqrtBox["x"]]], "Input"])";
    const LiveOwner<Notebook> others = test::makeNotebook(formulas);
    const double ours = slowestStep(*pictures), reference = slowestStep(*others);
    bench::printLine("a step through 1,000 pictures / formulas", bench::durationText(ours),
                     bench::durationText(reference), ours / reference, 1.5);
    bench::limit("a step through 1,000 pictures", ours * 1000, 8, "ms");
    bench::limit("a frame of an animation, 60 a second", usualFrame() * 1000, 1000.0 / 60, "ms");
    bench::limit("longest pause while 12,000,000 pixels appear", longestPause() * 1000, 100, "ms");
}
