#include "Expressions/LinkExpr.h"
#include "Expressions/Links/ArgumentCounts.h"
#include "Expressions/Links/FileLinks.h"
#include "Expressions/Links/LinkProbes.h"
#include "Expressions/Links/LinkReaders.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

ExprRef parsed(std::string_view text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

SYLinkHandle linkWith(std::initializer_list<std::string_view> expressions)
{
    SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    for (std::string_view text : expressions)
        parsed(text)->putToLink(link.get());
    return link;
}

std::string nextOn(SYLink* link)
{
    const ExprRef expression = ReadExprFromLink(link);
    return expression ? ExprToString(expression.get()) : "(nothing)";
}

// Notes which messages are reported while it lives.
struct Reports : MessageServices
{
    Reports() { SetMessageServices(this); }
    ~Reports() override { SetMessageServices(nullptr); }

    bool isInErrorScope() const override { return true; } // where none is left out
    void dispatchConsoleMessage(String const&, MessageNumber number) const override
    {
        numbers.push_back(number);
    }
    std::vector<int> taken() { return std::exchange(numbers, {}); }
    mutable std::vector<int> numbers;
};

TEST(LinkTools, WhatTheMemoryCannotHoldIsAnErrorOfTheLink)
{
    struct Endless final : SubExpressionConstructor
    {
        char const* headName() const override { return "f"; }
        ExprRef construct(SYLink*, int) override { throw std::bad_alloc(); }
    } endless;
    const SYLinkHandle link = linkWith({"g[1, {f[2]}, 3]", "4"});
    EXPECT_FALSE(ReadExprFromLink(link.get(), &endless));
    EXPECT_EQ(SYError(link.get()), SYErrorTooLarge);
    SYClearError(link.get());
    SYNewPacket(link.get());
    EXPECT_EQ(nextOn(link.get()), "4");
}

TEST(LinkTools, AFailedReadBeginsNoPacket)
{
    const SYLinkHandle link = linkWith({});
    EXPECT_FALSE(ReadExprFromLink(link.get()));
    parsed("1")->putToLink(link.get());
    parsed("2")->putToLink(link.get());
    SYClearError(link.get());
    EXPECT_TRUE(SYNewPacket(link.get()));
    EXPECT_EQ(nextOn(link.get()), "1");
}

TEST(LinkStrings, TextsBetweenTheirForms)
{
    EXPECT_EQ(LinkTextToUnicode("a\\:03b1\\:005C"), u"a\u03b1\\");
    EXPECT_EQ(UnicodeToLinkText(u"a\u03b1\\"), "a\\:03B1\\:005C");
    EXPECT_EQ(LinkTextToUTF8("\\:03b1"), "\u03b1");
    EXPECT_EQ(LinkTextToUnicodeCached("x\\:00e4").data(), LinkTextToUnicodeCached("x\\:00e4").data());
    EXPECT_EQ(BytesToUnicode("\\:03b1\\.41", true), u"\u03b1A");
    EXPECT_EQ(BytesToUnicode("\\:03b1", false), u"\\:03b1");
    EXPECT_EQ(LinkTextToUnicode(nullptr), u"");
}

TEST(LinkStrings, ProbesReadNothing)
{
    const SYLinkHandle link = linkWith({"f[x]", "\"f\""});
    int count = 0;
    EXPECT_TRUE(PeekHead(link.get(), "f", &count));
    EXPECT_EQ(count, 1);
    EXPECT_FALSE(PeekHead(link.get(), "g", &count));
    EXPECT_TRUE(SkipExpressions(link.get(), 1));

    SYSetError(link.get(), SYErrorAborted);
    EXPECT_EQ(SYError(link.get()), SYErrorAborted);
}

TEST(ArgumentCounts, AreReportedAsTheyAreWrong)
{
    using enum TextResource;
    Reports reports;
    EXPECT_TRUE(CheckArgumentCount(2, "f", 2, 2) && CheckArgumentCount(3, "f", 2, 3) &&
                CheckArgumentCount(3, "f", 2, 0));
    EXPECT_TRUE(reports.taken().empty());
    constexpr struct
    {
        int count, least, most;
        TextResource message;
    } cases[] = {{1, 2, 2, GeneralArgr},  {3, 1, 1, GeneralArgx},  {3, 2, 2, GeneralArgrx},
                 {1, 2, 3, GeneralArgtu}, {1, 2, 4, GeneralArgbu}, {5, 2, 3, GeneralArgt},
                 {5, 2, 4, GeneralArgb},  {1, 2, 0, GeneralArgmu}, {2, 3, 0, GeneralArgm}};
    for (auto const& [count, least, most, message] : cases) {
        EXPECT_FALSE(CheckArgumentCount(count, "f", least, most));
        EXPECT_EQ(reports.taken(), std::vector{int(message)});
    }
}

TEST(LinkReaders, TakeCallsAndRulesApart)
{
    const SYLinkHandle link = linkWith({"x", "\"a\"->b", "{c}", "end"});
    EXPECT_STREQ(ReadInternedText(link.get()), "x");
    std::string name;
    EXPECT_TRUE(ReadRuleName(link.get(), nullptr)); // and stays there
    EXPECT_TRUE(ReadRuleName(link.get(), &name));
    EXPECT_EQ(name, "a");
    EXPECT_EQ(nextOn(link.get()), "b");
    EXPECT_FALSE(ReadRuleName(link.get(), &name));
    EXPECT_EQ(nextOn(link.get()), "{c}");
    EXPECT_EQ(nextOn(link.get()), "end");
}

TEST(LinkExpr, LargeArraysStayOnALinkWhenTheirExpressionsGo)
{
    const int size = 100'000;
    std::vector<double> reals(size);
    std::vector<int> integers(size);
    for (int i = 0; i < size; ++i)
        reals[std::size_t(i)] = 0.5 + (integers[std::size_t(i)] = i);
    const auto put = [&](SYLink* link, auto const& values) {
        return MakePackedArrayExpr(std::span(&size, 1), std::span(values))->putToLink(link);
    };
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    EXPECT_TRUE(put(link.get(), reals) && put(link.get(), integers));
    EXPECT_TRUE(std::ranges::equal(ReadExprFromLink(link.get())->packedReals(), reals));
    EXPECT_TRUE(std::ranges::equal(ReadExprFromLink(link.get())->packedIntegers(), integers));
}

TEST(FileLinks, GiveBackWhatWasWritten)
{
    std::FILE* const file = std::tmpfile();
    ASSERT_TRUE(file);
    const ExprRef expression = parsed("f[{1, 2., \"a\"}, x]");
    std::FILE* const copy = fdopen(dup(fileno(file)), "wb");
    {
        const SYLinkHandle link(OpenFileLinkForWriting(ExprLinkEnvironment(), copy));
        for (int i = 0; i < 1000; ++i)
            expression->putToLink(link.get());
        EXPECT_TRUE(SYFlush(link.get()));
    }
    std::rewind(file);
    const SYLinkHandle link(OpenFileLinkForReading(ExprLinkEnvironment(), file));
    ASSERT_TRUE(link);
    for (int i = 0; i < 1000; ++i)
        ASSERT_EQ(ReadExprFromLink(link.get()), expression);
    EXPECT_FALSE(ReadExprFromLink(link.get()));
}

TEST(FileLinks, TellWhenTheDiskIsFull)
{
    std::FILE* const full = std::fopen("/dev/full", "wb");
    ASSERT_TRUE(full);
    const SYLinkHandle link(OpenFileLinkForWriting(ExprLinkEnvironment(), full));
    ASSERT_TRUE(link);
    SYPutInteger(link.get(), 1);
    EXPECT_FALSE(SYFlush(link.get()));
    EXPECT_NE(SYError(link.get()), SYErrorNone);
}

TEST(FileLinks, LeaveOtherFilesToTheCaller)
{
    EXPECT_FALSE(OpenFileLinkForReading(ExprLinkEnvironment(), nullptr));
    std::FILE* const empty = std::tmpfile();
    EXPECT_FALSE(OpenFileLinkForReading(ExprLinkEnvironment(), empty));
    EXPECT_EQ(std::fclose(empty), 0);
}

}
