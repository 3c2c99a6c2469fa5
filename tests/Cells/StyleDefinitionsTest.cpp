#include "Notebook/StyleDefinitions.h"

#include "Foundation/InternedStrings.h"
#include "Notebook/CellListEdit.h"
#include "Options/NoteFont.h"
#include "Options/Styles/StyleSheet.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/NotebookScript.h"

namespace {

FixCoord fontSize(Notebook& notebook)
{
    cellRecord& cell = *notebook.cells.first();
    return GetNoteFontSize(cell.style()->font) / FixCoordsPerPoint;
}

sCellStyle* withFontSize(sCellStyle* style, int points)
{
    return CellStyleWithNoteFont(style, SetNoteFontSize(style->font, points * FixCoordsPerPoint));
}

TEST(StyleDefinitions, ComeFromTheSheetThatWasNamedFirst)
{
    test::loadDocuments();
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

TEST(StyleDefinitions, OfANotebookStandOverThoseOfItsSheet)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const FixCoord before = fontSize(*notebook);
    const int weight = GetNoteFontWeight(notebook->cells.first()->style()->font);
    EXPECT_FALSE(NotebookHasStyleDefinition(*notebook, "Section"));

    for (const int points : {40, 50}) {
        DefineNotebookStyle(*notebook, "Section",
                            withFontSize(CellStyleWithoutValues(GetBaseCellStyle()), points));
        EXPECT_TRUE(NotebookHasStyleDefinition(*notebook, "Section"));
        EXPECT_EQ(fontSize(*notebook), points);
        EXPECT_EQ(GetNoteFontWeight(notebook->cells.first()->style()->font), weight);
    }

    RemoveNotebookStyleDefinition(*notebook, "Section");
    EXPECT_FALSE(NotebookHasStyleDefinition(*notebook, "Section"));
    EXPECT_EQ(fontSize(*notebook), before);
}

TEST(StyleDefinitions, ThatChangeInASheetReachWhoeverUsesIt)
{
    const LiveOwner<Notebook> user = test::makeNotebook("Cell[\"a\", \"Section\"]");
    const FixCoord before = fontSize(*user);
    const LiveOwner<Notebook> sheet = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNoteFile(*sheet, FindStyleSheetFile("Default.nb")));
    cellRecord* section = sheet->cells.first();
    while (section && WriteCellText(*section).find("StyleData[\"Section\"]") == std::string::npos)
        section = section->node.next;
    ASSERT_TRUE(section);
    CellListEdit(*sheet).setStyle(*section, section->styleName, withFontSize(section->ownStyle(), 44));
    EXPECT_EQ(fontSize(*user), 44);
    sheet->changes().undo();
    EXPECT_EQ(fontSize(*user), before);
}

}
