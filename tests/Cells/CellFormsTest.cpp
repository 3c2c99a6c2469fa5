// Cells become pictures of themselves or show one, and boxes in them are styled from outside.
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/MakeExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/PendingTasks.h"
#include "Platform/UserInterrupt.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view Formula =
    "Cell[BoxData[RowBox[{\"a\", \"+\", \"bc\"}]], \"Input\", CellTags->\"t\"]";

std::string contentOf(Notebook& notebook)
{
    WritingOptions options;
    options.lineWidth = -1;
    return WriteCellText(*notebook.cells.first(), options);
}

}

TEST(CellForms, BecomePicturesOfTheSameSize)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    Cell& formula = *notebook->cells.first();
    LayoutCell(formula);
    const FixCoord width = formula.measures.contentWidth, height = formula.measures.contentHeight;
    // Each from the one before.
    for (auto const& [format, type] : {std::pair("PDF", CellType::PDF), std::pair("Bitmap", CellType::Bitmap),
                                       std::pair("PostScript", CellType::PostScript)}) {
        test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:" + std::string(format));
        const std::string written = contentOf(*notebook);
        ASSERT_NE(written.find("GraphicsData["), written.npos) << written.substr(0, 200);
        EXPECT_NE(written.find("CellTags->\"t\""), written.npos);

        const LiveOwner<Notebook> reopened = test::makeNotebook(written);
        Cell& picture = *reopened->cells.first();
        LayoutCell(picture);
        EXPECT_EQ(picture.type, type);
        EXPECT_NEAR(picture.measures.contentWidth, width, FixCoordsPerPoint) << format;
        EXPECT_NEAR(picture.measures.contentHeight, height, FixCoordsPerPoint) << format;
    }
    test::runNotebookSteps(*notebook, "!Undo");
    EXPECT_NE(contentOf(*notebook).find("Bitmap"), std::string::npos);
}

TEST(CellForms, BecomePicturesWhereTheGraphicInThemIsSelected)
{
    constexpr char const* graphic = "GraphicsBox[DiskBox[{0, 0}], ImageSize->100]";
    for (auto const& [content, becomesPicture] :
         {std::pair(std::string(graphic), true),
          std::pair("RowBox[{\"a\", \"+\", " + std::string(graphic) + "}]", false)}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[BoxData[" + content + "], \"Output\"]");
        test::runNotebookSteps(*notebook, "@1 !MoveCellEnd Shift-Left !SelectionConvert:Bitmap");
        EXPECT_EQ(notebook->cells.first()->type == CellType::Bitmap, becomesPicture) << content;
    }
}

TEST(CellForms, BecomeTheSamePicturesOnADarkDesktop)
{
    const auto picturesIn = [](char const* environment, std::string const& format) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[\"Words\", \"Text\"], " + std::string(Formula));
        notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::ScreenStyleEnvironment,
                                               MakeStringExpr(environment).get(), true));
        test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:" + format);
        std::string pictures;
        for (Cell& cell : notebook->cells)
            pictures += WriteCellText(cell);
        return pictures;
    };
    for (std::string const format : {"Bitmap", "QuickTime"}) {
        const std::string pictures = picturesIn("Dark", format);
        EXPECT_NE(pictures.find("GraphicsData["), pictures.npos) << format;
        EXPECT_TRUE(pictures == picturesIn("Working", format)) << format;
    }
}

// Of cells that nobody has read only the text is there. They take another form when somebody reads them, or
// in the next idle passes.
TEST(CellForms, AreTheSameWhoeverHasReadTheCellsBefore)
{
    constexpr std::string_view cells =
        R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "c"]}]], "Input"],
           Cell[BoxData[RowBox[{"some", " ", SqrtBox["x"], " ", "words"}]], "Input", CellTags->"t"],
           Cell["f[a+b, c]", "Text"], Cell[BoxData[SliderBox[0.5]], "Output"], Cell["a", "Text", Foo],
           Cell[TextData[{"Let ", Cell[BoxData[SuperscriptBox["y", "2"]]], " be"}], "Text"])";
    enum class Reader
    {
        Early,
        Late,
        Never
    };
    const auto play = [&](std::vector<std::string> const& commands, Reader reader) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        for (std::string const& command : commands) {
            for (Cell& cell : notebook->cells)
                if (reader == Reader::Early)
                    const CellScope scope(cell);
            test::runNotebookSteps(*notebook, "!SelectAll " + command);
            while (reader == Reader::Late && RunOnePendingTask())
                ;
        }
        WritingOptions options;
        options.copiesStored = false;
        return WriteNotebookText(*notebook, options);
    };
    const std::vector<std::string> cases[] = {
        {"!Style:Subtitle"},
        {"!Style:Subtitle", "!Undo"},
        {"!Style:Input", "!Undo", "!Redo"},
        {"!Style:Subtitle", "!Style:Input"},
        {"!Style:Input", "!FontWeight:Bold", "!Style:Text"},
        {"!Style:Input", "!Copy", "!Paste", "!Undo"},
        {"!Style:Text", "!Cut", "!Paste"},
    };
    for (std::vector<std::string> const& commands : cases) {
        const std::string expected = play(commands, Reader::Early);
        EXPECT_EQ(play(commands, Reader::Never), expected) << commands.back();
        EXPECT_EQ(play(commands, Reader::Late), expected) << commands.back();
    }
    const LiveOwner<Notebook> unread = test::makeNotebook(cells);
    test::runNotebookSteps(*unread, "!SelectAll !Style:Subtitle");
    EXPECT_FALSE(unread->cells.first()->content);
}

// What is made by "Conditional" must not take away what still changes.
TEST(CellForms, KeepWhatIsLiveWhenPicturesAreOptional)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[RowBox[{\"a\", SliderBox[0.5]}]], \"Output\"]");
    test::runNotebookSteps(*notebook, "!SelectAll !SelectionConvert:BitmapConditional");
    EXPECT_NE(contentOf(*notebook).find("SliderBox"), std::string::npos);
}

TEST(CellForms, ShowThePictureOfTheFileUntilSomebodyWorksWithThem)
{
    const LiveOwner<Notebook> drawn = test::makeNotebook(Formula);
    test::runNotebookSteps(*drawn, "!SelectAll !SelectionConvert:Bitmap");
    const std::string picture = contentOf(*drawn);
    const std::size_t start = picture.find("GraphicsData["), end = picture.find("\"]", start) + 2;
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[BoxData[\"x\"], \"Output\", ImageCache->" +
                                                            picture.substr(start, end - start) + "]");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const FixCoord pictureWidth = cell.measures.contentWidth;
    EXPECT_GT(pictureWidth, 60 * FixCoordsPerPoint); // it has two pixels for each point
    EXPECT_NE(contentOf(*notebook).find("ImageCache"), std::string::npos);

    test::runNotebookSteps(*notebook, "!MoveNext");
    LayoutCell(cell);
    EXPECT_LT(cell.measures.contentWidth, pictureWidth / 2);
    test::runNotebookSteps(*notebook, "\"y\"");
    EXPECT_EQ(contentOf(*notebook).find("ImageCache"), std::string::npos);
}

TEST(CellForms, StylesWhatIsSelected)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    Cell& cell = *notebook->cells.first();
    const ExprRef rule = ParseStringToExpr("FontWeight -> \"Bold\"");
    ExprObject const* const rules[] = {rule.get()};
    StyleReading reading;
    CellStyle* const bold =
        ReadCellStyleFromExprs(rules, CellStyleWithNothingSet(GetBaseCellStyle()), reading);
    SelectContent(*notebook, cell, 2, 4);
    EXPECT_TRUE(EditCell(cell, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
        return content.applyStyle(selection, bold, nullptr);
    }));
    std::string written = contentOf(*notebook);
    std::erase_if(written, [](char c) { return c == ' ' || c == '\n'; });
    EXPECT_TRUE(written.starts_with(
        "Cell[BoxData[RowBox[{\"a\",\"+\",StyleBox[\"bc\",FontWeight->\"Bold\"]}]],\"Input\""))
        << written;
}

TEST(CellForms, ShowStoredTextWhenTheUserStopsReading)
{
    std::string sum = "\"a\"";
    for (int i = 0; i < 2000; ++i)
        sum += ", \"+\", \"b\"";
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[RowBox[{" + sum + "}]], \"Input\"]");
    Cell& cell = *notebook->cells.first();
    const std::string written = WriteCellText(cell);
    {
        const TimeLimitScope limit(std::chrono::seconds(0));
        const CellScope scope(cell);
        EXPECT_TRUE(scope.shown().asText(TextUse::Input).starts_with(u"Cell[BoxData["));
    }
    EXPECT_EQ(WriteCellText(cell), written);
    ShowCellAsText(cell, false);
    EXPECT_TRUE(CellScope(cell).shown().boxTree());
}
