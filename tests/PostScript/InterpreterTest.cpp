#include "Drawing/BackEnds/DumpGraphics.h"
#include "PostScript/PostScriptInterpreter.h"
#include "Support/Fuzz.h"
#include "Support/Patience.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

constexpr FloatPoint page{100, 50};

std::string described(PSObject const& object)
{
    switch (object.kind) {
    case PSKind::Number: {
        char text[32];
        std::snprintf(text, sizeof text, "%g", object.number);
        return text;
    }
    case PSKind::Boolean:
        return object.boolean ? "true" : "false";
    case PSKind::String:
        return "(" + std::string(object.text()) + ")";
    case PSKind::LiteralName:
        return "/" + std::string(object.text());
    case PSKind::ExecutableName:
        return std::string(object.text());
    case PSKind::Array:
    case PSKind::Procedure: {
        std::string text;
        for (PSObject const& value : object.values())
            text += (text.empty() ? "" : " ") + described(value);
        return object.kind == PSKind::Array ? "[" + text + "]" : "{" + text + "}";
    }
    case PSKind::Mark:
        return "mark";
    default:
        return "other";
    }
}

// What the program leaves on the stack, and the error that ended it.
std::string result(std::string const& program, double longestCall = test::Patience.count())
{
    PostScriptInterpreter::Settings settings;
    settings.memory = 1 << 19;
    settings.longestCall = longestCall;
    PostScriptInterpreter ps(program, nullptr, page, settings);
    EXPECT_TRUE(ps.run(2 * test::Patience.count(), true));
    std::string text;
    constexpr std::size_t most = 20;
    for (std::size_t i = std::min(ps.stack.size(), most); i-- > 0;)
        text += described(ps.stack.index(i)) + (i > 0 ? " " : "");
    if (auto const& error = ps.getError())
        text += (text.empty() ? "" : " ") + std::to_string(int(error->error)) + " " + error->name;
    return text;
}

struct Case
{
    std::string program, result;
};

void expectResults(std::initializer_list<Case> cases)
{
    for (Case const& each : cases)
        EXPECT_EQ(result(each.program), each.result) << each.program;
}

TEST(Interpreter, readsTokens)
{
    expectResults({
        {"3.5e2 -.25 +7 1e2 0.1 123456789012345678", "350 -0.25 7 100 0.1 1.23457e+17"},
        {"(f(x)) (a\\(b) (\\101\\1012\\n) (line\\\nnext) (\\q)", "(f(x)) (a(b) (AA2\n) (linenext) (q)"},
        {"<48 65 6C6C 6F> <414>", "(Hello) (A)"},
        {"/a{1 b}def % comment\n/a /", "/a /"},
        {"{a {2} /b (c)}", "{a {2} /b (c)}"},
        {"1.2.3", "815 1.2.3"},
        {"e", "815 e"},
        {"/e 5 def e", "5"},
        {"(unfinished", ""},
        {std::string(144, 'x'), "813 getstrtoken"},
        {"(" + std::string(6501, 'x') + ")", "813 getstrtoken"},
    });
}

TEST(Interpreter, computes)
{
    expectResults({
        {"7 2 sub 3 mul 2 div neg abs", "7.5"},
        {"-2.5 abs 9 sqrt 30 sin", "2.5 3 0.5"},
        {"-1 sqrt", "813 sqrt"},
        {"0.1 0.2 add 0.3 eq 1 1.0001 eq true true eq (a) /a eq [1] 1 ne", "true false true true true"},
        {"(abc) (abd) lt 2 1 ge", "true true"},
        {"1 (a) lt", "811 lt"},
        {"5 2 or true false or 5 not true false and", "7 true -6 false"},
        {"1 2 3 3 1 roll 2 5 roll", "3 2 1"},
        {"1 2 3 2 copy 4 index", "1 2 3 2 3 1"},
        {"1 2 -1 index", "1 2 813 index"},
        {"1 add", "812 pop"},
        {"mark 1 2 counttomark ]", "[1 2 2]"},
        {"1 ]", "1 817 counttomark"},
        {"[1 (b) 3] dup length exch 1 get (AB\\310) 2 get", "3 (b) 200"},
        {"[1 2] 2 get", "813 getarrayindex"},
        {"[1 2] aload pop 2 array (abc) length", "1 2 [0 0] 3"},
        {"-1 array", "813 array"},
        {"1e9 string", "813 string"},
        {"12.5 10 string cvs true 5 string cvs", "(12.5) (true)"},
        {"save 1 restore", "other 1"},
    });
}

TEST(Interpreter, runsProceduresAndLoops)
{
    expectResults({
        {"1 1 3 { } for 3 -1 1 { } for 1 1 0 { } for", "1 2 3 3 2 1"},
        {"0 4 { 1 add } repeat 0 { 1 add dup 7 eq { exit } if } loop", "4 7"},
        {"[1 2 3] { 2 mul } forall (AB) { } forall", "2 4 6 65 66"},
        {"3 dict begin /q 5 def currentdict { } forall end", "/q 5"},
        {"true { 1 } { 2 } ifelse { 3 } exec /add where exch pop", "1 3 true"},
        {"/twice { dup add } bind def 4 twice", "8"},
        {"/moveto 5 def /x { moveto } def", ""},
        {"exit true { 1 } if [2] { } forall true { 3 } if", "3"},
        {"/a { b } def /b { a } def a", "813 exec"},
        {"/a /a cvx def a", "/a"},
        {"currentdict", "809 currentdict"},
        {"12 { 1 dict begin } repeat", "808 begin"},
        {"1 { 2 } /x def", "1 811 def"},
    });
}

TEST(Interpreter, knowsMatricesAndPaths)
{
    expectResults({
        {"2 3 translate 4 5 scale matrix currentmatrix", "[4 0 0 5 2 3]"},
        {"90 rotate 1 0 dtransform", "6.12323e-17 1"},
        {"2 3 matrix scale [1 0 0 1 5 6] matrix concatmatrix", "[2 0 0 3 5 6]"},
        {"[0.003 0 0 0.004 1 2] matrix invertmatrix aload pop pop pop pop pop pop", "333.333"},
        {"[1 0 0 0 0 0] matrix invertmatrix", "818 invertmatrix"},
        {"[1 2] concat", "813 popmatrix"},
        {"0 0 moveto 10 10 moveto 5 0 rlineto currentpoint", "15 10"},
        {"1 2 moveto gsave 5 5 lineto grestore currentpoint", "1 2"},
        {"1 2 moveto 40 { 1 1 rlineto } repeat gsave 9 9 lineto grestore gsave currentpoint", "41 42"},
        {"1 2 moveto 8 9 lineto closepath currentpoint", "1 2"},
        {"1 1 lineto", "807 lineto"},
        {"0 0 5 0 90 arc currentpoint exch 0 eq", "5 true"},
        {"0.5 setgray currentgray 0 0 0 1 setcmykcolor currentgray", "0.5 0"},
        {"[1 -1] 0 setdash", "813 setdash"},
        {"/Courier findfont 10 scalefont setfont (abc) stringwidth 0 gt exch", "true 18"},
        {"1 dict 10 setfont", "816 setfont"},
    });
}

// Nothing that a program does takes more than its share.
TEST(Interpreter, isHeldInCheck)
{
    expectResults({
        {"{ 65535 string pop } loop", "813 memory"},
        {"{ 1 2 add 3 pop pop pop } loop", "812 pop"},
        {"{ mark } loop", "mark mark mark mark mark mark mark mark mark mark mark mark mark mark mark mark "
                          "mark mark mark mark 813 memory"},
        {"0 0 moveto { 1 1 lineto } loop", "813 memory"},
        {"{ gsave } loop", "813 memory"},
        {"9 { 16000 4000 8 matrix { (abc) } image } repeat", ""},
        {"0 1 1e9 { /x exch 1 dict begin def } for", "/x 10 808 begin"},
        {"(/etc/passwd) (r) file", "(/etc/passwd) (r) 815 file"},
        {"0 0 moveto 1e9 0 lineto [.001] 0 setdash stroke [1] 1e18 setdash 0 0 moveto 9 9 lineto stroke", ""},
        {"0 0 moveto 1e300 1e300 -1e300 1e300 5 5 curveto 0 0 1e300 0 360 arc fill", ""},
    });
    EXPECT_EQ(result("{ } loop", 0.1), "813 time");
}

// Two programs take turns, in the middle of loops.
TEST(Interpreter, pausesAnywhere)
{
    const std::string program = "0 1 1 300000 { add } for";
    PostScriptInterpreter first(program, nullptr, page, {}), second(program, nullptr, page, {});
    int turns = 0;
    for (bool isDone = false; !isDone; ++turns) {
        isDone = first.run(0.001, false);
        isDone = second.run(0.001, false) && isDone;
    }
    EXPECT_GT(turns, 3);
    EXPECT_EQ(first.stack.popNumber(), 300000.0 * 300001 / 2);
    EXPECT_EQ(second.stack.popNumber(), 300000.0 * 300001 / 2);

    PostScriptInterpreter waiting("0 Qsettimer 1000 Qwaitfortimer 1", nullptr, page, {});
    EXPECT_FALSE(waiting.run(0.01, false));
    EXPECT_FALSE(waiting.run(0.01, false));
    EXPECT_TRUE(waiting.run(0.01, true)) << "a picture that is printed does not wait";
}

}
