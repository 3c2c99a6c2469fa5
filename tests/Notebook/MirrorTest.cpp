// What shows is what there is. Somebody edits a notebook with cells of many kinds (Mirror/cells.txt) by
// random steps (Mirror/steps.txt), in a narrow or in a wide window. What was redrawn on the way is what a
// whole new picture shows. The notebook looks the same when it was saved and opened, and when a crash has
// left it; its cells do when they were copied into another one, and when their content was cut and pasted
// where it was. All taken back looks as at the start, and all done again as at the end. Kernels get the same
// input, whether a cell has shown or not. A fault is shown with the fewest cells and steps that do it.
#include "Cells/EvaluationInput.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/PageFile.h"
#include "Editing/Undo.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Recovery.h"
#include "Files/Opening/RecoveryFiles.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/RandomNotebook.h"
#include "Support/FailedAssertions.h"
#include "Synaptor/Handles.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QImage>
#include <QStyleHints>
#include <QThread>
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

class Shown
{
public:
    Shown(Notebook& notebook, int width) : window(CountedRef<NotebookWindow>::make(notebook))
    {
        window->setVisible(true);
        window->sizeTo(width * FixCoordsPerPoint, 2600 * FixCoordsPerPoint);
        window->view().update();
    }
    ~Shown() { window->setVisible(false); }

    // As after each event.
    void drawChanges()
    {
        for (int turn = 0; turn < 3; ++turn) {
            window->view().update();
            QGuiApplication::processEvents();
        }
        window->drawNow();
        window->surface()->flush();
    }
    Look look()
    {
        return {window->surface()->image()->copy(),
                DrawPage(FileFormat::Text, window->view().bounds(),
                         [&](Graphics& graphics) { window->view().drawTo(graphics); })};
    }
    Look wholeLook()
    {
        window->invalidate(window->contentBounds());
        drawChanges();
        return look();
    }

private:
    CountedRef<NotebookWindow> const window;
};

// As it shows in a window by itself, with nothing selected.
Look lookOf(Notebook& notebook, int width)
{
    Shown shown(notebook, width);
    DeselectAll(notebook);
    return shown.wholeLook();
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

struct Edited
{
    Notebook& notebook;
    int const width;
    Look const start;          // before the first step
    std::string const redrawn; // what was wrong on the screen after the last one
};

std::string checkRedrawn(Edited const& edited)
{
    return edited.redrawn;
}

std::string checkReopened(Edited const& edited)
{
    return compareLooks(lookOf(edited.notebook, edited.width),
                        lookOf(*reopened(edited.notebook), edited.width));
}

// What the next start would offer.
std::string checkRecovered(Edited const& edited)
{
    if (!edited.notebook.isModified())
        return {};
    if (!WriteRecoveryFile(edited.notebook))
        return "  is not kept\n";
    const LiveOwner<Notebook> again = LiveOwner<Notebook>::make();
    for (auto const& file : std::filesystem::recursive_directory_iterator(GetStartupDirectories().state))
        if (file.path().extension() == RecoveryFiles::Ending)
            if (const std::optional<RecoveredNotebook> kept = ReadRecoveryFile(file.path()))
                ReadNotebookText(*again, CountedRef<StoredText>::make(kept->text), edited.notebook.origin);
    RemoveRecoveryFile(edited.notebook);
    return compareLooks(lookOf(edited.notebook, edited.width), lookOf(*again, edited.width));
}

std::string checkCopied(Edited const& edited)
{
    if (!edited.notebook.cells.first())
        return {};
    const Look look = lookOf(edited.notebook, edited.width);
    const LiveOwner<Notebook> other = test::makeNotebook("");
    other->setOwnStyle(edited.notebook.ownStyle());
    SelectAllCells(edited.notebook);
    test::runNotebookSteps(edited.notebook, "!Copy");
    test::runNotebookSteps(*other, "!Paste");
    return compareLooks(look, lookOf(*other, edited.width));
}

std::string checkPasted(Edited const& edited)
{
    for (int i = 0; i < edited.notebook.cells.totals().cells; ++i) {
        const LiveOwner<Notebook> copy = reopened(edited.notebook);
        Cell& cell = *copy->cells.at(i);
        const int length = cell.content && !cell.isHidden ? cell.content->length() : 0;
        if (length == 0)
            continue;
        const Look look = lookOf(*copy, edited.width);
        SelectContent(*copy, cell, 0, length);
        test::runNotebookSteps(*copy, "!Cut !Paste");
        if (const std::string faults = compareLooks(look, lookOf(*copy, edited.width)); !faults.empty())
            return "  cell " + std::to_string(i + 1) + '\n' + faults;
    }
    return {};
}

std::string checkUndone(Edited const& edited)
{
    const Look look = lookOf(edited.notebook, edited.width);
    int count = 0;
    while (edited.notebook.changes().undo())
        ++count;
    const std::string faults = compareLooks(edited.start, lookOf(edited.notebook, edited.width));
    for (; count > 0; --count)
        EXPECT_TRUE(edited.notebook.changes().redo());
    return faults + compareLooks(look, lookOf(edited.notebook, edited.width));
}

std::string checkSent(Edited const& edited)
{
    lookOf(edited.notebook, edited.width);
    const std::string shown = inputs(edited.notebook), unseen = inputs(*reopened(edited.notebook));
    return shown == unseen ? "" : "  sends something else\n" + differentLines(shown, unseen);
}

constexpr std::pair<char const*, std::string (*)(Edited const&)> Checks[] = {
    {"redrawn", checkRedrawn}, {"opened again", checkReopened}, {"recovered", checkRecovered},
    {"copied", checkCopied},   {"pasted", checkPasted},         {"undone", checkUndone},
    {"sent", checkSent}};

// Empty when all is well, else behind the name of the check.
std::string faultsOf(Lines const& cells, Lines const& steps, int width)
{
    // What the first Paste brings.
    test::runNotebookSteps(
        *test::makeNotebook(R"(Cell[TextData[{"copied ", StyleBox["words", Bold]}], "Text"])"),
        "Down Shift-End !Copy");
    const LiveOwner<Notebook> notebook = test::makeNotebook(joined(cells, ", "));
    notebook->setOwnStyle(SetCellStyleBool(notebook->ownStyle(), StyleOption::ShowCursorTracker, false));
    const Look start = lookOf(*notebook, width);
    SelectNotebookStart(*notebook);
    std::string redrawn;
    {
        Shown shown(*notebook, width);
        for (std::string const& step : steps) {
            Cell const* const clicked =
                step.front() == '@' ? notebook->cells.at(std::atoi(step.c_str() + 1) - 1) : nullptr;
            if (!clicked || !clicked->isHidden)
                test::runNotebookSteps(*notebook, step);
            shown.drawChanges();
        }
        SettleComposition();
        shown.drawChanges();
        // Brackets that were just typed flash for a moment.
        if (shown.look().calls.find("\nhighlight ") != std::string::npos) {
            QThread::msleep(400);
            shown.drawChanges();
        }
        const QImage stepByStep = shown.look().picture;
        if (differVisibly(stepByStep, shown.wholeLook().picture))
            redrawn = "  a whole new picture is another one\n";
    }
    test::takeFailedAssertions();
    const Edited edited = {*notebook, width, start, redrawn};
    for (auto const& [name, check] : Checks)
        if (const std::string faults = check(edited); !faults.empty())
            return name + ('\n' + faults);
    return {};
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
        const std::string faults = faultsOf(cells, steps, width);
        if (faults.empty())
            continue;
        const std::string name = faults.substr(0, faults.find('\n') + 1);
        leaveOut(steps, [&](Lines const& fewer) { return faultsOf(cells, fewer, width).starts_with(name); });
        leaveOut(cells, [&](Lines const& fewer) { return faultsOf(fewer, steps, width).starts_with(name); });
        ADD_FAILURE() << "seed " << seed << ", width " << width << "\n: " << joined(cells, ", ") << '\n'
                      << joined(steps, " ") << '\n'
                      << faultsOf(cells, steps, width);
    }
    SetAssertionReporter(nullptr);
}

}
