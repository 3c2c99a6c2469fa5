#include "Expressions/BuiltinSymbols.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/TextResourceNames.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"

using namespace test;
using enum CommandOrOption;

namespace {

class OptionValueTest : public OptionsTest
{};

struct NumberCase
{
    CommandOrOption option;
    char const* written;
    int value;
};

TEST_F(OptionValueTest, readsKeywordsAndWholeNumbers)
{
    const NumberCase cases[] = {
        {FontSize, "12", 12 * 16},
        {FontSize, "Scaled[0.05]", 12 * 16}, // for a graphic
        {FontSize, "10.53125", 169},         // half a sixteenth, away from zero
        {FontWeight, "\"Bold\"", -9987},
        {FontWeight, "Bold", -9987},
        {FontSlant, "\"Italic\"", -9998},
        {FontTracking, "\"Condensed\"", -9998},
        {DrawHighlighted, "True", 1},
        {ShowSpecialCharacters, "Automatic", 4},
        {PageWidth, "WindowWidth", -9998},
        {PageWidth, "400", 6400},
        {CellLabelPositioning, "System`Left", 2},
        {WindowFrame, "\"Palette\"", 2},
        {AnimationCycleRepetitions, "Infinity", -32011},
        {DynamicBoxOptionsRecursionLimit, "Infinity", -32011},
        {GridBoxOptionsMultilineFunction, "None", 6},
        {SpanCharacterRounding, "Ceiling", 11},
        {WindowElements, "{\"StatusArea\", \"MenuBar\"}", 33},
        {WindowElements, "\"StatusArea\"", 1},
        {WindowElements, "{}", 0},
        {PageWidth, "-625", -10001}, // a number never passes for a keyword
    };
    for (NumberCase const& each : cases) {
        const OptionValueRef read = value(each.option, each.written);
        ASSERT_TRUE(read) << CommandName(each.option) << " -> " << each.written;
        EXPECT_EQ(read->intValue(), each.value) << CommandName(each.option) << " -> " << each.written;
        EXPECT_TRUE(read->isConstant());
    }
}

struct DoublesCase
{
    CommandOrOption option;
    char const* written;
    std::vector<double> values;
};

TEST_F(OptionValueTest, readsRealsAndTheirKeywords)
{
    constexpr double automatic = OptionCode::Automatic, all = OptionCode::All,
                     infinity = OptionCode::Infinity;
    const DoublesCase cases[] = {
        {TextJustification, "0.5", {0.5}},
        {SpanMaxSize, "Infinity", {infinity}},
        {GraphicsBoxOptionsAspectRatio, "Full", {-31943}},
        {LineSpacing, "{1.2, 3}", {1.2, 3}},
        {LineSpacing, "1.5", {1.5, 0}},
        {PanelBoxOptionsAlignment, "{Left, Top}", {-1, -2}},
        {GridBoxOptionsBaselinePosition, "Axis", {15, 14}},
        {GridBoxOptionsBaselinePosition, "Scaled[0.25]->Axis", {0.25, 15}},
        {PaneBoxOptionsImageSize, "300", {300, 300, automatic, automatic}},
        {PaneBoxOptionsImageSize, "{300, {100, 200}}", {300, 300, 100, 200}},
        {PaneBoxOptionsImageSize, "{Small, All}", {-31942, -31942, -31945, -31945}},
        {DynamicBoxOptionsImageSizeCache, "{40., {3., 9.}}", {40, 40, 3, 9}},
        {GraphicsBoxOptionsPlotRange, "{{0, 1}, All}", {0, 1, all, all}},
        {GraphicsBoxOptionsPlotRange, "All", {all, all, all, all}},
        {InputFieldBoxOptionsFieldSize, "{{20, 20}, {1, Infinity}}", {20, 20, 1, infinity}},
        {Graphics3DBoxOptionsViewPoint, "{1, 2, 3}", {1, 2, 3}},
        {Graphics3DBoxOptionsViewPoint, "Front", {0, -2, 0}},
        {PointSize, "Absolute[3]", {3, 0, 0}},
        {PointSize, "0.02", {0, 0.02, 0}},
        {PointSize, "Large", {8, 0, 0}},
        {Thickness, "Large", {2, 0, 0}},
        {FEFloatPointFill, "2", {2, 2}},
        {FEDirectionVectors, "Automatic", {automatic, automatic, automatic, automatic}},
        {FEDirectionVectors, "{3, 4}", {3, 4, automatic, automatic}},
        {FEDirectionVectors, "{{1, 0}, Automatic}", {1, 0, automatic, automatic}},
    };
    for (DoublesCase const& each : cases) {
        const OptionValueRef read = value(each.option, each.written);
        ASSERT_TRUE(read) << CommandName(each.option) << " -> " << each.written;
        for (std::size_t i = 0; i < each.values.size(); ++i)
            EXPECT_EQ(read->doubleValues()[i], each.values[i])
                << CommandName(each.option) << " -> " << each.written << ", number " << i;
    }
}

TEST_F(OptionValueTest, readsOtherForms)
{
    EXPECT_EQ(value(CellMargins, "{{20, 10}, {4, 5}}")->rectValue(), (Rect{320, 80, 160, 64}));
    EXPECT_EQ(value(CellFrameMargins, "None")->rectValue().left, OptionCode::NoMargin);
    EXPECT_EQ(value(WindowSize, "{Fit, 300}")->pairValue(), (Point{OptionCode::FitSize, 4800}));
    EXPECT_EQ(value(CellGroupingRules, "{SectionGrouping, 40}")->groupingValue(),
              (GroupingValue{GroupingRule::SectionGrouping, 40}));
    EXPECT_EQ(value(ButtonBoxOptionsAppearance, "{Small, Palette, Pressed}")->appearanceValue(),
              (AppearanceValue{AppearanceSize::Small, ButtonFrame::Palette, AppearanceState::Pressed}));
    EXPECT_EQ(value(ButtonBoxOptionsAppearance, "Palette")->appearanceValue(),
              (AppearanceValue{.frame = ButtonFrame::Palette}));
    EXPECT_STREQ(value(Evaluator, "Local")->textValue(), "Local");
    EXPECT_EQ(value(Evaluator, "None")->textValue(), nullptr);
    EXPECT_EQ(value(CellFrameColor, "GrayLevel[0.5]")->colorValue().type(), ColorType::Gray);
    const OptionValueRef frame = value(GraphicsBoxOptionsFrame, "{{True, False}, {False, True}}");
    EXPECT_EQ(std::vector<int>(frame->boolValues(), frame->boolValues() + 4), (std::vector<int>{0, 1, 1, 0}));

    const GraphicCoordinate point =
        value(FEGraphCoord2D, "Offset[{1, 2}, ImageScaled[{0.5, 0.5}]]")->coordinateValue();
    EXPECT_TRUE(point.has(CoordinatePart::Offset) && point.has(CoordinatePart::ImageScaled));
    EXPECT_FALSE(point.has(CoordinatePart::Plain));
    EXPECT_EQ(point.offset[1], 2);

    const FloatIterator range = value(FEFloatIterator, "{0, Infinity, 2}")->iteratorValue();
    EXPECT_EQ(range.maximum, OptionCode::Infinity);
    EXPECT_TRUE(range.isInteger);
    EXPECT_FALSE(range.isExact);
    const FloatIterator list = value(FEFloatIterator, "{5, \"a\"}")->iteratorValue();
    EXPECT_EQ(list.minimum, 0);
    EXPECT_EQ(list.maximum, 1);
}

TEST_F(OptionValueTest, reportsWhatIsInvalidAndKeepsWhatTheSlotHad)
{
    struct Listener : MessageServices
    {
        bool isInErrorScope() const override { return true; }
        void dispatchConsoleMessage(String const&, MessageNumber number) const override
        {
            heard.push_back(number);
        }
        mutable std::vector<int> heard;
    } listener;
    SetMessageServices(&listener);
    const std::pair<CommandOrOption, char const*> cases[] = {
        {FontSize, "\"enormous\""},
        {FontSize, "1.*^300"},
        {FontSize, "1.*^8"},
        {FontSize, "-3"},
        {Magnification, "-1"},
        {Magnification, "60000000"},
        {GridBoxOptionsBaselinePosition, "60000000"},
        {Editable, "1"},
        {CellMargins, "{1, 2, 3}"},
        {CellFrameColor, "RGBColor[1, 2]"},
        {WindowElements, "{\"Roof\"}"},
        {FEFloatPointStrict, "2"},
        {TabSpacings, "{1, \"a\"}"},
        {InputAliases, "{1, 2}"},
        {PageHeaders, "{None}"},
        {CellGroupingRules, "{SectionGrouping, \"x\"}"},
    };
    EvaluationContext context;
    for (auto const& [option, written] : cases) {
        OptionValueRef slot;
        SetOptionValue(context, slot, option, expr(written).get());
        if (CommandDefault(option)) {
            EXPECT_EQ(slot->written(), expr(CommandDefault(option)).get())
                << CommandName(option) << " " << written;
        } else {
            EXPECT_FALSE(slot) << CommandName(option) << " " << written;
        }
    }
    EXPECT_EQ(listener.heard, std::vector<int>(std::size(cases), int(TextResource::invalidOptionValue)));

    OptionValueRef slot = value(FontSize, "14");
    EXPECT_FALSE(SetOptionValue(context, slot, FontSize, expr("{}").get()));
    EXPECT_EQ(slot, value(FontSize, "14"));
    SetMessageServices(nullptr);
}

TEST_F(OptionValueTest, sharesEqualValues)
{
    EXPECT_EQ(value(FontSize, "14"), value(FontSize, "14"));
    EXPECT_FALSE(value(FontSize, "14") == value(FontSize, "14."));
    int owner = 0;
    const OptionValueRef owned = OptionValueWithOwner(value(FontSize, "14").get(), &owner);
    EXPECT_EQ(owned->owner(), &owner);
    EXPECT_EQ(owned->intValue(), 14 * 16);
    EXPECT_FALSE(owned == value(FontSize, "14"));
}

struct CombinationCase
{
    CommandOrOption option;
    char const* below;
    char const* own;
    char const* result;
};

TEST_F(OptionValueTest, settlesWhatStandsForTheValueBelow)
{
    const CombinationCase cases[] = {
        {Editable, "True", "Toggle", "False"},
        {Editable, "False", "ToggleFalse", "True"},
        {FontWeight, "\"Plain\"", "\"Toggle\"", "\"Bold\""},
        {FontWeight, "\"Bold\"", "\"Toggle\"", "\"Plain\""},
        {FontWeight, "\"Bold\"", "\"Heavier\"", "\"ExtraBold\""},
        {FontSlant, "\"Italic\"", "\"Toggle\"", "\"Plain\""},
        {FontTracking, "\"Plain\"", "\"Looser\"", "\"Extended\""},
        {FontSize, "12", "\"Larger\"", "14"},
        {FontSize, "2", "\"Smaller\"", "1"},
        {FontSize, "12", "1.5 Inherited", "18."},
        {CellMargins, "{{1, 2}, {3, 4}}", "{{Inherited, 9}, {Inherited, Inherited}}", "{{1, 9}, {3, 4}}"},
        {FontSize, "12", "10", "10"},
    };
    for (CombinationCase const& each : cases) {
        const OptionValueRef combined = CombineOptionValues(nullptr, value(each.option, each.below).get(),
                                                            value(each.option, each.own).get());
        EXPECT_EQ(text(combined->value()), each.result) << each.own << " over " << each.below;
        EXPECT_EQ(combined->written(), expr(each.own).get());
    }
}

TEST_F(OptionValueTest, showsTheValueBelowUntilItHasItsOwn)
{
    const OptionValueRef value = CombineOptionValues(nullptr, this->value(FontSize, "31").get(),
                                                     this->value(FontSize, "Dynamic[x]").get());
    EXPECT_EQ(value->intValue(), 31 * 16);
    EXPECT_FALSE(value->hasValue());
    EXPECT_EQ(text(value->display()), "31");
}

TEST_F(OptionValueTest, leavesDynamicInBoxesAlone)
{
    struct Boxes : FrontEndServices
    {
        bool isBoxName(char const* name) const override { return std::string_view(name) == "RowBox"; }
    } const boxes;
    SetFrontEndServices(&boxes);
    EXPECT_TRUE(value(CellDingbat, "RowBox[{Dynamic[x]}]")->isConstant());
    EXPECT_FALSE(value(CellDingbat, "{Dynamic[x]}")->isConstant());
    SetFrontEndServices(nullptr);
}

// A kernel that answers every Dynamic by counting.
class CountingKernel : public FrontEndServices
{
public:
    ExprRef evaluateInKernel(EvaluationData& data, ExprObject const*) const override
    {
        data.constantResult = false;
        return MakeIntegerExpr(++asked);
    }

    mutable int asked = 0;
};

TEST_F(OptionValueTest, evaluatesDynamicValuesOnlyWhereSomethingShowsThem)
{
    const CountingKernel kernel;
    SetFrontEndServices(&kernel);
    OptionValueRef slot = value(FontSize, "Dynamic[size]");
    EXPECT_FALSE(slot->hasValue());
    EXPECT_EQ(kernel.asked, 0);
    EXPECT_EQ(slot->intValue(), value(FontSize, CommandDefault(FontSize))->intValue());

    int place = 0;
    EvaluationContext inBox({nullptr, nullptr, reinterpret_cast<Box*>(&place)});
    RefreshOptionValue(inBox, 0, slot, FontSize);
    EXPECT_EQ(slot->intValue(), 16);
    RefreshOptionValue(inBox, 0, slot, FontSize);
    EXPECT_EQ(kernel.asked, 1);
    MarkOptionValueStale(slot, &place);
    RefreshOptionValue(inBox, 0, slot, FontSize);
    EXPECT_EQ(slot->intValue(), 32);
    EXPECT_EQ(text(slot->written()), "Dynamic[size]");

    MakeOptionValuePlain(slot, nullptr, FontSize);
    EXPECT_EQ(text(slot->written()), "2");
    EXPECT_TRUE(slot->isConstant());
    SetFrontEndServices(nullptr);
}

// Two boxes hold one value, which changes for both.
TEST_F(OptionValueTest, followsAChangeForEachOwner)
{
    const CountingKernel kernel;
    SetFrontEndServices(&kernel);
    int places[2] = {};
    OptionValueRef slots[] = {value(FontSize, "Dynamic[size]"), value(FontSize, "Dynamic[size]")};
    for (const int round : {1, 2}) {
        for (int i = 0; i < 2; ++i)
            MarkOptionValueStale(slots[i], &places[i]);
        for (int i = 0; i < 2; ++i) {
            EvaluationContext inBox({nullptr, nullptr, reinterpret_cast<Box*>(&places[i])});
            RefreshOptionValue(inBox, 0, slots[i], FontSize);
        }
        EXPECT_EQ(kernel.asked, 2 * round);
        EXPECT_EQ(slots[1]->intValue(), 16 * 2 * round);
    }
    SetFrontEndServices(nullptr);
}

TEST_F(OptionValueTest, keepsItsOldFormWhileTheKernelHasNoAnswer)
{
    struct AbsentKernel : FrontEndServices
    {
        ExprRef evaluateInKernel(EvaluationData& data, ExprObject const* expression) const override
        {
            data.constantResult = false;
            return data.updateMode == 2 ? ExprRef(Symbol::Null) : ExprRef(expression);
        }
    } const kernel;
    SetFrontEndServices(&kernel);
    int place = 0;
    EvaluationContext inBox({nullptr, nullptr, reinterpret_cast<Box*>(&place)});
    for (const CommandOrOption option : {FontSize, FEFullForm}) {
        OptionValueRef slot = value(option, "Dynamic[size]");
        RefreshOptionValue(inBox, 0, slot, option);
        EXPECT_FALSE(slot->hasValue());
        RefreshOptionValue(inBox, 0, slot, option, OptionValueType::Nothing, RefreshMode::Asynchronous);
        EXPECT_FALSE(slot->hasValue());
        StoreEvaluatedValue(slot, expr("7").get(), false);
        MarkOptionValueStale(slot, &place);
        RefreshOptionValue(inBox, 0, slot, option);
        EXPECT_EQ(text(slot->value()), "7");
    }
}

TEST_F(OptionValueTest, hasAValidDefaultForEveryOption)
{
    for (int option = 1; option < CommandOrOptionCount; ++option) {
        char const* const standard = CommandDefault(CommandOrOption(option));
        if (!standard)
            continue;
        const OptionValueRef read = value(CommandOrOption(option), standard);
        EXPECT_TRUE(read && read->hasValue()) << CommandName(CommandOrOption(option)) << " -> " << standard;
    }
}

}
