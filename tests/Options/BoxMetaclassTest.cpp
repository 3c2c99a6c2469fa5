#include "Options/BoxMetaclass.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"

using namespace test;
using enum NMenuCommand;

namespace {

constexpr int FrameOptions = 10;

class FrameMetaclass : public BoxMetaclassWith<FrameOptions>
{
public:
    using BoxMetaclassWith::BoxMetaclassWith;
    std::unique_ptr<BoxMetaclass> clone() const override { return std::make_unique<FrameMetaclass>(*this); }
};

class RowMetaclass : public BoxMetaclassWith<0>
{
public:
    using BoxMetaclassWith::BoxMetaclassWith;
    std::unique_ptr<BoxMetaclass> clone() const override { return std::make_unique<RowMetaclass>(*this); }
};

class BoxMetaclassTest : public OptionsTest
{
protected:
    static void SetUpTestSuite()
    {
        static const BoxMetaclassShared frame("FrameBox", 9, FrameBoxOptionsBaseStyle,
                                              FrameBoxOptionsStripOnInput);
        static const BoxMetaclassShared row("RowBox", 78, None, None);
        if (BoxNumberToMetaclassTable()[9])
            return;
        RegisterBoxMetaclass(std::make_unique<FrameMetaclass>(&frame));
        RegisterBoxMetaclass(std::make_unique<RowMetaclass>(&row));
        FinishBoxMetaclasses();
    }

    BoxMetaclassRef holder(char const* rules)
    {
        const ExprRef list = expr(rules);
        NoteCommandDataArray data;
        for (int i = 1; i <= list->length(); ++i)
            data.add({OptionNumberFromName(list->text(i, 1), FrameBoxOptions), false, list->part(i, 2)});
        EvaluationContext context;
        return type()->metaclassFromOptions(context, prototype.get(),
                                            std::span(data.data(), std::size_t(data.getSize())));
    }
    std::string written(BoxMetaclassRef const& holder, NMenuCommand option = None)
    {
        NoteCommandDataArray rules;
        type()->metaGet(holder.get(), option, rules, nullptr);
        std::string text;
        for (NoteCommandData const& rule : rules)
            text += std::string(CommandOwnName(rule.command)) + "->" + test::text(rule.value) + " ";
        return text;
    }
    BoxMetaclassShared const* type() const { return prototype->shared(); }

    BoxMetaclassRef prototype = BoxNumberToMetaclassTable()[9];
    BoxMetaclassRef rowPrototype = BoxNumberToMetaclassTable()[78];
};

TEST_F(BoxMetaclassTest, sharesEqualOptions)
{
    const BoxMetaclassRef red =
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

TEST_F(BoxMetaclassTest, marksOptionsAsSet)
{
    const BoxMetaclassRef all = prototype->markAllOptions(true);
    EXPECT_EQ(all->optionsPresent(), (1u << FrameOptions) - 1);
    EXPECT_EQ(all->markAllOptions(false), prototype);
    const NMenuCommand option = FrameBoxOptionsBoxFrame;
    EXPECT_EQ(written(prototype->markOptions(std::span(&option, 1), true)), "BoxFrame->1. ");
}

TEST_F(BoxMetaclassTest, mergesABoxesOptionsIntoTheStyles)
{
    const BoxMetaclassRef below = holder("{Background -> GrayLevel[0], BoxFrame -> 3}");
    const BoxMetaclassRef own = holder("{Background -> GrayLevel[1]}");
    const auto merge = [&](StyleCombination mode, BoxMetaclass const* reference = nullptr) {
        return MergeBoxMetaclasses(nullptr, below.get(), own.get(), reference, int(mode), false);
    };
    EXPECT_EQ(written(merge(StyleCombination::BaseValues)), "BoxFrame->3 Background->GrayLevel[1] ");
    EXPECT_EQ(written(merge(StyleCombination::OverlayValues)), "Background->GrayLevel[1] ");
    EXPECT_EQ(written(merge(StyleCombination::BothValues, own.get())), "BoxFrame->3 ");
    EXPECT_EQ(written(merge(StyleCombination::NoValues)), "");
    EXPECT_EQ(written(MergeBoxMetaclasses(nullptr, below.get(), prototype.get(), nullptr,
                                          int(StyleCombination::NoValues), false)),
              "");
    EXPECT_EQ(merge(StyleCombination::NoValues)->option(FrameBoxOptionsBoxFrame)->doubleRectValue().left, 3);
    EXPECT_EQ(MergeBoxMetaclasses(nullptr, below.get(), prototype.get(), nullptr, 0, false), below);
    EXPECT_EQ(MergeBoxMetaclasses(nullptr, rowPrototype.get(), rowPrototype.get(), nullptr, 1, true),
              rowPrototype);
    const BoxMetaclassRef odd = own->withExtraOptions(expr("{Odd -> 1}").get());
    EXPECT_EQ(text(MergeBoxMetaclasses(nullptr, own.get(), odd.get(), nullptr, 0, false)->extraOptions()),
              "{Odd->1}");
}

TEST_F(BoxMetaclassTest, standsInStylesInsideItsGroup)
{
    sCellStyle* const style =
        styleOf("{FrameBoxOptions -> {BoxFrame -> 2, \"Background\" -> GrayLevel[0]}, FontSize -> 9}");
    EXPECT_EQ(writtenRules(style),
              "FontSize->9, FrameBoxOptions->{\"BoxFrame\"->2, \"Background\"->GrayLevel[0]}");
    EXPECT_EQ(CellStyleOptionValue(style, FrameBoxOptionsBoxFrame)->doubleRectValue().top, 2);
    EXPECT_EQ(writtenRules(CellStyleWithoutValues(style)), "");
    sCellStyle* const over =
        CombineCellStyles(nullptr, style, styleOf("{FrameBoxOptions -> {BoxFrame -> 5}}"), nullptr,
                          StyleCombination::OverlayValues, false);
    EXPECT_EQ(writtenRules(over), "FrameBoxOptions->{\"BoxFrame\"->5}");
}

}
