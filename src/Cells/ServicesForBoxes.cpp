#include "Cells/ServicesForBoxes.h"

#include "Boxes/CellBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FunctionInfo.h"
#include "Cells/BreakQuestion.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/PageWidths.h"
#include "Cells/Styled/TextExpressions.h"
#include "Cells/Typeset/SpokenControls.h"
#include "Controls/DynamicModuleBox.h"
#include "Export/ReferencedPages.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/ReadCell.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellCounters.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookVariables.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/NotebookStyles.h"
#include "Synaptor/LinkText.h"
#include "Text/ContentBackground.h"
#include "Text/Spelling/Spelling.h"

#include <algorithm>

namespace {

std::set<std::string>& tagsWithoutCell()
{
    static Everlasting<std::set<std::string>> only;
    return *only;
}

// What others have put there for words that are typed would be evaluated as the reader's own.
bool replacesWords(CellStyle const* style)
{
    constexpr StyleOption replacing[] = {StyleOption::InputAliases, StyleOption::InputAutoReplacements};
    return std::ranges::any_of(replacing, [&](StyleOption option) {
        return GetCellStyleExpr(style, option) != GetCellStyleExpr(GetGlobalCellStyle(), option);
    });
}

class CellAnswers final : public CellServices
{
    // Cells.
    bool isInline(Cell const* cell) const override { return cell && cell->isInline(); }
    Cell* parentCell(Cell const* cell) const override { return cell ? cell->parentCell : nullptr; }
    Box* boxOfInlineCell(Cell const* cell) const override
    {
        return cell && cell->isInline() ? cell->inlinePlacement->box : nullptr;
    }
    bool mayDeleteInlineCell(Box const& box) const override
    {
        CellBox const* const shown = AsCellBox(const_cast<Box*>(&box));
        return !shown || shown->embedded().isDeletable();
    }

    ExprRef cellExpression(Place const& place) const override
    {
        return place.cell ? ParseStringToExpr(WriteCellText(*place.cell)) : nullptr;
    }
    ExprRef notebookExpression(Place const& place) const override
    {
        return place.notebook ? ParseStringToExpr(WriteNotebookText(*place.notebook)) : nullptr;
    }

    // Styles.
    char const* cellStyleName(Place const& place) const override
    {
        return place.cell ? place.cell->styleName : nullptr;
    }
    CellStyle* environmentStyle(Place const& place) const override
    {
        return place.cell       ? place.cell->style()
               : place.notebook ? place.notebook->style()
                                : GetBaseCellStyle();
    }
    CellStyle* namedStyle(Place const& place, char const* name) const override
    {
        return GetNamedCellStyle({place, name});
    }
    // An option that one of them leaves alone is there as the next one has it.
    std::vector<CellStyle*> outerStyles(Place const& place) const override
    {
        std::vector<CellStyle*> styles;
        const bool isOfUser =
            place.notebook && (!replacesWords(environmentStyle(place)) || !IsFromElsewhere(*place.notebook));
        if (isOfUser) {
            CellStyle* const around = place.notebook->style();
            if (place.cell) {
                EvaluationContext context(place);
                styles = {place.cell->style(), CombineNamedStyle(context, around, place.cell->styleName)};
            }
            styles.push_back(around);
        }
        styles.push_back(GetGlobalCellStyle());
        styles.push_back(GetSessionCellStyle());
        return styles;
    }
    TypedColor background(Place const& place) const override
    {
        return ContentBackground(place.notebook ? place.notebook->style() : nullptr,
                                 place.cell ? place.cell->style() : nullptr);
    }
    bool isMisspelled(std::u16string_view word, CellStyle const* style) const override
    {
        return IsWordMisspelled(word, style);
    }
    int spellingGeneration(CellStyle const* style) const override { return SpellingListsGeneration(style); }

    // Layout.
    FixCoord formatWidth(Place const& place) const override
    {
        return place.cell ? ComputeCellFormatWidth(*place.cell) : UnboundedWidth;
    }
    Point mostPictureSize(Place const& place) const override
    {
        return place.cell ? MostPictureSize(*place.cell) : Point{UnboundedWidth, UnboundedWidth};
    }
    void markForLayout(Cell* cell) const override
    {
        if (cell)
            InvalidateCellLayout(*cell);
    }
    void contentEdited(Place const& place) const override
    {
        if (place.cell)
            CellChanged(*place.cell, CellChange::Content);
    }
    void valueShown(Place const& place) const override
    {
        if (place.cell)
            CellChanged(*place.cell, CellChange::Values);
    }

    bool agreesToBreak(Box const&) const override { return MayBreakStructure(); }

    // The window.
    void invalidateRect(Place const& place, Rect const& rect) const override
    {
        if (place.cell)
            place.cell->notebook().invalidate(*place.cell, rect);
    }
    Rect visibleContentRect(Place const& place) const override
    {
        return place.cell && !place.cell->isInline() && place.notebook && place.notebook->display
                   ? place.notebook->display->visibleRect(*place.cell)
                   : LargeRect;
    }

    WindowFrame windowFrame(Place const& place) const override
    {
        return place.notebook ? place.notebook->windowFrame() : WindowFrame::Normal;
    }

    // Values.
    Place referencedCell(Place const& from, CellReference const& reference) const override
    {
        constexpr std::string_view ownFile = "~~none";
        Place place = from;
        place.cell = nullptr;
        if (!from.notebook || !reference.tag)
            return place;
        const bool isOwn = !reference.file || reference.file == ownFile;
        Notebook* const notebook =
            isOwn ? from.notebook
                  : FindReferencedNotebook(*from.notebook, ToUTF8(DecodeLinkText(reference.file)));
        if (from.cell && isOwn)
            from.notebook->rememberCounterReader(*from.cell);
        else if (from.cell)
            RememberReferringCell(*from.cell);
        if (notebook)
            place = {notebook, FindTaggedCell(*notebook, reference.tag, reference.index), from.box};
        if (!place.cell)
            tagsWithoutCell().insert(ToUTF8(DecodeLinkText(reference.tag)));
        return place;
    }
    bool isNotebookVariable(EvaluationContext const& context, std::string_view name) const override
    {
        DynamicModuleBox* const module =
            context.notebook() ? context.notebook()->variables().module() : nullptr;
        if (module && module->hasVariableNamed(name))
            return true;
        FunctionInfo const* const symbol = GetEvaluationServices().functionInfo(context, name);
        const std::string_view own = symbol ? symbol->context : "";
        return own.starts_with("Notebook$$") || own.starts_with("Cell$$");
    }
    std::u16string spokenText(Box const& box) const override { return SpokenText(box); }
    Box* notebookModule(Place const& place) const override
    {
        return place.notebook ? place.notebook->variables().module() : nullptr;
    }
    ExprRef counterValue(EvaluationContext const& context, ExprObject const* name) const override
    {
        Cell *const cell = context.cell(), *const reader = Place::current().cell;
        const bool isInCopy = reader && reader->notebook().isCopy;
        if (!cell || !name->text())
            return isInCopy ? ExprRef() : ExprRef(Symbol::Failed);
        if (reader)
            reader->notebook().rememberCounterReader(*reader);
        const std::string_view counter = name->text();
        if (!IsPageCounter(counter) || !reader || IsOnPaper(cell->notebook()))
            return MakeIntegerExpr(CellCounterValue(*cell, counter));
        if (isInCopy && &reader->notebook() == &cell->notebook())
            return nullptr;
        const std::optional<int> page = PageOnPaper(*cell, counter, reader->notebook());
        return page ? MakeIntegerExpr(*page) : nullptr;
    }
};

// Boxes that are read outside of any notebook wait in one of their own, where nothing of them runs.
Notebook& notebookToReadFor()
{
    Notebook* const current = Place::current().notebook;
    static Everlasting<LiveOwner<Notebook>> only;
    LiveOwner<Notebook>& waiting = *only;
    if (!current && !waiting) {
        waiting = LiveOwner<Notebook>::make();
        waiting->origin = ContentOrigin::ofDocumentation({});
    }
    return current ? *current : *waiting;
}

std::unique_ptr<EmbeddedCell> readInlineCell(SYLink* link)
{
    CellOwner cell = ReadCellFromExpression(link, notebookToReadFor());
    return cell ? MakeEmbeddedCell(std::move(cell)) : nullptr;
}

}

CellStyle* OptionsInCells::styleInForce(EvaluationData& data, ExprObject const* object) const
{
    CellStyle* const here = OptionObjects::styleInForce(data, object);
    EvaluationContext const* const context = data.context;
    if (object || !context)
        return here;
    if (context->notebook())
        RegisterDependency(data, &context->notebook()->optionTrigger);
    CellStyle* const inCell = !context->resolvedStyle && context->cell() ? context->cell()->style() : nullptr;
    return inCell ? inCell : here;
}

void ConnectBoxesToCells()
{
    static Everlasting<CellAnswers> cellAnswers;
    SetCellServices(&*cellAnswers);
    SetEmbeddedCellReader(readInlineCell);
    static Everlasting<OptionsInCells> optionsInCells;
    SetOptionObjects(&*optionsInCells);
    ConnectTextsToCells();
}

std::set<std::string> const& TagsWithoutCell()
{
    return tagsWithoutCell();
}

void ForgetTagsWithoutCell()
{
    tagsWithoutCell().clear();
}
