#include "Kernels/Dynamic/OptionObjects.h"

#include "Boxes/Box.h"
#include "Cells/InlineCell.h"
#include "Cells/ServicesForBoxes.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Packets/DocumentParts.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketOrigin.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandTable.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <vector>

namespace {

CellStyle* changed(CellStyle* style, std::span<ExprObject const* const> rules, Notebook* notebook,
                   bool removes)
{
    CellStyle* const result = ReadCellStyleFromExprs(rules, style, {.place = notebook, .remove = removes});
    return result ? result : style;
}

// Dynamic content means its own place by these names.
OptionObject objectInContext(ExprObject const* reference, EvaluationContext const& context)
{
    if (!reference->isAtom() && reference->length() == 0 && reference->head()->isSymbol()) {
        const std::string_view name = WithoutFrontEndContext(reference->head()->text());
        if (name == "EvaluationCell" && context.cell())
            return OptionObject{{FoundNotebook::Document, context.notebook()}, context.cell()};
        if ((name == "EvaluationNotebook" || name == "ButtonNotebook") && context.notebook())
            return OptionObject{{FoundNotebook::Document, context.notebook()}};
    }
    return FindOptionObject(reference, {});
}

// The box may have gone.
bool touches(Box const* box, Selection const& selection)
{
    for (Box const* around = selection.enclosingBox(); around; around = around->parent)
        if (around == box)
            return true;
    return false;
}

class ObjectsOfDocuments final : public OptionsInCells
{
    CellStyle* styleInForce(EvaluationData& data, ExprObject const* reference) const override
    {
        CellStyle* const here = OptionsInCells::styleInForce(data, reference);
        if (!reference || !data.context)
            return here;
        const OptionObject object = objectInContext(reference, *data.context);
        if (object && object.found.notebook)
            RegisterDependency(data, &object.found.notebook->optionTrigger);
        return object ? object.fullStyle() : nullptr;
    }
    bool setOption(EvaluationData& data, ExprObject const* reference, CommandOrOption option,
                   ExprObject const* value) const override
    {
        if (!data.context)
            return false;
        const ExprRef here = MakeFunctionExpr("EvaluationCell");
        const OptionObject object = objectInContext(reference ? reference : here.get(), *data.context);
        if (!object)
            return false;
        if (!object.cell && object.found.notebook) {
            SetOptionInScope(*object.found.notebook, OptionScope::NotebookDefault, option, value);
            return true;
        }
        const ExprRef rule = MakeRuleExpr(MakeSymbolExpr(CommandName(option)), value);
        ExprObject const* const rules[] = {rule.get()};
        object.change(rules, false);
        return true;
    }
    bool isSelectionOver(DocumentObject const& object) const override
    {
        Notebook* const notebook = object.notebook;
        if (!notebook)
            return false;
        NotebookSelection const& selection = notebook->selection;
        if (object.box) {
            auto const* const boxes = dynamic_cast<BoxSelection const*>(selection.content.get());
            return boxes && touches(object.box, boxes->boxes);
        }
        if (!object.cell)
            return WindowNotebook(GetFrontDocumentWindow()) == notebook;
        for (Cell const* cell = selection.anchorCell; cell; cell = cell->parentCell)
            if (cell == object.cell)
                return true;
        const std::vector<Cell*> selected = SelectedCells(*notebook);
        return std::ranges::find(selected, object.cell) != selected.end();
    }
};

}

CellStyle* OptionObject::ownStyle() const
{
    if (cell)
        return cell->ownStyle();
    if (found.kind == FoundNotebook::Document)
        return found.notebook->ownStyle();
    return found.kind == FoundNotebook::Session ? GetSessionCellStyle() : GetGlobalCellStyle();
}

CellStyle* OptionObject::fullStyle() const
{
    if (cell) {
        return cell->style();
    }
    return found.kind == FoundNotebook::Document ? found.notebook->style() : ownStyle();
}

void OptionObject::change(std::span<ExprObject const* const> rules, bool removes) const
{
    NumberedObject const* const object = boxNumber ? FindNumberedObject(boxNumber) : nullptr;
    if (boxNumber) {
        // What the box does not take itself goes into a style around it.
        CellStyle* const none = CellStyleWithNothingSet(GetBaseCellStyle());
        if (object && object->box && cell && !removes)
            RestyleBoxInCell({false, &cell->notebook(), cell.get(), object->box},
                             changed(none, rules, &cell->notebook(), false));
    } else if (cell)
        CellListEdit(cell->notebook())
            .setStyle(*cell, cell->styleName, changed(cell->ownStyle(), rules, &cell->notebook(), removes));
    else if (found.kind == FoundNotebook::Program)
        ApplyGlobalOptionChanges(changed(GetGlobalCellStyle(), rules, nullptr, removes));
    else if (found.kind == FoundNotebook::Session)
        SetSessionCellStyle(changed(GetSessionCellStyle(), rules, nullptr, removes));
}

OptionObject FindOptionObject(ExprObject const* reference, PacketOrigin const& origin)
{
    if (NumberedObject const* const object = FindReferredObject(reference);
        object && object->box && object->cell())
        return {{FoundNotebook::Document, object->cell()->notebook()}, *object->cell(), object->number};
    if (Cell* const cell = FindReferredCell(reference))
        return OptionObject{{FoundNotebook::Document, cell->notebook()}, cell};
    const FoundNotebook found = FindNotebookOf(reference, origin, {.allowsProgram = true});
    Cell* const selected = found.isSelection ? FirstSelectedCell(*found.notebook) : nullptr;
    if (found.kind == FoundNotebook::Nothing || (found.isSelection && !selected))
        return {};
    return OptionObject{found, selected};
}

void ConnectOptionObjects()
{
    static Everlasting<ObjectsOfDocuments> objectsOfDocuments;
    SetOptionObjects(&*objectsOfDocuments);
}
