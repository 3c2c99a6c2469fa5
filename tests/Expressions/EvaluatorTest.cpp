#include "Expressions/Evaluator.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>

namespace {

ExprRef parsed(std::string_view text)
{
    return ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
}

// A notebook with the module variables m$$ (which is 7) and unset$$, the setting CurrentValue, and a kernel
// that notes what it is asked.
class EvaluatorTest : public testing::Test, private FrontEndServices
{
protected:
    EvaluatorTest() { SetFrontEndServices(this); }
    ~EvaluatorTest() override { SetFrontEndServices(nullptr); }

    std::string value(std::string_view text)
    {
        return ExprToString(EvaluateInFrontEnd(parsed(text).get(), data).get());
    }
    bool isAnswered(std::string_view text) { return IsAnsweredInFrontEnd(parsed(text).get(), data); }

    FrontEndValueHandler const* valueHandler(ExprObject const* symbol) const override
    {
        static constexpr FrontEndValueHandler setting{getSetting, setSetting};
        return std::strcmp(symbol->text(), "CurrentValue") == 0 ? &setting : nullptr;
    }
    bool isKnownName(char const* name) const override { return std::strcmp(name, "FontSize") == 0; }
    bool isBoxName(char const* name) const override
    {
        return std::strcmp(name, "RowBox") == 0 || std::strcmp(name, "List") == 0;
    }
    ExprRef moduleVariable(EvaluationData&, ExprObject const* symbol) const override
    {
        const auto found = variables.find(symbol->text());
        return found == variables.end() ? nullptr : found->second;
    }
    bool isModuleTarget(EvaluationData&, ExprObject const* target) const override
    {
        return target->isSymbol() && variables.contains(target->text());
    }
    bool setModuleVariable(EvaluationData& evaluation, ExprObject const* target,
                           ExprObject const* value) const override
    {
        const bool isOwn = isModuleTarget(evaluation, target);
        if (isOwn)
            variables[target->text()] = value;
        return isOwn;
    }
    bool mayRun(EvaluationData&, ExprObject const*) const override { return isTrusted; }
    ExprRef evaluateInKernel(EvaluationData&, ExprObject const* expression) const override
    {
        return MakeFunctionExpr("fromKernel", expression);
    }

    static ExprRef getSetting(ExprObject const* request, EvaluationData& evaluation)
    {
        evaluation.constantResult = false;
        return request->length() == 1 && !request->isAtom() ? setting : nullptr;
    }
    static ExprRef setSetting(ExprObject const*, ExprObject const* value, EvaluationData&)
    {
        setting = value;
        return value;
    }

    EvaluationData data;
    bool isTrusted = true;
    mutable std::map<std::string, ExprRef> variables = {{"m$$", MakeIntegerExpr(7)}, {"unset$$", nullptr}};
    static inline ExprRef setting;
};

TEST_F(EvaluatorTest, Answers)
{
    setting = parsed("1 + 1");
    struct
    {
        char const *text, *value;
    } const cases[] = {
        {"1 + 2", "3"},
        {"2*3.5", "7."},
        {"2^10", "1024"},
        {"2^(-1)", "0.5"},
        {"2000000000 + 2000000000", "4.*^9"},
        {"0^0", "0^0"},
        {"(-8)^0.5", "(-8)^0.5"},
        {"1 + \"a\"", "1 + \"a\""},
        {"1.2*Inherited", "1.2*Inherited"},
        {"{m$$, 2 + m$$}", "{7, 9}"},
        {"m$$->m$$", "7->7"},
        {"m$$:>m$$", "7:>m$$"},
        {"Identity[1 + 2]", "3"},
        {"FEPrivate`ToString[{m$$}]", "\"{7}\""},
        {"FEPrivate`ToString[\"a\"]", "\"a\""},
        {"FEPrivate`ToString[{\"\\\\:1234\"}]", "\"{\\\"\\\\\\\\:1234\\\"}\""},
        {"Dynamic[1 + 2]", "3"},
        {"{Dynamic[1 + 2]}", "{Dynamic[1 + 2]}"},
        {"Cell[1 + 2]", "Cell[1 + 2]"},
        {"RowBox[{1 + 2}]", "RowBox[{1 + 2}]"},
        {"(# + #2&)[m$$, 1]", "8"},
        {"(Cell[#]&)[m$$]", "Cell[7]"},
        {"((#&)[2] + #&)[1]", "3"},
        {"(x + #3&)[1]", "x + #3"},
        {"unknown[1 + 2]", "unknown[3]"},
        // What a setting gives is data.
        {"CurrentValue[x]", "1 + 1"},
        {"Identity[CurrentValue[x]]", "1 + 1"},
        {"(#&)[CurrentValue[x]]", "1 + 1"},
        {"CurrentValue", "CurrentValue"},
    };
    for (auto const& [text, expected] : cases)
        EXPECT_EQ(value(text), ExprToString(parsed(expected).get())) << text;

    data.stripDynamic = data.numeric = true;
    EXPECT_EQ(value("{Dynamic[1 + 2], NCache[Sqrt[4], 2.]}"), "{3, 2.}");
}

TEST_F(EvaluatorTest, KnowsWhatItCanAnswer)
{
    for (char const* text :
         {"1", "\"a\"", "{1, True}", "FontSize", "m$$ + 1", "m$$ = 2", "unset$$ = 2", "CurrentValue[x] = 2",
          "CurrentValue[\"x\"] + 1", "(# + 1&)[m$$]", "Cell[x]", "RowBox[{f[x]}]", "{Dynamic[x]}",
          "True:>f[x]", "FEPrivate`Set[FEPrivate`a, 1]", "(CurrentValue[\"f\"])[1]"})
        EXPECT_TRUE(isAnswered(text)) << text;
    for (char const* text :
         {"x", "f[1]", "Dynamic[x]", "{x}", "x = 1", "1 + \"a\"", "1 + {1}", "Inherited + 1", "x[1][2]",
          "CurrentValue[a]", "(f[#]&)[1]", "(#[#]&)[#[#]&]", "True->f[x]", "FEPrivate`Set[b, 1]", "a; b"})
        EXPECT_FALSE(isAnswered(text)) << text;
    // A number is not sure to come out.
    variables["m$$"] = MakeListExpr({1, 2});
    EXPECT_FALSE(isAnswered("m$$ + 1"));
}

TEST_F(EvaluatorTest, HandsTheRestToTheKernelWhole)
{
    const auto whole = [&](std::string_view text) {
        return ExprToString(EvaluateOptionExpression(parsed(text).get(), data).get());
    };
    EXPECT_EQ(whole("{m$$, f[m$$]}"), "fromKernel[{m$$, f[m$$]}]");
    EXPECT_EQ(whole("{m$$}"), "{7}");
    data.kernel = false;
    EXPECT_EQ(whole("f[m$$]"), "f[7]");
    data.frontEnd = false;
    EXPECT_EQ(whole("m$$"), "m$$");
    data.kernel = true;
    EXPECT_EQ(whole("m$$"), "fromKernel[m$$]");
    EXPECT_FALSE(EvaluateOptionExpression(nullptr, data));
}

TEST_F(EvaluatorTest, SetsVariablesWhereActionsMayRun)
{
    EXPECT_EQ(value("m$$ = 2 + 3"), "5");
    EXPECT_EQ(value("m$$"), "5");
    EXPECT_EQ(value("x = 1"), "x = 1");
    EXPECT_EQ(value("CurrentValue[a] = 1 + 1"), "2");
    EXPECT_EQ(setting->integerValue(), 2);

    EXPECT_EQ(value("FEPrivate`a"), "FEPrivate`a");
    EXPECT_EQ(value("FEPrivate`Set[FEPrivate`a, m$$]"), "5");
    data.constantResult = true;
    EXPECT_EQ(value("FEPrivate`a + 1"), "6");
    EXPECT_FALSE(data.constantResult);
    EXPECT_EQ(value("FEPrivate`Set[a, 1]"), "FEPrivate`Set[a, 1]");

    isTrusted = false;
    EXPECT_EQ(value("m$$ = 1"), "m$$ = 1");
    EXPECT_EQ(value("CurrentValue[a] = 1"), "CurrentValue[a] = 1");
    EXPECT_EQ(value("FEPrivate`Set[FEPrivate`a, 1]"), "FEPrivate`Set[FEPrivate`a, 1]");
    EXPECT_EQ(value("{m$$, FEPrivate`a}"), "{5, 5}");
}

TEST_F(EvaluatorTest, KeepsTheExpressionWhenNothingChanges)
{
    const ExprRef expression = parsed("{a, f[\"b\", {1, 2}], Cell[c]}");
    EXPECT_EQ(EvaluateInFrontEnd(expression.get(), data), expression);
}

// The second calls itself twice at every level.
TEST_F(EvaluatorTest, EndsFunctionsThatApplyThemselves)
{
    EXPECT_EQ(value("(#[#]&)[#[#]&]"), "$Failed");
    EXPECT_EQ(value("({#[#], #[#]}&)[{#[#], #[#]}&]"), "$Failed");
    EXPECT_EQ(value("1 + 1"), "2");

    ExprRef nested = MakeIntegerExpr(1);
    for (int i = 1; i < MaxExpressionDepth; ++i)
        nested = MakeFunctionExpr(Symbol::Identity, nested);
    EXPECT_EQ(EvaluateInFrontEnd(nested.get(), data)->integerValue(), 1);
}

// Every level doubles what the levels inside it come to.
TEST_F(EvaluatorTest, EndsValuesThatGrowWithoutBound)
{
    for (std::string const function : {"({#, #}&)[", "(Cell[{#, #}]&)[", "(f[{{#, #}, {#, #}}]&)["})
        for (char const* seed : {"1", "\"a\""}) {
            std::string text = seed;
            for (int i = 0; i < 60; ++i)
                text = function + text + "]";
            EXPECT_EQ(value(text), "$Failed") << function;
        }
    EXPECT_EQ(value("({#, #}&)[({#, #}&)[1]]"), "{{1, 1}, {1, 1}}");
}

ExprRef countArguments(ExprObject const* call, EvaluationData&)
{
    return call->length() > 0 ? MakeIntegerExpr(call->length()) : nullptr;
}

ExprRef quote(ExprObject const* call, EvaluationData&)
{
    return MakeStringExpr(ExprToString(call));
}

TEST_F(EvaluatorTest, TakesNewFunctionsForAnyHead)
{
    RegisterEvaluatorFunction("Test`Count", countArguments);
    RegisterEvaluatorFunction("Test`Quote", quote, true);
    EXPECT_EQ(value("Test`Count[1, 2] + 1"), "3");
    EXPECT_EQ(value("Test`Count[]"), "Test`Count[]");
    EXPECT_EQ(value("(Test`Quote[1 + #]&)[2]"), "\"Test`Quote[1 + 2]\"");
    EXPECT_TRUE(isAnswered("Test`Count[m$$]"));
}

TEST_F(EvaluatorTest, TellsUnsetVariables)
{
    const auto isUnset = [](char const* given, char const* value, bool pairs = false) {
        return IsUnsetDynamicValue(parsed(given).get(), parsed(value).get(), pairs);
    };
    EXPECT_TRUE(isUnset("Dynamic[x]", "x"));
    EXPECT_TRUE(isUnset("Dynamic[x, f]", "x$$"));
    EXPECT_FALSE(isUnset("Dynamic[x]", "y"));
    EXPECT_FALSE(isUnset("x", "x"));
    EXPECT_FALSE(isUnset("Dynamic[CurrentValue[x]]", "x$$"));
    EXPECT_TRUE(isUnset("Dynamic[{x, y}]", "{x, y}", true));
    EXPECT_FALSE(isUnset("Dynamic[{x, y}]", "{x, 1}", true));
    EXPECT_FALSE(isUnset("Dynamic[{x, y}]", "{x, y}"));
}

}
