// bench on document
// Notebooks in their windows: how long until the first page shows, and what the user waits for afterwards.
#include "Bench.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Files/ReadNotebook.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/View/NotebookWindow.h"
#include "Support/Documents.h"

#include <string>

namespace {

constexpr int Cells = 10'000;
constexpr double Frame = 8, FirstFrame = 16; // milliseconds
constexpr FixCoord Step = 72 * FixCoordsPerPoint;

// Sections with a paragraph, an input and its output.
std::string notebookText()
{
    std::string text = "Notebook[{\n";
    for (int i = 1; i <= Cells / 4; ++i) {
        const std::string number = std::to_string(i);
        text += "Cell[\"Section " + number + "\", \"Section\"],\nCell[\"";
        for (int word = 0; word < 10 + i * 7 % 60; ++word)
            text += "word" + std::to_string(word * i % 97) + ' ';
        text += R"(", "Text"],
Cell[BoxData[RowBox[{"Integrate", "[", RowBox[{FractionBox["1", RowBox[{"1", "+", SuperscriptBox["x", ")" +
                number + R"("]}]], ",", "x"}], "]"}]], "Input", CellLabel->"In[1]:= "],
Cell[BoxData[RowBox[{"ArcTan", "[", "x", "]"}]], "Output", CellLabel->"Out[1]= "],
)";
    }
    text.resize(text.size() - 2);
    return text + "}]\n";
}

// The whole page, though a window draws only what has changed.
void show(NotebookWindow& window)
{
    window.view().update();
    const GraphicsScope port(&window);
    window.view().drawTo(*GetCurrentGraphics());
    GetCurrentGraphics()->flush();
}

template <class Work>
double milliseconds(Work work)
{
    return 1000 * bench::secondsFor(work, 1);
}

// Each step is another one; the median tells what users see.
template <class Work>
double usual(int times, Work work)
{
    std::vector<double> all;
    for (int i = 0; i < times; ++i)
        all.push_back(milliseconds([&] { work(i); }));
    std::ranges::nth_element(all, all.begin() + times / 2);
    return all[std::size_t(times / 2)];
}

}

int main()
{
    test::loadDocuments();
    const CountedRef<StoredText> text = CountedRef<StoredText>::make(notebookText());
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    CountedRef<NotebookWindow> window;
    const double read = milliseconds([&] { ReadNotebookText(*notebook, text, ContentOrigin::ofUser()); });
    const double shown = milliseconds([&] {
        window = CountedRef<NotebookWindow>::make(*notebook);
        show(*window);
    });
    window->setVisible(true);
    bench::limit("10,000 cells out of their text", read, 50, "ms");
    bench::limit("their first page, with the window", shown, 50, "ms");

    NotebookView& view = window->view();
    bench::limit("a page for the first time",
                 usual(40,
                       [&](int i) {
                           view.scrollTo((i + 2) * view.lastScrollTop() / 50);
                           show(*window);
                       }),
                 FirstFrame, "ms");
    bench::limit("a step of the wheel",
                 usual(100,
                       [&](int i) {
                           view.scrollBy(i < 50 ? Step : -Step);
                           show(*window);
                       }),
                 Frame, "ms");
    SelectContent(*notebook, *notebook->cells.at(5001), 5, 5);
    view.scrollToSelection();
    show(*window);
    bench::limit("a key in a paragraph",
                 usual(50,
                       [&](int) {
                           TypeTextAtSelection(*notebook, u"x");
                           show(*window);
                       }),
                 Frame, "ms");
    bench::limit("open or close a group",
                 usual(20,
                       [&](int i) {
                           SetCellGroupOpen(*notebook->cells.at(5000), i % 2);
                           show(*window);
                       }),
                 Frame, "ms");
    bench::limit("another width of the window",
                 usual(20,
                       [&](int i) {
                           const FixCoord width = 700 + 10 * (i % 10);
                           window->sizeTo(width * FixCoordsPerPoint, 800 * FixCoordsPerPoint);
                           show(*window);
                       }),
                 Frame, "ms");
}
