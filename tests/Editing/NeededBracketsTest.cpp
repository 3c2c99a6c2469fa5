// Content keeps its value where it is put, with no more brackets than that takes.
#include "Editing/Syntax/NeededBrackets.h"
#include "Boxes/FormatPass.h"
#include "Editing/Syntax/LexToken.h"
#include "EditingScript.h"
#include "Foundation/Text/UTF8.h"
#include "Support/Boxes.h"
#include "TreeText.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

std::string withoutBlanks(std::u16string_view text)
{
    std::string plain = ToUTF8(text);
    std::erase(plain, ' ');
    return plain;
}

TEST(NeededBrackets, OfFormulas)
{
    struct
    {
        char const *content, *around, *kept, *replaced = "z";
        char const* keptInText = nullptr; // where nobody knows what binds more
    } const cases[] = {
        {"b-c", "a-z", "(b-c)"},
        {"b-c", "a+z", "b-c"},
        {"b-c", "z-a", "b-c"},
        {"b*c", "a/z", "(b*c)"},
        {"b/c", "a*z", "b/c"},
        {"b^c", "z^a", "(b^c)"},
        {"b^c", "a^z", "b^c"},
        {"b+c", "-z", "(b+c)"},
        {"-b", "a+z", "(-b)"},
        {"-b", "a==z", "-b"},
        {"a==b", "z==c", "(a==b)"},
        {"a==b", "c&&z", "a==b", "z", "(a==b)"},
        {"a->b", "x/.z", "a->b"},
        {"b+c", "f[z,a]", "b+c"},
        {"b+c", "z[a]", "(b+c)"},
        // What strings and comments say connects nothing.
        {R"x(f["("]+1)x", "2*z", R"x((f["("]+1))x"},
        {R"("a,b"+1)", "2*z", R"x(("a,b"+1))x"},
        {R"x("a\"):"+1)x", "2*z", R"x(("a\"):"+1))x"},
        {"a+1(* :) *)", "2*z", "(a+1(*:)*))"},
        // No formula by itself, and a single token.
        {"b,c", "a*z", "b,c"},
        {"b;", "a*z", "b;"},
        {"b", "a*z", "b"},
        // A term with its sign.
        {"-b*c", "a+3*z-1", "-b*c", "+3*z"},
        {"-b-c", "a+3*z", "+(-b-c)", "+3"},
        {"-b", "a+3*z", "(-b)", "3"},
        {"b-c", "a-3*z-1", "+b-c", "-3*z"},
        {"b", "a+3*z", "+b", "+3"},
        // Characters that are no part of the formula.
        {"b-c", "2*a+z", "b-c", "a+z"},
        {"b-c", "a+z^2", "b-c", "a+z"},
        {"-b-c", "a-b+c*z", "-b-c", "-b+c"},
    };
    for (auto const& each : cases) {
        const BoxSlot around = ReadFormula(each.around, DefaultSheetStyle("Input"));
        const std::u16string characters = test::charactersIn(*around);
        const int place = int(characters.find(FromUTF8(each.replaced)));
        BoxSlot content = ReadFormula(each.content, DefaultSheetStyle("Input"));
        KeepTogether(content, NeighboursOf(*around, place, place + int(std::strlen(each.replaced))));
        EXPECT_EQ(withoutBlanks(test::charactersIn(*content)), each.kept)
            << each.content << " in " << each.around;
        const std::u16string text =
            KeptTogether(FromUTF8(each.content), characters, place, place + int(std::strlen(each.replaced)));
        EXPECT_EQ(withoutBlanks(text), each.keptInText ? each.keptInText : each.kept)
            << each.content << " in the text " << each.around;
    }
}

// What stands behind the first letter of a name is replaced.
TEST(NeededBrackets, AmongLetters)
{
    struct
    {
        char const *content, *name, *style, *kept;
    } const cases[] = {
        {"b+c", "dx", "DisplayFormula", "{( {b + c} )}"},
        {"f∘g", "dx", "DisplayFormula", "{( {f ∘ g} )}"},
        {"n!", "dx", "DisplayFormula", "{( {n !} )}"},
        {"2y", "dx", "DisplayFormula", "{( {2 × y} )}"},
        {"f(y)", "dx", "DisplayFormula", "{f ( y )}"},
        {"SuperscriptBox[\"y\", \"2\"]", "dx", "DisplayFormula", "SuperscriptBox{y 2}"},
        {"y", "dx", "DisplayFormula", "y"},
        {"b+c", "dx", "Input", "{b + c}"},
    };
    for (auto const& each : cases) {
        BoxSlot around = ReadFormula(each.name, DefaultSheetStyle(each.style));
        FormatBox(around, DefaultSheetStyle(each.style));
        BoxSlot content = ReadFormula(each.content, DefaultSheetStyle(each.style));
        KeepTogether(content, NeighboursOf(*around, 1, 2));
        EXPECT_EQ(test::treeText(*content), each.kept) << each.content << " in a " << each.style;
    }
}

// What takes the place of "(a)".
TEST(NeededBrackets, OfArguments)
{
    struct
    {
        char const *content, *around, *kept;
    } const cases[] = {{"6", "sin(a)+1", "( 6 )"},
                       {"b+c", "sin(a)", "( b + c )"},
                       {"(b)", "sin(a)", "( b )"},
                       {"6", "3*(a)", "6"}};
    for (auto const& each : cases) {
        const BoxSlot around = ReadFormula(each.around, DefaultSheetStyle("Input", "TraditionalForm"));
        const int place = int(test::charactersIn(*around).find(u"(a)"));
        BoxSlot content = ReadFormula(each.content, DefaultSheetStyle("Input"));
        KeepApart(content, NeighboursOf(*around, place, place + 3));
        std::string kept = test::treeText(*content);
        std::erase_if(kept, [](char c) { return c == '{' || c == '}'; });
        EXPECT_EQ(kept, each.kept) << each.content << " in " << each.around;
    }
}

// Only the value of a part can take its place.
TEST(NeededBrackets, PartsOfFormulas)
{
    struct
    {
        char const *before, *part, *behind;
        bool isPart;
    } const cases[] = {
        {"a+", "b-c", "+d", true},   {"a-", "b+c", "", false},    {"10-", "2-3", "", false},
        {"4*", "2+3", "", false},    {"2*", "x", "^2", true},     {"", "2*x", "^2", false},
        {"a*", "b*c", "/d", true},   {"a/", "b*c", "", false},    {"a-", "b*c", "-d", true},
        {"2^", "3^2", "", true},     {"", "2^3", "^2", false},    {"a", "-b+c", "", false},
        {"a*(", "b+c", ")", true},   {"f(a,", "b+c", ")", true},  {"a-", "f(b+c)", "^2", true},
        {"-", "a*b", "+c", true},    {"-", "a+b", "", false},     {"", "-2", "^2", false},
        {"a*", "2.5*b", "+c", true}, {"a-", "(b+c)*d", "", true},
    };
    for (auto const& each : cases) {
        const std::string whole = std::string(each.before) + each.part + each.behind;
        const int start = int(std::strlen(each.before)), end = start + int(std::strlen(each.part));
        EXPECT_EQ(IsPart(FromUTF8(whole), start, end), each.isPart) << each.part << " in the text " << whole;
        const BoxSlot around = ReadFormula(whole.c_str(), DefaultSheetStyle("Input", "TraditionalForm"));
        ASSERT_EQ(test::charactersIn(*around), FromUTF8(whole));
        const BoxSlot part = ReadFormula(each.part, DefaultSheetStyle("Input", "TraditionalForm"));
        EXPECT_EQ(IsPart(*part, NeighboursOf(*around, start, end)), each.isPart)
            << each.part << " in " << whole;
    }
    EXPECT_TRUE(IsPart(u"a/2.5e-3*b", 2, 8));
    EXPECT_FALSE(IsPart(u"x*y**2", 0, 3));
    EXPECT_TRUE(IsPart(u"/* a */ b+c /* d */", 8, 11));
    EXPECT_TRUE(IsPart(u"x != a+b, c", 5, 8));
    // "or" binds less than "and", and that less than "not".
    EXPECT_FALSE(IsPart(u"not a or b", 4, 10));
    EXPECT_FALSE(IsPart(u"a and b or c", 6, 12));
    EXPECT_FALSE(IsPart(u"a or b and c", 0, 6));
    EXPECT_FALSE(IsPart(u"x=a or b", 2, 8));
    EXPECT_FALSE(IsPart(u"not a=b", 0, 5));
    EXPECT_TRUE(IsPart(u"a or b and c", 5, 12));
    EXPECT_TRUE(IsPart(u"if a or b then c", 3, 9));
    EXPECT_TRUE(IsPart(u"a and not b=c", 6, 13));
}

// Two values would stand side by side, and be multiplied or called.
TEST(NeededBrackets, PartsWithOneValue)
{
    struct
    {
        char const *before, *part, *behind;
        bool hasOneValue;
    } const texts[] = {
        {"[", "s,t", "]", false},        {"f(", "u,u=5", ")", false},  {"", "x^2,x=3", "", true},
        {"a$\n", "x^2,x=3", ";b", true}, {"", "u;v", "", false},       {"", "u;", "", true},
        {"", "u;", " v", false},         {"[", "f(s,t)", ",u]", true}, {"[", "\"a,\\\"b\"", "]", true},
        {"[u,", "[s,t]", "]", true},
    };
    for (auto const& each : texts) {
        const std::string text = std::string(each.before) + each.part + each.behind;
        const int start = int(std::strlen(each.before)), end = start + int(std::strlen(each.part));
        EXPECT_EQ(HasOneValue(FromUTF8(text), start, end), each.hasOneValue) << each.part << " in " << text;
    }
    const auto hasOneValue = [](char const* formula, bool isInput) {
        return HasOneValue(*ReadFormula(formula, DefaultSheetStyle("Input")), isInput);
    };
    EXPECT_FALSE(hasOneValue("s,t", false));
    EXPECT_TRUE(hasOneValue("s,t", true));
    EXPECT_TRUE(hasOneValue("f[s,t]+{a,b}", false));
    EXPECT_FALSE(hasOneValue("1+1\n2+2", true));
    EXPECT_TRUE(hasOneValue("a=1;\na+1", true));
    EXPECT_TRUE(hasOneValue("f[a,\nb]+\n1", false));
}

// From the caret at the "|" on, step by step.
TEST(NeededBrackets, PartsOfTextGrow)
{
    struct
    {
        char const* text;
        std::vector<char const*> parts;
    } const cases[] = {
        {"a+2*sin(x^k|1+b)-c", {"k1", "x^k1", "x^k1+b", "sin(x^k1+b)", "2*sin(x^k1+b)", "a+2*sin(x^k1+b)-c"}},
        {"a: 2.5e-3*|b; c", {"b", "2.5e-3*b", "a: 2.5e-3*b", "a: 2.5e-3*b; c"}},
        {"[s,|t]*f(1)(2)", {"t", "s,t", "[s,t]", "[s,t]*f(1)(2)"}},
        {"f(1)(2|)!/(a)", {"2", "f(1)(2)!", "f(1)(2)!/(a)"}},
        {"if a>|0 then \"b c\"", {"0", "if a>0 then \"b c\""}},
        {"a$ \"(b| c\"", {"\"(b c\"", "a$ \"(b c\""}},
        {"x|)+(", {"x", "x)+("}},
        {"|", {""}},
    };
    for (auto const& each : cases) {
        std::string text = each.text;
        CharacterRange range = {int(text.find('|')), 0};
        text.erase(std::size_t(range.start), 1);
        for (char const* const part : each.parts) {
            range = PartAround(FromUTF8(text), range);
            EXPECT_EQ(text.substr(std::size_t(range.start), std::size_t(range.length)), part) << each.text;
        }
    }
}

TEST(NeededBrackets, OfText)
{
    struct
    {
        char const* text;
        char before, behind;
        bool isBracketed;
    } const cases[] = {
        {"y+2", '*', 0, true},       {"(a-b)/3+c", '*', '*', true}, {"y+2", 0, 0, false},
        {"y+2", '(', ')', false},    {"y+2", ',', ']', false},      {"y+2", '=', ';', false},
        {"y=2", '=', 0, true},       {"a and b", '=', 0, true},     {"-3", '*', 0, true},
        {"2.5e-3", '*', '/', false}, {"sin(x)", '*', '^', false},   {"a[1](x)", '*', '^', false},
        {"(a)*(b)", '/', 0, true},   {"%pi", '*', '^', false},      {"\"a b\"", '+', 0, false},
        {"y)*(2+x", '*', 0, false},  {"y;x+1", '*', 0, false},      {"a*b", '+', '-', false},
        {"a-b", '+', '-', false},    {"a*b", '/', 0, true},         {"a*b", '-', '*', false},
        {"n!", '*', '!', true},      {"a,b", '*', 0, false},        {"*b", '+', 0, false},
    };
    for (auto const& each : cases) {
        const std::string bracketed = "(" + std::string(each.text) + ")";
        std::u16string around = u" x ";
        int place = 1;
        if (each.before)
            around.insert(0, 1, char16_t(each.before)), ++place;
        if (each.behind)
            around += char16_t(each.behind);
        EXPECT_EQ(ToUTF8(KeptTogether(FromUTF8(each.text), around, place, place + 1)),
                  each.isBracketed ? bracketed : each.text)
            << each.before << each.behind;
    }
    // A term with its sign comes behind another one, or replaces one.
    EXPECT_EQ(ToUTF8(KeptTogether(u"+3*a*b", u"x", 1, 1)), "+3*a*b");
    EXPECT_EQ(ToUTF8(KeptTogether(u"-b*c", u"x+3*y-1", 1, 5)), "-b*c");
    EXPECT_EQ(ToUTF8(KeptTogether(u"-b*c", u"x+3*y-1", 2, 5)), "(-b*c)");
    EXPECT_EQ(ToUTF8(KeptTogether(u"-b-c", u"x+3*y", 1, 3)), "+(-b-c)");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"x-3*y-1", 1, 5)), "+b-c");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"x/3-1", 1, 3)), "*(b-c)");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"2*a+b", 2, 5)), "b-c");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"a (x)-1", 2, 5)), "(b-c)");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"2*diff(x)", 2, 3)), "b-c");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"f(\"2*x\")", 5, 6)), "b-c");
    EXPECT_EQ(ToUTF8(KeptTogether(u"a^3+", u"x", 0, 0)), "a^3+");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b-c", u"\u2148/3-1", 1, 3)), "*(b-c)");
    EXPECT_EQ(ToUTF8(KeptTogether(u"b^2 (a+c)", u"2/x", 2, 3)), "(b^2 (a+c))");
    EXPECT_EQ(ExponentLength(u"2.5", u"e-3x"), 3U);
    EXPECT_EQ(ToUTF8(InsideOpenBracket(u"(diff(sin(x)+a")), "sin(x)+a");
    EXPECT_EQ(ToUTF8(LastEntryOf(u"f(a)+(-1")), "-1");
    EXPECT_EQ(ToUTF8(LastEntryOf(u"[f(a,b), 2c+g(a,b)")), "2c+g(a,b)");
    EXPECT_EQ(ToUTF8(LastEntryOf(u"f(a)+1")), "");
}

// What a power or fraction takes that is typed behind it.
TEST(NeededBrackets, LastOperandsOfText)
{
    constexpr std::u16string_view cases[][2] = {
        {u"diff(sin(x)+", u"a"},
        {u"3*", u"f(x+1)"},
        {u"a+", u"2.5e-3"},
        {u"a+", u"2.5b-3"},
        {u"2b-", u"3"},
        {u"2", u"\u2211"},
        {u"\u222B", u"x"},
        {u"a-2", u"x1"},
        {u"", u"a2x"},
        {u"2", u"(a+b)"},
        {u"(x+1)", u"(x-1)"},
        {u"2*", u"(lambda x: 2*x)(3)"},
        {u"2*", u"0x1F"},
        {u"2a", u"\u221E"},
        {u"2", u"|a-1|"},
        {u"a|", u"b"},
        {u"a+", u""},
        {u"2*", u"'diff(y,x)"},
        {u"a-", u"(n+1)!"},
        {u"a!=", u"b"},
        {u"2", u"||3||"},
        {u"|x|", u"|y|"},
        {u"1+", u"||a|-|b||"},
        {u"a||", u"b"},
        {u"2", u"\u230Ax\u230B"},
        {u"x", u"\u2202"},
        {u"2+", u"90\u00B0"},
        {u"2*", u"5%"},
        {u"2*", u"5\u00B030\u2032"},
        {u"20 ", u"\u00B0C"},
        {u"2*", u"x\u2032"},
    };
    for (auto const& [before, operand] : cases) {
        const std::u16string text = std::u16string(before) + std::u16string(operand);
        EXPECT_EQ(ToUTF8(LastOperandOf(text)), ToUTF8(operand)) << ToUTF8(text);
    }
}

}
