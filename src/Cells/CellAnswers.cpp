#include "Cells/CellAnswers.h"

#include "Boxes/CellBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FunctionInfo.h"
#include "Cells/BreakQuestion.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextExpressions.h"
#include "Controls/DynamicModuleBox.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellCounters.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookVariables.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/NotebookStyles.h"
#include "Text/FormatBackground.h"
#include "Text/Spelling/Spelling.h"

namespace {

class CellAnswers final : public CellServices
{
    // Cells.
    bool isInline(cellRecord const* cell) const override { return cell && cell->isInline(); }
    cellRecord* parentCell(cellRecord const* cell) const override
    {
        return cell ? cell->parentCell : nullptr;
    }
    Box* boxOfInlineCell(cellRecord const* cell) const override
    {
        return cell && cell->isInline() ? cell->inlineHost->box : nullptr;
    }
    bool mayDeleteInlineCell(Box const& box) const override
    {
        CellBox const* const shown = AsCellBox(const_cast<Box*>(&box));
        return !shown || shown->embedded().isDeletable();
    }

    ExprRef cellExpression(NotebookEnvStruct const& env) const override
    {
        return env.cell ? ParseStringToExpr(WriteCellText(*env.cell)) : nullptr;
    }
    ExprRef notebookExpression(NotebookEnvStruct const& env) const override
    {
        return env.notebook ? ParseStringToExpr(WriteNotebookText(*env.notebook)) : nullptr;
    }

    // Styles.
    char const* cellStyleName(NotebookEnvStruct const& env) const override
    {
        return env.cell ? env.cell->styleName : nullptr;
    }
    sCellStyle* environmentStyle(NotebookEnvStruct const& env) const override
    {
        return env.cell ? env.cell->style() : env.notebook ? env.notebook->style() : GetBaseCellStyle();
    }
    sCellStyle* namedStyle(char const* name) const override
    {
        NamedStyleRequest request;
        if (CurrentNotebookEnv) {
            request.notebook = CurrentNotebookEnv->notebook;
            request.cell = CurrentNotebookEnv->cell;
        }
        request.name = name;
        return GetNamedCellStyle(request);
    }
    // An option that one of them leaves alone is there as the next one has it.
    std::vector<sCellStyle*> outerStyles(NotebookEnvStruct const* env) const override
    {
        std::vector<sCellStyle*> styles;
        if (env && env->notebook) {
            sCellStyle* const around = env->notebook->style();
            if (env->cell) {
                EvaluationContext context(env->notebook, env->cell);
                styles = {env->cell->style(), CombineNamedStyle(context, around, env->cell->styleName)};
            }
            styles.push_back(around);
        }
        styles.push_back(GetGlobalCellStyle());
        styles.push_back(GetSessionCellStyle());
        return styles;
    }
    TypedColor background(NotebookEnvStruct const& env) const override
    {
        return FormatBackgroundColor(env.notebook ? env.notebook->style() : nullptr,
                                     env.cell ? env.cell->style() : nullptr);
    }
    bool isMisspelled(std::u16string_view word, sCellStyle const* style) const override
    {
        return IsWordMisspelled(word, style);
    }
    int spellingGeneration(sCellStyle const* style) const override { return SpellingListsGeneration(style); }

    // Layout.
    FixCoord formatWidth(NotebookEnvStruct const& env) const override
    {
        return env.cell ? ComputeCellFormatWidth(*env.cell) : UnboundedWidth;
    }
    void markForLayout(cellRecord* cell) const override
    {
        if (cell)
            InvalidateCellLayout(*cell);
    }
    void contentEdited(NotebookEnvStruct const& env) const override
    {
        if (env.cell)
            CellChanged(*env.cell, CellChange::Content);
    }
    void valueShown(NotebookEnvStruct const& env) const override
    {
        if (env.cell)
            CellChanged(*env.cell, CellChange::Values);
    }

    bool agreesToBreak(Box const&) const override { return MayBreakStructure(); }

    // The window.
    void invalidateRect(NotebookEnvStruct const& env, NRect const& rect) const override
    {
        if (env.cell)
            env.cell->notebook().invalidate(*env.cell, rect);
    }
    NRect visibleContentRect(NotebookEnvStruct const& env) const override
    {
        return env.cell && !env.cell->isInline() && env.notebook && env.notebook->display
                   ? env.notebook->display->visibleRect(*env.cell)
                   : LargeNRect;
    }

    int windowFrame(NotebookEnvStruct const& env) const override
    {
        constexpr int normal = 1;
        return env.notebook ? env.notebook->windowFrame() : normal;
    }

    // Values.
    NotebookEnvStruct referencedCell(NotebookEnvStruct const& from,
                                     CellReference const& reference) const override
    {
        constexpr std::string_view ownFile = "~~none";
        NotebookEnvStruct place = from;
        const bool isOwn = !reference.file || reference.file == ownFile;
        place.cell = isOwn && from.notebook && reference.tag
                         ? FindTaggedCell(*from.notebook, reference.tag, reference.index)
                         : nullptr;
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
    Box* notebookModule(NotebookEnvStruct const& env) const override
    {
        return env.notebook ? env.notebook->variables().module() : nullptr;
    }
    ExprRef counterValue(EvaluationContext const& context, ExprObject const* name) const override
    {
        cellRecord* const cell = context.cell();
        if (!cell || !name->text())
            return nullptr;
        if (CurrentNotebookEnv && CurrentNotebookEnv->cell)
            CurrentNotebookEnv->notebook->rememberCounterReader(*CurrentNotebookEnv->cell);
        return MakeIntegerExpr(CellCounterValue(*cell, name->text()));
    }
};

// Boxes that are read outside of any notebook wait in one of their own.
Notebook& notebookToReadFor()
{
    Notebook* const current = CurrentNotebookEnv ? CurrentNotebookEnv->notebook : nullptr;
    static Everlasting<LiveOwner<Notebook>> only;
    LiveOwner<Notebook>& waiting = *only;
    if (!current && !waiting)
        waiting = LiveOwner<Notebook>::make();
    return current ? *current : *waiting;
}

std::unique_ptr<EmbeddedCell> readInlineCell(SYLink* link)
{
    CellHandle cell = ReadCellFromExpression(link, notebookToReadFor());
    return cell ? MakeEmbeddedCell(std::move(cell)) : nullptr;
}

}

void ConnectBoxesToCells()
{
    static Everlasting<CellAnswers> cellAnswers;
    SetCellServices(&*cellAnswers);
    SetEmbeddedCellReader(readInlineCell);
    ConnectTextsToCells();
}
