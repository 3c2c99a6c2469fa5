#include "Cells/CellStyles.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EditCell.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/StyleDataContent.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NoLoopScope.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"

#include <utility>

namespace {

class StyleLayers
{
public:
    explicit StyleLayers(cellRecord& cell) : cell(cell), context(cell) {}

    struct Styles
    {
        sCellStyle *own, *resolved;
    };
    // The cell's own values stay as they were written, those that follow others or change included.
    Styles resolve()
    {
        const Styles found = resolveOn(cell.notebook().style());
        char const* const kernel = GetCellStyleString(found.resolved, CellStyleCommand::Evaluator);
        const bool hasOther =
            kernel && !cell.isInline() &&
            kernel != GetCellStyleString(cell.notebook().style(), CellStyleCommand::Evaluator);
        return hasOther ? resolveOn(NotebookStyleForKernel(cell.notebook(), kernel)) : found;
    }

private:
    Styles resolveOn(sCellStyle* ofNotebook)
    {
        sCellStyle* const below = styleBelow(ofNotebook);
        const auto together = [&](EvaluationContext* place) {
            return CombineCellStyles(place, below, cell.ownStyle(), nullptr, StyleCombination::OverlayValues,
                                     place != nullptr);
        };
        return {together(nullptr), drawnLarger(together(&context))};
    }
    // Where the window draws everything larger, that counts for what has a size of its own, too.
    sCellStyle* drawnLarger(sCellStyle* style) const
    {
        const double factor = GetNoteFontExactMagnification(style->font);
        if (factor == 1 || !CellStyleSetsOption(cell.ownStyle(), NMenuCommand::Magnification))
            return style;
        return CellStyleWithNoteFont(
            style, SetNoteFontMagnification(style->font, style->font->magnification * factor));
    }
    sCellStyle* styleBelow(sCellStyle* ofNotebook)
    {
        sCellStyle* const around = cell.isInline() && cell.inlineHost->style
                                       ? withoutSurroundings(cell.inlineHost->style)
                                       : ofNotebook;
        sCellStyle* below = laidOver(around, cell.isNative ? nativeName() : "CellExpression", cell.isNative);
        if (!cell.isNative)
            below = groupedAs(below, laidOver(around, nativeName(), true));
        else if (cell.content)
            below = laidOver(below, cell.content->formatName());
        if (cell.isInline())
            below = amongCode(laidOver(below, "InlineCell"), around);
        if (isEditedInline())
            below = laidOver(below, "InlineCellEditing");
        return below;
    }
    // Its groups keep a cell that shows as its expression.
    static sCellStyle* groupedAs(sCellStyle* style, sCellStyle const* native)
    {
        constexpr auto rules = CellStyleCommand::CellGroupingRules;
        return SetCellStyleOptionValue(style, rules, OptionValueRead(native, rules));
    }
    // Formulas are as large there as in an input of formulas.
    sCellStyle* amongCode(sCellStyle* style, sCellStyle const* around) const
    {
        const bool isCode = !cell.inlineHost->box && GetCellStyleBool(around, CellStyleCommand::Evaluatable);
        return isCode ? SetCellStyleInt(style, CellStyleCommand::ScriptLevel, 0) : style;
    }
    bool isEditedInline() const
    {
        NoteSelection const& selection = cell.notebook().selection;
        return cell.isInline() && selection.type == NoteSelection::Content && selection.theCell == &cell;
    }
    char const* nativeName() const
    {
        char const* const defined = StyleDefinedByCell(cell);
        return defined ? defined : cell.styleName;
    }

    // What a cell has around its content is not around those inside of it, and these are as wide as their
    // text.
    static sCellStyle* withoutSurroundings(sCellStyle* style)
    {
        using enum CellStyleCommand;
        sCellStyle const* const plain = GetBaseCellStyle();
        for (const CellStyleCommand option :
             {CellFrame, CellSize, CellBaseline, CellFrameLabels, CellDingbat, TextAlignment})
            if (OptionValueRead(style, option) != OptionValueRead(plain, option))
                style = SetCellStyleOptionValue(style, option, OptionValueRead(plain, option));
        return CellStyleWithoutValues(style);
    }

    // What is resolved here is the cell's own style, which may have further names.
    sCellStyle* laidOver(sCellStyle* below, char const* name, bool isOwn = false)
    {
        NamedStyleRequest request{cell, name};
        request.withFurtherNames = isOwn;
        sCellStyle* const named = name ? GetNamedCellStyle(request) : nullptr;
        return named ? CombineCellStyles(&context, below, named, nullptr, StyleCombination::BothValues, false)
                     : below;
    }

    cellRecord& cell;
    EvaluationContext context;
};

}

sCellStyle* cellRecord::style() const
{
    if (styleStamp == notebook().stylesStamp())
        return resolved;
    styleStamp = notebook().stylesStamp();
    const NoLoopScope walk; // whoever asks may hold plain references
    auto& cell = const_cast<cellRecord&>(*this);
    const StyleLayers::Styles found = StyleLayers(cell).resolve();
    own = found.own;
    if (std::exchange(resolved, found.resolved) != found.resolved)
        cell.laidOutGeneration = 0;
    return resolved;
}

char const* EvaluatorOf(sCellStyle const* style)
{
    static char const* const automatic = InternCString("Automatic");
    static char const* const local = InternCString("Local");
    static char const* const none = InternCString("None");
    char const* const name = GetCellStyleString(style, CellStyleCommand::Evaluator);
    return name == automatic ? local : name ? name : none;
}

bool IsForCalculator(cellRecord const& cell)
{
    return std::string_view(EvaluatorOf(cell.style())) == "Local";
}

void SetOwnCellStyle(cellRecord& cell, sCellStyle* style)
{
    if (cell.ownStyle() == style)
        return;
    SettleForm(cell);
    cell.setOwnStyle(style);
    CellChanged(cell, CellChange::Options);
}

// Hands the content over with all of it selected.
template <class Change>
static void changeContent(cellRecord& cell, Change change)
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

void ApplyStyleToContent(cellRecord& cell, sCellStyle* options)
{
    changeContent(cell, [options](CellContent& content, ContentSelection& all) {
        content.applyStyle(all, options, nullptr);
    });
}

void RemoveStylesFromCell(cellRecord& cell, sCellStyle const* removed)
{
    SetOwnCellStyle(cell, CellStyleWithoutOptions(cell.ownStyle(), removed));
    changeContent(
        cell, [removed](CellContent& content, ContentSelection& all) { content.removeStyle(all, removed); });
}

void SetCellStyleName(cellRecord& cell, char const* name)
{
    if (cell.styleName == name)
        return;
    SettleForm(cell);
    cell.styleName = name;
    CellChanged(cell, CellChange::Options);
    if (std::optional<CellForm> form = FormForStyle(cell))
        ExchangeForm(cell, *std::move(form));
}

sCellStyle* CellStyleWithoutOptions(sCellStyle* style, sCellStyle const* removed)
{
    NoteCommandDataArray rules;
    GetCellStyleOptionFullForm(removed, EverySetOption, rules);
    for (NoteCommandData const& rule : rules)
        style = SetCellStyleFlag(style, rule.command, false);
    return style;
}
