#include "Editing/Syntax/TextToBoxes.h"

#include "Editing/TreeText.h"

#include <gtest/gtest.h>

namespace {

std::string parsed(std::string_view text, TextReading const& reading = {.matchesDelimiters = true})
{
    return test::treeText(*TokenizeAndCreate(FromUTF8(text), nullptr, reading));
}

struct Case
{
    char const* text;
    char const* tree;
};

TEST(Parse, NestsRowsByPrecedence)
{
    constexpr Case cases[] = {
        {"x", "x"},
        {"", "□"},
        {"a+b+c", "{a + b + c}"},
        {"a+b-c", "{a + b - c}"},
        {"a*b+c", "{{a * b} + c}"},
        {"a+b*c", "{a + {b * c}}"},
        {"3.`-9", "{3.` - 9}"},
        {"a+b·c", "{a + {b · c}}"},
        {"a^b^c", "{a ^ {b ^ c}}"},
        {"a/b/c", "{{a / b} / c}"},
        {"a->b->c", "{a -> {b -> c}}"},
        {"-a+b", "{{- a} + b}"},
        {"a^-b", "{a ^ {- b}}"},
        {"-a^2", "{- {a ^ 2}}"},
        {"a==b<c", "{a == b < c}"},
        {"x!", "{x !}"},
        {"x++", "{x ++}"},
        {"++x", "{++ x}"},
        {"f /: a = b", "{f ␣ /: ␣ a ␣ = ␣ b}"},
        {"!a&&b", "{{! a} && b}"},
        {"a;b;c", "{a ; b ; c}"},
        {"a;b;", "{a ; b ;}"},
        {"a;", "{a ;}"},
        {"#^2&", "{{# ^ 2} &}"},
    };
    for (Case const& each : cases)
        EXPECT_EQ(parsed(each.text), each.tree) << each.text;
}

TEST(Parse, ReadsBracketsAndCalls)
{
    constexpr Case cases[] = {
        {"(a)", "{( a )}"},
        {"(a+b)*c", "{{( {a + b} )} * c}"},
        {"f[x]", "{f [ x ]}"},
        {"f[]", "{f [ ]}"},
        {"f[x][y]", "{{f [ x ]} [ y ]}"},
        {"f[x,y]", "{f [ {x , y} ]}"},
        {"{a,b}", "{{ {a , b} }}"},
        {"f[x]^2", "{{f [ x ]} ^ 2}"},
        {"a.f[x]", "{a . {f [ x ]}}"},
        {"(a", "{( a}"},
        {")", ")"},
        {"f[(a]", "{{f [ {( a}} ]}"},
        {"(* c *)", "{(* ␣ c ␣ *)}"},
        {"a (* c *) b", "{a ␣ {(* ␣ c ␣ *)} ␣ b}"},
    };
    for (Case const& each : cases)
        EXPECT_EQ(parsed(each.text), each.tree) << each.text;
}

TEST(Parse, PutsProductsBetweenOperands)
{
    constexpr Case cases[] = {
        {"2x", "{2 × x}"},           {"2 x", "{2 ␣ x}"},
        {"2 x y", "{2 ␣ x ␣ y}"},    {"a b^2", "{a ␣ {b ^ 2}}"},
        {"2x+1", "{{2 × x} + 1}"},   {"(a)(b)", "{{( a )} × {( b )}}"},
        {"a (b)", "{a ␣ {( b )}}"},  {"a\nb", "{a ↵ b}"},
        {"(a\nb)", "{( {a ↵ b} )}"}, {"a\n\nb+c", "{a ↵ ↵ {b + c}}"},
    };
    for (Case const& each : cases)
        EXPECT_EQ(parsed(each.text), each.tree) << each.text;
}

TEST(Parse, ReadsTraditionalCalls)
{
    const TextReading traditional{.traditionalCalls = true, .matchesDelimiters = true};
    EXPECT_EQ(parsed("f(x)", traditional), "{f ( x )}");
    EXPECT_EQ(parsed("2(x)", traditional), "{2 × {( x )}}");
    EXPECT_EQ(parsed("f (x)", traditional), "{f ␣ {( x )}}");
    EXPECT_EQ(parsed("f(x)"), "{f × {( x )}}");
}

}
