#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/DynamicTargets.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/FrontEndValues.h"
#include "Support/PlainMainLoop.h"

using namespace test;

namespace {

// Owns the variable x, and writes down what is done to it and what the kernel is asked.
class Program : public OptionFrontEndServices
{
public:
    Program() { SetFrontEndServices(this); }
    ~Program() override { SetFrontEndServices(nullptr); }

    bool setModuleVariable(EvaluationData&, ExprObject const* target, ExprObject const* value) const override
    {
        if (text(target) != "x")
            return false;
        log += "x=" + text(value) + " ";
        return true;
    }
    ExprRef evaluateInKernel(EvaluationData&, ExprObject const* expression) const override
    {
        log += text(expression) + " ";
        return expression;
    }

    mutable std::string log;
};

class Triggers : public OptionTriggers
{
public:
    Triggers() { SetOptionTriggers(this); }
    ~Triggers() override { SetOptionTriggers(nullptr); }

    void registerContext(EvaluationContext&, int* trigger) const override { *trigger = 1; }
    void fire(int* trigger) const override { fired += std::exchange(*trigger, 0); }
    void redrawNotebooks() const override { ++redrawn; }

    mutable int fired = 0, redrawn = 0;
};

class DynamicTest : public OptionsTest
{};

TEST_F(DynamicTest, runsTheFunctionsOfEachPhaseOfADrag)
{
    struct Case
    {
        char const* dynamic;
        bool isContinuous;
        std::string drag;   // to 1, 2 and 3
        std::string atOnce; // to 5
    };
    const Case cases[] = {
        {"Dynamic[x]", true, "x=1 x=2 x=3 ", "x=5 "},
        {"Dynamic[x]", false, "x=3 ", "x=5 "},
        {"Dynamic[y]", false, "y = 3 ", "y = 5 "},
        {"Dynamic[x, f]", true, "f[1, x] f[2, x] f[3, x] ", "f[5, x] "},
        {"Dynamic[x, f]", false, "f[3, x] ", "f[5, x] "},
        {"Dynamic[x, None]", true, "", ""},
        {"Dynamic[x, Temporary]", true, "x=3 ", "x=5 "},
        {"Dynamic[x, Temporary]", false, "x=3 ", "x=5 "},
        {"Dynamic[x, {f, g}]", true, "f[1, x] f[2, x] g[3, x] ", "f[5, x] g[5, x] "},
        {"Dynamic[x, {f, Temporary, g}]", true, "f[1, x] g[3, x] ", "f[5, x] g[5, x] "},
        {"Dynamic[x, {f, g, Automatic}]", false, "f[1, x] g[1, x] g[2, x] x=3 ", "f[5, x] g[5, x] x=5 "},
    };
    const Program program;
    EvaluationContext context;
    const auto set = [&](Case const& each, int value, ChangePhase phase) {
        SetThroughDynamic(context, expr(each.dynamic).get(), MakeIntegerExpr(value).get(), each.isContinuous,
                          phase);
    };
    for (Case const& each : cases) {
        program.log.clear();
        set(each, 1, ChangePhase::Start);
        EXPECT_TRUE(ControlActiveState());
        set(each, 2, ChangePhase::Drag);
        set(each, 3, ChangePhase::End);
        EXPECT_FALSE(ControlActiveState());
        EXPECT_EQ(program.log, each.drag) << each.dynamic << each.isContinuous;
        program.log.clear();
        set(each, 5, ChangePhase::AllAtOnce);
        EXPECT_EQ(program.log, each.atOnce) << each.dynamic << each.isContinuous;
    }
    EXPECT_TRUE(IsTemporaryDynamicValue(expr("Dynamic[x, {f, Temporary, g}]").get()));
    EXPECT_FALSE(IsTemporaryDynamicValue(expr("Dynamic[x, {Temporary, None}]").get()));
    EXPECT_FALSE(IsTemporaryDynamicValue(expr("Dynamic[x]").get()));
}

TEST_F(DynamicTest, leavesWhatIsShownToAFunctionAlsoWhenADragEndsWhereItWas)
{
    const Program program;
    EvaluationContext context;
    const auto showsValueAfterDrag = [&](char const* dynamic) {
        const ExprRef control = expr(dynamic), value = MakeIntegerExpr(2);
        SetThroughDynamic(context, control.get(), value.get(), true, ChangePhase::Start);
        return SetThroughDynamic(context, control.get(), value.get(), true, ChangePhase::End);
    };
    EXPECT_TRUE(showsValueAfterDrag("Dynamic[x]"));
    EXPECT_FALSE(showsValueAfterDrag("Dynamic[x, f]"));
    EXPECT_EQ(program.log, "x=2 f[2, x] ");
}

TEST_F(DynamicTest, keepsTheDynamicOfAControlAndShowsTheNewValue)
{
    const Program program;
    EvaluationContext context;
    OptionValueRef slot = value(CommandOrOption::FEFullForm, "Dynamic[x]");
    OptionChange change;
    change.throughDynamic = true;
    EXPECT_TRUE(SetOptionValue(context, slot, CommandOrOption::FEFullForm, expr("7").get(), change));
    EXPECT_EQ(text(slot->written()), "Dynamic[x]");
    EXPECT_EQ(text(slot->value()), "7");
    EXPECT_EQ(program.log, "x=7 ");
}

TEST_F(DynamicTest, tellsWhenControlsBecomeActiveAndIdle)
{
    PlainMainLoop loop;
    const Triggers triggers;
    const Program program;
    EvaluationContext context;
    EvaluationData data(&context);
    const auto ask = [&] { return text(FindFrontEndValue("$ControlActive")->get(nullptr, data)); };

    EXPECT_EQ(ask(), "False");
    SetControlDraggingFlag(true);
    EXPECT_EQ(triggers.fired, 1);
    EXPECT_EQ(ask(), "True");
    SetControlDraggingFlag(true);
    EXPECT_EQ(triggers.fired, 1);
    SetControlDraggingFlag(false);
    EXPECT_EQ(triggers.fired, 2);

    BeginTemporaryControlActive(styleOf("{TemporaryControlActiveInterval -> 0.02}"));
    EXPECT_EQ(ask(), "True");
    EXPECT_TRUE(loop.runUntil([] { return !ControlActiveState(); }));
    EXPECT_EQ(triggers.fired, 3);
}

TEST_F(DynamicTest, updatesAsStylesAndTheFrontEndSay)
{
    const Triggers triggers;
    CellStyle* const off = styleOf("{DynamicUpdating -> False}");
    CellStyle* const on = styleOf("{DynamicUpdating -> True}");
    CellStyle* const before = GetGlobalCellStyle();
    EXPECT_TRUE(DynamicUpdatingOn(nullptr));
    EXPECT_FALSE(DynamicUpdatingOn(off));
    ApplyGlobalOptionChanges(off);
    EXPECT_FALSE(DynamicUpdatingOn(nullptr));
    EXPECT_TRUE(DynamicUpdatingOn(on));
    EXPECT_EQ(triggers.redrawn, 0);
    ApplyGlobalOptionChanges(before);
    EXPECT_TRUE(DynamicUpdatingOn(nullptr));
    EXPECT_EQ(triggers.redrawn, 1);

    SetGlobalDynamicUpdating(false);
    ApplyGlobalOptionChanges(styleOf("{ShowCursorTracker -> False}"));
    EXPECT_FALSE(DynamicUpdatingOn(nullptr)) << "what the user has given up stays so";
    SetGlobalDynamicUpdating(true);
    ApplyGlobalOptionChanges(before);
}

TEST_F(DynamicTest, watchesTheObjectsThatTheSelectionReaches)
{
    struct Selection : OptionObjects
    {
        bool isSelectionOver(DocumentObject const& object) const override { return object.box == selected; }
        Box* selected = nullptr;
    } selection;
    SetOptionObjects(&selection);
    const Triggers triggers;
    int places[3] = {};
    auto* const notebook = reinterpret_cast<Notebook*>(&places[0]);
    auto* const first = reinterpret_cast<Box*>(&places[1]);
    auto* const second = reinterpret_cast<Box*>(&places[2]);
    for (Box* const box : {first, second})
        AddSelectionOverObject({notebook, nullptr, box}).trigger = 1;

    selection.selected = first;
    UpdateSelectionOver(notebook);
    EXPECT_EQ(triggers.fired, 1);
    EXPECT_TRUE(AddSelectionOverObject({notebook, nullptr, first}).isOver);
    ForgetSelectionOverObjects(first);
    selection.selected = second;
    UpdateSelectionOver(notebook);
    EXPECT_EQ(triggers.fired, 2);
    ForgetSelectionOverObjects(notebook);
    SetOptionObjects(nullptr);
}

}
