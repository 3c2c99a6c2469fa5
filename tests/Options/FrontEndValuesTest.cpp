#include "OptionFixture.h"
#include "Options/Dynamic/OptionTriggers.h"

using namespace test;

namespace {

// Every option stands at the one object, a notebook.
struct OneObject : OptionObjects
{
    OneObject() { SetOptionObjects(this); }
    ~OneObject() override { SetOptionObjects(nullptr); }

    bool setOption(FullFormEvaluationData&, ExprObject const* object, NMenuCommand option,
                   ExprObject const* value) const override
    {
        changes += text(object) + "." + CommandName(option) + "=" + text(value) + " ";
        return true;
    }
    mutable std::string changes;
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
        {"CurrentValue[$ControlActive]", "False", false},
        {"$ControlActive", "False", false},
        {"FrontEndValue[\"$VersionNumber\"]", "\"6.0\"", true},
        {"CurrentValue[\"Nothing\"]", "$Failed", true},
        {"FontSize", "FontSize", true},
    };
    EvaluationContext context;
    context.resolvedStyle = styleOf("{FontSize -> 1.5 Inherited, TaggingRules -> {\"a\" -> {\"b\" -> 3}}}");
    for (Case const& each : cases) {
        FullFormEvaluationData data(&context);
        EXPECT_EQ(text(EvaluateInFrontEnd(expr(each.expression).get(), data)), each.value) << each.expression;
        EXPECT_EQ(data.constantResult, each.isConstant) << each.expression;
    }
}

TEST_F(FrontEndValuesTest, setsOptionsOfObjects)
{
    const OneObject object;
    EvaluationContext context;
    FullFormEvaluationData data(&context);
    EXPECT_EQ(text(EvaluateOptionExpression(expr("CurrentValue[nb, Editable] = False").get(), data)),
              "False");
    EXPECT_EQ(object.changes, "nb.Editable=False ");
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
    EvaluateFullFormForOption(context, size.get(), evaluation);
    EXPECT_EQ(triggers.last, nullptr);
    bool isConstant = true;
    EvaluateFullFormForOption(context, size.get(), {}, &isConstant);
    EXPECT_EQ(triggers.last, FrontEndOptionTrigger());
    EXPECT_FALSE(isConstant);
    SetOptionTriggers(nullptr);
}

}
