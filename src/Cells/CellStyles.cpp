#include "Cells/CellStyles.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EditCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/StyleDataContent.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NoLoopScope.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"

#include <utility>

namespace {

class StyleLayers
{
public:
    explicit StyleLayers(Cell& cell) : cell(cell), context(cell) {}

    struct Styles
    {
        CellStyle *own, *resolved;
    };
    // The cell's own values stay as they were written, those that follow others or change included.
    Styles resolve()
    {
        const Styles found = resolveOn(cell.notebook().style());
        char const* const kernel = GetCellStyleString(found.resolved, StyleOption::Evaluator);
        const bool hasOther = kernel && !cell.isInline() &&
                              kernel != GetCellStyleString(cell.notebook().style(), StyleOption::Evaluator);
        return hasOther ? resolveOn(NotebookStyleForKernel(cell.notebook(), kernel)) : found;
    }

private:
    Styles resolveOn(CellStyle* ofNotebook)
    {
        CellStyle* const below = styleBelow(ofNotebook);
        const auto together = [&](EvaluationContext* place) {
            return CombineCellStyles(place, below, cell.ownStyle(), nullptr, StyleCombination::OverlayValues,
                                     place != nullptr);
        };
        return {together(nullptr), drawnLarger(together(&context))};
    }
    // Where the window draws everything larger, that counts for what has a size of its own, too.
    CellStyle* drawnLarger(CellStyle* style) const
    {
        const double factor = GetFontExactMagnification(style->font);
        if (factor == 1 || !CellStyleSetsOption(cell.ownStyle(), CommandOrOption::Magnification))
            return style;
        return CellStyleWithFont(style,
                                 SetFontMagnification(style->font, style->font->magnification * factor));
    }
    CellStyle* styleBelow(CellStyle* ofNotebook)
    {
        CellStyle* const around = cell.isInline() && cell.inlinePlacement->style
                                      ? withoutSurroundings(cell.inlinePlacement->style)
                                      : ofNotebook;
        CellStyle* below = laidOver(around, cell.isNative ? nativeName() : "CellExpression", cell.isNative);
        if (!cell.isNative)
            below = groupedAs(below, laidOver(around, nativeName(), true));
        else if (cell.content)
            below = laidOver(below, cell.content->formatName());
        if (cell.isInline())
            below = amongCode(amongWords(laidOver(below, "InlineCell"), below), around);
        if (isEditedInline())
            below = laidOver(below, "InlineCellEditing");
        return below;
    }
    // Its groups keep a cell that shows as its expression.
    static CellStyle* groupedAs(CellStyle* style, CellStyle const* native)
    {
        constexpr auto rules = StyleOption::CellGroupingRules;
        return SetCellStyleOptionValue(style, rules, CellStyleOptionValue(native, rules));
    }
    // The style says how formulas slant. Words in a cell of their own go on as those around it.
    CellStyle* amongWords(CellStyle* style, CellStyle const* around) const
    {
        return cell.type == CellType::Typeset
                   ? style
                   : CellStyleWithFont(style, SetFontSlant(style->font, GetFontSlant(around->font)));
    }
    // Formulas are as large there as in an input of formulas.
    CellStyle* amongCode(CellStyle* style, CellStyle const* around) const
    {
        const bool isCode = !cell.inlinePlacement->box && GetCellStyleBool(around, StyleOption::Evaluatable);
        return isCode ? SetCellStyleInt(style, StyleOption::ScriptLevel, 0) : style;
    }
    bool isEditedInline() const
    {
        NotebookSelection const& selection = cell.notebook().selection;
        return cell.isInline() && selection.type == NotebookSelection::Content &&
               selection.anchorCell == &cell;
    }
    char const* nativeName() const
    {
        char const* const defined = StyleDefinedByCell(cell);
        return defined ? defined : cell.styleName;
    }

    // What a cell has around its content is not around those inside of it, and these are as wide as their
    // text.
    static CellStyle* withoutSurroundings(CellStyle* style)
    {
        using enum StyleOption;
        CellStyle const* const plain = GetBaseCellStyle();
        for (const StyleOption option :
             {CellFrame, CellSize, CellBaseline, CellFrameLabels, CellDingbat, TextAlignment})
            if (CellStyleOptionValue(style, option) != CellStyleOptionValue(plain, option))
                style = SetCellStyleOptionValue(style, option, CellStyleOptionValue(plain, option));
        return CellStyleWithNothingSet(style);
    }

    // What is resolved here is the cell's own style, which may have further names.
    CellStyle* laidOver(CellStyle* below, char const* name, bool isOwn = false)
    {
        NamedStyleRequest request{cell, name};
        request.withFurtherNames = isOwn;
        CellStyle* const named = name ? GetNamedCellStyle(request) : nullptr;
        return named ? CombineCellStyles(&context, below, named, nullptr, StyleCombination::BothValues, false)
                     : below;
    }

    Cell& cell;
    EvaluationContext context;
};

}

CellStyle* Cell::style() const
{
    if (styleStamp == notebook().stylesStamp())
        return resolved;
    styleStamp = notebook().stylesStamp();
    const NoLoopScope walk; // whoever asks may hold plain references
    auto& cell = const_cast<Cell&>(*this);
    const StyleLayers::Styles found = StyleLayers(cell).resolve();
    own = found.own;
    if (std::exchange(resolved, found.resolved) != found.resolved)
        cell.laidOutGeneration = 0;
    return resolved;
}

char const* EvaluatorOf(CellStyle const* style)
{
    static char const* const automatic = InternText("Automatic");
    static char const* const local = InternText("Local");
    static char const* const none = InternText("None");
    char const* const name = GetCellStyleString(style, StyleOption::Evaluator);
    return name == automatic ? local : name ? name : none;
}

bool IsForCalculator(Cell const& cell)
{
    return std::string_view(EvaluatorOf(cell.style())) == "Local";
}

void SetOwnCellStyle(Cell& cell, CellStyle* style)
{
    if (cell.ownStyle() == style)
        return;
    FinishConversion(cell);
    cell.setOwnStyle(style);
    CellChanged(cell, CellChange::Options);
}

// Hands the content over with all of it selected.
template <class Change>
static void changeContent(Cell& cell, Change change)
{
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    const std::unique_ptr<ContentSelection> all = content.makeSelection();
    if (!all || content.length() == 0)
        return;
    content.select(*all, 0, content.length());
    change(content, *all);
    CellChanged(cell);
}

void ApplyStyleToContent(Cell& cell, CellStyle* options)
{
    changeContent(cell, [options](CellContent& content, ContentSelection& all) {
        content.applyStyle(all, options, nullptr);
    });
}

void RemoveStylesFromCell(Cell& cell, CellStyle const* removed)
{
    SetOwnCellStyle(cell, CellStyleWithoutOptions(cell.ownStyle(), removed));
    changeContent(
        cell, [removed](CellContent& content, ContentSelection& all) { content.removeStyle(all, removed); });
}

void SetCellStyleName(Cell& cell, char const* name)
{
    if (cell.styleName == name)
        return;
    FinishConversion(cell);
    cell.styleName = name;
    CellChanged(cell, CellChange::Options);
    if (std::optional<CellForm> form = FormForStyle(cell))
        ExchangeForm(cell, *std::move(form));
}

CellStyle* CellStyleWithoutOptions(CellStyle* style, CellStyle const* removed)
{
    OptionRuleArray rules;
    GetCellStyleRules(removed, EverySetOption, rules);
    for (OptionRule const& rule : rules)
        style = MarkCellStyleOption(style, rule.command, false);
    return style;
}
