// Styles given to what is selected, and to what is typed at a caret.
#include "Editing/SelectionStyles.h"

#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Editing/FormulaEditor.h"
#include "Options/CommandNumbers.h"
#include "Support/BoxText.h"

namespace {

class SelectionStyles : public testing::Test
{
protected:
    // The formula with the characters from `left` on selected; a caret without any.
    void select(char const* formula, int left, int right)
    {
        editor = std::make_unique<FormulaEditor>(test::boxFromText(formula));
        Selection& selection = editor->selection();
        if (left == right)
            selection.setCaret(left);
        else
            selection.setRange(left, right);
        selection.restructureAndCompute(RetryNearest);
    }

    std::string content()
    {
        EXPECT_EQ(CheckBoxTree(editor->root(), BoxState::LaidOut), "");
        return test::expressionText(*editor->root().content());
    }

    static CellStyle* options(std::string const& rules)
    {
        return test::boxFromText("StyleBox[\"a\", " + rules + "]")->ownOptions();
    }

    void apply(char const* rules, char const* name = nullptr)
    {
        ApplyStyleToSelection(editor->selection(), rules ? options(rules) : nullptr, name);
    }

    std::unique_ptr<FormulaEditor> editor;
};

constexpr char const* Bold = "FontWeight->\"Bold\"";
constexpr char const* Plain = "FontWeight->\"Plain\"";
constexpr char const* Small = "FontSize->8";

TEST_F(SelectionStyles, StandAroundWhatIsSelected)
{
    struct Case
    {
        char const* formula;
        int left, right;
        char const *rules, *name;
        char const* expected;
        int newLeft = left, newRight = right;
    };
    constexpr Case cases[] = {
        {R"(RowBox[{"a", "+", "b"}])", 2, 3, Small, nullptr,
         R"(RowBox[{"a", "+", StyleBox["b", FontSize->8]}])"},
        {R"(RowBox[{"a", "+", "b"}])", 0, 3, Small, nullptr,
         R"(StyleBox[RowBox[{"a", "+", "b"}], FontSize->8])"},
        // A token may have pieces, a string has not.
        {R"(RowBox[{"abc", "+", "def"}])", 1, 5, Small, nullptr,
         R"(RowBox[{StyleBox[RowBox[{"a", StyleBox["bc", FontSize->8]}]], StyleBox["+", FontSize->8], )"
         R"(StyleBox[RowBox[{StyleBox["d", FontSize->8], "ef"}]]}])"},
        {R"(RowBox[{"f", "[", "\"two words\"", "]"}])", 4, 6, Small, nullptr,
         R"(RowBox[{"f", "[", StyleBox["\"two words\"", FontSize->8], "]"}])", 2, 13},
        // Items of a grid keep their places.
        {R"(GridBox[{{"a", "b"}, {"c", "d"}}])", 1, 4, Small, nullptr,
         R"(GridBox[{{StyleBox["a", FontSize->8], StyleBox["b", FontSize->8]}, {"c", "d"}}])"},
        {R"(FractionBox["a", "b"])", 0, 5, nullptr, "Title", R"(StyleBox[FractionBox["a", "b"], "Title"])"},
        // What is there stays, or is replaced by what is new.
        {R"(RowBox[{"a", "+", StyleBox["b", FontSize->9, FontSlant->"Italic"]}])", 2, 3, Small, nullptr,
         R"(RowBox[{"a", "+", StyleBox["b", FontSize->8, FontSlant->"Italic"]}])"},
        {R"(RowBox[{"a", "+", StyleBox["b", StyleBoxAutoDelete->True, FontSlant->"Italic"]}])", 2, 3, Small,
         nullptr, R"(RowBox[{"a", "+", StyleBox["b", FontSize->8]}])"},
        // What it is anyway is not written.
        {R"(StyleBox[RowBox[{"a", "+", "b"}], FontWeight->"Bold"])", 2, 3, Bold, nullptr,
         R"(StyleBox[RowBox[{"a", "+", "b"}], FontWeight->"Bold"])"},
        {R"(StyleBox[RowBox[{"a", "+", StyleBox["b", FontWeight->"Plain"]}], FontWeight->"Bold"])", 2, 3,
         Bold, nullptr, R"(StyleBox[RowBox[{"a", "+", "b"}], FontWeight->"Bold"])"},
        {R"(StyleBox[RowBox[{"a", "+", "b"}], "Title"])", 2, 3, nullptr, "Title",
         R"(StyleBox[RowBox[{"a", "+", "b"}], "Title"])"},
    };
    for (Case const& each : cases) {
        select(each.formula, each.left, each.right);
        apply(each.rules, each.name);
        EXPECT_EQ(content(), each.expected) << each.formula;
        EXPECT_EQ(editor->selection().left(), each.newLeft) << each.formula;
        EXPECT_EQ(editor->selection().right(), each.newRight) << each.formula;
    }
}

TEST_F(SelectionStyles, ChangeOneAfterTheOther)
{
    select(R"(RowBox[{"a", "+", "b"}])", 2, 3);
    apply(Bold);
    apply(Small);
    EXPECT_EQ(content(), R"(RowBox[{"a", "+", StyleBox["b", FontSize->8, FontWeight->"Bold"]}])");
    apply(Plain);
    EXPECT_EQ(content(), R"(RowBox[{"a", "+", StyleBox["b", FontSize->8]}])");
}

TEST_F(SelectionStyles, WaitAtACaretForWhatIsTyped)
{
    select(R"(RowBox[{"a", "+", "b"}])", 2, 2);
    apply(Bold);
    EXPECT_EQ(content(), R"(RowBox[{"a", "+", "b"}])");
    apply(Small);
    for (char16_t const* const text : {u"1", u"2", u"+"})
        editor->typeText(text);
    EXPECT_EQ(content(), R"(RowBox[{"a", "+", StyleBox["12", FontSize->8, FontWeight->"Bold"], )"
                         R"(StyleBox["+", FontSize->8, FontWeight->"Bold"], "b"}])");
    // Until the caret moves.
    editor->doCommand(CommandOrOption::MoveNext);
    editor->typeText(u"+");
    EXPECT_TRUE(content().ends_with(R"("b", "+"}])")) << content();

    select(R"("a")", 1, 1);
    apply(Bold);
    apply(Plain);
    editor->typeText(u"+");
    EXPECT_EQ(content(), R"(RowBox[{"a", StyleBox["+", FontWeight->"Plain"]}])");
}

// An upright letter in a formula that makes letters italic.
TEST_F(SelectionStyles, OverrideAutomaticItalics)
{
    constexpr char const* formula = R"(StyleBox[RowBox[{"x", "+", "y"}], SingleLetterItalics->True])";
    select(formula, 0, 1);
    apply("FontSlant->\"Italic\"");
    EXPECT_EQ(content(), formula);
    apply("FontSlant->\"Plain\"");
    EXPECT_EQ(
        content(),
        R"(StyleBox[RowBox[{StyleBox["x", FontSlant->"Plain"], "+", "y"}], SingleLetterItalics->True])");
}

}
