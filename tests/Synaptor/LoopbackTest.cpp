#include "LinkDump.h"

#include <climits>
#include <cmath>
#include <gtest/gtest.h>

namespace {

using test::readExpression;

struct Loopback : testing::Test
{
    test::Links links;
    SYLink* link = links.loopback();

    // f[1, "two", {3, 4.5}, g[]]
    void putSample(SYLink* to)
    {
        SYPutFunction(to, "f", 4);
        SYPutInteger(to, 1);
        SYPutString(to, "two");
        SYPutFunction(to, "List", 2);
        SYPutInteger(to, 3);
        SYPutDouble(to, 4.5);
        SYPutFunction(to, "g", 0);
    }
    static constexpr const char* sample = "f[1, \"two\", List[3, real 4.500000], g[]]";

    void putMatrix(int rows, int columns)
    {
        std::vector<int> numbers(std::size_t(rows * columns));
        for (std::size_t i = 0; i < numbers.size(); ++i)
            numbers[i] = int(i);
        const int dimensions[] = {rows, columns};
        SYPutIntegerArray(link, numbers.data(), dimensions, 2);
    }

    int getInteger()
    {
        int value = -1;
        EXPECT_TRUE(SYGetInteger(link, &value));
        return value;
    }
    std::string getString()
    {
        SYLentText text;
        EXPECT_TRUE(SYGetString(link, text.receive(link)));
        return text.get();
    }
    std::string getFunction(int* count)
    {
        SYLentText head;
        EXPECT_TRUE(SYGetFunction(link, head.receive(link), count));
        return head.get();
    }
};

}

TEST_F(Loopback, GivesBackEveryKindOfToken)
{
    const std::string longText(100'000, 'x');
    putSample(link);
    SYPutLongInteger(link, LONG_MIN);
    SYPutString(link, "\\:03b1\\:0041");
    SYPutUnicodeString(link, u"a\0\\\xFF", 4);
    SYPutString(link, nullptr);
    SYPutSymbol(link, "a\\:03b1");
    SYPutString(link, longText.c_str());
    EXPECT_EQ(readExpression(link), sample);
    EXPECT_EQ(readExpression(link), std::to_string(LONG_MIN));
    EXPECT_EQ(readExpression(link), "\"\\:03B1A\"");
    EXPECT_EQ(readExpression(link), "\"a\\:0000\\:005C\xFF\"");
    EXPECT_EQ(readExpression(link), "\"\"");
    EXPECT_EQ(readExpression(link), "a\\:03B1");
    EXPECT_EQ(readExpression(link), "\"" + longText + "\"");
    EXPECT_EQ(readExpression(link), "<error 25>");
}

TEST_F(Loopback, PutsAnnouncedTokensInPieces)
{
    const auto putText = [&](int type, std::string_view text) {
        SYPutNext(link, type);
        SYPutSize(link, int(text.size()));
        for (char byte : text)
            SYPutData(link, &byte, 1);
    };
    SYPutNext(link, SYTypeFunction);
    SYPutArgCount(link, 10);
    SYPutFunction(link, "Derivative", 1);
    SYPutInteger(link, 1);
    putText(SYTypeString, "a\\b");
    putText(SYTypeString, "");
    putText(SYTypeSymbol, "$x");
    putText(SYTypeInteger, "-0012");
    putText(SYTypeInteger, "123456789012345678901234567890");
    putText(SYTypeReal, "1.5*^3");
    putText(SYTypeReal, "1.5`30*^3");
    putText(SYTypeReal, "1.*^999");
    SYPutNext(link, SYTypeString);
    SYPut8BitCharacters(link, 2, reinterpret_cast<const unsigned char*>("a\xFF"), 2);
    SYPut16BitCharacters(link, 1, u"\u03b1", 1);
    SYPut8BitCharacters(link, 0, reinterpret_cast<const unsigned char*>("b"), 1);
    SYPutNext(link, SYTypeString);
    SYPut16BitCharacters(link, 0, nullptr, 0);
    EXPECT_EQ(SYError(link), 0);
    EXPECT_EQ(
        readExpression(link),
        "Derivative[1][\"a\\:005Cb\", \"\", $x, -12, big 123456789012345678901234567890, real 1500.000000, "
        "big 1.5`30*^3, big 1.*^999, \"a\xFF\\:03B1"
        "b\", \"\"]");
}

TEST_F(Loopback, NumbersAreReadAsWhatIsAskedFor)
{
    const auto putReal = [&](std::string_view text) {
        SYPutNext(link, SYTypeReal);
        SYPutSize(link, int(text.size()));
        SYPutData(link, text.data(), int(text.size()));
    };
    int integer;
    long wide;
    double real;

    SYPutDouble(link, -2.9);
    EXPECT_EQ(getInteger(), -2);
    putReal("2.75`30");
    EXPECT_EQ(getInteger(), 2);
    SYPutInteger(link, 7);
    EXPECT_TRUE(SYGetDouble(link, &real) && real == 7);
    putReal("1.25`30*^2");
    EXPECT_EQ(getString(), "1.25*^2");
    SYPutDouble(link, 0.1 + 0.2);
    EXPECT_EQ(getString(), "0.30000000000000004");

    for (double tooLarge : {2147483648., -2147483649., 1e30, std::nan(""), double(INFINITY)}) {
        SYPutDouble(link, tooLarge);
        EXPECT_FALSE(SYGetInteger(link, &integer)) << tooLarge;
        EXPECT_EQ(SYError(link), SYErrorRange);
        EXPECT_FALSE(SYGetDouble(link, &real)) << "an error stops gets until it is cleared";
        EXPECT_TRUE(SYClearError(link));
        EXPECT_TRUE(SYGetDouble(link, &real)) << "the number is still there";
    }
    SYPutDouble(link, 9223372036854775808.);
    EXPECT_FALSE(SYGetLongInteger(link, &wide));
}

TEST_F(Loopback, TextComesInPiecesThatCutNoEscape)
{
    SYPutString(link, "a\\:005c\\:03b1\xFF");
    int remaining, count;
    unsigned char bytes[8];
    char16_t characters[4];
    EXPECT_TRUE(SYGet8BitCharacters(link, &remaining, nullptr, 0, &count));
    EXPECT_EQ(remaining, 9);
    EXPECT_TRUE(SYBytesToGet(link, &count));
    EXPECT_EQ(count, 14);
    EXPECT_TRUE(SYGet8BitCharacters(link, &remaining, bytes, 7, &count));
    EXPECT_EQ(std::string(bytes, bytes + count), "a\\");
    EXPECT_EQ(remaining, 7);
    EXPECT_TRUE(SYGet8BitCharacters(link, &remaining, bytes, 6, &count));
    EXPECT_EQ(std::string(bytes, bytes + count), "\\:03B1");
    EXPECT_TRUE(SYGet16BitCharacters(link, &remaining, characters, 4, &count));
    EXPECT_EQ(std::u16string(characters, characters + count), u"\xFF");
    EXPECT_EQ(remaining, 0);

    SYPutString(link, "");
    EXPECT_TRUE(SYGet16BitCharacters(link, &remaining, characters, 4, &count));
    EXPECT_EQ(count, 0);
    SYPutString(link, "\\:03b1");
    EXPECT_FALSE(SYGet8BitCharacters(link, &remaining, bytes, 5, &count)) << "no room for a single character";
    SYClearError(link);

    const unsigned char* lent;
    EXPECT_TRUE(SYGetByteString(link, &lent, &count, ' '));
    EXPECT_EQ(std::string(lent, lent + count), " ");
    SYDisownByteString(link, lent, count);
}

TEST_F(Loopback, GetNextStepsOverWhatWasNotRead)
{
    putSample(link);
    EXPECT_EQ(SYGetNext(link), SYTypeFunction);
    EXPECT_EQ(SYGetType(link), SYTypeFunction);
    EXPECT_EQ(SYGetNext(link), SYTypeSymbol) << "of a function only its opening is stepped over";
    EXPECT_EQ(SYGetNext(link), SYTypeInteger);
    EXPECT_EQ(getInteger(), 1);
    EXPECT_EQ(SYGetNext(link), SYTypeString);
}

TEST_F(Loopback, TestsOfHeadsReadNothingUnlessTheyHold)
{
    int count;
    EXPECT_FALSE(SYTestHead(link, "f", &count));
    EXPECT_EQ(SYError(link), 0);
    putSample(link);
    EXPECT_FALSE(SYTestHead(link, "List", &count));
    EXPECT_EQ(count, 0);
    EXPECT_TRUE(SYTestHead(link, "f", &count));
    EXPECT_EQ(count, 4);
    EXPECT_EQ(getInteger(), 1);
    EXPECT_FALSE(SYTestHead(link, "two", &count));
    EXPECT_EQ(getString(), "two");

    SYPutNext(link, SYTypeFunction);
    SYPutArgCount(link, 0);
    SYPutInteger(link, 5);
    SYNewPacket(link);
    const char* head;
    EXPECT_FALSE(SYGetFunction(link, &head, &count)) << "its head is no symbol";
    EXPECT_EQ(SYError(link), SYErrorUnexpected);
    SYClearError(link);
    EXPECT_EQ(readExpression(link), "5[]");
}

TEST_F(Loopback, PackedArraysAreListsToEveryOtherGet)
{
    int count;
    putMatrix(2, 3);
    EXPECT_EQ(readExpression(link), "<2x3>");

    putMatrix(2, 3);
    EXPECT_EQ(getFunction(&count), "List");
    EXPECT_EQ(count, 2);
    EXPECT_EQ(readExpression(link), "<3>") << "a row is an array too";
    EXPECT_TRUE(SYTestHead(link, "List", &count));
    EXPECT_EQ(getInteger(), 3);
    {
        SYScopedMark mark(link);
        EXPECT_EQ(getInteger(), 4);
        EXPECT_EQ(getInteger(), 5);
        EXPECT_FALSE(SYReady(link));
        mark.seek();
    }
    EXPECT_EQ(getInteger(), 4);
    SYNewPacket(link);
    EXPECT_FALSE(SYReady(link));

    const int empty[] = {2, 0, 3};
    SYPutIntegerArray(link, nullptr, empty, 3);
    EXPECT_EQ(readExpression(link), "List[List[], List[]]");

    std::vector<int> deep(66, 1);
    deep[0] = deep[65] = 2;
    const int numbers[] = {1, 2, 3, 4};
    SYPutIntegerArray(link, numbers, deep.data(), 66);
    SYPutInteger(link, 7);
    EXPECT_EQ(getFunction(&count), "List");
    std::string row = "1";
    for (int i = 1; i < 63; ++i)
        row += "x1";
    row = "List[<" + row + "x2>]";
    EXPECT_EQ(readExpression(link), row) << "an array has at most 64 dimensions";
    EXPECT_EQ(readExpression(link), row);
    EXPECT_EQ(getInteger(), 7);
}

TEST_F(Loopback, LendsIntegerArraysOfOneShape)
{
    int *data, *dimensions, depth;
    const auto put = [&](std::initializer_list<int> row) {
        SYPutFunction(link, "List", int(row.size()));
        for (int number : row)
            SYPutInteger(link, number);
    };
    SYPutFunction(link, "List", 2);
    put({1, 2, 3});
    put({4, 5, 6});
    ASSERT_TRUE(SYGetIntegerArray(link, &data, &dimensions, &depth));
    EXPECT_EQ(std::vector<int>(dimensions, dimensions + depth), (std::vector{2, 3}));
    EXPECT_EQ(std::vector<int>(data, data + 6), (std::vector{1, 2, 3, 4, 5, 6}));
    SYDisownIntegerArray(link, data, dimensions, depth);

    const std::int64_t wide[] = {1, 1L << 40};
    const int two = 2;
    SYPutArray(link, SYInt64, wide, &two, 1);
    EXPECT_FALSE(SYGetIntegerArray(link, &data, &dimensions, &depth));
    EXPECT_EQ(SYError(link), SYErrorRange);
    SYClearError(link);
    SYTransferExpression(nullptr, link);

    const std::initializer_list<int> ragged[][2] = {{{1, 2}, {3}}, {{}, {1}}, {{1}, {}}};
    for (auto const& rows : ragged) {
        SYPutFunction(link, "List", 2);
        put(rows[0]);
        put(rows[1]);
        EXPECT_FALSE(SYGetIntegerArray(link, &data, &dimensions, &depth));
        EXPECT_EQ(SYError(link), SYErrorUnexpected);
        SYClearError(link);
        EXPECT_EQ(readExpression(link).substr(0, 5), "List[") << "nothing was read";
    }
    SYPutFunction(link, "List", 2);
    put({});
    put({});
    ASSERT_TRUE(SYGetIntegerArray(link, &data, &dimensions, &depth));
    EXPECT_EQ(std::vector<int>(dimensions, dimensions + depth), (std::vector{2, 0}));
    SYDisownIntegerArray(link, data, dimensions, depth);
}

TEST_F(Loopback, MarksKeepWhatFollowsThem)
{
    putSample(link);
    SYMark* const start = SYCreateMark(link);
    int count;
    getFunction(&count);
    SYMark* const arguments = SYCreateMark(link);
    for (int i = 0; i < 20'000; ++i)
        putSample(link);
    while (SYReady(link))
        SYTransferExpression(nullptr, link);
    int value;
    EXPECT_FALSE(SYGetInteger(link, &value));
    EXPECT_TRUE(SYSeekToMark(link, arguments, 2));
    EXPECT_EQ(SYError(link), SYErrorAborted) << "seeking leaves the error";
    SYClearError(link);
    EXPECT_EQ(readExpression(link), "List[3, real 4.500000]");
    EXPECT_FALSE(SYSeekMark(link, start, 30'000)) << "there are not that many";
    EXPECT_EQ(readExpression(link), "g[]") << "reading stays where it was";
    EXPECT_TRUE(SYSeekMark(link, start, 1));
    EXPECT_EQ(readExpression(link), sample);
    SYDestroyMark(link, arguments);
    SYDestroyMark(link, start);
}

TEST_F(Loopback, PacketsAreSkippedOnceReadingHasBegun)
{
    for (int i = 0; i < 4; ++i)
        putSample(link);
    const char* head;
    int count, value;
    EXPECT_TRUE(SYNewPacket(link)) << "between packets nothing is skipped";
    getFunction(&count);
    EXPECT_FALSE(SYGetFunction(link, &head, &count));
    SYNewPacket(link);
    EXPECT_EQ(SYError(link), 0);
    EXPECT_FALSE(SYGetInteger(link, &value)) << "a packet that cannot be read at all…";
    SYNewPacket(link);
    EXPECT_EQ(readExpression(link), sample);
    EXPECT_FALSE(SYGetInteger(link, &value)) << "an argument too many is asked for";
    SYNewPacket(link);
    EXPECT_EQ(readExpression(link), sample) << "…is skipped, but this one was not begun";
    EXPECT_FALSE(SYReady(link));
}

TEST_F(Loopback, WhatIsOutOfOrderIsNeverSeen)
{
    const std::vector<std::function<void()>> mistakes = {
        [&] { SYPutArgCount(link, 2); },
        [&] { SYPutNext(link, 'x'); },
        [&] { SYPutNext(link, SYTypeString), SYPutInteger(link, 1); },
        [&] { SYPutNext(link, SYTypeString), SYPutSize(link, 1), SYPutData(link, "ab", 2); },
        [&] { SYPutNext(link, SYTypeInteger), SYPutSize(link, 3), SYPutData(link, "1.5", 3); },
        [&] { SYPutNext(link, SYTypeString), SYGetType(link); },
        [&] { SYPutFunction(link, "f", -1); },
        [&] { SYPutSymbol(link, ""); },
        [&] { SYPutSymbol(link, std::string(70'000, 'x').c_str()); },
        [&] {
            for (int i = 0; i <= 10'000; ++i)
                SYPutFunction(link, "f", 1);
        },
    };
    for (std::size_t i = 0; i < mistakes.size(); ++i) {
        SYPutFunction(link, "outer", 3);
        SYPutInteger(link, 1);
        mistakes[i]();
        EXPECT_EQ(SYError(link), SYErrorPutOrder) << i;
        EXPECT_FALSE(SYPutInteger(link, 2)) << "the rest of its arguments";
        EXPECT_FALSE(SYReady(link)) << i;
        EXPECT_FALSE(SYEndPacket(link));
        EXPECT_EQ(SYError(link), 0) << i;
        SYPutInteger(link, int(i));
        EXPECT_TRUE(SYEndPacket(link));
        EXPECT_EQ(getInteger(), int(i));
    }

    SYPutFunction(link, "unfinished", 2);
    EXPECT_FALSE(SYEndPacket(link));
    EXPECT_EQ(SYError(link), SYErrorPutOrder);
    EXPECT_TRUE(SYClearError(link));
    EXPECT_FALSE(SYReady(link));
}

TEST_F(Loopback, TransfersWholeExpressions)
{
    SYLink* const other = links.loopback();
    const std::string longText(50'000, 'y');
    SYPutFunction(link, "g", 4);
    putSample(link);
    putMatrix(100, 100);
    SYPutString(link, longText.c_str());
    putMatrix(2, 2);
    const std::string whole = "g[" + std::string(sample) + ", <100x100>, \"" + longText + "\", <2x2>]";
    SYPutFunction(other, "h", 1);
    EXPECT_TRUE(SYTransferExpression(other, link));
    EXPECT_FALSE(SYReady(link));
    EXPECT_EQ(readExpression(other), "h[" + whole + "]");

    int count;
    putMatrix(2, 3);
    putSample(link);
    getFunction(&count);
    EXPECT_TRUE(SYTransferExpression(other, link)) << "a row";
    EXPECT_TRUE(SYTransferToEndOfLoopbackLink(other, link));
    EXPECT_EQ(readExpression(other), "<3>");
    EXPECT_EQ(readExpression(other), "<3>");
    EXPECT_EQ(readExpression(other), sample);
    EXPECT_FALSE(SYTransferExpression(other, link));
    EXPECT_EQ(SYError(link), SYErrorAborted);
}

TEST_F(Loopback, ReplacesSymbolsWhereverTheyAreWritten)
{
    SYLink* const other = links.loopback();
    SYSetSymbolReplacement(other, "$CellContext", 12, "Other", 5);
    SYSetSymbolReplacement(other, "$CellContext", 12, "Cell$$12", 8);
    SYPutFunction(link, "$CellContext`f", 3);
    SYPutSymbol(link, "$CellContext");
    SYPutSymbol(link, "$CellContextual`x");
    SYPutString(link, "$CellContext`x");
    SYPutSymbol(other, "$CellContext`a`b");
    SYTransferExpression(other, link);
    SYClearAllSymbolReplacements(other);
    SYPutSymbol(other, "$CellContext`x");
    EXPECT_EQ(readExpression(other), "Cell$$12`a`b");
    EXPECT_EQ(readExpression(other), "Cell$$12`f[Cell$$12, $CellContextual`x, \"$CellContext`x\"]");
    EXPECT_EQ(readExpression(other), "$CellContext`x");
}

TEST_F(Loopback, WhatWasLentMayComeBackAfterTheLinkIsClosed)
{
    putSample(link);
    putMatrix(2, 2);
    SYLentText head;
    int count, *data, *dimensions;
    ASSERT_TRUE(SYGetFunction(link, head.receive(link), &count));
    SYScopedMark mark(link);
    SYNewPacket(link);
    ASSERT_TRUE(SYGetIntegerArray(link, &data, &dimensions, &count));
    SYClose(link);
    SYDisownIntegerArray(link, data, dimensions, count);
}
