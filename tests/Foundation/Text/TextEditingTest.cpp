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
    EXPECT_EQ(FindQuotePrefix(std::string_view("Ann wrote:\n> one\n> two\n>\n> > three")), ">");
    EXPECT_EQ(FindQuotePrefix(std::u16string_view(u"Ann wrote:\n> one\n> two")), u"> ");
    EXPECT_EQ(FindQuotePrefix(std::string_view("a\n  b\n  c")), "");
    std::string sevenOfTen = "first\n";
    for (int i = 0; i < 10; ++i)
        sevenOfTen += i < 7 ? "> x\n" : "x\n";
    EXPECT_EQ(FindQuotePrefix(sevenOfTen), "");
    EXPECT_EQ(FindQuotePrefix(std::u16string(2, u'\n') + std::u16string(300, u'>')), u"");
}

TEST(QuotedMail, RemovesOnlyWhatBeginsALine)
{
    EXPECT_EQ(UnquoteText("one\n> two\nif x > y\n> three", "> ", false), "one\ntwo\nif x > y\nthree");
    EXPECT_EQ(UnquoteText(">one\n> two", "> ", false), "one\ntwo");
    EXPECT_EQ(UnquoteText("Ann:\n > a\n > b\n > c\n", " > ", true), "Ann:\na\nb\nc\n");
    EXPECT_EQ(UnquoteText(u"> > one\n> > two\nwrapped\n> > three", u"> ", true), u"one\ntwo wrapped\nthree");
}
