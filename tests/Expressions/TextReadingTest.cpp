// Texts from files, in pieces, interrupted, and damaged anywhere.
#include "Expressions/LexicalClass.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/Text/TextParser.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "RandomExpr.h"
#include "Support/Fuzz.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

class TextFile : public testing::Test
{
protected:
    ~TextFile() override { unlink(path.c_str()); }

    TextStreamHandle open(std::string_view text)
    {
        std::FILE* const file = std::fopen(path.c_str(), "wb");
        std::fwrite(text.data(), 1, text.size(), file);
        std::fclose(file);
        return TextStreamHandle(OpenTextStream(false, path.c_str(), false, "rb"));
    }

    const std::string path = testing::TempDir() + "expression-text-" + std::to_string(getpid());
};

TEST_F(TextFile, OneExpressionAfterTheOtherWhereverPiecesAreCut)
{
    // The second begins in the first 64 KB and ends behind them.
    const std::string longList = "{" + std::string(60'000, ' ') + "1, \"" + std::string(200'000, 'a') + "\"}";
    const TextStreamHandle stream = open("f[x]\n" + longList + "\ny (* last *)");
    for (std::string const& expected :
         {std::string("f[x]"), "{1, \"" + std::string(200'000, 'a') + "\"}", std::string("y")}) {
        SYLink* opened = nullptr;
        ASSERT_EQ(ParseTextStreamToLink(stream.get(), ParseMode::One, nullptr, nullptr, nullptr, &opened),
                  ParserStatus::Read);
        const SYLinkHandle link(opened);
        EXPECT_EQ(ExprToString(ReadExprFromLink(link.get()).get()), expected);
    }
}

TEST_F(TextFile, AreReadWholeInEveryMode)
{
    const struct
    {
        std::string text;
        ParseMode mode;
    } cases[] = {
        {"Notebook[{}]", ParseMode::Notebook | ParseMode::One},
        {"ab[c[[1]]]", ParseMode::All},
        {"{a, \\:03b1}", ParseMode::All},
        {"{" + std::string(65'529, ' ') + "1.5*^-3, 2}", ParseMode::One},
        {"", ParseMode::Sequence},
    };
    for (auto const& [text, mode] : cases) {
        SYLink* fromFile = nullptr;
        SYLink* fromMemory = nullptr;
        ParseTextStreamToLink(open(text).get(), mode, nullptr, nullptr, nullptr, &fromFile);
        ASSERT_TRUE(fromFile) << text.substr(0, 20);
        ParseTextToLink(text, mode, nullptr, &fromMemory);
        const SYLinkHandle first(fromFile), second(fromMemory);
        EXPECT_EQ(ReadExprFromLink(first.get()), ReadExprFromLink(second.get())) << text.substr(0, 20);
    }
}

// What a cut text gives is what the whole one gives, or the wish for more.
TEST(CutText, IsNeverTakenForAnError)
{
    const auto read = [](std::string_view text, bool isCut) {
        std::string padded(text);
        padded.append(TextPadding, '\0');
        TextParser parser({padded.data(), text.size()}, ParseMode::One, isCut);
        parser.takeJoinsForBlanks();
        if (parser.parse() != ParserStatus::Read || parser.needsMoreText())
            return std::string(parser.needsMoreText() ? "more" : "error");
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        parser.tokens().deliver(link.get());
        return ExprToString(ReadExprFromLink(link.get()).get());
    };
    for (std::string_view text :
         {R"(f[a[[b[[1]]]], "\:03b1\.41\101\[Alpha]", x\:03b1, 1.5*^-3, 2^^101, 1.5``20*^7])",
          "{a :> b, c -> d /. e, x_y, x__, x_:5, !a && b || c, a === b, #12, ##3, %%}, more",
          R"({\!\(x\^2\), \(a\), (* a (* b *) *) c, "a \"b\"", d''[x], -5, 1 .., a =!= b}, more)",
          "{\xCE\xB1, a\\\n b, \"a\\\nb\", a; b;}\nmore"}) {
        const std::string whole = read(text, false);
        ASSERT_NE(whole, "error") << text;
        for (std::size_t cut = 0; cut < text.size(); ++cut) {
            const std::string part = read(text.substr(0, cut), true);
            EXPECT_TRUE(part == "more" || part == whole) << text.substr(0, cut) << " gives " << part;
        }
    }
}

TEST_F(TextFile, MayHoldCharactersOfTwoBytes)
{
    int font = 0; // any has them while there are no fonts
    const auto target = reinterpret_cast<Font*>(&font);
    for (const bool isInMemory : {true, false}) {
        const TextStreamHandle stream(
            OpenTextStream(isInMemory, open("") ? path.c_str() : nullptr, false, "w+", target));
        WriteUnicodeToTextStream(stream.get(), u"f[\x03B1]\n{1, 2}\n");
        RewindTextStream(stream.get());
        for (char const* expected : {"f[\\:03b1]", "{1, 2}"}) {
            SYLink* opened = nullptr;
            ASSERT_EQ(ParseTextStreamToLink(stream.get(), ParseMode::One, nullptr, nullptr, nullptr, &opened),
                      ParserStatus::Read);
            const SYLinkHandle link(opened);
            EXPECT_EQ(ExprToString(ReadExprFromLink(link.get()).get()), expected);
        }
    }
}

TEST_F(TextFile, ProgressCanStopIt)
{
    const TextStreamHandle stream =
        open("{" + std::string(100'000, ' ') + "a" + std::string(10'000, ',') + "}");
    struct Calls
    {
        int count = 0, most;
    };
    const auto parse = [&](Calls& calls) {
        RewindTextStream(stream.get());
        const ParseProgress progress = [](void* data, long position, long length) {
            EXPECT_LE(position, length);
            auto& counted = *static_cast<Calls*>(data);
            return ++counted.count == counted.most;
        };
        return ParseTextStreamToLink(stream.get(), ParseMode::All | ParseMode::Progress, nullptr, progress,
                                     &calls, nullptr);
    };
    Calls all{0, -1}, few{0, 3};
    EXPECT_EQ(parse(all), ParserStatus::Read);
    EXPECT_GT(all.count, 5);
    EXPECT_LE(all.count, 100);
    EXPECT_EQ(parse(few), ParserStatus::Stopped);
    EXPECT_EQ(few.count, 3);
}

// The text of what a text gives; the same when it gives nothing.
std::string rewritten(std::string const& text)
{
    const ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    return expression ? ExprToString(expression.get()) : text;
}

ExprRef readOverLink(std::string const& text)
{
    SYLink* opened = nullptr;
    ParseTextToLink(text, ParseMode::All, nullptr, &opened);
    const SYLinkHandle link(opened);
    return link ? ReadExprFromLink(link.get()) : ExprRef();
}

// Only long texts are read directly, so there are blanks in front.
void expectSameReadings(std::string const& shortText)
{
    const std::string text = std::string(1024, ' ') + shortText;
    EXPECT_EQ(ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull), readOverLink(text)) << text;
}

TEST(DirectReading, GivesWhatALinkGives)
{
    for (char const* text :
         {R"({{"a", x}, {"b\[Alpha]", "\"", ""}, "a string longer than sixteen characters"})",
          R"(f[{"a"} < {"b"} <= {"c", g["d"]}, {"a"} - {"b"}, -f["x"]])",
          R"(f["a", g["b"][x], h["c"] -> {"d"}, {1, 2}, {{1.5}, {2.5}}, {x, 1}, {}, f[], {"a",}])",
          R"(f["a", x_, {y}[[1]], (* {"} *) {"z"}!, {g["a"] h["b"], {"c"} // f}])", R"(f["a", {"b", g["c")",
          R"(f["a", {"b"], "c"])", R"({"a" "b", {"c)", "{x}", "x", "",
          R"({a -> "b", a->"", a -> "b" <> "c", a -> "b" -> "c", a -> "b"[x], a -> b, a ->"\[Alpha]"})",
          R"(f[a -> "b"})", R"(f[a -> "b)", R"(f[a -> "b",)", R"(RowBox[{"a", RowBox[{}], RowBox[{"\"}]}])",
          R"({f[x], SparseArray[Automatic, {2}, 0, {{1} -> g[f[x]]}], f[x], SparseArray[Automatic, {x}]})",
          "f[Dynamic[x], {\n\"a\",\r\n \"b\" }, `a, \xCE\xB1[{x}]]"})
        expectSameReadings(text);

    for (const int levels : {63, 64, 65, 4090, 4094, 4095, 4096, 4097, 5000})
        for (std::string const opening : {"{", "f["}) {
            std::string text;
            for (int i = 0; i < levels; ++i)
                text += opening;
            text += "x" + std::string(std::size_t(levels), opening == "{" ? '}' : ']');
            expectSameReadings(text);
            expectSameReadings("g[" + text + ", a -> b]");
        }
}

// A chain of comparisons is one level, however long it is.
TEST(TextReading, TakesLongChainsOfComparisons)
{
    constexpr int count = 6000;
    std::string text = "x";
    for (int i = 1; i < count; ++i)
        text += " == -x";
    const ExprRef chain = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    ASSERT_TRUE(chain);
    EXPECT_EQ(chain->length(), count);
}

// Whatever is read has a text that reads and writes the same.
TEST(DamagedText, IsReadSafely)
{
    std::vector<std::string> texts = {
        "Notebook[{Cell[BoxData[RowBox[{\"a\", \"+\", \"\\[Alpha]\\:03b1\\.41\"}]], \"Input\"]}, a->b]",
        "a_ + b__h + c_:1 /; x == y < z && !u || v^-2 /. a:>#1& @ b // c; d =. ",
        "{12\\\n34, 2^^1\\\n2, x\\\ny -\\\n> z, a[\\\n[1]\\\n], 1.5\\\n*^-12, \"a\\\nb\", (* \\\n *) \\\n}",
        "16^^ff + 1.5`20*^-3 + \"\\<\\\nbox\\>\" (* (* *) *) \\(x\\^2\\) [[1]] f[[2]]",
    };
    test::RandomExpr random(11);
    for (int i = 0; i < 60; ++i)
        texts.push_back(ExprToString(random.make(5).get()));
    test::fuzz(texts, 8000, [](std::string const& text) {
        for (ParseMode mode : {ParseMode::Everything, ParseMode::One, ParseMode::Sequence}) {
            SYLink* link = nullptr;
            ParserOffsets offsets;
            const ParserStatus status = ParseTextToLink(text, mode, &offsets, &link);
            EXPECT_TRUE(status != ParserStatus::SyntaxError || offsets.first <= long(text.size()));
            if (link)
                SYClose(link);
        }
        expectSameReadings(text);
        const std::string written = rewritten(text);
        EXPECT_EQ(rewritten(written), written) << text;
    });
}

TEST(DamagedText, NestingWithoutEnd)
{
    constexpr std::size_t levels = 300'000;
    for (char const* opening : {"{", "(", "f[", "a[[", "-", "!", "a^", "a->", "a+b*", "(*", "a@", "\\("}) {
        std::string text;
        for (std::size_t i = 0; i < levels; ++i)
            text += opening;
        EXPECT_FALSE(ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull)) << opening;
        text += "x";
        ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    }
}

TEST(LexicalClassTest, TokensByTheirTexts)
{
    EXPECT_EQ(FindOperatorToken("->x")->text, "->");
    EXPECT_EQ(FindOperatorToken("-x")->text, "-");
    EXPECT_EQ(FindOperatorToken("===1")->text, "===");
    EXPECT_FALSE(FindOperatorToken("x->"));
    EXPECT_FALSE(FindOperatorToken(""));

    LexicalClass const& minus = *FindOperatorToken("-")->after;
    EXPECT_EQ(minus.type(), InfixToken);
    EXPECT_LT(minus.precedence, FindOperatorToken("*")->after->precedence);
    EXPECT_EQ(FindOperatorToken("-")->before->type(), PrefixToken);
    EXPECT_TRUE(minus.expectsOperandAfter());
    EXPECT_FALSE(SymbolLexicalClass->expectsOperandAfter());
    EXPECT_EQ(ClosingLexicalClass(OpenBraceLexicalClass), CloseBraceLexicalClass);
    EXPECT_FALSE(ClosingLexicalClass(SymbolLexicalClass));

    for (OperatorToken const& token : OperatorTokens())
        EXPECT_EQ(FindOperatorToken(token.text), &token) << token.text;
}

}
