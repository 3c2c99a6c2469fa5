// bench on document
// Scrolling through pictures beside scrolling through formulas.
#include "Bench.h"

#include "Cells/Pictures/PictureContent.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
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
}
