#include "Expressions/WriteExpr.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/String.h"
#include "RandomExpr.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

namespace {

ExprRef parsed(std::string_view text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

// Texts that are written as they were read.
TEST(WriteExpr, TextsThatStayAsTheyAre)
{
    for (char const* text : {
             "f[x, {1, 2}]",
             "f[a][b, {}][]",
             "a->b->c",
             "(a->b)->c",
             "a:>b&",
             "#&",
             "#2 + ##&",
             "a; b",
             "a;",
             "f[a; b;, c]",
             "a; Null; b;",
             "a; Null;",
             "(a :: b)[c]",
             "(a :: b)[[1]]",
             "\"+_\"[x]",
             "a = b = c",
             "a == b == c",
             "(a == b) == c",
             "(a < b) == c",
             "a && (b || !c)",
             "!(!a)",
             "a + b*c^d",
             "(a + b)*c",
             "(a + b) + c",
             "a - b + c",
             "a - b*c",
             "a - 5",
             "-a + b",
             "-(a*b)",
             "-(-a)",
             "-5*a",
             "a*(-5)",
             "(-5)^2",
             "-a^2",
             "a^(-1)",
             "a[[1, 2]]",
             "(a + b)[[1]]",
             "#[x]",
             "(a&)[x]",
             "a /. b->c",
             "a++",
             "- --a",
             "(f'')[x]",
             "1 ..",
             "{1., 2.5, 1.5*^10}",
             "{{1, 2}, {3, 4}}",
             "SparseArray[Automatic, {2, 3}, 0, {{1, 3}->b, {2, 1}->a}]",
             "\"a \\\"string\\\"\\n\"",
             "FrontEnd`Value[\"x\"]",
         }) {
        const ExprRef expression = parsed(text);
        ASSERT_TRUE(expression) << text;
        EXPECT_EQ(ExprToString(expression.get()), text);
    }
}

TEST(WriteExpr, WhatSurroundsTheTextDecidesAboutParentheses)
{
    const auto written = [](char const* text, int precedence) {
        TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
        WriteExprToTextStream(parsed(text).get(), stream.get(), precedence);
        return std::string(CloseTextStream(stream.release())->text());
    };
    EXPECT_EQ(written("a + b", 430), "a + b");
    EXPECT_EQ(written("a + b", 520), "(a + b)");
    EXPECT_EQ(written("a + b", 1000), "a + b");
    EXPECT_EQ(written("f[a + b]", 820), "f[a + b]");
}

TEST(WriteExpr, ShortTexts)
{
    const ExprRef expression = parsed("{Global`x, System`y, My`z, \"a\\:03b1b\"}");
    const ExprRef path = parsed("{\"My`\"}");
    char buffer[64];
    EXPECT_STREQ(ExprToShortString(expression.get(), buffer, sizeof buffer), "{x, y, My`z, \"a\\:03b1b\"}");
    EXPECT_STREQ(ExprToShortString(expression.get(), buffer, 10, path.get()), "{x, y, z,");
    EXPECT_STREQ(ExprToShortString(expression.get(), buffer, 17, path.get()),
                 "{x, y, z, \"a"); // no half escape
    EXPECT_STREQ(ExprToShortString(expression.get(), buffer, 1), "");
    EXPECT_EQ(ExprToUnicode(MakeStringExpr("a\\:03B1").get()), String(u"a\x03B1"));
    EXPECT_EQ(ExprToUnicode(parsed("a->b").get()), String(u"a->b"));
}

TEST(WriteExpr, RandomExpressionsComeBackAsTheSameObjects)
{
    test::RandomExpr random(1);
    for (int i = 0; i < 3000; ++i) {
        const ExprRef expression = random.make(i % 7);
        const std::string text = ExprToString(expression.get());
        ASSERT_EQ(parsed(text), expression) << text << "\n" << expression->debugPrint();

        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        ASSERT_TRUE(expression->putToLink(link.get())) << text;
        ASSERT_EQ(ReadExprFromLink(link.get()), expression) << text;
    }
}

std::string inLines(ExprRef const& expression)
{
    TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    SetTextStreamLineWidth(stream.get(), 78);
    WriteExprToTextStream(expression.get(), stream.get());
    return std::string(CloseTextStream(stream.release())->text());
}

// Whatever the end of a line cuts apart.
TEST(WriteExpr, EveryTokenMayBeBroken)
{
    constexpr std::string_view digits = "1234567890";
    const auto repeated = [=](int length) {
        std::string text;
        while (int(text.size()) < length)
            text += digits;
        return text.substr(0, std::size_t(length));
    };
    for (int length = 30; length < 100; ++length) {
        const std::string number = repeated(length), name = "a" + number;
        const ExprRef longTokens[] = {MakeSymbolExpr(name),
                                      MakeStringExpr(number),
                                      parsed(number),
                                      parsed("1." + number),
                                      parsed("1." + number + "*^-12"),
                                      parsed("1." + number + "``" + number.substr(0, 2))};
        for (ExprRef const& token : longTokens) {
            for (char const* head : {"Rule", "RuleDelayed", "Part", "Set", "Equal", "SameQ", "And", "Times",
                                     "Plus", "Power", "CompoundExpression"}) {
                const ExprRef expression =
                    MakeFunctionExpr(MakeSymbolExpr(name.substr(0, std::size_t(length) / 3)),
                                     MakeFunctionExpr(head, token, MakeFunctionExpr(head, token, token)));
                ASSERT_EQ(parsed(inLines(expression)), expression) << inLines(expression);
            }
            for (char const* head : {"/.", "_++", "..", "@@@", "."}) {
                const ExprRef expression = MakeFunctionExpr(MakeStringExpr(head), token, token);
                ASSERT_EQ(parsed(inLines(expression)), expression) << inLines(expression);
            }
        }
    }
}

// The same text in lines, as notebook files have it.
TEST(WriteExpr, BrokenLinesReadTheSame)
{
    test::RandomExpr random(2);
    for (int i = 0; i < 300; ++i) {
        const ExprRef expression = random.make(8);
        ASSERT_EQ(parsed(inLines(expression)), expression) << inLines(expression);
    }
}

}
