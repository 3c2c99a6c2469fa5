#include "Foundation/Text/TextEditing.h"

#include "Foundation/Text/QuotedMail.h"

#include <gtest/gtest.h>

TEST(TextEditing, UnifiesLineEndsAcrossPieces)
{
    std::string first = "a\r\nb\r", second = "\nc\r";
    bool pendingCR = false;
    first.resize(std::size_t(NormalizeLineEnds(first.data(), int(first.size()), &pendingCR)));
    second.resize(std::size_t(NormalizeLineEnds(second.data(), int(second.size()), &pendingCR)));
    EXPECT_EQ(first + second, "a\nb\nc\n");
    EXPECT_TRUE(pendingCR);
}

TEST(TextEditing, EscapesPastedText)
{
    EXPECT_EQ(EscapeUnicodeText(u"a\"\\\t"), u"a\\\"\\\\\\t");
    EXPECT_TRUE(UnicodeTextNeedsEscapes(u"a\tb"));
    EXPECT_FALSE(UnicodeTextNeedsEscapes(u"\\!\\(x\\) \""));
    EXPECT_TRUE(UnicodeTextNeedsEscapes(u"\" \\!\\(x\\)"));
}

TEST(QuotedMail, FindsWhatMostLinesBeginWith)
{
    EXPECT_EQ(FindQuotePrefix("Ann wrote:\n> one\n> two\n>\n> > three"), ">");
    EXPECT_EQ(FindQuotePrefix("Ann wrote:\n> one\n> two"), "> ");
    EXPECT_EQ(FindQuotePrefix("a\n  b\n  c"), "");
    std::string sevenOfTen = "first\n";
    for (int i = 0; i < 10; ++i)
        sevenOfTen += i < 7 ? "> x\n" : "x\n";
    EXPECT_EQ(FindQuotePrefix(sevenOfTen), "");
    EXPECT_EQ(FindQuotePrefix(std::string(2, '\n') + std::string(300, '>')), "");
}

TEST(QuotedMail, RemovesOnlyWhatBeginsALine)
{
    EXPECT_EQ(UnquoteText("one\n> if x > y\n> three", "> "), "one\nif x > y\nthree");
    EXPECT_EQ(UnquoteText(">one\n> two", "> "), "one\ntwo");
    EXPECT_EQ(UnquoteText("Ann:\n > a\n > b\n > c\n", " > "), "Ann:\na\nb\nc\n");
    EXPECT_EQ(UnquoteText("> > one\n> > two\nwrapped\n> > three", "> "), "one\ntwo wrapped\nthree");
}
