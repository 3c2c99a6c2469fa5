// bench on evaluation
// Controls: from a movement of the mouse to the picture in which everything follows.
#include "Bench.h"
#include "Cells/CellOperations.h"

#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Notebook/View/NotebookWindow.h"
#include "Support/Evaluating.h"

#include <cstdlib>

namespace {

constexpr int Followers = 100;

// The whole page, though a window draws only what has changed.
void show(NotebookWindow& window)
{
    ProcessAutoUpdates();
    window.view().update();
    const GraphicsScope port(&window);
    window.view().drawTo(*GetCurrentGraphics());
    GetCurrentGraphics()->flush();
}

// Of what stands behind the slider.
std::u16string textOf(Cell& cell)
{
    const CellScope scope(cell);
    const std::u16string text = TextOfCell(cell, TextUse::Spelling);
    return text.substr(std::min(text.find(u' '), text.size()));
}

// What a kernel works out is there after some turns of the loop. All places show the same.
void showAnswers(NotebookWindow& window, Cell& cell)
{
    static std::u16string before;
    const auto areSame = [](std::u16string const& text) {
        const std::size_t length = text.find(u' ', 1);
        return length != text.npos && text.compare(length, text.npos, text, 0, text.size() - length) == 0;
    };
    std::u16string now;
    do {
        ServiceKernels();
        AnswerQuestions();
        show(window);
        now = textOf(cell);
    } while (now == before || !areSame(now));
    before = std::move(now);
}

// Each movement changes the value, and all places show the new one.
double millisecondsForMovement(std::string const& follower, bool asksKernel = false)
{
    std::string boxes = "SliderBox[Dynamic[x$$]]";
    for (int i = 0; i < Followers; ++i)
        boxes += ", \" \", DynamicBox[ToBoxes[" + follower + ", StandardForm]]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[BoxData[DynamicModuleBox[{x$$ = 0.5}, RowBox[{" + boxes + "}]]], \"Output\"]");
    NotebookWindow window(*notebook);
    window.setVisible(true);
    show(window);
    Cell& cell = *notebook->cells.first();
    const auto pointAt = [](int step) {
        return Point{(130 + step % 60) * FixCoordsPerPoint, 12 * FixCoordsPerPoint};
    };
    const std::unique_ptr<ContentPress> press = PressControl(cell, pointAt(0), 1);
    if (!press)
        std::abort(); // there is no slider
    int step = 0;
    // The mean: a movement that changes nothing takes no time.
    auto move = [&] {
        press->dragTo(pointAt(++step));
        if (asksKernel)
            showAnswers(window, cell);
        else
            show(window);
    };
    return 1e3 * bench::secondsFor(move, 50);
}

}

int main()
{
    test::connectKernels();
    bench::limit("a slider moves, 100 places follow", millisecondsForMovement("x$$"), 1000. / 60, "ms");
    bench::limit("the same, worked out by a kernel",
                 millisecondsForMovement("Mod[Round[1000 x$$], 997]", true), 1000. / 30, "ms");
}
