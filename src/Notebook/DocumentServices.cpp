// What boxes, options and styles ask of the document.
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/FileCommands.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NString.h"
#include "Notebook/CellCounters.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/NotebookStyles.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Styles/StyleRules.h"
#include "Text/FormatBackground.h"
#include "Text/Spelling/Spelling.h"

#include <fstream>
#include <sstream>

namespace {

class DocumentServices final : public CellServices
{
    bool isInline(cellRecord const* cell) const override { return cell && cell->isInline(); }
    cellRecord* parentCell(cellRecord const* cell) const override
    {
        return cell ? cell->parentCell : nullptr;
    }
    char const* cellStyleName(NotebookEnvStruct const& env) const override
    {
        return env.cell ? env.cell->styleName : nullptr;
    }
    sCellStyle* environmentStyle(NotebookEnvStruct const& env) const override
    {
        return env.cell       ? env.cell->effectiveStyle
               : env.notebook ? env.notebook->resolvedStyle()
                              : GetBaseCellStyle();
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
    TypedColor background(NotebookEnvStruct const& env) const override
    {
        return FormatBackgroundColor(env.notebook ? env.notebook->resolvedStyle() : nullptr,
                                     env.cell ? env.cell->effectiveStyle : nullptr);
    }
    bool isMisspelled(std::u16string_view word, sCellStyle const* style) const override
    {
        return IsWordMisspelled(word, style);
    }
    int spellingGeneration(sCellStyle const* style) const override { return SpellingListsGeneration(style); }
    FixCoord formatWidth(NotebookEnvStruct const& env) const override
    {
        return env.cell ? ComputeCellFormatWidth(*env.cell) : UnboundedWidth;
    }
    void markForLayout(cellRecord* cell) const override
    {
        if (cell)
            CellChanged(*cell, CellChange::Layout);
    }
    void requestFormat(cellRecord* cell) const override { markForLayout(cell); }
    void invalidateCellLayout(NotebookEnvStruct const& env) const override { markForLayout(env.cell); }
    void flagChangedHeight(NotebookEnvStruct const& env) const override { markForLayout(env.cell); }
    void invalidateRect(NotebookEnvStruct const& env, NRect const& rect) const override
    {
        if (env.cell)
            env.cell->notebook().invalidate(*env.cell, rect);
    }
    NRect visibleContentRect(NotebookEnvStruct const& env) const override
    {
        return env.cell && env.notebook && env.notebook->display
                   ? env.notebook->display->visibleRect(*env.cell)
                   : LargeNRect;
    }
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

class DocumentContexts final : public ContextOwner
{
    Kernel* kernelFor(MacWindow*, Notebook*, cellRecord* cell, Box const*) const override
    {
        return cell ? GetEvaluationServices().kernelForCell(*cell) : nullptr;
    }
};

class DocumentStyles final : public StyledNotebooks
{
public:
    StyleSheet* styleSheet(MacWindow*, Notebook* notebook) const override
    {
        return notebook ? notebook->styleSheet() : nullptr;
    }
    char const* styleEnvironment(MacWindow*, Notebook* notebook) const override
    {
        return notebook ? notebook->styleEnvironment() : nullptr;
    }
    sCellStyle* notebookStyle(MacWindow*, Notebook* notebook) const override
    {
        return notebook ? notebook->resolvedStyle() : nullptr;
    }

    SheetStyles const named{*this};
};

class SheetFiles final : public StyleSheetLoader
{
    StyleSheet* load(std::string const& path) const override
    {
        std::ostringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        const ExprRef notebook = ParseStringToExpr(text.str(), TextEncoding::Bytes, UnparsedAsNull);
        if (!notebook)
            return nullptr;
        sheets.push_back(std::make_unique<StyleSheet>(path));
        sheets.back()->setDefinitions(ReadStyleDefinitions(notebook.get()));
        return sheets.back().get();
    }

    mutable std::vector<std::unique_ptr<StyleSheet>> sheets;
};

class DocumentProperties final : public PropertyReceiver
{
    void setCellProperty(MacWindow*, Notebook*, cellRecord* cell, NMenuCommand property,
                         ExprObject const* value) const override;
    void setNotebookProperty(MacWindow*, Notebook* notebook, NMenuCommand property,
                             ExprObject const* value) const override
    {
        if (property == NMenuCommand::StyleDefinitions)
            notebook->setStyleDefinitions(value);
    }
};

std::vector<std::string> tagsOf(ExprObject const& value)
{
    std::vector<std::string> tags;
    if (char const* const only = value.text())
        tags.push_back(only);
    for (int i = 1; value.isList() && i <= value.length(); ++i)
        if (char const* const tag = value.text(i))
            tags.push_back(tag);
    return tags;
}

void DocumentProperties::setCellProperty(MacWindow*, Notebook*, cellRecord* cell, NMenuCommand property,
                                         ExprObject const* value) const
{
    switch (property) {
    case NMenuCommand::CellLabel:
        cell->label = value->isString() ? ExprToNoteString(value).view() : std::u16string_view();
        break;
    case NMenuCommand::CellTags:
        cell->tags = tagsOf(*value);
        break;
    case NMenuCommand::CellID:
        cell->cellID = value->integerValue();
        break;
    default:
        break;
    }
}

}

void InitDocuments()
{
    SetCellServices(&Everlasting<DocumentServices>());
    SetContextOwner(&Everlasting<DocumentContexts>());
    SetNamedStyles(&Everlasting<DocumentStyles>().named);
    SetStyleSheetLoader(&Everlasting<SheetFiles>());
    SetPropertyReceiver(&Everlasting<DocumentProperties>());
    InitNotebookCommands();
    InitFileCommands();
}
