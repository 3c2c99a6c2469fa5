#include "Cells/Typeset/ControlClicks.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/KeyEventTranslation.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <QCoreApplication>

namespace {

// The titles, with a sign before those that are marked.
std::string shown(CommandOrOption list, DesktopWindow* window)
{
    std::string text;
    for (MenuListItem const& item : GetMenuListItems(list, window))
        text += (item.isMarked ? "*" : "") + ToUTF8(item.title.view()) + "|";
    return text;
}

}

TEST(NotebookMenus, OfferStylesTagsAndWindows)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell["a", "Section", CellTags -> "first"], Cell["b", "Text", CellTags -> {"second", "first"}])");
    notebook->name = "Mine";
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    SelectGap(*notebook, *notebook->cells.first(), NotebookSelection::OnCell);

    const std::string styles = shown(CommandOrOption::Style, window.get());
    EXPECT_NE(styles.find("|*Section|"), styles.npos) << styles;
    EXPECT_NE(styles.find("|Text|"), styles.npos) << styles;
    EXPECT_NE(styles.find("||"), styles.npos) << "separators";
    for (MenuListItem const& item : GetMenuListItems(CommandOrOption::Style, window.get()))
        if (item.title.view() == u"Text")
            RunCommand(window.get(), item.record);
    EXPECT_STREQ(notebook->cells.first()->styleName, "Text");

    EXPECT_EQ(shown(CommandOrOption::SelectCellsWithTag, window.get()), "first|second|");

    EXPECT_EQ(shown(CommandOrOption::CopySpecial, window.get()),
              "Plain Text|Input Text|Cell Expression|Notebook Expression|Rich Text|PDF|EPS|SVG|");
    for (MenuListItem const& item : GetMenuListItems(CommandOrOption::CopySpecial, window.get()))
        EXPECT_TRUE(item.title.view() != u"Cell Expression" ||
                    (item.isEnabled && RunCommand(window.get(), item.record)));
    EXPECT_TRUE(GetSystemClipboard().data(ExchangeFormat::Text).value_or("").starts_with("Cell["));

    AddAttachedWindow(1, "A plot", "Java", "w", false);
    const std::string windows = shown(CommandOrOption::SelectNotebookWindow, window.get());
    EXPECT_EQ(windows, "A plot|*" + ToUTF8(window->getTitle().view()) + "|");
    EXPECT_EQ(shown(CommandOrOption::MenuListPackageWindows, window.get()), "");
    RemoveAttachedWindowsOfKernel(1);
}

TEST(NotebookMenus, TellWindowsOfTheSameNameApart)
{
    std::vector<LiveOwner<Notebook>> notebooks;
    std::vector<CountedRef<NotebookWindow>> windows;
    for (char const* const path : {"/ann/01.nb", "/bob/01.nb", "/bob/02.nb"}) {
        notebooks.push_back(test::makeNotebook(R"(Cell["a", "Text"])"));
        notebooks.back()->filePath = path;
        windows.push_back(CountedRef<NotebookWindow>::make(*notebooks.back()));
        windows.back()->setVisible(true);
    }
    EXPECT_EQ(shown(CommandOrOption::SelectNotebookWindow, windows.back().get()),
              "/ann/01.nb|/bob/01.nb|*02.nb|");
}

TEST(NotebookMenus, LeadToPalettesAndBack)
{
    const LiveOwner<Notebook>
        document = test::makeNotebook(R"(Cell["a", "Text"])"),
        palette = test::makeNotebook(
            R"(Cell["Tools", "Text"], Cell[BoxData[ButtonBox["p"]], "Input"], )"
            R"(Cell[BoxData[RowBox[{InputFieldBox["5", Number], ButtonBox["q"]}]], "Output"])");
    SetOptionInScope(*palette, OptionScope::NotebookDefault, CommandOrOption::WindowClickSelect,
                     ParseStringToExpr("False").get());
    SetOptionInScope(*palette, OptionScope::NotebookDefault, CommandOrOption::Editable,
                     ParseStringToExpr("False").get());
    SetOptionInScope(*palette, OptionScope::NotebookDefault, CommandOrOption::WindowFrame,
                     MakeStringExpr("Palette").get());
    DeselectAll(*palette);
    const CountedRef<NotebookWindow> tools = CountedRef<NotebookWindow>::make(*palette),
                                     window = CountedRef<NotebookWindow>::make(*document);
    tools->setVisible(true);
    window->setVisible(true);
    window->select();
    // Windows hear by and by of having the keyboard or not.
    const auto settle = [] { QCoreApplication::processEvents(QEventLoop::AllEvents, 1000); };
    const auto next = [&] {
        settle();
        RunCommand(nullptr,
                   {.command = CommandOrOption::SelectNotebookWindow, .argument = MakeSymbolExpr("Next")});
        settle();
        return GetFocusWindow();
    };
    EXPECT_EQ(next(), tools.get());
    EXPECT_TRUE(IsControlSelected(*palette)) << "what the next key presses";
    std::string reached;
    for (int i = 0; i < 4; ++i) {
        DesktopEvent event = KeyPress("Tab");
        tools->view().handleEvent(event);
        reached += std::to_string(palette->cells.indexOf(*palette->selection.anchorCell)) + ":" +
                   std::to_string(palette->selection.content->range().start) + " ";
    }
    EXPECT_EQ(reached, "2:1 2:6 1:0 2:1 ");
    EXPECT_EQ(next(), window.get());
    EXPECT_EQ(next(), tools.get());
    DesktopEvent click(EventKind::MouseDown), alt(EventKind::ModifiersChanged);
    tools->view().handleEvent(click);
    DeselectAll(*palette);
    tools->view().handleEvent(alt);
    settle();
    EXPECT_EQ(GetFocusWindow(), window.get()) << "whose menu the next key opens";
}

TEST(NotebookMenus, OfferFormulasForTextsOfGraphicsAndNotForShapes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GraphicsBox[{DiskBox[{20, 50}, 10], InsetBox["f", {100, 50}]},
        ImageSize -> {200, 100}, PlotRange -> {{0, 200}, {0, 100}}]], "Input"])");
    const auto isOffered = [&](CommandOrOption command) { return CanRunCommand({{command}, {}, *notebook}); };
    ASSERT_EQ(test::runNotebookSteps(*notebook, "@1:85,57 @1:85,57"), "");
    EXPECT_FALSE(isOffered(CommandOrOption::Fraction));
    EXPECT_FALSE(isOffered(CommandOrOption::CellParenthesize));
    EXPECT_TRUE(isOffered(CommandOrOption::NudgeLeft));
    ASSERT_EQ(test::runNotebookSteps(*notebook, "@1:165,57"), "");
    EXPECT_TRUE(isOffered(CommandOrOption::Fraction));
    EXPECT_TRUE(isOffered(CommandOrOption::CellParenthesize));
}

// On the projector, too.
TEST(StyleSheets, HideTheSolutionsOfExercisesOnSlidesAsInNotes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[CellGroupData[{Cell["a", "Exercise"], Cell["b", "Solution"]}, Closed]], Cell["c", "Exercise"])");
    for (char const* const sheet : {"Textbook.nb", "Slides.nb"}) {
        CellListEdit(*notebook).setStyleDefinitions(MakeStringExpr(sheet));
        EXPECT_TRUE(notebook->cells.at(1)->isHidden) << sheet;
        EXPECT_FALSE(notebook->cells.at(2)->isHidden) << sheet;
    }
}

TEST(NotebookMenus, GiveANotebookItsStyleSheetEnvironmentAndLanguage)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Section"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    const auto choose = [&](CommandOrOption list, std::u16string_view title) {
        for (MenuListItem const& item : GetMenuListItems(list, window.get()))
            if (item.title.view() == title)
                RunCommand(window.get(), item.record);
    };
    const auto size = [&] { return GetCellStylePoint(notebook->style(), StyleOption::WindowSize); };
    window->sizeTo(400 * FixCoordsPerPoint, 300 * FixCoordsPerPoint);
    window->recordPlace({.forceSize = true});
    SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::WindowToolbars,
                     ParseStringToExpr("{\"EditBar\"}").get());
    window->view().update();
    const Point before = size();
    const Rect place = window->globalContentBounds();

    EXPECT_EQ(shown(CommandOrOption::StyleDefinitions, window.get()),
              "*Default|Notepad|Package|Slides|Textbook|");
    choose(CommandOrOption::StyleDefinitions, u"Slides");
    EXPECT_EQ(shown(CommandOrOption::StyleDefinitions, window.get()),
              "Default|Notepad|Package|*Slides|Textbook|");
    EXPECT_NE(WriteNotebookText(*notebook).find("StyleDefinitions->\"Slides.nb\""), std::string::npos);
    EXPECT_NE(size(), before) << "slides fill the screen";
    window->view().update();
    EXPECT_EQ(window->globalContentBounds(), GetMainScreenBounds());
    choose(CommandOrOption::StyleDefinitions, u"Default");
    EXPECT_NE(size().x, OptionCode::FullSize);
    window->view().update();
    EXPECT_EQ(window->globalContentBounds(), place);

    // One with styles of its own has that sheet in part, until it is chosen once more.
    notebook->setStyleDefinitions(
        ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
        Cell[StyleData["Text"], FontSize -> 9]}])")
            .get());
    EXPECT_TRUE(shown(CommandOrOption::StyleDefinitions, window.get()).starts_with("\u2013 Default|"));
    choose(CommandOrOption::StyleDefinitions, u"\u2013 Default");
    EXPECT_TRUE(shown(CommandOrOption::StyleDefinitions, window.get()).starts_with("*Default|"));

    EXPECT_EQ(shown(CommandOrOption::ScreenStyleEnvironment, window.get()),
              "*Working|Presentation|Printout|");
    choose(CommandOrOption::ScreenStyleEnvironment, u"Presentation");
    EXPECT_EQ(shown(CommandOrOption::ScreenStyleEnvironment, window.get()),
              "Working|*Presentation|Printout|");
    choose(CommandOrOption::ScreenStyleEnvironment, u"Working");
    EXPECT_EQ(shown(CommandOrOption::ScreenStyleEnvironment, window.get()),
              "*Working|Presentation|Printout|");

    // Other dictionaries may be installed.
    const auto offers = [&](std::string const& language) {
        const std::string all = "|" + shown(CommandOrOption::DefaultNaturalLanguage, window.get());
        return all.find("|" + language + "|") != all.npos;
    };
    EXPECT_TRUE(offers("BritishEnglish") && offers("*English"));
    choose(CommandOrOption::DefaultNaturalLanguage, u"BritishEnglish");
    EXPECT_TRUE(offers("*BritishEnglish") && offers("English"));
    const std::string locale = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
    setenv("LC_ALL", "fi_FI.UTF-8", 1); // also without a dictionary
    EXPECT_TRUE(offers("Finnish"));
    setenv("LC_ALL", locale.c_str(), 1);
}
