#include "Notebook/StyleDefinitions.h"

#include "Expressions/MakeExpr.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleSheet.h"
#include "Platform/Commands.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/NotebookScript.h"
#include "Support/SilentDisk.h"
#include "Text/Spelling/Languages.h"

namespace {

FixCoord fontSize(Notebook& notebook)
{
    Cell& cell = *notebook.cells.first();
    return GetFontSize(cell.style()->font) / FixCoordsPerPoint;
}

CellStyle* withFontSize(CellStyle* style, int points)
{
    return CellStyleWithFont(style, SetFontSize(style->font, points * FixCoordsPerPoint));
}

void defineWithFontSize(Notebook& notebook, char const* name, int points)
{
    ChangeNotebookStyles(notebook, {&name, 1},
                         [points](char const*, CellStyle* defined) { return withFontSize(defined, points); });
}

TEST(StyleDefinitions, ComeFromTheSheetThatWasNamedFirst)
{
    const test::TemporaryDirectory folder;
    const std::string below = folder.write("below.nb", R"(Notebook[{Cell[StyleData["Below"]]}])");
    const std::string path = folder / "own.nb";
    folder.write("own.nb", "Notebook[{Cell[StyleData[StyleDefinitions->\"" + below +
                               "\"]], Cell[StyleData[StyleDefinitions->\"" + path +
                               "\"]], Cell[StyleData[\"Own\"]]}]");
    StyleSheet const* const sheet = OpenStyleSheet(path);
    ASSERT_TRUE(sheet);
    EXPECT_TRUE(sheet->definesStyle("Own"));
    EXPECT_FALSE(sheet->definesStyle("Below"));
}

TEST(StyleDefinitions, StayWhileTheirDiskIsSilent)
{
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("own.nb", R"(Notebook[{Cell[StyleData["Own"]]}])");
    StyleSheet const* const sheet = OpenStyleSheet(path);
    ASSERT_TRUE(sheet);
    const std::string other = folder.write("other.nb", R"(Notebook[{Cell[StyleData["Other"]]}])");
    StyleSheet const* const standard = OpenStyleSheet("Default.nb");
    ASSERT_TRUE(standard);
    {
        const test::SilentDisk silent;
        std::filesystem::remove(path); // which nobody can find out
        EXPECT_EQ(OpenStyleSheet(path), sheet);
        EXPECT_EQ(OpenStyleSheet("Default.nb"), standard);
        EXPECT_FALSE(OpenStyleSheet(other)->definesStyle("Other"));
    }
    while (!IsInReach(other)) {
    }
    EXPECT_TRUE(OpenStyleSheet(other)->definesStyle("Other"));
    EXPECT_NE(OpenStyleSheet(path), sheet);
}

TEST(StyleDefinitions, OfANotebookStandOverThoseOfItsSheet)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const FixCoord before = fontSize(*notebook);
    const int weight = GetFontWeight(notebook->cells.first()->style()->font);
    EXPECT_FALSE(CellStyleSetsAny(OwnStyleDefinition(*notebook, "Section")));

    for (const int points : {40, 50}) {
        defineWithFontSize(*notebook, "Section", points);
        EXPECT_TRUE(CellStyleSetsAny(OwnStyleDefinition(*notebook, "Section")));
        EXPECT_EQ(fontSize(*notebook), points);
        EXPECT_EQ(GetFontWeight(notebook->cells.first()->style()->font), weight);
    }

    notebook->changes().undo();
    EXPECT_EQ(fontSize(*notebook), 40);
    notebook->changes().undo();
    EXPECT_EQ(fontSize(*notebook), before);
}

TEST(StyleDefinitions, ThatChangeInASheetReachWhoeverUsesIt)
{
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const FixCoord before = fontSize(*user);
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*sheet, FindStyleSheetFile("Default.nb")));
    Cell* section = sheet->cells.first();
    while (section && WriteCellText(*section).find("StyleData[\"Section\"]") == std::string::npos)
        section = section->node().next;
    ASSERT_TRUE(section);
    CellListEdit(*sheet).setStyle(*section, section->styleName, withFontSize(section->ownStyle(), 44));
    EXPECT_EQ(fontSize(*user), 44);
    sheet->changes().undo();
    EXPECT_EQ(fontSize(*user), before);
}

std::string sheetWithFontSize(int points)
{
    return "Notebook[{Cell[StyleData[StyleDefinitions -> \"Default.nb\"]], Cell[StyleData[\"Section\"], "
           "FontSize -> " +
           std::to_string(points) + "]}]";
}

TEST(StyleDefinitions, AreFoundByTheFolderAndNameOfTheSheet)
{
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("House.nb", sheetWithFontSize(41));
    const ExprRef name = FileNameToExpression(path);
    ASSERT_FALSE(name->isAtom());
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"a\", \"Section\"]");
    notebook->setStyleDefinitions(name.get());
    EXPECT_EQ(fontSize(*notebook), 41);
    EXPECT_EQ(StyleSheetOfNotebook(*notebook), path);

    // What the notebook says itself stands on the sheet, also on another one.
    defineWithFontSize(*notebook, "Text", 30);
    EXPECT_EQ(fontSize(*notebook), 41);
    SetStyleSheetOfNotebook(*notebook, "Default.nb");
    EXPECT_NE(fontSize(*notebook), 41);
    EXPECT_TRUE(CellStyleSetsAny(OwnStyleDefinition(*notebook, "Text")));
    notebook->changes().undo();
    EXPECT_EQ(fontSize(*notebook), 41);

    // Chosen once more, the sheet stands alone.
    EXPECT_TRUE(HasOwnStyleDefinitions(*notebook));
    SetStyleSheetOfNotebook(*notebook, path);
    EXPECT_FALSE(HasOwnStyleDefinitions(*notebook));
    EXPECT_EQ(fontSize(*notebook), 41);
    notebook->changes().undo();
    EXPECT_TRUE(HasOwnStyleDefinitions(*notebook));
}

TEST(StyleDefinitions, FollowTheFileOfTheSheet)
{
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("House.nb", sheetWithFontSize(41));
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    SetStyleSheetOfNotebook(*user, path);
    ASSERT_EQ(fontSize(*user), 41);

    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*sheet, path));
    Cell& section = *sheet->cells.last();
    CellListEdit(*sheet).setStyle(section, section.styleName, withFontSize(section.ownStyle(), 44));
    EXPECT_EQ(fontSize(*user), 44);
    ForgetStyleSheetEdits(path); // the changes are discarded
    EXPECT_EQ(fontSize(*user), 41);

    folder.write("House.nb", sheetWithFontSize(107)); // by somebody else
    const LiveOwner<Notebook> next = test::makeNotebook("Cell[\"a\", \"Section\"]");
    SetStyleSheetOfNotebook(*next, path);
    EXPECT_EQ(fontSize(*next), 107);
    EXPECT_EQ(fontSize(*user), 107);
}

TEST(StyleDefinitions, AreTakenFromWhatIsWholeInADamagedSheet)
{
    test::loadDocuments();
    const std::string whole = sheetWithFontSize(41);
    const test::TemporaryDirectory folder;
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const FixCoord standard = fontSize(*user);
    const auto use = [&](std::string const& name, std::string const& text) {
        SetStyleSheetOfNotebook(*user, folder.write(name, text));
        return fontSize(*user);
    };
    EXPECT_EQ(use("Cut.nb", whole.substr(0, whole.size() - 2)), 41);
    EXPECT_EQ(use("Bracket.nb", R"(Notebook[{Cell[StyleData["Section"], FontSize -> 41],
Cell[StyleData["Text"], FontSize -> 9}])"),
              41);
    EXPECT_EQ(use("Merged.nb", R"(Notebook[{
Cell[StyleData["Section"], FontSize -> 41],
<<<<<<< HEAD
Cell[StyleData["Text"], FontSize -> 9]
=======
Cell[StyleData["Text"], FontSize -> 10]
>>>>>>> design
}])"),
              41);
    EXPECT_EQ(use("Empty.nb", ""), standard);
}

TEST(StyleDefinitions, TravelWithTheNotebooksThatNameTheirSheet)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    folder.write("Base of House.nb", sheetWithFontSize(41));
    folder.write("House.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Base of House.nb"]]}])");
    folder.write("else/own.nb", "Notebook[{}]");
    for (
        std::string const name :
        {R"("House.nb")", R"(FrontEnd`FileName[{$RootDirectory, "gone"}, "House.nb"])",
         R"(Notebook[{Cell[StyleData[StyleDefinitions -> "House.nb"]], Cell[StyleData["Text"], FontSize -> 9]}])"}) {
        const std::string path = folder.write(
            "chapter.nb", R"(Notebook[{Cell["a", "Section"]}, StyleDefinitions -> )" + name + "]");
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*notebook, path));
        EXPECT_EQ(fontSize(*notebook), 41) << name;
        const bool isSilent = std::exchange(NoDialogMode, false);
        EXPECT_TRUE(SaveNotebookToPath(*notebook, folder / "else/chapter.nb"));
        NoDialogMode = isSilent;
        FindStyleSheetsAgain();
        EXPECT_EQ(fontSize(*notebook), 41) << name;
    }
}

// Sheets that the reader does not have, one upon the other, in the order in which they say something.
TEST(StyleDefinitions, ComeWithWhatIsPublished)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    folder.write("book/Base.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "House.nb"]],
        Cell[CellGroupData[{Cell[StyleData["Section"], FontSize -> 40, FontColor -> RGBColor[1, 0, 0]]}]]}])");
    folder.write("book/House.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Base.nb"]],
        Cell[StyleData["Section"], FontSize -> 41]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, folder.write("book/own.nb", R"(Notebook[{Cell["a", "Section"]},
        StyleDefinitions -> "House.nb"])")));
    CellStyle const* const before = notebook->cells.first()->style();
    HoldStyleSheets(*notebook, folder / "book");
    const std::string path = folder / "published.nb";
    ASSERT_TRUE(SaveNotebookCopy(*notebook, path));
    const LiveOwner<Notebook> published = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*published, path));
    EXPECT_EQ(fontSize(*published), 41);
    EXPECT_EQ(published->cells.first()->style()->font, before->font);
}

TEST(StyleDefinitions, StandBesideEachOtherWhateverTheyDefine)
{
    const LiveOwner<Notebook> sheet =
        test::makeNotebook(R"(Cell[StyleData["Section"]], Cell[StyleData["Text"]])");
    SelectBracket(*sheet, *sheet->cells.first());
    test::runNotebookSteps(*sheet, "!FontWeight:\"Bold\"");
    EXPECT_FALSE(sheet->cells.last()->parentCell);
}

TEST(StyleDefinitions, HoldWhileTheyShowAsText)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("House.nb", sheetWithFontSize(41));
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    SetStyleSheetOfNotebook(*user, path);

    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*sheet, path));
    CellListEdit(*sheet).showAsText(*sheet->cells.last(), true);
    EXPECT_EQ(fontSize(*user), 41);
    ASSERT_TRUE(SaveNotebookToPath(*sheet, path));
    ForgetStyleSheetEdits(path);
    EXPECT_EQ(fontSize(*user), 41);
}

TEST(StyleDefinitions, AreFoundWhenTheirSheetComes)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*user);
    const FixCoord standard = fontSize(*user);
    SetStyleSheetOfNotebook(*user, folder / "House.nb");
    EXPECT_EQ(fontSize(*user), standard) << "it has not been sent yet";
    EXPECT_TRUE(PathsOfMissingStyleSheets().contains(folder / "House.nb"));
    RecordError({.text = "the user knows"});
    Clipboard copied;
    copied.setCells({user->cells.first()});
    EXPECT_EQ(fontSize(copied.notebook()), standard);
    EXPECT_EQ(GetLastError().text, "the user knows");
    folder.write("House.nb", sheetWithFontSize(41));
    FindStyleSheetsAgain();
    EXPECT_EQ(fontSize(*user), 41);
}

TEST(StyleDefinitions, ForTheScreenHoldOnADarkOneToo)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"a\", \"Section\"]");
    notebook->setStyleDefinitions(
        ParseStringToExpr("Notebook[{Cell[StyleData[\"Section\", \"Working\"], FontSize -> 33]}]").get());
    notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::ScreenStyleEnvironment,
                                           MakeStringExpr("Dark").get(), true));
    EXPECT_EQ(fontSize(*notebook), 33);
}

// The base says how pages, texts and windows look, and has a style that is in no other sheet.
struct SheetOnAnother
{
    SheetOnAnother()
    {
        test::loadDocuments();
        folder.write("House.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
            Cell[StyleData["Notebook"], ShowCellBracket -> False, PrintingStartingPageNumber -> 7],
            Cell[StyleData["Remark"], FontSize -> 41], Cell[StyleData["Section"], FontSize -> 42]}])");
        path = folder.write("House-de.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "House.nb"]],
            Cell[StyleData["Remark"], FontWeight -> "Bold"]}])");
        EXPECT_TRUE(ReadNotebookFile(*sheet, path));
    }
    int firstPage() const
    {
        return GetCellStyleInteger(DocumentStyle(*sheet), StyleOption::PrintingStartingPageNumber);
    }
    FixCoord remark() const
    {
        const CellScope shown(*sheet->cells.last());
        return GetFontSize(sheet->cells.last()->style()->font) / FixCoordsPerPoint;
    }

    const test::TemporaryDirectory folder;
    std::string path;
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
};

TEST(StyleDefinitions, ShowOnThoseThatTheyStandOn)
{
    const SheetOnAnother opened;
    Notebook& sheet = *opened.sheet;
    EXPECT_EQ(opened.remark(), 41);
    EXPECT_EQ(opened.firstPage(), 7);
    EXPECT_TRUE(GetCellStyleBool(sheet.style(), StyleOption::ShowCellBracket)) << "to select them";

    test::runNotebookSteps(sheet, "!SelectAll !Clear");
    sheet.changes().undo();
    EXPECT_EQ(opened.remark(), 41);

    EXPECT_EQ(StyleSheetOfNotebook(sheet), "House.nb");
    SetStyleSheetOfNotebook(sheet, "Default.nb");
    EXPECT_NE(opened.remark(), 41);
    EXPECT_NE(opened.firstPage(), 7);
    EXPECT_EQ(SheetsBelow(sheet), std::vector<std::string>{"Default.nb"});
    sheet.changes().undo();
    EXPECT_EQ(opened.remark(), 41);
}

// Only another one that the base knows looks as that says.
TEST(StyleDefinitions, LookTheSameByANewName)
{
    const SheetOnAnother opened;
    Notebook& sheet = *opened.sheet;
    for (auto const& [name, size] : {std::pair("Aside", 41), std::pair("Section", 42)}) {
        const LiveRef<Cell> remark = *sheet.cells.last();
        SelectCells(sheet, std::span(&remark, 1));
        test::runNotebookSteps(sheet, "!Style:\"" + std::string(name) + '"');
        EXPECT_EQ(opened.remark(), size) << name;
        const std::string text = WriteCellText(*sheet.cells.last());
        EXPECT_NE(text.find("FontWeight->\"Bold\""), text.npos) << text;
        EXPECT_EQ(text.find("FontSize") == text.npos, size == 42) << text;
        sheet.changes().undo();
    }
}

TEST(StyleDefinitions, SayInWhichLanguageNotebooksAre)
{
    const SheetOnAnother opened;
    const LiveOwner<Notebook> user = test::makeNotebook(R"(Cell["a", "Text"])");
    SetStyleSheetOfNotebook(*user, opened.path);
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*opened.sheet);
    const auto language = [&] {
        std::string names = GetTextLanguage(user->cells.first()->style()).name;
        for (MenuListItem const& item :
             GetMenuListItems(CommandOrOption::DefaultNaturalLanguage, window.get()))
            if (item.isMarked)
                names += " " + ToUTF8(item.title.view());
        return names;
    };
    EXPECT_EQ(language(), "English English");
    for (MenuListItem const& item : GetMenuListItems(CommandOrOption::DefaultNaturalLanguage, window.get()))
        if (item.title.view() == u"BritishEnglish")
            RunCommand(window.get(), item.record);
    EXPECT_EQ(language(), "BritishEnglish BritishEnglish");
    opened.sheet->changes().undo();
    EXPECT_EQ(language(), "English English");
}

}
