// bench on document
// Scrolling through pictures beside scrolling through formulas.
#include "Bench.h"

#include "Cells/Pictures/PictureContent.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Files/WriteCell.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/PendingTasks.h"
#include "Resources/FileFormats.h"
#include "Support/NotebookScript.h"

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

// The slowest of many steps down, in seconds.
double slowestStep(Notebook& notebook)
{
    const FERef<NotebookWindow> window = FERef<NotebookWindow>::make(notebook);
    NotebookView& view = window->view();
    view.update();
    const NRect area = view.bounds();
    const FERef<NBitmap> bitmap = NBitmap::create(area.width() / 16, area.height() / 16, false);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(&*window, bitmap->pixels->getGWorld(), false);
    std::vector<double> steps;
    for (int i = 0; i < 400; ++i) {
        auto step = [&] {
            view.scrollBy(60 * FixCoordsPerPoint);
            view.update();
            view.drawTo(*graphics);
            graphics->flush();
        };
        steps.push_back(bench::secondsFor(step, 1));
        RunOnePendingTask();
    }
    // The machine has other work, too.
    std::ranges::sort(steps);
    return steps[steps.size() * 95 / 100];
}

}

// The longest time for which the window stands still while a photograph of 12 million pixels appears.
double longestPause()
{
    const FERef<NBitmap> photograph = NBitmap::create(4000, 3000, false);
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
    FERef<NotebookWindow> window;
    measure([&] { window = FERef<NotebookWindow>::make(*notebook); });
    const NRect area = window->view().bounds();
    const FERef<NBitmap> bitmap = NBitmap::create(area.width() / 16, area.height() / 16, false);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(&*window, bitmap->pixels->getGWorld(), false);
    for (int i = 0; i < 200; ++i) {
        measure([&] {
            window->view().update();
            window->view().drawTo(*graphics);
            graphics->flush();
        });
        measure([] { RunOnePendingTask(); });
    }
    return longest;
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
    bench::limit("longest pause while 12,000,000 pixels appear", longestPause() * 1000, 1000, "ms");
}
