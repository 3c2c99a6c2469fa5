#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/Styles/NotebookStyles.h"
#include "Resources/TemporaryDirectory.h"

using namespace test;

namespace {

struct Listener : StyleSheetUser
{
    void styleDefinitionsChanged(StyleSheet&) override { ++told; }
    int told = 0;
};

class StyleSheetTest : public OptionsTest
{
protected:
    StyleDefinition define(char const* name, char const* rules, char const* environment = nullptr)
    {
        return {InternText(name), InternText(environment), styleOf(rules), nullptr};
    }
    static StyleDefinition refer(StyleSheet& sheet) { return {nullptr, nullptr, nullptr, &sheet}; }
    static std::string rules(StyleSheet& sheet, char const* name, char const* environment = nullptr)
    {
        CellStyle* const style = sheet.namedValues(name, environment);
        return style ? writtenRules(style) : "none";
    }
};

TEST_F(StyleSheetTest, laysDefinitionsFromGeneralToParticular)
{
    StyleSheet shared("Shared.nb"), sheet("Own.nb");
    shared.setDefinitions({define("Text", "{FontSize -> 10, Editable -> False}"),
                           define("Section", "{FontSize -> 16}"),
                           define("Text", "{FontSize -> 8}", "Printout")});
    sheet.setDefinitions({refer(shared), define("Text", "{FontWeight -> \"Bold\"}"),
                          define(nullptr, "{FontFamily -> \"Times\"}"),
                          define(nullptr, "{FontSlant -> \"Italic\"}", "Printout")});

    EXPECT_EQ(rules(sheet, "Text"),
              "Editable->False, FontFamily->\"Times\", FontSize->10, FontWeight->\"Bold\"");
    EXPECT_EQ(
        rules(sheet, "Text", "Printout"),
        "Editable->False, FontFamily->\"Times\", FontSize->8, FontWeight->\"Bold\", FontSlant->\"Italic\"");
    EXPECT_EQ(rules(sheet, "Text", "Working"), rules(sheet, "Text"));
    EXPECT_EQ(rules(sheet, "Section"), "FontFamily->\"Times\", FontSize->16");
    EXPECT_EQ(rules(sheet, "Nothing"), "none");
    EXPECT_EQ(sheet.styleNames(), (std::vector<char const*>{InternText("Text"), InternText("Section")}));
}

TEST_F(StyleSheetTest, tellsExactlyThoseWhoDependOnAChange)
{
    StyleSheet shared, sheet, other;
    sheet.setDefinitions({refer(shared)});
    other.setDefinitions({define("Text", "{}")});
    Listener ofShared, ofSheet, ofOther;
    shared.addUser(ofShared);
    sheet.addUser(ofSheet);
    other.addUser(ofOther);
    const std::uint64_t stamp = sheet.stampFor(nullptr), otherStamp = other.stampFor(nullptr);
    {
        const StyleSheetChanges command;
        shared.setDefinitions({define("Text", "{FontSize -> 10}")});
        shared.setDefinitions({define("Text", "{FontSize -> 11}")});
        EXPECT_EQ(ofSheet.told, 0);
    }
    EXPECT_EQ(ofShared.told, 1);
    EXPECT_EQ(ofSheet.told, 1);
    EXPECT_EQ(ofOther.told, 0);
    EXPECT_NE(sheet.stampFor(nullptr), stamp);
    EXPECT_EQ(other.stampFor(nullptr), otherStamp);
    EXPECT_EQ(rules(sheet, "Text"), "FontSize->11");
}

TEST_F(StyleSheetTest, survivesSheetsThatReferToThemselves)
{
    StyleSheet first("First.nb"), second("Second.nb");
    first.setDefinitions({refer(second), define("Text", "{FontSize -> 10}")});
    second.setDefinitions({refer(first), define("Text", "{Editable -> False}")});
    EXPECT_EQ(rules(first, "Text"), "Editable->False, FontSize->10");
    EXPECT_EQ(rules(second, "Text"), "Editable->False, FontSize->10");
    {
        StyleSheet gone;
        gone.setDefinitions({define("Text", "{FontSize -> 1}")});
        first.setDefinitions({refer(gone)});
    }
    EXPECT_EQ(rules(first, "Text"), "none");
}

TEST_F(StyleSheetTest, laysASheetThatManyReferToOnce)
{
    std::vector<std::unique_ptr<StyleSheet>> sheets;
    for (int i = 0; i < 30; ++i) {
        std::vector<StyleDefinition> definitions(i > 0 ? 2 : 0,
                                                 i > 0 ? refer(*sheets.back()) : StyleDefinition());
        definitions.push_back(define("Text", i == 0 ? "{FontSize -> 10}" : "{FontSize -> 1.5 Inherited}"));
        sheets.push_back(std::make_unique<StyleSheet>());
        sheets.back()->setDefinitions(i < 2 ? definitions : std::vector{definitions[0], definitions[1]});
    }
    EXPECT_EQ(rules(*sheets.back(), "Text"), "FontSize->15.");
}

TEST_F(StyleSheetTest, keepsItsStylesThroughASweep)
{
    StyleSheet sheet;
    sheet.setDefinitions({define("Text", "{FontSize -> 73}")});
    EXPECT_EQ(rules(sheet, "Text"), "FontSize->73");
    SweepCellStyles();
    EXPECT_EQ(rules(sheet, "Text"), "FontSize->73");
}

TEST_F(StyleSheetTest, looksForFilesOnlyInTheirDirectories)
{
    for (char const* name : {"../secret.nb", "a/../../secret.nb", "..", "", "missing.nb"})
        EXPECT_EQ(FindStyleSheetFile(name), "") << name;
    EXPECT_EQ(OpenStyleSheet("missing.nb"), nullptr);

    const TemporaryDirectory root;
    root.write("Sheets/Own.nb", "");
    root.write("Sheets/French/Both.nb", "");
    root.write("Sheets/Both.nb", "");
    GetStartupDirectories().userBase = root.path();
    ApplyGlobalOptionChanges(
        styleOf("{StyleSheetPath -> {FrontEnd`FileName[{$UserBaseDirectory, \"Sheets\"}]}, "
                "Language -> \"French\"}"));
    EXPECT_EQ(FindStyleSheetFile("Own.nb"), root / "Sheets/Own.nb");
    EXPECT_EQ(FindStyleSheetFile("~~userbase/Sheets/Own.nb"), root / "Sheets/Own.nb");
    EXPECT_EQ(FindStyleSheetFile("Both.nb"), root / "Sheets/French/Both.nb");
    ApplyGlobalOptionChanges(CellStyleWithNothingSet(GetBaseCellStyle()));
}

TEST_F(StyleSheetTest, takesItsStylesAlongWhenItGoes)
{
    auto shared = std::make_unique<StyleSheet>();
    shared->setDefinitions({define("Text", "{FontSize -> 10}")});
    StyleSheet sheet;
    sheet.setDefinitions({refer(*shared)});
    Listener user;
    sheet.addUser(user);
    EXPECT_EQ(rules(sheet, "Text"), "FontSize->10");
    shared.reset();
    EXPECT_EQ(rules(sheet, "Text"), "none");
    EXPECT_EQ(user.told, 1);
    sheet.removeUser(user);
}

class OneNotebook : public StyledNotebooks
{
public:
    StyleSheet* styleSheet(Notebook*) const override { return sheet; }
    char const* styleEnvironment(Notebook*) const override { return environment; }
    CellStyle* notebookStyle(Notebook*) const override { return style; }
    std::vector<char const*> furtherStyleNames(Cell*) const override { return {"Loud"}; }

    StyleSheet* sheet = nullptr;
    char const* environment = "Working";
    CellStyle* style = nullptr;
};

TEST_F(StyleSheetTest, answersTheNamesThatCellsAndBoxesUse)
{
    StyleSheet sheet;
    sheet.setDefinitions({define("Notebook", "{PageWidth -> 300}"), define("Text", "{FontSize -> 9}"),
                          define("Loud", "{FontWeight -> \"Bold\", FontSize -> 30}"),
                          define("Text", "{FontSize -> 7}", "Printout")});
    OneNotebook notebook;
    notebook.sheet = &sheet;
    notebook.style = styleOf("{Editable -> False}");
    const SheetStyles styles(notebook);
    SetNamedStyles(&styles);

    NamedStyleRequest request;
    request.name = "Text";
    EXPECT_EQ(writtenRules(GetNamedCellStyle(request)), "FontSize->9");
    EXPECT_TRUE(GetCellStyleBool(GetNamedCellStyle(request), StyleOption::Editable));
    request.inherit = true;
    EXPECT_EQ(writtenRules(GetNamedCellStyle(request)), "FontSize->9");
    EXPECT_FALSE(GetCellStyleBool(GetNamedCellStyle(request), StyleOption::Editable));
    int cell = 0;
    request.place.cell = reinterpret_cast<Cell*>(&cell);
    request.withFurtherNames = true;
    EXPECT_EQ(writtenRules(GetNamedCellStyle(request)), "FontSize->30, FontWeight->\"Bold\"");
    request.name = "InheritFromParent";
    EXPECT_EQ(GetNamedCellStyle(request), nullptr);
    request.name = "Notebook";
    EXPECT_EQ(GetCellStyleInteger(GetNamedCellStyle(request), StyleOption::PageWidth), 300);

    // A value that names a style follows the environment and the definitions.
    const OptionValueRef named =
        value(CommandOrOption::FrameBoxOptionsBaseStyle, "{\"Text\", FontSlant -> \"Italic\"}");
    const auto size = [&] { return GetFontSize(StyleFromOptionValue(named.get())->font) / 16; };
    EXPECT_EQ(size(), 9);
    notebook.environment = "Printout";
    EXPECT_EQ(size(), 7);
    sheet.setDefinitions({define("Text", "{FontSize -> 5}")});
    EXPECT_EQ(size(), 5);
    EXPECT_EQ(StyleFromOptionValue(value(CommandOrOption::FrameBoxOptionsBaseStyle, "{}").get(), nullptr,
                                   notebook.style),
              notebook.style);
    SetNamedStyles(nullptr);
}

TEST_F(StyleSheetTest, listsStylesForMenus)
{
    StyleSheet sheet;
    sheet.setDefinitions({define("Text", "{MenuPosition -> 1500, MenuCommandKey -> \"7\"}"),
                          define("Title", "{MenuPosition -> 1000, StyleMenuListing -> \"Main Title\"}"),
                          define("Hidden", "{StyleMenuListing -> None}"),
                          define("Note", "{MenuPosition -> 1500}")});
    std::string menu;
    for (StyleMenuEntry const& entry : ListSheetStyles(sheet, nullptr, StyleMenu::Styles))
        menu += std::string(entry.title) + (entry.key ? entry.key : "") + " ";
    EXPECT_EQ(menu, "Main Title Text7 Note ");
}

}
