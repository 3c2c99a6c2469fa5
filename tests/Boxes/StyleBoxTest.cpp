// What style boxes carry, and how they join, spread and gather.
#include "Boxes/Wrappers/StyleBox.h"

#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"

namespace {

class StyleBoxTest : public testing::Test
{
protected:
    static std::string reread(char const* text) { return test::expressionText(*test::boxFromText(text)); }
    static CellStyle* sized(int points)
    {
        return CellStyleWithFont(GetBaseCellStyle(),
                                 SetFontSize(GetBaseCellStyle()->font, points * FixCoordsPerPoint));
    }
};

TEST_F(StyleBoxTest, JoinsNestedOnesWhereThatLooksTheSame)
{
    constexpr char const* cases[][2] = {
        {R"(StyleBox[StyleBox["a", FontSize->8], FontSlant->"Italic"])",
         R"(StyleBox["a", FontSize->8, FontSlant->"Italic"])"},
        {R"(StyleBox[StyleBox["a", FontSize->8], FontSize->9])", R"(StyleBox["a", FontSize->8])"},
        {R"(StyleBox[StyleBox["a", FontSize->8], "Title"])", R"(StyleBox["a", "Title", FontSize->8])"},
        {R"(StyleBox[StyleBox["a", "Text"], "Title"])", R"(StyleBox[StyleBox["a", "Text"], "Title"])"},
        {R"(StyleBox[StyleBox["a", "Title"], FontSize->8])",
         R"(StyleBox[StyleBox["a", "Title"], FontSize->8])"},
        {R"(StyleBox[StyleBox["a", StripOnInput->False, FontSize->8], FontSize->9])",
         R"(StyleBox[StyleBox["a", StripOnInput->False, FontSize->8], FontSize->9])"},
        {R"(StyleBox[StyleBox["a", "Text", FontSize->8], "Text", FontSize->8])",
         R"(StyleBox["a", "Text", FontSize->8])"},
        {R"(StyleBox["a"])", R"("a")"},
    };
    for (auto const& [written, read] : cases)
        EXPECT_EQ(reread(written), read);
}

TEST_F(StyleBoxTest, GathersWhatAllPartsOfARowHave)
{
    constexpr char const* cases[][2] = {
        {R"(RowBox[{StyleBox["a", FontSize->8], StyleBox["b", FontSize->8]}])",
         R"(StyleBox[RowBox[{"a", "b"}], FontSize->8])"},
        {R"(RowBox[{StyleBox["a", FontSize->8], StyleBox["b", FontSize->8, FontSlant->"Italic"]}])",
         R"(StyleBox[RowBox[{"a", StyleBox["b", FontSlant->"Italic"]}], FontSize->8])"},
        {R"(RowBox[{StyleBox["a", Editable->True], StyleBox["b", Editable->False]}])",
         R"(StyleBox[RowBox[{StyleBox["a", Editable->True], "b"}], Editable->False])"},
        // Options around would lose against the names.
        {R"(RowBox[{StyleBox["a", "Text", FontSize->8], StyleBox["b", "Title", FontSize->8]}])",
         R"(RowBox[{StyleBox["a", "Text", FontSize->8], StyleBox["b", "Title", FontSize->8]}])"},
        {R"(RowBox[{StyleBox["a", FontSize->8], "b"}])", R"(RowBox[{StyleBox["a", FontSize->8], "b"}])"},
    };
    for (auto const& [written, read] : cases)
        EXPECT_EQ(reread(written), read);
}

TEST_F(StyleBoxTest, LosesOptionsThatAreTakenAway)
{
    BoxSlot slot = test::boxFromText(R"(StyleBox["a", "Title", FontSize->8, FontSlant->"Italic"])");
    auto& box = static_cast<StyleBox&>(*slot);
    box.addOwnOptions(sized(9));
    EXPECT_EQ(test::expressionText(box), R"(StyleBox["a", "Title", FontSize->9, FontSlant->"Italic"])");
    box.mergeOwnOptions(sized(1));
    EXPECT_EQ(test::expressionText(box), R"(StyleBox["a", "Title", FontSlant->"Italic"])");
    box.setStyleName(nullptr);
    box.setOwnOptions(nullptr);
    StripEmptyStyleBoxes(slot);
    EXPECT_EQ(test::expressionText(*slot), R"("a")");
}

}
