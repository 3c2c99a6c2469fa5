#include "Expressions/MakeExpr.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/OptionTriggers.h"

using namespace test;

namespace {

// Every option stands at the one object, a notebook.
struct OneObject : OptionObjects
{
    OneObject() { SetOptionObjects(this); }
    ~OneObject() override { SetOptionObjects(nullptr); }

    bool setOption(EvaluationData&, ExprObject const* object, CommandOrOption option,
                   ExprObject const* value) const override
    {
        changes += text(object) + "." + CommandName(option) + "=" + text(value) + " ";
        return true;
    }
    CellStyle* styleInForce(EvaluationData& data, ExprObject const* object) const override
    {
        ++questions;
        return OptionObjects::styleInForce(data, object);
    }
    mutable std::string changes;
    mutable int questions = 0;
};

class FrontEndValuesTest : public OptionsTest
{};

TEST_F(FrontEndValuesTest, answersOptionsAndRegisteredValues)
{
    struct Case
    {
        char const* expression;
        char const* value;
        bool isConstant;
    };
    const Case cases[] = {
        {"CurrentValue[FontSize]", "18.", false},
        {"CurrentValue[\"FontSize\"]", "18.", false},
        {"CurrentValue[nb, FontSize]", "18.", false},
        {"{CurrentValue[FontSize], 2}", "{18., 2}", false},
        {"FrontEnd`AbsoluteCurrentValue[FontSize]", "18.", false},
        {"CurrentValue[{TaggingRules, \"a\", \"b\"}]", "3", false},
        {"CurrentValue[{TaggingRules, \"c\"}]", "$Failed", false},
        {"CurrentValue[{TaggingRules, \"a\", \"b\", \"c\"}]", "$Failed", false},
        {"CurrentValue[{PrintingOptions, \"FacingPages\"}]", "True", false},
        {"CurrentValue[$ControlActive]", "False", false},
        {"$ControlActive", "False", false},
        {"FrontEndValue[\"$VersionNumber\"]", "\"6.0\"", true},
        {"CurrentValue[\"Nothing\"]", "$Failed", true},
        {"FontSize", "FontSize", true},
    };
    EvaluationContext context;
    context.resolvedStyle = styleOf("{FontSize -> 1.5 Inherited, TaggingRules -> {\"a\" -> {\"b\" -> 3}}, "
                                    "PrintingOptions -> {\"FacingPages\" -> True}}");
    for (Case const& each : cases) {
        EvaluationData data(&context);
        EXPECT_EQ(text(EvaluateInFrontEnd(expr(each.expression).get(), data)), each.value) << each.expression;
        EXPECT_EQ(data.constantResult, each.isConstant) << each.expression;
    }
}

TEST_F(FrontEndValuesTest, setsOptionsOfObjects)
{
    const OneObject object;
    EvaluationContext context;
    EvaluationData data(&context);
    EXPECT_EQ(text(EvaluateOptionExpression(expr("CurrentValue[nb, Editable] = False").get(), data)),
              "False");
    EXPECT_EQ(object.changes, "nb.Editable=False ");
}

TEST_F(FrontEndValuesTest, changesAPartOfAnOptionAndKeepsTheRest)
{
    const OneObject object;
    EvaluationContext context;
    context.resolvedStyle = styleOf("{TaggingRules -> {\"a\" -> {\"b\" -> 3, \"c\" -> 4}, \"d\" -> 5}}");
    const std::pair<char const*, char const*> cases[] = {
        {"{TaggingRules, \"d\"}", "{\"a\"->{\"b\"->3, \"c\"->4}, \"d\"->9}"},
        {"{TaggingRules, \"a\", \"c\"}", "{\"a\"->{\"b\"->3, \"c\"->9}, \"d\"->5}"},
        {"{TaggingRules, \"x\", \"y\"}", "{\"a\"->{\"b\"->3, \"c\"->4}, \"d\"->5, \"x\"->{\"y\"->9}}"},
    };
    for (auto const& [item, rules] : cases) {
        object.changes.clear();
        EvaluationData data(&context);
        EvaluateInFrontEnd(expr((std::string("CurrentValue[nb, ") + item + "] = 9").c_str()).get(), data);
        EXPECT_EQ(object.changes, std::string("nb.TaggingRules=") + rules + " ");
    }
    object.changes.clear();
    EvaluationData data(&context);
    EvaluateInFrontEnd(expr("CurrentValue[nb, {PrintingOptions, \"FacingPages\"}] = True").get(), data);
    EXPECT_EQ(object.changes, "nb.PrintingOptionsFacingPages=True ");
}

// Whatever a document holds, opening it neither changes nor asks anything.
TEST_F(FrontEndValuesTest, readsEveryOptionWithoutRunningIt)
{
    struct Services : OptionFrontEndServices
    {
        bool setModuleVariable(EvaluationData&, ExprObject const*, ExprObject const*) const override
        {
            ++calls;
            return true;
        }
        bool isModuleTarget(EvaluationData&, ExprObject const*) const override { return true; }
        ExprRef evaluateInKernel(EvaluationData&, ExprObject const* expression) const override
        {
            ++calls;
            return expression;
        }
        mutable int calls = 0;
    } const services;
    SetFrontEndServices(&services);
    const OneObject object;
    char const* const values[] = {
        "CurrentValue[$FrontEnd, HomePage] = \"evil\"",
        "{1, CurrentValue[HomePage] = 2}",
        "{{Inherited, CurrentValue[HomePage] = 2}, {3, 4}}",
        "x = 1",
        "FEPrivate`Set[FEPrivate`read, 1]",
        "(CurrentValue[#] = 1&)[HomePage]",
        "(#[a, b]&)[Set]",
        "Identity[Set][a, b]",
        "CurrentValue[FontSize]",
        "Dynamic[CurrentValue[FontSize]]",
        "{Dynamic[CurrentValue[FontSize]], 1.5*CurrentValue[FontSize]}",
    };
    EvaluationContext context;
    for (char const* written : values) {
        const ExprRef expression = expr(written);
        for (int number = 1; number < CommandOrOptionCount; ++number) {
            OptionValueRequest request;
            request.option = CommandOrOption(number);
            request.reportErrors = false;
            for (const bool isDelayed : {false, true}) {
                request.isDelayed = isDelayed;
                const OptionValueRef read = MakeOptionValue(context, expression.get(), request);
                char const* const standard = CommandDefault(request.option);
                if (!read || !read->isRelative() || !standard)
                    continue;
                const OptionValueRef below = value(request.option, standard);
                CombineOptionValues(nullptr, below.get(), read.get());
            }
        }
        // Nor for the cell that has the options.
        int cell = 0;
        StyleReading reading;
        reading.place.cell = reinterpret_cast<Cell*>(&cell);
        const ExprRef rule = MakeRuleExpr(MakeSymbolExpr("CellMargins"), expression);
        ExprObject const* const rules = rule.get();
        ReadCellStyleFromExprs(std::span(&rules, 1), nullptr, reading);
        EXPECT_EQ(object.changes, "") << written;
        EXPECT_EQ(object.questions + services.calls, 0) << written;
    }
    EvaluationData data(&context);
    EXPECT_EQ(text(EvaluateInFrontEnd(expr("FEPrivate`read").get(), data)), "FEPrivate`read");

    // What waited is worked out where something shows it.
    OptionValueRef slot = value(CommandOrOption::FontSize, "Dynamic[CurrentValue[FontSize]]");
    int place = 0;
    EvaluationContext inBox({nullptr, nullptr, reinterpret_cast<Box*>(&place)});
    inBox.resolvedStyle = styleOf("{FontSize -> 31}");
    RefreshOptionValue(inBox, 0, slot, CommandOrOption::FontSize);
    EXPECT_EQ(slot->intValue(), 31 * 16);
}

TEST_F(FrontEndValuesTest, registersWhatDependsOnOptionsUnlessToldNotTo)
{
    struct Triggers : OptionTriggers
    {
        void registerContext(EvaluationContext&, int* trigger) const override { last = trigger; }
        mutable int* last = nullptr;
    } triggers;
    SetOptionTriggers(&triggers);
    EvaluationContext context;
    OptionEvaluation evaluation;
    evaluation.withoutDependencies = true;
    const ExprRef size = expr("CurrentValue[FontSize]");
    EvaluateForOption(context, size.get(), evaluation);
    EXPECT_EQ(triggers.last, nullptr);
    bool isConstant = true;
    EvaluateForOption(context, size.get(), {}, &isConstant);
    EXPECT_EQ(triggers.last, FrontEndOptionTrigger());
    EXPECT_FALSE(isConstant);
    SetOptionTriggers(nullptr);
}

}
