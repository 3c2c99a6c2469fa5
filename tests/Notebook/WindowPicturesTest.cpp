// Whatever somebody does in a window, only what has changed is laid out and drawn again. What shows then has
// to be what shows when all of it is done anew.
#include "Boxes/NoKernels.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/DrawingSurface.h"
#include "Expressions/ParseExpr.h"
#include "Notebook/RandomNotebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"

#include <cstring>
#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QImage>
#include <QStyleHints>

namespace {

struct Setting
{
    CommandOrOption option;
    char const* value;
};
constexpr Setting Settings[] = {
    {CommandOrOption::WindowToolbars, "{}"},
    {CommandOrOption::WindowToolbars, "{\"RulerBar\"}"},
    {CommandOrOption::WindowElements, "{\"VerticalScrollBar\"}"},
    {CommandOrOption::WindowElements, "{\"VerticalScrollBar\", \"HorizontalScrollBar\", \"StatusArea\"}"},
    {CommandOrOption::Magnification, "0.75"},
    {CommandOrOption::Magnification, "1"},
    {CommandOrOption::Magnification, "1.1"},
    {CommandOrOption::Magnification, "2"},
    {CommandOrOption::DockedCells, "{}"},
    {CommandOrOption::DockedCells, "{Cell[\"Docked text that wraps in a narrow window\", \"Title\"]}"},
    {CommandOrOption::DockedCells, "{Cell[\"Dark\", \"Text\", Background->GrayLevel[0.2]]}"},
    {CommandOrOption::ShowPageBreaks, "True"},
    {CommandOrOption::ShowPageBreaks, "False"},
    {CommandOrOption::Background, "RGBColor[1, 1, 0.8]"},
    {CommandOrOption::Background, "None"},
    {CommandOrOption::ShowCellBracket, "False"},
    {CommandOrOption::ShowCellBracket, "True"},
    {CommandOrOption::PageWidth, "300"},
    {CommandOrOption::PageWidth, "WindowWidth"},
};

constexpr char const* Looks[] = {
    "!FontSize:24",       "!FontColor:RGBColor[1,0,0]", "!Background:RGBColor[0.5,1,0.5]",
    "!CellFrame:True",    "!CellFrame:False",           "!ShowCellLabel:False",
    "!ShowCellTags:True", "!TextAlignment:Right",       "!CellMargins:{{100,10},{20,20}}",
};

QImage picture(NotebookWindow& window)
{
    constexpr int turns = 3; // of the loop, until all have heard of each other
    for (int turn = 0; turn < turns; ++turn) {
        window.view().update();
        QGuiApplication::processEvents();
    }
    window.drawNow();
    window.surface()->flush();
    return window.surface()->image()->copy();
}

QImage drawnAnew(NotebookWindow& window)
{
    window.invalidate(window.contentBounds());
    return picture(window);
}

class UserAtWindow
{
public:
    explicit UserAtWindow(unsigned seed)
        : user(seed, test::RandomNotebook::Window::Always), window(*user.window)
    {
        QGuiApplication::styleHints()->setCursorFlashTime(0); // the caret shows all the time
        user.notebook->setOwnStyle(
            SetCellStyleBool(user.notebook->ownStyle(), StyleOption::ShowCursorTracker, false));
        window.setVisible(true);
    }
    ~UserAtWindow() { window.setVisible(false); }

    std::string step()
    {
        switch (user.below(8)) {
        case 0: {
            const auto length = [this] { return FixCoord(200 + user.below(600)) * FixCoordsPerPoint; };
            const Point size{length(), length()};
            window.sizeTo(size.x, size.y);
            return "size " + std::to_string(size.x) + "," + std::to_string(size.y);
        }
        case 1: {
            const FixCoord distance = (FixCoord(user.below(400)) - 200) * FixCoordsPerPoint;
            window.view().scrollBy(distance);
            return "scroll by " + std::to_string(distance);
        }
        case 2: {
            Setting const& setting = Settings[user.below(std::size(Settings))];
            SetOptionInScope(*user.notebook, OptionScope::NotebookDefault, setting.option,
                             ParseStringToExpr(setting.value).get());
            return std::string(CommandName(setting.option)) + " -> " + setting.value;
        }
        case 3:
        case 4:
            return user.click();
        default: {
            const std::string step = user.below(4) == 0 ? Looks[user.below(std::size(Looks))] : user.step();
            test::runNotebookSteps(*user.notebook, step);
            return step;
        }
        }
    }

    QImage laidOutAnew()
    {
        user.notebook->raiseGeneration();
        for (Cell& cell : user.notebook->cells)
            FormatCellAnew(cell);
        return drawnAnew(window);
    }

    test::RandomNotebook user;
    NotebookWindow& window;
};

// Where they differ; nothing for what nobody sees.
QRect difference(QImage const& a, QImage const& b)
{
    constexpr int visible = 24;
    if (a.size() != b.size())
        return a.rect() | b.rect();
    QRect changed;
    for (int y = 0; y < a.height(); ++y) {
        auto const* const one = reinterpret_cast<QRgb const*>(a.constScanLine(y));
        auto const* const other = reinterpret_cast<QRgb const*>(b.constScanLine(y));
        if (std::memcmp(one, other, std::size_t(a.bytesPerLine())) == 0)
            continue;
        for (int x = 0; x < a.width(); ++x)
            for (const int shift : {0, 8, 16})
                if (std::abs(int(one[x] >> shift & 0xFF) - int(other[x] >> shift & 0xFF)) > visible)
                    changed |= QRect(x, y, 1, 1);
    }
    return changed;
}

// PICTURES=folder keeps both.
void expectSame(QImage const& shown, QImage const& anew, std::string const& how)
{
    const QRect changed = difference(shown, anew);
    if (changed.isNull())
        return;
    if (char const* const folder = std::getenv("PICTURES")) {
        shown.save(QString::fromUtf8(folder) + "/shown.png");
        anew.save(QString::fromUtf8(folder) + "/anew.png");
    }
    FAIL() << how << " it differs in " << changed.width() << " by " << changed.height() << " pixels at "
           << changed.x() << ',' << changed.y();
}

}

// Other screens: QT_SCALE_FACTOR=1.25
TEST(WindowPictures, AreWhatDrawingAllAnewGives)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 12);
    for (unsigned seed = start; seed < end; ++seed) {
        UserAtWindow user(seed);
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + test::cellsText(*user.user.notebook);
        for (int count = 0; count < 25; ++count) {
            trace += user.step() + "\n";
            SCOPED_TRACE(trace);
            const QImage shown = picture(user.window), drawn = drawnAnew(user.window);
            ASSERT_NO_FATAL_FAILURE(expectSame(shown, drawn, "drawn anew"));
            ASSERT_NO_FATAL_FAILURE(expectSame(drawn, user.laidOutAnew(), "laid out anew"));
        }
    }
}

TEST(WindowPictures, ShowAllThatUndoBringsBackAfterAZoom)
{
    for (char const* const zoom : {"!Magnification:0.5", "!Magnification:2"}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell[BoxData[RowBox[{"a", "+", "b"}]], "Input"])");
        const auto window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        DeselectAll(*notebook);
        const QImage before = drawnAnew(*window);
        for (char const* const step : {zoom, "@1 !MoveCellEnd", "\"+c\"", "!Magnification:1", "!Undo"}) {
            test::runNotebookSteps(*notebook, step);
            picture(*window);
        }
        DeselectAll(*notebook);
        expectSame(before, picture(*window), zoom);
        window->setVisible(false);
    }
}

TEST(WindowPictures, KeepNoMarksOfWhatReachesOutOfItsGraphic)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[GraphicsBox[RectangleBox[{0.3, -0.4}, {0.7, 0.4}], "
                           "PlotRange->{{0, 1}, {0, 1}}, ImageSize->{200, 200}]], \"Text\"]");
    const auto window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    for (char const* const step : {"@1:110,10", "@1:160,170", "Escape", "Escape"}) {
        test::runNotebookSteps(*notebook, step);
        const QImage shown = picture(*window);
        expectSame(shown, drawnAnew(*window), step);
    }
    window->setVisible(false);
}

TEST(WindowPictures, KeepNothingOfWhatShowedUntilAValueCame)
{
    struct SlowKernel final : NoKernels
    {
        explicit SlowKernel(std::function<void()> giveValue) : giveValue(std::move(giveValue))
        {
            SetEvaluationServices(this);
        }
        ~SlowKernel() override { SetEvaluationServices(nullptr); }
        bool awaitValues(Cell&) const override
        {
            const std::function<void()> give = std::exchange(giveValue, nullptr);
            if (give)
                give();
            return give != nullptr;
        }
        mutable std::function<void()> giveValue;
    };
    for (const bool isDrawnMeanwhile : {false, true}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["Words", "Text"], Cell["Below", "Text"])");
        const auto window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        drawnAnew(*window);

        Cell& cell = *notebook->cells.first();
        const auto setMargins = [&, first = GetCellStyleRect(cell.style(), StyleOption::CellMargins)](
                                    FixCoord left, FixCoord bottom) {
            const Rect margins{first.left + left, first.top, first.right, first.bottom + bottom};
            SetOwnCellStyle(cell, SetCellStyleRect(cell.ownStyle(), StyleOption::CellMargins, margins));
        };
        constexpr FixCoord some = 50 * FixCoordsPerPoint;
        const SlowKernel kernel([&] {
            if (isDrawnMeanwhile) {
                window->invalidate(window->contentBounds());
                window->drawNow();
            }
            setMargins(some, 0);
        });
        setMargins(0, some);
        if (!isDrawnMeanwhile)
            ValidateCell(cell); // then the window finds it laid out
        const QImage shown = picture(*window);
        expectSame(shown, drawnAnew(*window), isDrawnMeanwhile ? "drawn meanwhile" : "drawn later");
        window->setVisible(false);
    }
}

TEST(WindowPictures, KeepTheDotsOfLettersThatReachIntoTheCellAbove)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["Jugs", "Title"], Cell["\:00c4rger", "Subtitle"], Cell["Words", "Text"])");
    const auto window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    drawnAnew(*window);
    for (Cell& cell : notebook->cells) {
        notebook->invalidate(cell, CellBounds(cell));
        const QImage shown = picture(*window);
        expectSame(shown, drawnAnew(*window), cell.styleName);
    }
    window->setVisible(false);
}
