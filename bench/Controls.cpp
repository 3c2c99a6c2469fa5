// bench on document
// Controls: from a movement of the mouse to the picture in which everything follows.
#include "Bench.h"

#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Drawing/Port.h"
#include "Kernels/Dynamic/AutoUpdates.h"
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
    const PortScope port(&window);
    window.view().drawTo(*GetCurrentGraphics());
    FlushScreenGraphicsIfAllowed();
}

// Each movement changes the value, and all places show the new one.
double millisecondsForMovement(std::string const& follower)
{
    std::string boxes = "SliderBox[Dynamic[x$$]]";
    for (int i = 0; i < Followers; ++i)
        boxes += ", \" \", DynamicBox[ToBoxes[" + follower + ", StandardForm]]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[BoxData[DynamicModuleBox[{x$$ = 0.5}, RowBox[{" + boxes + "}]]], \"Output\"]");
    NotebookWindow window(*notebook);
    window.setVisible(true);
    show(window);
    cellRecord& cell = *notebook->cells.first();
    const auto pointAt = [](int step) {
        return NPoint{(130 + step % 60) * FixCoordsPerPoint, 12 * FixCoordsPerPoint};
    };
    const std::unique_ptr<ContentPress> press = PressControl(cell, pointAt(0), 1);
    if (!press)
        std::abort(); // there is no slider
    int step = 0;
    // The mean: a movement that changes nothing takes no time.
    auto move = [&] {
        press->dragTo(pointAt(++step));
        show(window);
    };
    return 1e3 * bench::secondsFor(move, 50);
}

}

int main()
{
    test::connectKernels();
    bench::limit("a slider moves, 100 places follow", millisecondsForMovement("x$$"), 1000. / 60, "ms");
}
