#include "Expressions/ParseExpr.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Memory.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

namespace {

std::string parsed(std::string_view text)
{
    const ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    return expression ? expression->debugPrint() : "nothing";
}

struct Case
{
    char const* text;
    char const* expression;
};

void expectAll(std::span<Case const> cases)
{
    for (Case const& test : cases)
        EXPECT_EQ(parsed(test.text), test.expression) << test.text;
}

TEST(ParseExpr, AtomsAndBrackets)
{
    const Case cases[] = {
        {"x", "x"},
        {" f [ x , {1,2} ] ", "f[x, List[1, 2]]"},
        {"f[]", "f[]"},
        {"f[,]", "f[Null, Null]"},
        {"f[a,]", "f[a, Null]"},
        {"{}", "List[]"},
        {"f[a][b, c][]", "f[a][b, c][]"},
        {"(a)", "a"},
        {"((f))[x]", "f[x]"},
        {"a[[1, 2]]", "Part[a, 1, 2]"},
        {"a[[b[[1]]]]", "Part[a, Part[b, 1]]"},
        {"f[g[x]]", "f[g[x]]"},
        {"FrontEnd`Private`aVeryLongNameWithContext$12[x]",
         "FrontEnd`Private`aVeryLongNameWithContext$12[x]"},
        {"(* a (* nested *) \" *) x (**)", "x"},
        {"f(* a *)[x(**),(**)y]", "f[x, y]"},
        {"a b c", "Times[a, b, c]"},
        {"a\nb", "Times[a, b]"},
        {"2x", "Times[2, x]"},
        {"f[x]{1}", "Times[f[x], List[1]]"},
        {"{a,\tb\f}\t", "List[a, b]"},
        {"a\t+\tb\t[\tx\t]\xC2\xA0", "Plus[a, b[x]]"},
        {"a\u3000b\u202F+\u2009c", "Plus[Times[a, b], c]"},
    };
    expectAll(cases);
}

TEST(ParseExpr, Operators)
{
    const Case cases[] = {
        {"a -> b", "Rule[a, b]"},
        {"a->b->c", "Rule[a, Rule[b, c]]"},
        {"FontSize->12, x", "nothing"},
        {"a:>b", "RuleDelayed[a, b]"},
        {"a\\[Rule]b", "nothing"}, // no names are known here
        {"a\\:f522b", "Rule[a, b]"},
        {"a\xEF\x94\x9F"
         "b",
         "RuleDelayed[a, b]"},
        {"a+b+c", "Plus[a, b, c]"},
        {"a-b+c", "Plus[a, Times[-1, b], c]"},
        {"a-b c", "Plus[a, Times[-1, Times[b, c]]]"},
        {"a - 5", "Plus[a, -5]"},
        {"-5", "-5"},
        {"-2^2", "Times[-1, Power[2, 2]]"},
        {"a^-2", "Power[a, -2]"},
        {"a^-1 . b^-c^d . -e", "\".\"[Power[a, -1], Power[b, Times[-1, Power[c, d]]], Times[-1, e]]"},
        {"-a b", "Times[Times[-1, a], b]"},
        {"+a", "a"},
        {"- -5", "5"},
        {"a/b/c", "Times[Times[a, Power[b, -1]], Power[c, -1]]"},
        {"a b/c", "Times[a, Times[b, Power[c, -1]]]"},
        {"a^b^c", "Power[a, Power[b, c]]"},
        {"f@g@x", "f[g[x]]"},
        {"x//f//g", "g[f[x]]"},
        {"a b//f[c, d]", "f[c, d][Times[a, b]]"},
        {"a//(b//(c//d))", "d[c][b][a]"},
        {"(a + b)//(c + d)", "Plus[c, d][Plus[a, b]]"},
        {"f/@a", "Map[f, a]"},
        {"f@@a", "Apply[f, a]"},
        {"a<>b<>c", "StringJoin[a, b, c]"},
        {"a==b==c", "Equal[a, b, c]"},
        {"a<b<=c", "And[Less[a, b], LessEqual[b, c]]"},
        {"a<b c<=d<e", "And[Less[a, Times[b, c]], LessEqual[Times[b, c], d], Less[d, e]]"},
        {"a<(b<c<=d)<=e", "And[Less[a, And[Less[b, c], LessEqual[c, d]]], LessEqual[And[Less[b, c], "
                          "LessEqual[c, d]], e]]"},
        {"a===b", "SameQ[a, b]"},
        {"!a&&b||c", "Or[And[Not[a], b], c]"},
        {"a=b=c", "Set[a, Set[b, c]]"},
        {"a:=b", "SetDelayed[a, b]"},
        {"a=.", "Unset[a]"},
        {"a=.5", "Set[a, 0.5]"},
        {"a;b;c", "CompoundExpression[a, b, c]"},
        {"a;b;", "CompoundExpression[a, b, Null]"},
        {"{a;,b}", "List[CompoundExpression[a, Null], b]"},
        {"#&", "Function[Slot[1]]"},
        {"#2+##&", "Function[Plus[Slot[2], \"##\"[]]]"},
        {"##3", "\"##\"[3]"},
        {"%", "Out[]"},
        {"%%%", "Out[-3]"},
        {"%12", "Out[12]"},
        {"x_", "Pattern[x, Blank[]]"},
        {"x__Integer", "Pattern[x, BlankSequence[Integer]]"},
        {"___", "BlankNullSequence[]"},
        {"x_.", "Optional[Pattern[x, Blank[]]]"},
        {"x_:5", "Optional[Pattern[x, Blank[]], 5]"},
        {"x_:=5", "SetDelayed[Pattern[x, Blank[]], 5]"},
        {"f[x_, y_] -> x", "Rule[f[Pattern[x, Blank[]], Pattern[y, Blank[]]], x]"},
        {"a/.b", "\"/.\"[a, b]"},
        {"a/.5", "Times[a, Power[0.5, -1]]"},
        {"a++", "\"_++\"[a]"},
        {"++a", "\"++_\"[a]"},
        {"f''[x]", "\"_''\"[f][x]"},
        {"a?b", "\"?\"[a, b]"},
    };
    expectAll(cases);
}

TEST(ParseExpr, Numbers)
{
    const Case cases[] = {
        {"2147483647", "2147483647"},
        {"2147483648", "2147483648"},
        {"-9223372036854775808", "-9223372036854775808"},
        {"00012345678901234567890123", "12345678901234567890123"},
        {"1.5", "1.5"},
        {".5", "0.5"},
        {"5.", "5."},
        {"1..", "\"_..\"[1]"},
        {"1.5*^10", "1.5*^10"},
        {"3*^4", "30000"},
        {"3*^-4", "0.0003"},
        {"3*^x", "nothing"},
        {"2*3", "Times[2, 3]"},
        {"16^^ff", "255"},
        {"2^^101.1", "5.5"},
        {"0.1`", "0.1"},
        {"1.5`20", "1.5`20"},
        {"1.5``20*^7", "1.5``20*^7"},
        {"-1.5`20", "-1.5`20"},
        {"3.`-9", "Plus[3., -9]"},
        {"3.``-9", "3.``-9"},
        {"123\\\n  456", "123456"},
        {"123\\\n . x", "\".\"[123, x]"},
        {"1.2\\\n3*\\\n^-1\\\n2", "1.23*^-12"},
        {"#\\\n12", "Slot[12]"},
        {"9^^.5", "0.5555555555555556"},
        {"2^^1\\\n2", "nothing"},
        {"1.*^400", "1.*^400"},
        {"2^^102", "nothing"},
    };
    expectAll(cases);
}

TEST(ParseExpr, Strings)
{
    const auto text = [](std::string_view source) {
        const ExprRef string = ParseStringToExpr(source, TextEncoding::Bytes, UnparsedAsNull);
        return string && string->isString() ? std::string(string->text()) : "nothing";
    };
    EXPECT_EQ(text(R"("")"), "");
    EXPECT_EQ(text(R"("a \"quoted\" one, longer than sixteen")"), R"(a "quoted" one, longer than sixteen)");
    EXPECT_EQ(text(R"("\\:1234")"), R"(\:005C:1234)");
    EXPECT_EQ(text(R"("\:03B1\.41\102")"), R"(\:03B1AB)");
    EXPECT_EQ(text("\"\xCE\xB1\xFF\""), "\\:03B1\xFF");
    EXPECT_EQ(text("\"\x93\xC2\x80\x94 5 \x80 caf\xE9 \x81\""), "\\:201C\x80\\:201D 5 \\:20AC caf\xE9 \x81");
    EXPECT_EQ(ParseStringToExpr("gr\xC3\xB6\xC3\x9F\xFC (")->text(), std::string("gr\xF6\xDF\xFC ("));
    EXPECT_EQ(text("\"a\\\nb\\n\\t\r\nc\""), "ab\n\t\nc");
    EXPECT_EQ(text(R"x("\!\(x\^2\)")x"), R"(\:F7C1\:F7C9x\:F7C62\:F7C0)");
    EXPECT_EQ(text(R"("\q\[NoSuchName]")"), R"(\:005Cq\:005C[NoSuchName])");
    EXPECT_EQ(text(R"(\!\(a  + "b \" c"\))"), "\\:F7C1\\:F7C9a\x01+\x01\"b \\:005C\" c\"\\:F7C0");
    const std::string longText(100'000, 'x');
    EXPECT_EQ(text('"' + longText + '"'), longText);
}

TEST(ParseExpr, ErrorsSayWhere)
{
    struct Fault
    {
        char const* text;
        long first, last, line;
    };
    const Fault faults[] = {
        {"f[x", 1, 1, 1},         {"f[x}", 3, 3, 1},   {"a, b", 1, 1, 1}, {"\r\n\"abc", 1, 4, 2},
        {"{a,\nb c) ", 7, 7, 2},  {"x (* y", 2, 5, 1}, {"a + ", 2, 2, 1}, {"a << b", 2, 3, 1},
        {"a ?? b", 2, 3, 1},      {"[x]", 0, 0, 1},    {"()", 1, 1, 1},   {"a[[1]", 4, 4, 1},
        {"{2^^1\\\n2}", 1, 7, 1},
    };
    for (Fault const& fault : faults) {
        ParserOffsets offsets;
        EXPECT_EQ(ParseTextToLink(fault.text, ParseMode::All, &offsets, nullptr), ParserStatus::SyntaxError);
        EXPECT_EQ(offsets.first, fault.first) << fault.text;
        EXPECT_EQ(offsets.last, fault.last) << fault.text;
        EXPECT_EQ(offsets.line, fault.line) << fault.text;
    }
}

std::string allParsed(std::string_view text, ParseMode modes)
{
    SYLink* opened = nullptr;
    if (const ParserStatus status = ParseTextToLink(text, modes, nullptr, &opened);
        status != ParserStatus::Read)
        return std::to_string(int(status));
    const SYLinkHandle link(opened);
    std::string all;
    while (const ExprRef expression = ReadExprFromLink(link.get()))
        all += (all.empty() ? "" : "; ") + expression->debugPrint();
    return all;
}

TEST(ParseExpr, Modes)
{
    EXPECT_EQ(allParsed("a + \nb\n(c\nd) e\n\n(* f *)\ng", ParseMode::Everything),
              "Plus[a, b]; Times[Times[c, d], e]; g");
    EXPECT_EQ(allParsed("a\n]", ParseMode::One), "a");
    EXPECT_EQ(allParsed("Cell[\"a\"], Cell[", ParseMode::One), "Cell[\"a\"]");
    EXPECT_EQ(allParsed(", a->b,\nc]", ParseMode::One | ParseMode::Sequence), "List[Rule[a, b], c]");
    EXPECT_EQ(allParsed("", ParseMode::Sequence), "List[]");
    EXPECT_EQ(allParsed("a,", ParseMode::Sequence), "List[a, Null]");
    EXPECT_EQ(allParsed("(* x *) Notebook[{}]", ParseMode::Notebook), "Notebook[List[]]");
    EXPECT_EQ(allParsed("Notebooks[{}]", ParseMode::Notebook), "-2");
    EXPECT_EQ(allParsed("", ParseMode::Everything), "");
}

TEST(ParseExpr, LongListsAndDeepOperators)
{
    std::string numbers = "{x";
    for (int i = 0; i < 300; ++i)
        numbers += ",f[" + std::to_string(i) + "]";
    EXPECT_EQ(
        ParseStringToExpr(numbers + "} -> (a = b)", TextEncoding::Bytes, UnparsedAsNull)->part(1)->length(),
        301);

    const auto repeated = [](std::string const& piece, int count) {
        std::string text;
        for (int i = 0; i < count; ++i)
            text += piece;
        return text;
    };
    EXPECT_NE(parsed(repeated("f[", 4000) + "x" + repeated("]", 4000)), "nothing");
    for (std::string const piece : {"f[", "(", "{", "a->", "-a^", "!", "a//(", "a[", "a[["})
        EXPECT_EQ(parsed(repeated(piece, 100'000) + "x"), "nothing") << piece;
    for (std::string const piece : {"/a", "&", "//a", "[a]"})
        EXPECT_EQ(parsed("a" + repeated(piece, 100'000)), "nothing") << piece;
    // Every level of this would double what the levels inside it come to.
    std::string doubled = "x";
    for (int i = 0; i < 60; ++i)
        doubled = "(a<" + doubled + "<=b)";
    EXPECT_EQ(parsed(doubled), "nothing");
}

// Readers only borrow the parts, except where they make a sparse array.
TEST(ParseExpr, RepeatedFunctionsAreOneObjectAndLetGo)
{
    constexpr int count = 6000, kinds = 50, sparseEvery = 1000;
    std::string text = "{x";
    for (int i = 1; i < count; ++i) {
        const std::string function = "g[h[" + std::to_string(i % kinds) + "], y]";
        text += i % sparseEvery == 0 ? ", SparseArray[Automatic, {2}, 0, {{1} -> " + function + "}]"
                                     : ", " + function;
    }
    const auto readAndCompare = [&] {
        const ExprRef list = ParseStringToExpr(text + "}", TextEncoding::Bytes, UnparsedAsNull);
        EXPECT_EQ(list->length(), count);
        for (int i = 1; i < count; ++i) {
            ExprObject const* const part = list->part(i + 1);
            const ExprRef function =
                MakeFunctionExpr("g", MakeFunctionExpr("h", MakeIntegerExpr(i % kinds)), MakeSymbolExpr("y"));
            EXPECT_EQ(function, i % sparseEvery == 0 ? part->storedEntries()->part(1) : part) << i;
        }
        return list->part(2)->debugPrint();
    };
    EXPECT_EQ(readAndCompare(), "g[h[1], y]");
    const std::size_t before = BytesInUse();
    readAndCompare();
    EXPECT_EQ(BytesInUse(), before);
}

}
