// What shows is what there is. Somebody edits a notebook with cells of many kinds (Mirror/cells.txt) by
// random steps (Mirror/steps.txt), in a narrow or in a wide window. Then it looks the same when it was saved
// and opened, its cells do when they were copied into another notebook, and kernels get the same input,
// whether a cell has shown or not. A fault is shown with the fewest cells and steps that do it.
#include "Cells/EvaluationInput.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/PageFile.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/WriteExpr.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/RandomNotebook.h"
#include "Support/FailedAssertions.h"
#include "Synaptor/Handles.h"

#include <cstring>
#include <fstream>
#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QImage>
#include <QStyleHints>
#include <regex>
#include <sstream>

namespace {

using Lines = std::vector<std::string>;

Lines linesOf(char const* name)
{
    Lines lines;
    std::ifstream file(test::sourcePath(std::string("tests/Notebook/Mirror/") + name));
    for (std::string line; std::getline(file, line);)
        lines.push_back(line);
    return lines;
}

std::string joined(Lines const& lines, char const* between)
{
    std::string text;
    for (std::string const& line : lines)
        text += (text.empty() ? "" : between) + line;
    return text;
}

std::string differentLines(std::string const& a, std::string const& b)
{
    std::istringstream one(a), other(b);
    std::string report;
    for (int shown = 0; shown < 4 && (one || other);) {
        std::string x, y;
        std::getline(one, x);
        std::getline(other, y);
        if (x != y && ++shown)
            report += "    - " + x.substr(0, 400) + "\n    + " + y.substr(0, 400) + '\n';
    }
    return report;
}

struct Look
{
    QImage picture;
    std::string calls; // that draw it
};

// As it shows in a window by itself, with nothing selected.
Look lookOf(Notebook& notebook, int width)
{
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(notebook);
    window->setVisible(true);
    window->sizeTo(width * FixCoordsPerPoint, 2600 * FixCoordsPerPoint);
    DeselectAll(notebook);
    window->view().scrollTo(0);
    for (int turn = 0; turn < 3; ++turn) {
        window->view().update();
        QGuiApplication::processEvents();
    }
    window->invalidate(window->contentBounds());
    window->drawNow();
    window->surface()->flush();
    Look look = {window->surface()->image()->copy(),
                 DrawPage(FileFormat::Text, window->view().bounds(),
                          [&](Graphics& graphics) { window->view().drawTo(graphics); })};
    window->setVisible(false);
    return look;
}

// Not those that smoothing makes.
bool differVisibly(QImage const& a, QImage const& b)
{
    constexpr int visible = 40;
    if (a.size() != b.size())
        return true;
    for (int y = 0; y < a.height(); ++y) {
        auto const* const one = a.constScanLine(y);
        auto const* const other = b.constScanLine(y);
        for (int i = 0; i < a.width() * 4; ++i)
            if (std::abs(one[i] - other[i]) > visible)
                return true;
    }
    return false;
}

std::string compareLooks(Look const& a, Look const& b)
{
    return a.calls != b.calls && differVisibly(a.picture, b.picture)
               ? "  shows otherwise\n" + differentLines(a.calls, b.calls)
               : "";
}

LiveOwner<Notebook> reopened(Notebook& notebook)
{
    LiveOwner<Notebook> again = LiveOwner<Notebook>::make();
    ReadNotebookText(*again, CountedRef<StoredText>::make(WriteNotebookText(notebook)), notebook.origin);
    return again;
}

// What evaluating each cell would send.
std::string inputs(Notebook& notebook)
{
    std::string text;
    for (Cell& cell : notebook.cells) {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        SendCellToKernel(cell, link.get());
        const ExprRef content = ReadExprFromLink(link.get()), form = ReadExprFromLink(link.get());
        text += ExprToString(content.get()) + ' ' + ExprToString(form.get()) + '\n';
    }
    // What dynamic boxes remember of their last value comes with their layout.
    static const std::regex cache(R"re(, CachedValue->"[^"]*", ImageSizeCache->\{[^}]*\}\})re");
    return std::regex_replace(text, cache, "");
}

std::string checkReopened(Notebook& notebook, int width)
{
    return compareLooks(lookOf(notebook, width), lookOf(*reopened(notebook), width));
}

std::string checkCopied(Notebook& notebook, int width)
{
    if (!notebook.cells.first())
        return {};
    const Look look = lookOf(notebook, width);
    const LiveOwner<Notebook> other = test::makeNotebook("");
    other->setOwnStyle(notebook.ownStyle());
    SelectAllCells(notebook);
    test::runNotebookSteps(notebook, "!Copy");
    test::runNotebookSteps(*other, "!Paste");
    return compareLooks(look, lookOf(*other, width));
}

std::string checkSent(Notebook& notebook, int width)
{
    lookOf(notebook, width);
    const std::string shown = inputs(notebook), unseen = inputs(*reopened(notebook));
    return shown == unseen ? "" : "  sends something else\n" + differentLines(shown, unseen);
}

constexpr std::pair<char const*, std::string (*)(Notebook&, int)> Checks[] = {
    {"opened again", checkReopened}, {"copied", checkCopied}, {"sent", checkSent}};

// Empty when all is well.
std::string faultsOf(auto const& check, Lines const& cells, Lines const& steps, int width)
{
    // What the first Paste brings.
    test::runNotebookSteps(
        *test::makeNotebook(R"(Cell[TextData[{"copied ", StyleBox["words", Bold]}], "Text"])"),
        "Down Shift-End !Copy");
    const LiveOwner<Notebook> notebook = test::makeNotebook(joined(cells, ", "));
    notebook->setOwnStyle(SetCellStyleBool(notebook->ownStyle(), StyleOption::ShowCursorTracker, false));
    {
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        window->sizeTo(width * FixCoordsPerPoint, 2600 * FixCoordsPerPoint);
        window->view().update();
        for (std::string const& step : steps) {
            Cell const* const clicked =
                step.front() == '@' ? notebook->cells.at(std::atoi(step.c_str() + 1) - 1) : nullptr;
            if (!clicked || !clicked->isHidden)
                test::runNotebookSteps(*notebook, step);
        }
        SettleComposition();
        window->setVisible(false);
    }
    test::takeFailedAssertions();
    return check(*notebook, width);
}

void leaveOut(Lines& lines, auto const& isStillWrong)
{
    for (std::size_t length = std::max<std::size_t>(1, lines.size() / 2); length > 0; length /= 2)
        for (std::size_t i = 0; i + length <= lines.size();) {
            Lines fewer = lines;
            fewer.erase(fewer.begin() + std::ptrdiff_t(i), fewer.begin() + std::ptrdiff_t(i + length));
            if (isStillWrong(fewer))
                lines = std::move(fewer);
            else
                i += length;
        }
}

std::string randomClick(auto const& below)
{
    const auto place = [&] {
        return std::to_string(below(4) == 0 ? below(500) : below(120)) + ',' + std::to_string(below(40));
    };
    const std::string click = '@' + std::to_string(1 + below(5)) + ':' + place();
    const std::size_t kind = below(4);
    return kind == 0 ? click + "*2" : kind == 1 ? click + '-' + place() : click;
}

TEST(Mirror, ShowsWhatThereIs)
{
    test::gatherFailedAssertions();
    QGuiApplication::styleHints()->setCursorFlashTime(0);
    const Lines allCells = linesOf("cells.txt"), allSteps = linesOf("steps.txt");
    ASSERT_FALSE(allCells.empty() || allSteps.empty());
    const unsigned first = test::numberOr("SEED", 0), rounds = test::numberOr("ROUNDS", 8);
    for (unsigned seed = first; seed < first + rounds; ++seed) {
        std::mt19937 random(seed);
        const auto below = [&](std::size_t limit) { return std::size_t(random() % limit); };
        const int width = seed % 2 ? 260 : 700;
        Lines cells, steps;
        for (std::size_t left = 1 + below(6); left > 0; --left)
            cells.push_back(allCells[below(allCells.size())]);
        for (std::size_t left = 1 + below(16); left > 0; --left)
            steps.push_back(below(4) == 0 ? randomClick(below) : allSteps[below(allSteps.size())]);
        for (auto const& [name, check] : Checks) {
            const auto isWrong = [&](Lines const& someCells, Lines const& someSteps) {
                return !faultsOf(check, someCells, someSteps, width).empty();
            };
            if (!isWrong(cells, steps))
                continue;
            Lines fewerCells = cells, fewerSteps = steps;
            leaveOut(fewerSteps, [&](Lines const& fewer) { return isWrong(fewerCells, fewer); });
            leaveOut(fewerCells, [&](Lines const& fewer) { return isWrong(fewer, fewerSteps); });
            ADD_FAILURE() << name << ", seed " << seed << ", width " << width
                          << "\n: " << joined(fewerCells, ", ") << '\n'
                          << joined(fewerSteps, " ") << '\n'
                          << faultsOf(check, fewerCells, fewerSteps, width);
        }
    }
    SetAssertionReporter(nullptr);
}

}
