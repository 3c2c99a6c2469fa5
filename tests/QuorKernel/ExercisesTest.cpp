#include "FormulaValues.h"
#include "KernelProcess.h"
#include "Support/Fixtures.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <sstream>
#include <thread>
#include <unistd.h>

// Exercises out of textbooks, typed as people type them. What the kernel answers is checked by numbers at
// random points, never by its text.

namespace {

using test::Complex;
using test::Point;

std::vector<std::string> columnsOf(std::string const& line)
{
    std::vector<std::string> columns;
    std::istringstream text(line);
    for (std::string column; std::getline(text, column, '\t');)
        columns.push_back(column);
    return columns;
}

struct Answer
{
    std::string messages;
    ExprRef value; // null when there is none
    ExprRef boxes; // as it is shown
};

class Student
{
public:
    Student() { kernel.receiveUntil("InputNamePacket"); }

    Answer answerTo(std::string const& input)
    {
        if (input.starts_with("RowBox["))
            return answerToBoxes(ParseStringToExpr("BoxData[" + input + "]"));
        return answerTo(MakeFunctionExpr("EnterTextPacket", linkString(input)));
    }

    // An output that was copied into the next input.
    Answer answerToBoxes(ExprRef const& boxes)
    {
        return answerTo(MakeFunctionExpr("EnterExpressionPacket",
                                         MakeFunctionExpr("MakeExpression", boxes, Symbol::StandardForm)));
    }

    // As it is written, and not evaluated.
    ExprRef read(std::string const& formula)
    {
        const ExprRef held =
            valueOf(MakeFunctionExpr("ToExpression", linkString("HoldComplete[" + formula + "]")));
        return held && held->length() ? ExprRef(held->part(1)) : ExprRef(Symbol::Failed);
    }

private:
    Answer answerTo(ExprRef const& packetOfInput)
    {
        kernel.send(packetOfInput);
        Answer answer;
        for (;;) {
            const ExprRef packet = kernel.receive();
            if (!packet || packet->hasHead("InputNamePacket"))
                break;
            if (packet->hasHead("ReturnExpressionPacket"))
                answer.boxes = packet->part(1);
            if (packet->hasHead("CallPacket")) // there is no window for questions
                kernel.send(MakeFunctionExpr("ReturnPacket", Symbol::Failed));
            if (packet->hasHead("TextPacket"))
                answer.messages += packet->text(1);
        }
        if (answer.boxes)
            answer.value = valueOf(MakeFunctionExpr("Out"));
        return answer;
    }

    static ExprRef linkString(std::string const& text) { return MakeStringExprFromUnicode(FromUTF8(text)); }

    ExprRef valueOf(ExprRef const& expression)
    {
        kernel.send(MakeFunctionExpr("EvaluatePacket", expression));
        for (;;) {
            const ExprRef packet = kernel.receive();
            if (!packet || packet->hasHead("ReturnPacket"))
                return packet ? ExprRef(packet->part(1)) : nullptr;
        }
    }

    test::KernelProcess kernel;
};

// In exercises letters mostly stand for quantities, which are positive.
enum class Letters
{
    Positive,
    Any
};
std::vector<Point> pointsFor(std::vector<ExprObject const*> const& formulas,
                             Letters letters = Letters::Positive)
{
    constexpr int count = 4;
    std::set<std::string> variables;
    for (ExprObject const* formula : formulas)
        test::addVariables(formula, variables);
    std::mt19937 random(5);
    std::uniform_real_distribution<double> size(0.3, 2.2);
    std::vector<Point> points(count);
    for (std::string const& variable : variables)
        for (Point& point : points)
            if (const Complex constant = test::valueAt(MakeSymbolExpr(variable).get(), {});
                std::isnan(constant.real()))
                point[variable] = size(random) * (letters == Letters::Any && random() % 2 ? -1 : 1);
    return points;
}

bool isSame(ExprObject const* a, ExprObject const* b, Point const& point)
{
    if (a->hasHead("Equal") && !b->isRule())
        return isSame(a->part(2), b, point);
    if ((a->isList() && b->isList()) || (a->hasHead("Equal") && b->isRule())) {
        bool isSo = a->length() == b->length();
        for (int i = 1; isSo && i <= a->length(); ++i)
            isSo = isSame(a->part(i), b->part(i), point);
        return isSo;
    }
    if (a->isSymbol() && b->isSymbol() && std::string_view(a->text()) == b->text())
        return true;
    return test::areNear(test::valueAt(a, point), test::valueAt(b, point));
}

bool isSameEverywhere(ExprObject const* a, ExprObject const* b, Letters letters = Letters::Positive)
{
    return std::ranges::all_of(pointsFor({a, b}, letters),
                               [&](Point const& point) { return isSame(a, b, point); });
}

// Each in its place in some order.
bool areSolutions(ExprObject const* found, ExprObject const* wanted)
{
    if (!found->isList() || found->length() != wanted->length())
        return false;
    for (int i = 1; i <= wanted->length(); ++i) {
        bool isThere = false;
        for (int j = 1; j <= found->length(); ++j)
            isThere = isThere || isSameEverywhere(found->part(j), wanted->part(i));
        if (!isThere)
            return false;
    }
    return true;
}

bool satisfies(ExprObject const* solution, ExprObject const* equation)
{
    if (equation->isList()) {
        for (int i = 1; i <= equation->length(); ++i)
            if (!satisfies(solution, equation->part(i)))
                return false;
        return true;
    }
    const std::vector<ExprRef> values =
        solution->isList() ? ArgumentsOf(solution) : std::vector{ExprRef(solution)};
    for (Point point : pointsFor({solution, equation})) {
        const Point given = point;
        for (ExprRef const& value : values)
            point[value->part(1)->text()] = test::valueAt(value->part(2), given);
        if (!test::areNear(test::valueAt(equation->part(1), point), test::valueAt(equation->part(2), point)))
            return false;
    }
    return true;
}

void addConstants(ExprObject const* formula, std::set<int>& constants)
{
    if (formula->hasHead("C"))
        constants.insert(formula->partInteger(1));
    for (int i = 1; !formula->isAtom() && i <= formula->length(); ++i)
        addConstants(formula->part(i), constants);
}

int orderOf(ExprObject const* equation)
{
    if (equation->isAtom())
        return 0;
    ExprObject const* const derivative = equation->head()->isAtom() ? nullptr : equation->head()->head();
    int order = derivative && derivative->hasHead("Derivative") ? derivative->partInteger(1) : 0;
    for (ExprRef const& part : ArgumentsOf(equation))
        order = std::max(order, orderOf(part.get()));
    return order;
}

// All solutions have a constant for each order.
bool solvesDifferentialEquation(ExprObject const* solution, ExprObject const* equation)
{
    std::set<int> constants;
    addConstants(solution, constants);
    if (!solution->hasHead("Equal") || int(constants.size()) != orderOf(equation))
        return false;
    ExprObject const* const call = solution->part(1);
    const test::KnownFunction function{call->head()->text(), call->text(1), solution->part(2)};
    return std::ranges::all_of(pointsFor({solution, equation}), [&](Point const& point) {
        return test::areNear(test::valueAt(equation->part(1), point, &function),
                             test::valueAt(equation->part(2), point, &function), 1e-4);
    });
}

bool isAntiderivative(ExprObject const* answer, ExprObject const* function, std::string const& variable)
{
    int count = 0;
    for (Point const& point : pointsFor({answer, function})) {
        const Complex wanted = test::valueAt(function, point);
        if (wanted.imag() != 0) // there is no such curve there
            continue;
        ++count;
        if (!test::areNear(test::derivativeAt(answer, variable, 1, point), wanted))
            return false;
    }
    return count > 0;
}

// Both hold at the same places of the line.
bool isSameRange(ExprObject const* found, ExprObject const* wanted)
{
    std::mt19937 random(6);
    std::uniform_real_distribution<double> place(-6, 6);
    for (int i = 0; i < 100; ++i)
        if (const Point point{{"x", place(random)}};
            test::holdsAt(found, point) != test::holdsAt(wanted, point))
            return false;
    return true;
}

bool isRight(Answer const& answer, std::vector<std::string> const& exercise, Student& student)
{
    std::string const& check = exercise[1];
    if (check == "message")
        return answer.messages.find(exercise[2]) != std::string::npos;
    if (!answer.value)
        return false;
    ExprObject const* const value = answer.value.get();
    if (exercise[2] == "null")
        return value->length() == std::stoi(exercise[3]);
    const ExprRef wanted = student.read(exercise[2]);
    if (check == "decimals")
        return answer.messages.find("decimals") != std::string::npos &&
               isSameEverywhere(value->isList() ? value->part(1) : value, wanted.get());
    if (check == "found")
        return answer.messages.find("found") != std::string::npos && areSolutions(value, wanted.get());
    const bool isRemarked = answer.messages.find("General::") != std::string::npos; // as what is mistyped
    if (check == "is")
        return !isRemarked && isSameEverywhere(value, wanted.get());
    if (check == "solutions")
        return areSolutions(value, wanted.get());
    if (check == "where")
        return isSameRange(value, wanted.get());
    if (check == "derivative")
        return isAntiderivative(value, wanted.get(), exercise[3]);
    if (check == "equation")
        return solvesDifferentialEquation(value, wanted.get());
    const bool isCounted = exercise.size() < 4 || value->length() == std::stoi(exercise[3]);
    return check == "satisfies" && isCounted && value->length() > 0 &&
           std::ranges::all_of(ArgumentsOf(value), [&](ExprRef const& solution) {
               return satisfies(solution.get(), wanted.get());
           });
}

std::vector<std::string> childrenOf(std::string const& process)
{
    std::ifstream children("/proc/" + process + "/task/" + process + "/children");
    return {std::istream_iterator<std::string>(children), {}};
}

}

TEST(Exercises, HaveTheRightAnswers)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    std::istringstream lines(test::readFile(test::sourcePath("tests/QuorKernel/exercises.tsv")));
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line[0] == '#')
            continue;
        const std::vector<std::string> exercise = columnsOf(line);
        const Answer answer = student.answerTo(exercise[0]);
        EXPECT_TRUE(isRight(answer, exercise, student))
            << line << "\n  " << answer.messages << "\n  "
            << (answer.value ? answer.value->debugPrint() : "no value");
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

namespace {

bool holdsFraction(ExprObject const* value)
{
    if (value->isCallOf(Symbol::Power, 2) && value->part(1)->isMachineInteger() &&
        value->part(2)->isMachineInteger() && value->partInteger(2) < 0)
        return true;
    for (int i = 1; value->isCall() && i <= value->length(); ++i)
        if (holdsFraction(value->part(i)))
            return true;
    return false;
}

}

// The order of their letters and terms is that of books, so they come back as they were typed.
TEST(Results, KeepFormulasFromBooksAsTheyAre)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    for (std::string const formula :
         {"a*x^2 + b*x + c", "x^2 + p*x + q", "x^3 + a*x^2 + b*x + c", "m*x + b", "g*t^2/2 + v*t + s",
          "a^3 + 3*a^2*b + 3*a*b^2 + b^3", "w^2*t + r*t*u", "1 - x^2/2 + x^4/24 + O[x]^5"}) {
        const Answer answer = student.answerTo("ToString(" + formula + ")");
        ASSERT_TRUE(answer.value && answer.value->isString()) << formula << '\n' << answer.messages;
        EXPECT_EQ(answer.value->text(), formula);
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Results, AreSolutionsAsBooksHaveThem)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    for (auto const& [input, solution] :
         {std::pair("solve(c^2 = a^2 + b^2, a)[[2, 2]]", "Sqrt[c^2 - b^2]"),
          std::pair("solve(m v^2/2 = m g h, v)[[2, 2]]", "Sqrt[2*g*h]"),
          std::pair("solve(cos(x) = 0, x)[[1, 2]]", "Pi/2 + Pi*C[1]"),
          std::pair("solve(x^3 - 3x + 5 = 0, x)[[1, 2]]",
                    "-(1 + ((5 + Sqrt[21])/2)^(2/3))/((5 + Sqrt[21])/2)^(1/3)"),
          std::pair("dsolve(y' = a y, y, x)[[2]]", "C[1]*E^(a*x)"),
          std::pair("diff(x^(1/3), x)", "1/(3*x^(2/3))"), std::pair("0.5 - x", "0.5 - x"),
          std::pair("solve(0.4 x + 0.7 y = 1.1, x)[[1, 2]]", "2.75 - 1.75*y"),
          std::pair("expand(1.23456789 (x + 0.1))", "1.23456789*x + 0.123456789"),
          std::pair("norm({cos(t), sin(t), 1})", "Sqrt[2]"), std::pair("factor({12, 5})", "{2^2*3, 5}"),
          std::pair("inverse({{cos(t), sin(t)}, {-sin(t), cos(t)}})[[1, 1]]", "Cos[t]"),
          std::pair("diff(piecewise({{x^2, x < 0}, {x, x >= 0}}), x) /. x -> 0", "Indeterminate")}) {
        const Answer answer = student.answerTo("ToString(" + std::string(input) + ")");
        ASSERT_TRUE(answer.value && answer.value->isString()) << input << '\n' << answer.messages;
        EXPECT_STREQ(answer.value->text(), solution);
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Results, AreShownAsInBooks)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    for (auto const& [input, result] :
         {std::pair("sqrt(6) sqrt(3)", R"(List["3", " ", SqrtBox["2"]])"),
          std::pair("4 sqrt(6) a^(3/2)/9 /. a -> 3", R"(List["4", " ", SqrtBox["2"]])"),
          std::pair("sqrt(2) sqrt(pi)/sqrt(2 pi)", R"("1")"),
          std::pair("arccos(sqrt(2)/3 + sqrt(2)/6)", R"(FractionBox["\:03C0", "4"])"),
          std::pair("tide = 3; ebb(tide) = (tide^2 == 0)", R"(SuperscriptBox["tide", "2"], "=", "0")")}) {
        const Answer answer = student.answerTo(input);
        const std::string shown = answer.boxes ? answer.boxes->debugPrint() : answer.messages;
        EXPECT_NE(shown.find(result), shown.npos) << input << '\n' << shown;
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Results, HaveDecimalsOfConstants)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    for (auto const& [input, result] :
         {std::pair("N(E)", "2.718281828459045"), std::pair("N(x + Pi)", "3.14159")}) {
        const Answer answer = student.answerTo(input);
        const std::string shown = answer.boxes ? answer.boxes->debugPrint() : answer.messages;
        EXPECT_NE(shown.find(result), shown.npos) << input << '\n' << shown;
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Results, HaveDecimalsAlsoInExponents)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    for (char const* const input :
         {"x^1.3333", "2.5 x^(1/3) + y/7", "diff(x^1.41, x)", "fit({{1, 2}, {2, 5}, {3, 9.5}}, a x^b, x)"}) {
        const Answer answer = student.answerTo(input);
        EXPECT_TRUE(answer.value && !holdsFraction(answer.value.get())) << input << '\n' << answer.messages;
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

// Whatever the units are in which somebody has measured.
TEST(Fits, FindTheFormulaBehindTheValues)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    constexpr std::pair<char const*, char const*> formulas[] = {
        {"3 sin(0.7 k + 1) + 5", "a sin(w x + p) + c"},
        {"9 exp(-0.05 k) cos(0.9 k)", "a exp(-b x) cos(w x)"},
        {"80 exp(-(k - 17)^2/18) + 5", "a exp(-(x - m)^2/(2 s^2)) + c"},
        {"8 (1 - exp(-k/6))", "a (1 - exp(-x/b))"},
        {"50/(1 + exp((12 - k)/2))", "a/(1 + exp((m - x)/b))"},
        {"4 k/(9 + k)", "a x/(b + x)"},
        {"2 k^4", "a x^n"},
    };
    for (std::string const unit : {"10^-9", "10^6"})
        for (auto const& [behind, formula] : formulas) {
            const std::string points = "Table[N[{k " + unit + ", " + behind + "}], {k, 0, 30}]";
            const Answer answer =
                student.answerTo("fit(" + points + ", " + formula + ", x) /. x -> 7.3 " + unit);
            const std::string wanted = std::string(behind) + " /. k -> 7.3";
            const Answer right = student.answerTo(wanted);
            ASSERT_TRUE(answer.value && right.value) << formula << '\n' << answer.messages;
            EXPECT_TRUE(isSameEverywhere(answer.value.get(), right.value.get()))
                << formula << ", " << unit << "\n  " << answer.value->debugPrint();
        }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

namespace {

// What people might type, in letters that stand for anything.
std::string randomFormula(std::mt19937& random, int depth)
{
    const auto choose = [&](int count) { return int(random() % unsigned(count)); };
    if (depth == 0 || choose(5) == 0)
        return std::vector<std::string>{
            "x", "y", "2", "3", "7", "1/2", "Pi", "a", "N", "beta"}[std::size_t(choose(10))];
    const std::string a = randomFormula(random, depth - 1), b = randomFormula(random, depth - 1);
    switch (choose(10)) {
    case 0:
        return "(" + a + " + " + b + ")";
    case 1:
        return "(" + a + " - " + b + ")";
    case 2:
        return a + " " + b;
    case 3:
        return "(" + a + ")/(" + b + ")";
    case 4:
        return "(" + a + ")^" + std::to_string(choose(4) + 1);
    case 5:
        return "sqrt(" + a + ")";
    case 6:
        return "sin(" + a + ")";
    case 7:
        return "abs(" + a + ")";
    case 8:
        return "log(" + a + ")";
    default:
        return "exp(x/2)";
    }
}

}

TEST(Results, KeepTheirValueAlsoInTheNextInput)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    Student student;
    std::mt19937 random(20);
    for (int i = 0; i < 80; ++i) {
        const std::string formula = randomFormula(random, 3);
        const Answer answer = student.answerTo(formula);
        if (!answer.value) // 1/(x - x)
            continue;
        const std::string shown = formula + "\n  " + answer.boxes->debugPrint();
        EXPECT_TRUE(isSameEverywhere(answer.value.get(), student.read(formula).get(), Letters::Any)) << shown;
        const Answer simple = student.answerTo("simplify(" + formula + ")");
        EXPECT_TRUE(simple.value && isSameEverywhere(simple.value.get(), answer.value.get(), Letters::Any))
            << shown << "\n  " << simple.messages << (simple.value ? simple.value->debugPrint() : "");
        const Answer again = student.answerToBoxes(test::asSent(answer.boxes.get()));
        EXPECT_TRUE(again.value && isSameEverywhere(again.value.get(), answer.value.get()))
            << shown << "\n  " << again.messages;
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Functions, AreTheirFormulasWithWhatIsGiven)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    struct Kind
    {
        std::vector<std::string> arguments, formulas;
    };
    const Kind kinds[] = {
        {{"1", "2", "4"},
         {"factor(p)", "rank({{1, p}, {p, 4}})", "eigenvectors({{1, p}, {0, 1}})", "diff(sin(x), x, p)",
          "PolynomialQuotient(x^p, x - 1, x)", "sum(1/k, k, 1, p)", "p^2 + sqrt(p)", "solve(x^2 = p, x)",
          "solve(sin(x) = p/8, x, 0 < x < 3)"}},
        {{"x^2 - 1", "(x + 1)^2", "x"},
         {"diff(p, x)", "integrate(p, x, 0, 1)", "integrate(p sin(x), x, 0, pi)", "p /. x -> 3",
          "x p /. x -> 3", "table({x, p}, x, 1, 3)", "sum(p, x, 1, 3)", "coefficient(p, x, 1)",
          "denominator(1/p)", "series(p/x, x, 0, 2)", "solve(p = 0, x)", "limit(p, x, 2)", "exponent(p, x)"}},
        {{"{{1, 2}, {2, 4}}", "{{2, 0}, {0, 2}}"},
         {"det(p - x identitymatrix(2))", "p - identitymatrix(2)", "p {{0, 1}, {1, 0}}", "transpose(p)",
          "p^2", "eigenvalues(p)", "p.{1, 2}", "map(length, p)", "sort(p)[[1]]", "variance(p[[1]])"}}};
    Student student;
    for (Kind const& kind : kinds)
        for (std::size_t i = 0; i < kind.formulas.size(); ++i) {
            const std::string formula = kind.formulas[i], given = kind.arguments[i % kind.arguments.size()];
            const Answer called = student.answerTo("q(p) = " + formula + "; q(" + given + ")"),
                         written = student.answerTo("p = " + given + "; " + formula);
            static_cast<void>(student.answerTo("Clear(p, q)"));
            ASSERT_TRUE(called.value && written.value) << formula << '\n'
                                                       << called.messages << written.messages;
            EXPECT_EQ(called.boxes->debugPrint(), written.boxes->debugPrint()) << formula << " of " << given;
        }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

// Whoever closes the window with the question, or aborts meanwhile, wants no result, and goes on.
TEST(Results, StandInWhatShowsThemLiveAndAskNobodyThere)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    const test::KernelProcess kernel;
    kernel.receiveUntil("InputNamePacket");
    for (auto const& [value, boxes] :
         {std::pair("Integrate[x^2, {x, 0, 1}]", R"(FractionBox["1", "3"])"),
          std::pair("{Solve[x^2 == 5 x - 6, x], Plot[x, {x, 0, 1}]}", R"(RowBox[List["x", "=", "3"]])"),
          std::pair("Table[r, {r, ReplaceAll[x, Solve[x^2 == 4, x]]}]", R"("-2")"),
          std::pair("ReplaceAll[D[x^3, x], x -> 2]", R"("12")"),
          std::pair("list = {7, 8}; n$$ = 2; Subscript[list, n$$]", R"("8")"), // n of a slider
          std::pair("Derivative[1][Sin][Pi]", R"("-1")"), std::pair("1 Pi", R"(List["\:03C0")"),
          std::pair("Integrate[Cos[b x]/(x^2 + 1), {x, 0, Infinity}]", "Integrate")}) {
        kernel.send("EvaluatePacket[FrontEnd`SynchronousDynamicEvaluate[ToBoxes[" + std::string(value) +
                    ", StandardForm], 7, 30., 0.]]");
        const std::string answer = kernel.receiveUntil("ReturnPacket");
        EXPECT_NE(answer.find(boxes), answer.npos) << answer;
        EXPECT_TRUE(answer.ends_with("True, List[]]]\n")) << "it would be evaluated for ever: " << answer;
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

// A system short of memory ends the largest process.
TEST(Questions, AreAskedAgainWhereTheAlgebraEnds)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    const test::KernelProcess kernel;
    kernel.receiveUntil("InputNamePacket");
    kernel.enter("factor(x^2 - 1)");
    kernel.receiveUntil("InputNamePacket");
    kernel.enter("FreeQ[expand((a + b + c + d + x)^24), z]");
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    int ended = 0;
    for (std::string const& child : childrenOf(std::to_string(::getpid())))
        for (std::string const& engine : childrenOf(child))
            ended += ::kill(std::stoi(engine), SIGKILL) == 0;
    EXPECT_EQ(ended, 1);
    const std::string answer = kernel.receiveUntil("InputNamePacket");
    EXPECT_NE(answer.find("True"), answer.npos) << answer;
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}

TEST(Questions, EndWithTheirWindow)
{
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    const test::KernelProcess kernel;
    kernel.receiveUntil("InputNamePacket");
    kernel.enter("f(b) = integrate(cos(b x)/(x^2 + 1), x, 0, inf)"); // whatever b is
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("keeps its formula"), std::string::npos);
    kernel.enter("x = 3");
    kernel.receiveUntil("InputNamePacket");
    constexpr int abort = -1;
    for (auto const& [choice, result] :
         {std::pair(0, "$Aborted"), std::pair(abort, "$Aborted"), std::pair(1, "SuperscriptBox")}) {
        kernel.enter("integrate(cos(b x)/(x^2 + 1), x, 0, inf)");
        const std::string question = kernel.receiveUntil("CallPacket");
        EXPECT_NE(question.find("RuleDelayed[\"WindowClose\", Algebra`Choose[0]]"), question.npos)
            << question;
        kernel.send("ReturnPacket[NotebookObject[1]]");
        kernel.receiveUntil("InputNamePacket");
        kernel.send(
            "EvaluatePacket[FrontEnd`SynchronousDynamicEvaluate[Plot[Sin'[x], {x, 0, 1}], 7, 30., 0.]]");
        kernel.receiveUntil("ReturnPacket");
        kernel.send("EvaluatePacket[x + 1]"); // also where the integral is about x
        EXPECT_EQ(kernel.receiveText(), "ReturnPacket[4]");
        if (choice == abort)
            SYPutMessage(kernel.link, SYMessageAbort);
        else
            kernel.send("EvaluatePacket[Algebra`Choose[" + std::to_string(choice) + "]]");
        if (choice != 0) {
            kernel.receiveUntil("CallPacket");
            kernel.send("ReturnPacket[Null]");
        }
        const std::string answer = kernel.receiveUntil("InputNamePacket");
        EXPECT_NE(answer.find(result), answer.npos) << answer;
        EXPECT_NE(answer.find("UpdateDynamicObjects[List[7]]"), answer.npos) << "it lacks its curve";
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
}
