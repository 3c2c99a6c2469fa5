#include "Options/BoxOptions.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"

using namespace test;
using enum CommandOrOption;

namespace {

constexpr int FrameOptions = 10;

class FrameOptionValues : public BoxOptionsWith<FrameOptions>
{
public:
    using BoxOptionsWith::BoxOptionsWith;
    std::unique_ptr<BoxOptions> clone() const override { return std::make_unique<FrameOptionValues>(*this); }
};

class RowOptionValues : public BoxOptionsWith<0>
{
public:
    using BoxOptionsWith::BoxOptionsWith;
    std::unique_ptr<BoxOptions> clone() const override { return std::make_unique<RowOptionValues>(*this); }
};

class BoxOptionsTest : public OptionsTest
{
protected:
    static void SetUpTestSuite()
    {
        static const BoxTypeOptions frame("FrameBox", 9, FrameBoxOptionsBaseStyle,
                                          FrameBoxOptionsStripOnInput);
        static const BoxTypeOptions row("RowBox", 78, None, None);
        if (DefaultBoxOptionsTable()[9])
            return;
        RegisterBoxOptions(std::make_unique<FrameOptionValues>(&frame));
        RegisterBoxOptions(std::make_unique<RowOptionValues>(&row));
        FinishBoxOptions();
    }

    BoxOptionsRef holder(char const* rules)
    {
        const ExprRef list = expr(rules);
        OptionRuleArray data;
        for (int i = 1; i <= list->length(); ++i)
            data.add({OptionNumberFromName(list->text(i, 1), FrameBoxOptions), false, list->part(i, 2)});
        EvaluationContext context;
        return type()->optionsFromRules(context, prototype.get(),
                                        std::span(data.data(), std::size_t(data.getSize())));
    }
    std::string written(BoxOptionsRef const& holder, CommandOrOption option = None)
    {
        OptionRuleArray rules;
        type()->appendRules(holder.get(), option, rules, nullptr);
        std::string text;
        for (OptionRule const& rule : rules)
            text += std::string(CommandOwnName(rule.command)) + "->" + test::text(rule.value) + " ";
        return text;
    }
    BoxTypeOptions const* type() const { return prototype->shared(); }

    BoxOptionsRef prototype = DefaultBoxOptionsTable()[9];
    BoxOptionsRef rowPrototype = DefaultBoxOptionsTable()[78];
};

TEST_F(BoxOptionsTest, sharesEqualOptions)
{
    const BoxOptionsRef red =
        holder("{Background -> RGBColor[1, 0, 0], Background -> None, BoxExpandable -> Inherited}");
    EXPECT_EQ(red, holder("{Background -> RGBColor[1, 0, 0]}"));
    EXPECT_EQ(written(red), "Background->RGBColor[1, 0, 0] ");
    EXPECT_TRUE(red->hasOption(FrameBoxOptionsBackground));
    EXPECT_FALSE(red->hasOption(FrameBoxOptionsBoxExpandable));
    EXPECT_EQ(holder("{}"), prototype);
    EXPECT_EQ(red->withExtraOptions(nullptr), red);
    EXPECT_FALSE(red->withExtraOptions(expr("{Odd -> 1}").get()) == red);
    EXPECT_EQ(written(red, FrameBoxOptionsBoxFrame), "BoxFrame->1. ");
    EXPECT_EQ(written(prototype, FrameBoxOptions).substr(0, 14), "BaseStyle->{} ");
    EXPECT_TRUE(holder("{Background -> Dynamic[c]}")->hasDynamicOptions());
}

TEST_F(BoxOptionsTest, marksOptionsAsSet)
{
    const BoxOptionsRef all = prototype->markAllOptions(true);
    EXPECT_EQ(all->optionsPresent(), (1u << FrameOptions) - 1);
    EXPECT_EQ(all->markAllOptions(false), prototype);
    const CommandOrOption option = FrameBoxOptionsBoxFrame;
    EXPECT_EQ(written(prototype->markOptions(std::span(&option, 1), true)), "BoxFrame->1. ");
}

TEST_F(BoxOptionsTest, mergesABoxesOptionsIntoTheStyles)
{
    const BoxOptionsRef below = holder("{Background -> GrayLevel[0], BoxFrame -> 3}");
    const BoxOptionsRef own = holder("{Background -> GrayLevel[1]}");
    const auto merge = [&](StyleCombination mode, BoxOptions const* reference = nullptr) {
        return MergeBoxOptions(nullptr, below.get(), own.get(), reference, int(mode), false);
    };
    EXPECT_EQ(written(merge(StyleCombination::BaseValues)), "BoxFrame->3 Background->GrayLevel[1] ");
    EXPECT_EQ(written(merge(StyleCombination::OverlayValues)), "Background->GrayLevel[1] ");
    EXPECT_EQ(written(merge(StyleCombination::BothValues, own.get())), "BoxFrame->3 ");
    EXPECT_EQ(written(merge(StyleCombination::NoValues)), "");
    EXPECT_EQ(written(MergeBoxOptions(nullptr, below.get(), prototype.get(), nullptr,
                                      int(StyleCombination::NoValues), false)),
              "");
    EXPECT_EQ(merge(StyleCombination::NoValues)->option(FrameBoxOptionsBoxFrame)->doubleRectValue().left, 3);
    EXPECT_EQ(MergeBoxOptions(nullptr, below.get(), prototype.get(), nullptr, 0, false), below);
    EXPECT_EQ(MergeBoxOptions(nullptr, rowPrototype.get(), rowPrototype.get(), nullptr, 1, true),
              rowPrototype);
    const BoxOptionsRef odd = own->withExtraOptions(expr("{Odd -> 1}").get());
    EXPECT_EQ(text(MergeBoxOptions(nullptr, own.get(), odd.get(), nullptr, 0, false)->extraOptions()),
              "{Odd->1}");
}

TEST_F(BoxOptionsTest, standsInStylesInsideItsGroup)
{
    CellStyle* const style =
        styleOf("{FrameBoxOptions -> {BoxFrame -> 2, \"Background\" -> GrayLevel[0]}, FontSize -> 9}");
    EXPECT_EQ(writtenRules(style),
              "FontSize->9, FrameBoxOptions->{\"BoxFrame\"->2, \"Background\"->GrayLevel[0]}");
    EXPECT_EQ(CellStyleOptionValue(style, FrameBoxOptionsBoxFrame)->doubleRectValue().top, 2);
    EXPECT_EQ(writtenRules(CellStyleWithNothingSet(style)), "");
    CellStyle* const over = CombineCellStyles(nullptr, style, styleOf("{FrameBoxOptions -> {BoxFrame -> 5}}"),
                                              nullptr, StyleCombination::OverlayValues, false);
    EXPECT_EQ(writtenRules(over), "FrameBoxOptions->{\"BoxFrame\"->5}");
}

}
