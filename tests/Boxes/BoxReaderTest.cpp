// What boxes make of expressions that are not as they should be, and what becomes of them.
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/UserInterrupt.h"
#include "Support/BoxText.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Synaptor/Handles.h"

namespace {

using enum TextResource;

class BoxReaderTest : public testing::Test
{
protected:
    static SYLinkHandle parsed(std::string const& text)
    {
        SYLink* link = nullptr;
        EXPECT_EQ(ParseTextToLink(text, ParseMode::Everything, nullptr, &link), ParserStatus::Read) << text;
        return SYLinkHandle(link);
    }
    // As expressions are written.
    static std::string normalized(std::string const& text)
    {
        return ExprToString(ParseStringToExpr(text).get());
    }
    static BoxSlot read(std::string const& text)
    {
        BoxSlot box = ReadBoxFromLink(parsed(text).get());
        EXPECT_EQ(CheckBoxTree(*box), "") << text;
        return box;
    }
};

TEST_F(BoxReaderTest, KeepsWhatItCannotRead)
{
    struct
    {
        std::string text;
        TextResource message;
    } const cases[] = {
        {"Unheard[\"a\"]", MEUnknownQuorEditBox},
        {"{\"a\", \"b\"}", MEUnknownQuorEditBox},
        {"f[1][\"a\"]", MEUnknownQuorEditBox},
        {"FractionBox[\"a\"]", MEArgumentCount},
        {"RowBox[]", MEArgumentCount},
        {"RowBox[\"a\"]", MERowBoxNotList},
        {"FractionBox[\"a\", \"b\", 7]", MEillegalOptionNotARule},
        {"FractionBox[\"a\", \"b\", Equal[x, 7]]", MEillegalOptionBadHead},
        {"FractionBox[\"a\", \"b\", f[x] -> 7]", MEillegalOptionLHSIsNotToken},
        {"FractionBox[\"a\", \"b\", Unheard -> 7]", MEIllegalOptionName},
    };
    for (auto const& [text, message] : cases) {
        const BoxSlot box = read(text);
        const ErrorList errors = BoxFullErrorList(*box);
        ASSERT_EQ(errors.size(), 1u) << text;
        EXPECT_EQ(errors[0].number, int(message)) << text;
        EXPECT_EQ(test::expressionText(*box), normalized(text));
    }
}

TEST_F(BoxReaderTest, GoesOnBehindABadExpression)
{
    const SYLinkHandle link =
        parsed("FractionBox[\"a\"]\nUnheard[1, 2]\nRowBox[{\"a\", \"+\", Unheard[3]}]\n\"b\"");
    for (char const* const expected :
         {"FractionBox[\"a\"]", "Unheard[1, 2]", "RowBox[{\"a\", \"+\", Unheard[3]}]", "\"b\""})
        EXPECT_EQ(test::expressionText(*ReadBoxFromLink(link.get())), expected);
    EXPECT_EQ(ReadBoxFromLink(link.get()), nullptr);
}

TEST_F(BoxReaderTest, ReadsOptionsInAnyForm)
{
    EXPECT_EQ(test::expressionText(
                  *read("FractionBox[\"a\", \"b\", {{Beveled -> True}, MultilineFunction :> None}]")),
              "FractionBox[\"a\", \"b\", Beveled->True, MultilineFunction:>None]");
    // So does a value that the option cannot have.
    EXPECT_EQ(test::expressionText(*read("FractionBox[\"a\", \"b\", Beveled -> {1, 2}]")),
              "FractionBox[\"a\", \"b\", Beveled->{1, 2}]");
    // What the type does not know comes first, as it was.
    EXPECT_EQ(
        test::expressionText(*read(
            "FractionBox[\"a\", \"b\", MultilineFunction -> None, Unheard -> 1, System`Beveled -> True]")),
        "FractionBox[\"a\", \"b\", Unheard->1, Beveled->True, MultilineFunction->None]");
}

TEST_F(BoxReaderTest, KeepsWhatIsNestedTooDeeply)
{
    constexpr int depth = 1000;
    std::string text;
    for (int i = 0; i < depth; ++i)
        text += "SqrtBox[";
    text += "\"a\"" + std::string(depth, ']');
    EXPECT_EQ(test::expressionText(*read(text)), text);
}

TEST_F(BoxReaderTest, FindsTheLineOfAnError)
{
    const SYLinkHandle link = parsed("$$CLTX[7, 12, \"a\"]");
    EXPECT_EQ(test::expressionText(*ReadBoxFromLink(link.get())), "\"a\"");
}

TEST_F(BoxReaderTest, StopsWhenTheUserWantsIt)
{
    std::string sum = "\"a\"";
    for (int i = 0; i < 2000; ++i)
        sum += ", \"+\", \"b\"";
    const SYLinkHandle link = parsed("RowBox[{" + sum + "}]");
    const TimeLimitScope limit(std::chrono::seconds(0));
    const BoxSlot box = ReadBoxFromLink(link.get());
    EXPECT_EQ(SYError(link.get()), SYErrorInterrupted);
    EXPECT_EQ(test::expressionText(*box), "\"$Aborted\"");
}

TEST_F(BoxReaderTest, JoinsTheLinesOfACell)
{
    struct
    {
        char const *text, *written;
    } const cases[] = {
        {"BoxData[{\"a\", \"b\"}]", "BoxData[{\"a\", \"\\n\", \"b\"}]"},
        {"BoxData[{\"a\", \"\\n\", \"b\"}]", "BoxData[{\"a\", \"\\n\", \"b\"}]"},
        {"BoxData[{\"\\n\", \"a\"}]", "BoxData[{\"\\n\", \"a\"}]"},
        {"BoxData[{}]", "BoxData[\"\"]"},
        {"BoxData[\"a + b\"]", "BoxData[RowBox[{\"a\", \" \", \"+\", \" \", \"b\"}]]"},
        {"BoxData[\"a\", TraditionalForm]", "BoxData[FormBox[\"a\", TraditionalForm]]"},
        {"BoxData[{FormBox[\"a\", TraditionalForm], FormBox[\"b\", TraditionalForm]}]",
         "BoxData[{FormBox[\"a\", TraditionalForm], \"\\n\", FormBox[\"b\", TraditionalForm]}]"},
        {"BoxData[]", "BoxData[]"},
        {"Graphics[{}]", "Graphics[{}]"},
    };
    for (auto const& [text, written] : cases)
        EXPECT_EQ(test::expressionText(*ReadBoxDataFromLink(parsed(text).get())), written) << text;
}

TEST_F(BoxReaderTest, ReadsDamagedExpressionsIntoSoundTrees)
{
    const std::vector<std::string> samples = {
        test::readFile(test::sourcePath("resources/Samples/Formulas.box")),
        R"(BoxData[{RowBox[{"a", "+", RowBox[{"f", "[", "x", "]"}]}], "\n", StyleBox["b", FontSize -> 12]}])",
    };
    test::fuzz(samples, 2000, [](std::string const& text) {
        SYLink* link = nullptr;
        if (ParseTextToLink(text, ParseMode::Everything, nullptr, &link) != ParserStatus::Read)
            return;
        const SYLinkHandle parsed(link);
        while (BoxSlot box = ReadBoxFromLink(link)) {
            ASSERT_EQ(CheckBoxTree(*box), "") << text;
            const std::string written = test::expressionText(*box);
            ASSERT_EQ(test::expressionText(*BoxFromExpression(ExpressionFromBox(*box).get())), written)
                << text;
        }
    });
}

}
