#include "Cells/Styled/TextStyles.h"

#include "Boxes/CellServices.h"
#include "Notebook/CellCounters.h"
#include "Options/BoxOptions.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <vector>

namespace {

class RunStyles
{
public:
    RunStyles(StyledText const& text, CellStyle* around) : text(text), around(around), context(text.owner) {}

    // Texts have many runs and few formats.
    CellStyle* styleOf(TextRun const& run)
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
        CellStyle* resolved;
    };

    CellStyle* workOut(TextRun const& run)
    {
        CellStyle* below = CombineNamedStyle(context, around, run.styleName);
        if (CellStyleSetsOption(run.style, StyleOption::FormatType))
            below = CombineNamedStyle(context, below, GetCellStyleString(run.style, StyleOption::FormatType));
        if (GetCellStyleBool(run.style, StyleOption::IActive))
            below = LayBoxStyles(context, below, over(below, run.style), BoxTypeNumber::ButtonBox);
        if (run.object)
            below = CombineCellStyles(&context, below, run.object->styleLayer({text, run}), nullptr,
                                      StyleCombination::BothValues, false);
        return over(below, run.style);
    }

    CellStyle* over(CellStyle* below, CellStyle* own)
    {
        return CombineCellStyles(&context, below, own, nullptr, StyleCombination::OverlayValues, true);
    }

    StyledText const& text;
    CellStyle* const around;
    EvaluationContext context;
    std::vector<Known> formats;
};

}

// Lines are broken again only where something has changed.
void RestyleRuns(StyledText& text, CellStyle* around)
{
    RunStyles styles(text, around);
    CounterWalk counters(text);
    int index = 0;
    do {
        TextRun const& run = text.runs()[index];
        const int start = run.start, end = text.runs().endOf(index);
        CellStyle* const style = styles.styleOf(run);
        if (style != run.style) {
            text.changeFormat(start, end, [=](TextRun& changed) { changed.style = style; });
            index = text.runs().indexAt(start); // it may have joined the one before
        }
        TextRun const& restyled = text.runs()[index];
        const bool countsItself = restyled.object && !restyled.object->cell();
        counters.comeTo(restyled.start + countsItself);
        if (restyled.object && restyled.object->restyle({text, restyled}))
            text.invalidate(start, end);
        ++index;
    } while (index < text.runs().count());
}

CellStyle* LayBoxStyles(EvaluationContext& context, CellStyle* around, CellStyle const* options,
                        BoxTypeNumber type)
{
    BoxOptions const* const holder = BoxOptionsOf(options, type);
    for (const BoxStyleOption which : {BoxStyleOption::DefaultBaseStyle, BoxStyleOption::BaseStyle}) {
        // A link in a text has the font of the text, and not that of buttons.
        if (type == BoxTypeNumber::ButtonBox && which == BoxStyleOption::DefaultBaseStyle)
            continue;
        OptionValue const* const value = holder ? holder->styleOption(which) : nullptr;
        if (!value)
            continue;
        CellStyle* const style = StyleFromOptionValue(value, context.notebook());
        around = CombineCellStyles(&context, around, style, nullptr, StyleCombination::BothValues, false);
    }
    return around;
}

BoxOptions const* BoxOptionsOf(CellStyle const* style, BoxTypeNumber type)
{
    return style->boxOptions ? style->boxOptions->optionsByType[std::size_t(type)].get() : nullptr;
}

CellStyle* WithBoxOptions(CellStyle* style, BoxOptions const* options)
{
    return style->boxOptions && options
               ? CellStyleWithBoxOptions(style, StyleBoxOptionsWith(style->boxOptions, options))
               : style;
}

CellStyle* WithoutBoxOptions(CellStyle* style, BoxTypeNumber type)
{
    BoxOptions const* const holder = BoxOptionsOf(style, type);
    return holder && holder->optionsPresent() ? WithBoxOptions(style, holder->markAllOptions(false).get())
                                              : style;
}

CellStyle* WithoutValueBoxOptions(CellStyle* style)
{
    for (const BoxTypeNumber type :
         {BoxTypeNumber::CounterBox, BoxTypeNumber::ValueBox, BoxTypeNumber::OptionValueBox})
        style = WithoutBoxOptions(style, type);
    return style;
}
