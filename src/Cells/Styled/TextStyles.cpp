#include "Cells/Styled/TextStyles.h"

#include "Boxes/CellServices.h"
#include "Notebook/CellCounters.h"
#include "Options/BoxMetaclass.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <vector>

namespace {

class RunStyles
{
public:
    RunStyles(VXRec const& text, sCellStyle* around) : text(text), around(around), context(text.owner) {}

    // Texts have many runs and few formats.
    sCellStyle* styleOf(FormatRec const& run)
    {
        constexpr std::size_t mostKnown = 32;
        if (run.object)
            return workOut(run);
        const auto known = std::ranges::find(formats, TextFormat(run), &Known::format);
        if (known != formats.end())
            return known->resolved;
        if (formats.size() == mostKnown)
            formats.clear();
        return formats.emplace_back(run, workOut(run)).resolved;
    }

private:
    struct Known
    {
        TextFormat format;
        sCellStyle* resolved;
    };

    sCellStyle* workOut(FormatRec const& run)
    {
        sCellStyle* below = CombineNamedStyle(context, around, run.styleName);
        if (CellStyleSetsOption(run.style, CellStyleCommand::FormatType))
            below = CombineNamedStyle(context, below,
                                      GetCellStyleString(run.style, CellStyleCommand::FormatType));
        if (GetCellStyleBool(run.style, CellStyleCommand::IActive))
            below = LayBoxStyles(context, below, over(below, run.style), BoxTypeNumber::ButtonBox);
        if (run.object)
            below = CombineCellStyles(&context, below, run.object->styleLayer({text, run}), nullptr,
                                      StyleCombination::BothValues, false);
        return over(below, run.style);
    }

    sCellStyle* over(sCellStyle* below, sCellStyle* own)
    {
        return CombineCellStyles(&context, below, own, nullptr, StyleCombination::OverlayValues, true);
    }

    VXRec const& text;
    sCellStyle* const around;
    EvaluationContext context;
    std::vector<Known> formats;
};

}

// Lines are broken again only where something has changed.
void RestyleRuns(VXRec& text, sCellStyle* around)
{
    RunStyles styles(text, around);
    CounterWalk counters(text);
    int index = 0;
    do {
        FormatRec const& run = text.runs()[index];
        const int start = run.start, end = text.runs().endOf(index);
        sCellStyle* const style = styles.styleOf(run);
        if (style != run.style) {
            text.changeFormat(start, end, [=](FormatRec& changed) { changed.style = style; });
            index = text.runs().indexAt(start); // it may have joined the one before
        }
        FormatRec const& restyled = text.runs()[index];
        const bool countsItself = restyled.object && !restyled.object->cell();
        counters.comeTo(restyled.start + countsItself);
        if (restyled.object && restyled.object->restyle({text, restyled}))
            text.invalidate(start, end);
        ++index;
    } while (index < text.runs().count());
}

sCellStyle* LayBoxStyles(EvaluationContext& context, sCellStyle* around, sCellStyle const* options,
                         BoxTypeNumber type)
{
    BoxMetaclass const* const holder = BoxOptionsOf(options, type);
    for (const BoxStyleOption which : {BoxStyleOption::DefaultBaseStyle, BoxStyleOption::BaseStyle}) {
        // A link in a text has the font of the text, and not that of buttons.
        if (type == BoxTypeNumber::ButtonBox && which == BoxStyleOption::DefaultBaseStyle)
            continue;
        FullFormPlusCache const* const value = holder ? holder->styleOption(which) : nullptr;
        if (!value)
            continue;
        sCellStyle* const style = StyleFromOptionCache(value, context.notebook());
        around = CombineCellStyles(&context, around, style, nullptr, StyleCombination::BothValues, false);
    }
    return around;
}

BoxMetaclass const* BoxOptionsOf(sCellStyle const* style, BoxTypeNumber type)
{
    return style->boxOptions ? style->boxOptions->metaclasses[std::size_t(type)].get() : nullptr;
}

sCellStyle* WithBoxOptions(sCellStyle* style, BoxMetaclass const* options)
{
    return style->boxOptions && options
               ? CellStyleWithBoxCellStyle(style, BoxCellStyleSetMetaclass(style->boxOptions, options))
               : style;
}

sCellStyle* WithoutBoxOptions(sCellStyle* style, BoxTypeNumber type)
{
    BoxMetaclass const* const holder = BoxOptionsOf(style, type);
    return holder && holder->optionsPresent() ? WithBoxOptions(style, holder->markAllOptions(false).get())
                                              : style;
}

sCellStyle* WithoutValueBoxOptions(sCellStyle* style)
{
    for (const BoxTypeNumber type :
         {BoxTypeNumber::CounterBox, BoxTypeNumber::ValueBox, BoxTypeNumber::OptionValueBox})
        style = WithoutBoxOptions(style, type);
    return style;
}
