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
#include "Platform/Exchange/MacDrag.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <QCoreApplication>

namespace {

// The titles, with a sign before those that are marked.
std::string shown(NMenuCommand list, MacWindow* window)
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
    const FERef<NotebookWindow> window = FERef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    NoteSelectGap(*notebook, *notebook->cells.first(), NoteSelection::OnCell);

    const std::string styles = shown(NMenuCommand::Style, window.get());
    EXPECT_NE(styles.find("|*Section|"), styles.npos) << styles;
    EXPECT_NE(styles.find("|Text|"), styles.npos) << styles;
    EXPECT_NE(styles.find("||"), styles.npos) << "separators";
    for (MenuListItem const& item : GetMenuListItems(NMenuCommand::Style, window.get()))
        if (item.title.view() == u"Text")
            DoMenuCommand(window.get(), item.record);
    EXPECT_STREQ(notebook->cells.first()->styleName, "Text");

    EXPECT_EQ(shown(NMenuCommand::SelectCellsWithTag, window.get()), "first|second|");

    EXPECT_EQ(shown(NMenuCommand::CopySpecial, window.get()),
              "Plain Text|Input Text|Cell Expression|Notebook Expression|Rich Text|PDF|EPS|SVG|");
    for (MenuListItem const& item : GetMenuListItems(NMenuCommand::CopySpecial, window.get()))
        EXPECT_TRUE(item.title.view() != u"Cell Expression" ||
                    (item.isEnabled && DoMenuCommand(window.get(), item.record)));
    EXPECT_TRUE(GetSystemScrap().data(Flavor::Text).value_or("").starts_with("Cell["));

    AddAttachedWindow(1, "A plot", "Java", "w", false);
    const std::string windows = shown(NMenuCommand::SelectNotebookWindow, window.get());
    EXPECT_EQ(windows, "A plot|*" + ToUTF8(window->getTitle().view()) + "|");
    EXPECT_EQ(shown(NMenuCommand::MenuListPackageWindows, window.get()), "");
    RemoveAttachedWindowsOfKernel(1);
}

TEST(NotebookMenus, TellWindowsOfTheSameNameApart)
{
    std::vector<LiveOwner<Notebook>> notebooks;
    std::vector<FERef<NotebookWindow>> windows;
    for (char const* const path : {"/ann/01.nb", "/bob/01.nb", "/bob/02.nb"}) {
        notebooks.push_back(test::makeNotebook(R"(Cell["a", "Text"])"));
        notebooks.back()->filePath = path;
        windows.push_back(FERef<NotebookWindow>::make(*notebooks.back()));
        windows.back()->setVisible(true);
    }
    EXPECT_EQ(shown(NMenuCommand::SelectNotebookWindow, windows.back().get()),
              "/ann/01.nb|/bob/01.nb|*02.nb|");
}

TEST(NotebookMenus, LeadToPalettesAndBack)
{
    const LiveOwner<Notebook>
        document = test::makeNotebook(R"(Cell["a", "Text"])"),
        palette = test::makeNotebook(
            R"(Cell["Tools", "Text"], Cell[BoxData[ButtonBox["p"]], "Input"], )"
            R"(Cell[BoxData[RowBox[{InputFieldBox["5", Number], ButtonBox["q"]}]], "Output"])");
    SetOptionInScope(*palette, OptionScope::NotebookDefault, NMenuCommand::WindowClickSelect,
                     ParseStringToExpr("False").get());
    SetOptionInScope(*palette, OptionScope::NotebookDefault, NMenuCommand::Editable,
                     ParseStringToExpr("False").get());
    SetOptionInScope(*palette, OptionScope::NotebookDefault, NMenuCommand::WindowFrame,
                     MakeStringExpr("Palette").get());
    NoteDeselect(*palette);
    const FERef<NotebookWindow> tools = FERef<NotebookWindow>::make(*palette),
                                window = FERef<NotebookWindow>::make(*document);
    tools->setVisible(true);
    window->setVisible(true);
    window->select();
    // Windows hear by and by of having the keyboard or not.
    const auto settle = [] { QCoreApplication::processEvents(QEventLoop::AllEvents, 1000); };
    const auto next = [&] {
        settle();
        DoMenuCommand(nullptr,
                      {.command = NMenuCommand::SelectNotebookWindow, .argument = MakeSymbolExpr("Next")});
        settle();
        return GetFocusMacWindow();
    };
    EXPECT_EQ(next(), tools.get());
    EXPECT_TRUE(IsControlSelected(*palette)) << "what the next key presses";
    std::string reached;
    for (int i = 0; i < 4; ++i) {
        MacEvent event = KeyPress("Tab");
        tools->view().handleEvent(event);
        reached += std::to_string(palette->cells.indexOf(*palette->selection.theCell)) + ":" +
                   std::to_string(palette->selection.content->range().start) + " ";
    }
    EXPECT_EQ(reached, "2:1 2:6 1:0 2:1 ");
    EXPECT_EQ(next(), window.get());
    EXPECT_EQ(next(), tools.get());
    MacEvent click(EventKind::MouseDown), alt(EventKind::ModifiersChanged);
    tools->view().handleEvent(click);
    NoteDeselect(*palette);
    tools->view().handleEvent(alt);
    settle();
    EXPECT_EQ(GetFocusMacWindow(), window.get()) << "whose menu the next key opens";
}

TEST(NotebookMenus, OfferFormulasForTextsOfGraphicsAndNotForShapes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GraphicsBox[{DiskBox[{20, 50}, 10], InsetBox["f", {100, 50}]},
        ImageSize -> {200, 100}, PlotRange -> {{0, 200}, {0, 100}}]], "Input"])");
    const auto isOffered = [&](NMenuCommand command) { return CanRunCommand({{command}, {}, *notebook}); };
    ASSERT_EQ(test::runNotebookSteps(*notebook, "@1:85,57 @1:85,57"), "");
    EXPECT_FALSE(isOffered(NMenuCommand::Fraction));
    EXPECT_FALSE(isOffered(NMenuCommand::CellParenthesize));
    EXPECT_TRUE(isOffered(NMenuCommand::NudgeLeft));
    ASSERT_EQ(test::runNotebookSteps(*notebook, "@1:165,57"), "");
    EXPECT_TRUE(isOffered(NMenuCommand::Fraction));
    EXPECT_TRUE(isOffered(NMenuCommand::CellParenthesize));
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
    const FERef<NotebookWindow> window = FERef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    const auto choose = [&](NMenuCommand list, std::u16string_view title) {
        for (MenuListItem const& item : GetMenuListItems(list, window.get()))
            if (item.title.view() == title)
                DoMenuCommand(window.get(), item.record);
    };
    const auto size = [&] { return GetCellStylePoint(notebook->style(), CellStyleCommand::WindowSize); };
    window->sizeTo(400 * FixCoordsPerPoint, 300 * FixCoordsPerPoint);
    window->recordPlace({.forceSize = true});
    SetOptionInScope(*notebook, OptionScope::NotebookDefault, NMenuCommand::WindowToolbars,
                     ParseStringToExpr("{\"EditBar\"}").get());
    window->view().update();
    const NPoint before = size();
    const NRect place = window->globalContentBounds();

    EXPECT_EQ(shown(NMenuCommand::StyleDefinitions, window.get()),
              "*Default|Notepad|Package|Slides|Textbook|");
    choose(NMenuCommand::StyleDefinitions, u"Slides");
    EXPECT_EQ(shown(NMenuCommand::StyleDefinitions, window.get()),
              "Default|Notepad|Package|*Slides|Textbook|");
    EXPECT_NE(WriteNotebookText(*notebook).find("StyleDefinitions->\"Slides.nb\""), std::string::npos);
    EXPECT_NE(size(), before) << "slides fill the screen";
    window->view().update();
    EXPECT_EQ(window->globalContentBounds(), GetMainScreenBounds(true));
    choose(NMenuCommand::StyleDefinitions, u"Default");
    EXPECT_NE(size().x, OptionCode::FullSize);
    window->view().update();
    EXPECT_EQ(window->globalContentBounds(), place);

    // One with styles of its own has that sheet in part, until it is chosen once more.
    notebook->setStyleDefinitions(
        ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
        Cell[StyleData["Text"], FontSize -> 9]}])")
            .get());
    EXPECT_TRUE(shown(NMenuCommand::StyleDefinitions, window.get()).starts_with("\u2013 Default|"));
    choose(NMenuCommand::StyleDefinitions, u"\u2013 Default");
    EXPECT_TRUE(shown(NMenuCommand::StyleDefinitions, window.get()).starts_with("*Default|"));

    EXPECT_EQ(shown(NMenuCommand::ScreenStyleEnvironment, window.get()), "*Working|Presentation|Printout|");
    choose(NMenuCommand::ScreenStyleEnvironment, u"Presentation");
    EXPECT_EQ(shown(NMenuCommand::ScreenStyleEnvironment, window.get()), "Working|*Presentation|Printout|");
    choose(NMenuCommand::ScreenStyleEnvironment, u"Working");
    EXPECT_EQ(shown(NMenuCommand::ScreenStyleEnvironment, window.get()), "*Working|Presentation|Printout|");

    EXPECT_EQ(shown(NMenuCommand::DefaultNaturalLanguage, window.get()), "BritishEnglish|*English|");
    choose(NMenuCommand::DefaultNaturalLanguage, u"BritishEnglish");
    EXPECT_EQ(shown(NMenuCommand::DefaultNaturalLanguage, window.get()), "*BritishEnglish|English|");
    const std::string locale = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "";
    setenv("LC_ALL", "fi_FI.UTF-8", 1); // also without a dictionary
    EXPECT_EQ(shown(NMenuCommand::DefaultNaturalLanguage, window.get()), "*BritishEnglish|English|Finnish|");
    setenv("LC_ALL", locale.c_str(), 1);
}
