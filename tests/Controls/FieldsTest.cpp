// What stands in fields, and how much of it shows.
#include "Boxes/BoxSearch.h"
#include "Boxes/FormatPass.h"
#include "Controls/InputFieldBox.h"
#include "Foundation/Text/UTF8.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"

namespace {

struct LaidOutField
{
    explicit LaidOutField(std::string const& written)
        : box(BoxFromExpression(ParseStringToExpr(written).get()))
    {
        layOut();
    }
    void layOut() { FormatBox(box, GetBaseCellStyle()); }
    InputFieldBox& field() { return static_cast<InputFieldBox&>(*box); }
    void type(std::string const& boxes)
    {
        (void)field().putBack({ParseStringToExpr(boxes), 1});
        layOut();
    }
    bool showsAll()
    {
        const Point start = field().pointOffsetToChild(0);
        const Rect content = field().child(0)->boundingRect(start.x, start.y), place = field().boundingRect();
        return content.left >= place.left && content.top >= place.top && content.right <= place.right &&
               content.bottom <= place.bottom;
    }

    BoxSlot box;
};

}

TEST(Fields, ShowAllCodeThatIsTypedUntilItIsTaken)
{
    constexpr char const* sizes[] = {"FieldSize -> 5", "FieldSize -> {{12, 12}, {1, 1}}",
                                     "FieldSize -> {{3, 3}, {1, 0.5}}", "ImageSize -> {50, 20}",
                                     "ImageSize -> Tiny"};
    constexpr char const* texts[] = {
        R"(RowBox[{"7", "+", "0", ";", "\n", "1234567890", "+", "1234567890", "+", "1234567890"}])",
        R"(FractionBox["1", FractionBox["2", FractionBox["3", "4"]]])", R"("12345678901234567890123456789")"};
    for (std::string const size : sizes)
        for (std::string const kind : {"Expression", "Hold[Expression]", "Boxes"})
            for (std::string const text : texts) {
                LaidOutField typed("InputFieldBox[1, " + kind + ", " + size + "]");
                const Rect before = typed.box->boundingRect();
                typed.type(text);
                EXPECT_TRUE(typed.showsAll()) << kind << " " << size << " " << text;
                typed.field().forgetTyped();
                typed.layOut();
                EXPECT_EQ(typed.box->boundingRect(), before) << kind << " " << size << " " << text;
            }
}

TEST(Fields, ForNumbersTakeNoNames)
{
    constexpr std::pair<std::u16string_view, bool> tokens[] = {
        {u"1.5e-3", true}, {u"16^^ff", true},   {u"(", true},
        {u"Quit", false},  {u"\"^^a\"", false}, {u"\\:0051\\:0075\\:0069\\:0074", false}};
    for (auto const& [token, isTaken] : tokens)
        EXPECT_EQ(MayBeTypedInto(TypedValueKind::Number, token), isTaken) << ToUTF8(token);
}

TEST(Fields, ForTextHoldCharactersAlone)
{
    const std::string formula = R"~(\!\(\*DynamicBox[1+1]\))~";
    LaidOutField field("InputFieldBox[\"hello " + formula + "\", String]");
    EXPECT_FALSE(
        FindInTree(field.box.get(), [](Box const& box) { return box.is(BoxTypeNumber::DynamicBox); }));

    // The operators may come one by one, and as escapes.
    for (char const* const typed :
         {R"~(RowBox[{"hello ", "\!", "\(", "\*", "DynamicBox[1+1]", "\)"}])~",
          R"~(RowBox[{"hello ", "\\", ":f7c1\\:f7c9\\:f7c8", "DynamicBox[1+1]", "\\:f7c0"}])~"}) {
        const ExprRef value =
            ValueOfTypedBoxes(ParseStringToExpr(typed), TypedValueKind::String, EvaluationContext());
        EXPECT_EQ(ExprToString(value.get()), R"~("hello \\!\\(\\*DynamicBox[1+1]\\)")~");
    }
}
