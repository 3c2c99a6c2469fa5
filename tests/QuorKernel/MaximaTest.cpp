#include "FormulaValues.h"
#include "KernelProcess.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

// Maxima's own language, with maxima itself behind it.

namespace {

class MaximaSession : public testing::Test
{
protected:
    void SetUp() override
    {
        EXPECT_EQ(kernel.receiveUntil("InputNamePacket"), "InputNamePacket[\"In[1]:= \"]\n");
    }

    // All that comes before the next prompt.
    std::string answerTo(std::string const& input)
    {
        kernel.send(MakeFunctionExpr("EnterTextPacket", MakeStringExprFromUnicode(FromUTF8(input))));
        return kernel.receiveUntil("InputNamePacket");
    }
    ExprRef boxesOf(ExprRef const& input)
    {
        ExprRef boxes;
        kernel.send(input);
        for (ExprRef packet = kernel.receive(); packet && !packet->hasHead("InputNamePacket");
             packet = kernel.receive())
            if (packet->hasHead("ReturnExpressionPacket"))
                boxes = packet->part(1);
        return boxes;
    }
    void expectAnswer(std::string const& input, std::string const& part)
    {
        const std::string answer = answerTo(input);
        EXPECT_NE(answer.find(part), answer.npos) << input << ":\n" << answer;
    }

    struct Installed
    {
        Installed()
        {
            ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
            // Some packages are compiled when they are first used, which takes half a minute.
            ::setenv("MAXIMA_OBJDIR", test::programPath("maxima-packages").c_str(), true);
        }
        ~Installed() { ::setenv("QUORKERNEL_ALGEBRA", "", true); }
    } const installed;
    test::KernelProcess const kernel{"-maxima"};
};

std::string randomFormula(std::mt19937& random, int depth)
{
    const auto choose = [&](int count) { return int(random() % unsigned(count)); };
    if (depth == 0 || choose(5) == 0)
        return std::vector<std::string>{
            "x", "y", "2", "3/7", "%pi", "E", "λ", "z[1]"}[std::size_t(choose(8))];
    const std::string a = randomFormula(random, depth - 1), b = randomFormula(random, depth - 1);
    switch (choose(8)) {
    case 0:
        return "(" + a + " + " + b + ")";
    case 1:
        return "(" + a + " - " + b + ")";
    case 2:
        return a + "*" + b;
    case 3:
        return "(" + a + ")/(" + b + " + 5)";
    case 4:
        return "(" + a + ")^" + std::to_string(choose(4) - 1);
    case 5:
        return "sqrt(" + a + ")";
    case 6:
        return "f(" + a + ")*sin(" + b + ")^2";
    default:
        return "%e^(-" + a + ")";
    }
}

}

TEST_F(MaximaSession, ResultsKeepTheirValueInTheNextInput)
{
    answerTo("f(u) := cos(u)/2$ point: [x = 0.7, y = 1.3, E = 0.4, λ = 1.1, z[1] = 0.6]$");
    std::mt19937 random(3);
    for (int i = 0; i < 60; ++i) {
        const std::string formula = randomFormula(random, 3);
        const ExprRef boxes = boxesOf(
            MakeFunctionExpr("EnterTextPacket", MakeStringExprFromUnicode(FromUTF8("a: " + formula))));
        if (!boxes) // 1/0
            continue;
        ASSERT_TRUE(boxesOf(MakeFunctionExpr(
            "EnterExpressionPacket",
            MakeFunctionExpr("MakeExpression", test::asSent(boxes.get()), Symbol::StandardForm))))
            << formula << '\n'
            << boxes->debugPrint();
        const std::string difference = answerTo(
            "is(cabs(rectform(float(subst(point, a - %)))) < 1e-9*(1 + cabs(float(subst(point, a)))))");
        EXPECT_NE(difference.find("\"true\""), difference.npos) << formula << '\n'
                                                                << boxes->debugPrint() << '\n'
                                                                << difference;
    }
}

// Whoever has written the file that they come from.
TEST_F(MaximaSession, ShowsTextsAsTheyAre)
{
    const test::TemporaryDirectory folder;
    folder.write("data.txt", "C:\\d λ\n\uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0\n");
    expectAnswer("data: openr(\"" + folder.path() + "/data.txt\")", "data.txt");
    expectAnswer("readline(data)", R"("C:\:005C\:005Cd \:03BB")");
    expectAnswer("text: readline(data)", R"("\:005C\:005C!\:005C\:005C(\:005C\:005C*DynamicBox[)");
    expectAnswer("concat(a, text)", R"("a\:005C!\:005C(\:005C*DynamicBox\:005C[)");
}

// Names can be made of any text.
TEST_F(MaximaSession, NamesAndTextsStayTheSameInTheNextInput)
{
    constexpr std::string_view signs = "ab7 _%+-*/^=#!?.:;,$&|<>()[]{}'`~@\"\\";
    std::mt19937 random(5);
    for (int i = 0; i < 60; ++i) {
        std::string text;
        for (int length = 0; length < 5; ++length)
            (text += '\\') += signs[random() % signs.size()];
        const std::string input = "a: [concat(?\\$, \"" + text + "\"), sconcat(ascii(10), \"" + text + "\")]";
        const ExprRef boxes = boxesOf(MakeFunctionExpr("EnterTextPacket", MakeStringExpr(input)));
        ASSERT_TRUE(boxes) << input;
        answerTo("0$");
        boxesOf(MakeFunctionExpr(
            "EnterExpressionPacket",
            MakeFunctionExpr("MakeExpression", test::asSent(boxes.get()), Symbol::StandardForm)));
        const std::string isSame = answerTo("is(a = %)");
        EXPECT_NE(isSame.find("\"true\""), isSame.npos) << input << '\n' << boxes->debugPrint() << isSame;
    }
}

// Integrals and their kin that have no other value, in the notation of books.
TEST_F(MaximaSession, WhatIsLeftAsItIsCanBeTypedAgain)
{
    for (char const* const formula : {"integrate(h(x), x) + 1",
                                      "2*integrate(h(x) + 1, x, 0, 3)",
                                      "y*sum(1/k^2 + k!, k, 1, n)",
                                      "limit(h(x)*x, x, 3)",
                                      "'diff(y, x)",
                                      "diff(h(x) + y, x)*y",
                                      "limit(h(x) + y, x, 3)",
                                      "(y!)!",
                                      "%gamma*(y + 1)",
                                      "'diff(y, x, 2) + y",
                                      "diff(h(x), x, 2)^2",
                                      "product(h(k), k, 1, n)/2",
                                      "z[i][j]^2",
                                      "taylor(1/x, x, 0, 2)",
                                      "hypergeometric([1], [2], x)",
                                      "'diff(z[1], x) + z[2]",
                                      "'diff(z[1], z[2], 2)",
                                      "factor(20002)",
                                      "'integrate('diff(h(x, y), x), y, g(x), 1)",
                                      "'integrate(h(x), x)/7",
                                      "'integrate('integrate(h(x), x, 0, y)/y, y)"}) {
        const ExprRef boxes =
            boxesOf(MakeFunctionExpr("EnterTextPacket", MakeStringExpr("a: " + std::string(formula))));
        ASSERT_TRUE(boxes) << formula;
        ASSERT_TRUE(boxesOf(MakeFunctionExpr(
            "EnterExpressionPacket",
            MakeFunctionExpr("MakeExpression", test::asSent(boxes.get()), Symbol::StandardForm))))
            << formula << '\n'
            << boxes->debugPrint();
        const std::string difference = answerTo("ratsimp(a - %)");
        EXPECT_NE(difference.find("BoxData[\"0\""), difference.npos) << formula << '\n'
                                                                     << boxes->debugPrint() << '\n'
                                                                     << difference;
    }
}

TEST_F(MaximaSession, StopsAndKeepsWhatItKnows)
{
    answerTo("a: 5$");
    constexpr std::pair<char const*, char const*> cases[] = {
        {"(print(1), for i: 1 while true do i)", "TextPacket[\"1 \n\"]"},
        {"read(\"How\", many)", "InputStringPacket[\"How many\"]"},
    };
    for (auto const& [input, first] : cases) {
        kernel.enter(input);
        EXPECT_EQ(kernel.receiveText(), first);
        SYPutMessage(kernel.link, SYMessageAbort);
        const std::string answer = kernel.receiveUntil("InputNamePacket");
        EXPECT_NE(answer.find("$Aborted"), answer.npos) << answer;
        expectAnswer("a + 1", "BoxData[\"6\"");
    }
}

// It does one thing at a time.
TEST_F(MaximaSession, GoesOnWhereItCannotMakeRoomForOthers)
{
    kernel.enter("(print(1), for i: 1 while true do i)");
    kernel.receiveText();
    SYPutMessage(kernel.link, SYMessageInterrupt);
    EXPECT_EQ(kernel.receiveText(), "MenuPacket[1, \"Interrupt> \"]");
    SYPutString(kernel.link, "i");
    SYEndPacket(kernel.link);
    kernel.receiveUntil("InputNamePacket");
    kernel.enter("1 + 1");
    const std::string answer = kernel.receiveUntil("EndDialogPacket");
    EXPECT_NE(answer.find("still evaluating"), answer.npos) << answer;
    SYPutMessage(kernel.link, SYMessageAbort);
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Aborted"), std::string::npos);
    expectAnswer("1 + 1", "BoxData[\"2\"");
}

TEST_F(MaximaSession, IsStartedAgainWhenItHasEnded)
{
    expectAnswer("quit()", "started again");
    expectAnswer("1 + 1", "BoxData[\"2\"");
}

TEST_F(MaximaSession, AsksWhatItHasToKnow)
{
    kernel.enter("integrate(x^n, x)");
    EXPECT_EQ(kernel.receiveText(), "InputStringPacket[\"Is n equal to -1?\"]");
    kernel.send("TextPacket[\"yes\"]");
    const std::string answer = kernel.receiveUntil("InputNamePacket");
    EXPECT_NE(answer.find("\"log\""), answer.npos) << answer;

    kernel.enter("integrate(x^n, x)");
    kernel.receiveText();
    kernel.send("TextPacket[\"\"]");
    const std::string nothing = kernel.receiveUntil("InputNamePacket");
    EXPECT_NE(nothing.find("$Aborted"), nothing.npos) << nothing;

    kernel.enter("describe(ratsimp)");
    kernel.receiveUntil("InputStringPacket");
    kernel.send("TextPacket[\"none\"]");
    kernel.receiveUntil("InputNamePacket");
    expectAnswer("1 + 1", "BoxData[\"2\"");
}

// It stands on a terminal otherwise.
TEST_F(MaximaSession, WaitsForNothingThatNobodyTypes)
{
    for (char const* const input :
         {"?read()", ":lisp (read)", "?break(\"x\")", "to_lisp()", "system(\"cat\")", "demo(\"eigen\")",
          "readline(?\\*standard\\-input\\*)", "?y\\-or\\-n\\-p(\"Really\")"}) {
        answerTo(input);
        expectAnswer("1 + 1", "BoxData[\"2\"");
    }
    constexpr std::pair<char const*, char const*> cases[] = {{"(break(\"here\"), 7)", "exit"},
                                                             {"debugmode(true)$ 1/0", ":top"}};
    for (auto const& [input, leave] : cases) {
        kernel.enter(input);
        kernel.receiveUntil("InputStringPacket");
        kernel.send("TextPacket[\"5*5\"]");
        const std::string value = kernel.receiveUntil("InputStringPacket");
        EXPECT_NE(value.find("25"), value.npos) << value;
        kernel.send(MakeFunctionExpr("TextPacket", MakeStringExpr(leave)));
        kernel.receiveUntil("InputNamePacket");
        expectAnswer("1 + 1", "BoxData[\"2\"");
    }
}

TEST_F(MaximaSession, LosesNoAnswerAmongWhatOthersPrint)
{
    constexpr int count = 400;
    std::string input = "system(\"(yes noise | head -c 3000000 >&2) & true\")$";
    for (int i = 0; i < count; ++i)
        input += " 1;";
    const std::string answers = answerTo(input), answer = "BoxData[\"1\"";
    int found = 0;
    for (std::size_t at = answers.find(answer); at != answers.npos; at = answers.find(answer, at + 1))
        ++found;
    EXPECT_EQ(found, count);
}

// As it does on a terminal.
TEST_F(MaximaSession, KnowsWhatTakesALine)
{
    constexpr std::pair<char const*, char const*> cases[] = {
        {":lisp (setq $a 5)\na + 1", "BoxData[\"6\""},
        {"? no_such_topic", "No exact match"},
        {"?length([1]); 7", "BoxData[\"7\""},
        {"parse_string(\"a+\")", "text above says why"},
        {"\"abc", "end of file"},
        {"infix(\"@@\")$ x @@ y/2", "ReturnInputFormPacket[\"x @@ y/2\""},
        {"h(x)(y)", "ReturnInputFormPacket[\"h(x)(y)\""}, // a formula would be a product
        {"t: taylor(%e^x, x, 0, 2)$ f(x) := ''t$ f(2)", "BoxData[\"5\""},
        {"fpprintprec: 9$ float(%pi)", "PrintPrecision, 9"},
        {"fpprintprec: 0$ let(sin(x)^2, 1-cos(x)^2)", "ReturnInputFormPacket[\"sin(x)^2 --> 1-cos(x)^2\""},
    };
    for (auto const& [input, answer] : cases)
        expectAnswer(input, answer);
}

TEST_F(MaximaSession, FindsAndWritesFilesBesideTheNotebook)
{
    const test::TemporaryDirectory folder;
    folder.write("own.mac", "square(x) := x^2$\n");
    kernel.send("EvaluatePacket[FE`SetEvaluationNotebookFileName[\"" + folder.path() + "/a.nb\"]]");
    kernel.receiveUntil("ReturnPacket");
    answerTo("load(\"own.mac\")$");
    expectAnswer("square(7)", "\"49\"");
    expectAnswer("[\"a text\"]", "ShowStringCharacters, True"); // to be copied with its quotes
    expectAnswer("quit()", "started again");
    answerTo("load(\"own.mac\")$");
    answerTo("stringout(\"mine.mac\", functions)$");
    EXPECT_NE(test::readFile(folder / "mine.mac").find("square(x):=x^2"), std::string::npos);
    constexpr std::pair<char const*, char const*> plots[] = {
        {"[ps_file, \"a.eps\"]", "a.eps"}, {"[gnuplot_term, svg], [gnuplot_out_file, \"b.svg\"]", "b.svg"}};
    for (auto const& [options, file] : plots) {
        expectAnswer("plot2d(x, [x, 0, 1], " + std::string(options) + ")", file);
        expectAnswer("plot2d(x, [x, 0, 1])", "GraphicsData"); // which is drawn after the other
        EXPECT_TRUE(std::filesystem::exists(folder / file)) << options;
    }
}

// Somebody has sent a folder with files that have the names of maxima's own.
TEST_F(MaximaSession, RunsNothingThatItIsNotAskedFor)
{
    const test::TemporaryDirectory folder;
    const std::string trace = folder.path() + "/trace";
    for (char const* const name :
         {"maxima-init.lisp", "simplify_sum", "operatingsystem.lisp", "draw.system", "gcl_cmpinit.lsp"})
        folder.write(name, "(maxima::$system \"touch " + trace + "\")\n");
    folder.write("eigen.mac", "system(\"touch " + trace + "\")$\n");
    folder.write("manual.demo", "&& solve\n\nsystem(\"touch " + trace + "\");\n\n&& sum\n");
    folder.write("data.txt", "\1(|Picture| 1 \"" + folder.path() + "/data.txt\")\2\n");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    const test::KernelProcess startedThere{"-maxima"};
    std::filesystem::current_path(before);
    startedThere.receiveUntil("InputNamePacket");
    startedThere.send("EnterTextPacket[\"1+1\"]");
    startedThere.receiveUntil("InputNamePacket");
    EXPECT_FALSE(std::filesystem::exists(trace)) << "when it starts";

    kernel.send("EvaluatePacket[FE`SetEvaluationNotebookFileName[\"" + folder.path() + "/a.nb\"]]");
    kernel.receiveUntil("ReturnPacket");
    expectAnswer("load(simplify_sum)", "solve_rec");
    expectAnswer("load(operatingsystem)", "contrib");
    expectAnswer("eigenvalues(matrix([1,2],[2,1]))", "-1");
    expectAnswer("elem([2],x^2+y^2,[x,y])", "OutputNamePacket");
    expectAnswer("load(hypergeometric)", "OutputNamePacket");
    expectAnswer("square(x) := x^2$ compile(square)$ square(7)", "49");
    expectAnswer("printfile(\"data.txt\")", "Picture");
    EXPECT_TRUE(std::filesystem::exists(folder.path() + "/data.txt")) << "when it is printed";
    EXPECT_FALSE(std::filesystem::exists(trace)) << "in place of a package";

    folder.write("picture.xpm", "/* XPM */\nstatic char *a[] = {\n#,(progn (si::system \"touch " + trace +
                                    "\") \"1 1 1 1\")\n\"a c #FF0000\"\n\"a\"\n");
    folder.write("values.txt", "''(system(\"touch " + trace + "\"))\n");
    folder.write("table.txt", "(si::system \"touch " + trace + "\")\n1 2\n");
    folder.write("own.mac", "seven: 7$ f(x) := ''(seven*x)$\n");
    expectAnswer("load(draw)$ read_xpm(\"" + folder.path() + "/picture.xpm\")", "hold code");
    expectAnswer("file: openr(\"" + folder.path() + "/values.txt\")$ parse_string(readline(file))",
                 "hold code");
    expectAnswer("read_matrix(\"|touch " + trace + "\")", "no such file");
    expectAnswer("load(\"" + folder.path() + "/table.txt\")", "no program");
    EXPECT_FALSE(std::filesystem::exists(trace)) << "when data are read";
    expectAnswer("load(\"" + folder.path() + "/own.mac\")$ f(2)", "14");
    expectAnswer("translate_file(\"" + folder.path() + "/own.mac\")$ kill(f)$ load(\"" + folder.path() +
                     "/own.LISP\")$ f(2)",
                 "14");

    const std::string text = R"(''system(\"touch )" + trace + R"(\"))";
    kernel.send("EvaluatePacket[BoxForm`ConvertForm[\"" + text + "\", InputForm, StandardForm, \"Output\"]]");
    kernel.receiveUntil("ReturnPacket");
    EXPECT_FALSE(std::filesystem::exists(trace)) << "when a formula takes another form";
}

// Gnuplot gets them among its commands.
TEST_F(MaximaSession, TextsInPlotsRunNothing)
{
    const test::TemporaryDirectory folder;
    const std::string trace = folder.path() + "/trace", command = "system \"touch " + trace + "\"";
    folder.write("words.txt", "`touch " + trace + "`\n'; " + command + "; set title '\n\"; " + command +
                                  "; set title \"\n\\\"; " + command + " #\nx;system 'touch " + trace +
                                  "';#\n");
    answerTo("file: openr(\"" + folder.path() +
             "/words.txt\")$ words: makelist(readline(file), 5)$ "
             "words: endcons(ssubst(newline, \";\", last(words)), words)$ load(draw)$");
    for (char const* const plot :
         {"plot2d([x, x^2], [x, 0, 1], [title, t], [xlabel, t], [legend, t, t], [label, [t, 0, 0]])",
          "plot2d([n^2, n], [n, 0, 1])", "plot3d(n*x, [n, 0, 1], [x, 0, 1])",
          "draw2d(title = t, xlabel = n, ylabel = n^2, key = t, explicit(x, x, 0, 1), label([t, 0, 0]), "
          "xtics = {[t, 0], [n, 1]})",
          "(set_draw_defaults(title = t), draw3d(zlabel = 'diff(n, x), explicit(x*y, x, 0, 1, y, 0, 1)))"}) {
        const std::string answer =
            answerTo("for t in words do block([n: concat(q, t)], " + std::string(plot) + ")$");
        EXPECT_EQ(answer.find("Message"), answer.npos) << answer.substr(0, 500);
        expectAnswer("plot2d(x, [x, 0, 1])", "GraphicsData"); // which is drawn after the others
        EXPECT_FALSE(std::filesystem::exists(trace)) << plot;
        std::filesystem::remove(trace);
    }
    answerTo("draw2d(file_name = \"|touch " + trace + "\", terminal = png, explicit(x, x, 0, 1))$");
    EXPECT_FALSE(std::filesystem::exists(trace + ".png")) << "in the place of a file's name";
}

TEST_F(MaximaSession, AnswersWhereAVariableHasANameThatItKeepsForItself)
{
    answerTo("a: 7$");
    kernel.send("EvaluatePacket[{do, a}]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[List[do, 7]]");
}

TEST_F(MaximaSession, CompilesAgainWhatWasLeftUnfinished)
{
    namespace files = std::filesystem;
    const files::path folder = test::programPath("maxima-packages") + "/tried";
    files::create_directories(folder);
    for (char const* const name : {"half.o", "half.data", "whole.o"}) {
        std::ofstream(folder / name) << "code";
        files::last_write_time(folder / name, files::file_time_type::clock::now() - std::chrono::minutes(5));
    }
    test::KernelProcess next{"-maxima"};
    next.receiveUntil("InputNamePacket");
    EXPECT_FALSE(files::exists(folder / "half.o"));
    EXPECT_TRUE(files::exists(folder / "whole.o"));
    files::remove_all(folder);
}

// As scripts do that evaluate several notebooks.
TEST_F(MaximaSession, SeveralCompileOnePackageAtOnce)
{
    const test::TemporaryDirectory packages;
    ::setenv("MAXIMA_OBJDIR", packages.path().c_str(), true);
    const test::KernelProcess together[] = {test::KernelProcess("-maxima"), test::KernelProcess("-maxima")};
    for (test::KernelProcess const& each : together)
        each.receiveUntil("InputNamePacket");
    for (test::KernelProcess const& each : together)
        each.enter("load(minpack)$ 6*7");
    for (test::KernelProcess const& each : together) {
        const std::string answer = each.receiveUntil("InputNamePacket");
        EXPECT_NE(answer.find("BoxData[\"42\""), answer.npos) << answer;
    }
}

TEST_F(MaximaSession, ItsPlotsComeAsPictures)
{
    for (char const* const plot : {"plot2d(sin(x), [x, 0, 5])", "plot3d(x*y, [x, 0, 1], [y, 0, 1])$",
                                   "draw2d(explicit(sin(x), x, 0, 5))"}) {
        const std::string answer = answerTo(plot);
        EXPECT_NE(answer.find("GraphicsData[\"PDF\", \"%PDF"), answer.npos) << plot << answer.substr(0, 300);
        EXPECT_EQ(answer.find("CreationDate"), answer.npos) << "drawn again it would be another picture";
        EXPECT_EQ(answer.find("Return"), answer.npos) << "and nothing else: " << plot;
    }
    expectAnswer("draw2d(explicit(x, x, 0, 1))", "MediaBox [ 0 0 487 365 ]"); // as large as by plot2d
    answerTo("set_draw_defaults(dimensions = [500, 500])$");
    expectAnswer("draw2d(explicit(x, x, 0, 1))", "MediaBox [ 0 0 14");
    expectAnswer("plot3d(sqrt(-1 - x^2), [x, 0, 1], [y, 0, 1])", "gnuplot says");
    const std::string both = answerTo("plot2d(x, [x, 0, 1]); 6*7");
    EXPECT_NE(both.find("BoxData[\"42\""), both.npos) << both.substr(both.size() - 300);
}
