#include "Kernels/Packets/DocumentParts.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/SelectionProtection.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>

namespace {

// What is selected there, when it is one thing.
DocumentPart selectedPart(Notebook& notebook)
{
    NotebookSelection& selection = notebook.selection;
    if (selection.type == NotebookSelection::AtCell && !selection.isGap())
        return {false, &notebook, selection.anchorCell};
    Selection* const boxes = SelectionInBoxes(selection);
    Box* const selected = boxes ? boxes->selectedBox() : nullptr;
    return selected ? DocumentPart{false, &notebook, selection.anchorCell, selected} : DocumentPart();
}

Box* shownBoxOf(Cell& cell)
{
    const CellScope scope(cell);
    return BoxShownContent(scope.shown().boxTree());
}

std::vector<Notebook*> openNotebooks()
{
    std::vector<Notebook*> notebooks;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        notebooks.push_back(window->notebook());
    Notebook* const messages = FindMessagesNotebook();
    if (messages && std::ranges::find(notebooks, messages) == notebooks.end())
        notebooks.push_back(messages);
    return notebooks;
}

Box* findBoxOfType(Box& root, BoxTypeNumber type)
{
    return FindInTree(&root, [=](Box const& box) { return box.is(type); });
}

BoxType const* typeNamed(ExprObject const& name)
{
    return name.isSymbolOrString() ? FindBoxType(WithoutFrontEndContext(name.text()), BoxContext::Any)
                                   : nullptr;
}

// Out of the box, the cell, its groups and the cells around it, and the notebook.
DocumentPart around(DocumentPart const& part)
{
    if (part.box) {
        Box* parent = part.box->parent;
        while (parent && (parent->is(BoxTypeNumber::BoxDataBox) || parent->is(BoxTypeNumber::LineWrapBox)))
            parent = parent->parent;
        return {false, part.notebook, part.cell, parent};
    }
    if (part.cell)
        return {false, part.notebook, part.cell->parentCell};
    return {part.notebook != nullptr};
}

template <class T>
T* beside(std::vector<T*> const& all, T const* one, int step)
{
    const std::ptrdiff_t place = std::ranges::find(all, one) - all.begin() + step;
    return place >= 0 && place < std::ssize(all) ? all[std::size_t(place)] : nullptr;
}

}

DocumentPart TakeDocumentPart(PacketCall& call)
{
    const ExprRef reference = call.argument();
    if (NumberedObject const* const object = FindReferredObject(reference.get()))
        return {false, object->notebook(), object->cell(), object->box};
    const FoundNotebook found = FindNotebookOf(reference.get(), call, {.allowsProgram = true});
    DocumentPart part;
    if (found.isSelection && found.notebook)
        part = selectedPart(*found.notebook);
    else
        part = {found.kind == FoundNotebook::Program, found.notebook.get()};
    if (!part)
        throw NothingThere();
    return part;
}

ExprRef DocumentPartReference(DocumentPart const& part)
{
    if (part.isProgram)
        return MakeFunctionExpr("FrontEndObject", MakeSymbolExpr("$ParentLink"));
    if (!part.cell)
        return NotebookReference(part.notebook);
    return ObjectReference(NumberedObjectAt({part.notebook, part.cell, BoxShownContent(part.box)}));
}

std::vector<DocumentPart> ChildrenOf(DocumentPart const& part)
{
    std::vector<DocumentPart> children;
    if (part.box) {
        for (BoxSlot const& child : part.box->children())
            if (child)
                children.push_back({false, part.notebook, part.cell, child.get()});
    } else if (part.cell) {
        if (Box* const box = shownBoxOf(*part.cell))
            children.push_back({false, part.notebook, part.cell, box});
    } else if (part.notebook) {
        for (Cell& cell : part.notebook->cells)
            children.push_back({false, part.notebook, &cell});
    } else if (part.isProgram) {
        for (Notebook* const notebook : openNotebooks())
            children.push_back({false, notebook});
    }
    return children;
}

DocumentPart ChildOf(DocumentPart const& part, ExprObject const& which)
{
    if (BoxType const* const type = typeNamed(which)) {
        Box* const found = part.box ? findBoxOfType(*part.box, type->number) : nullptr;
        return found ? DocumentPart{false, part.notebook, part.cell, found} : DocumentPart();
    }
    if (!which.isMachineInteger())
        return {};
    const int place = which.integerValue();
    if (part.notebook && !part.cell) {
        CellList const& cells = part.notebook->cells;
        Cell* const cell = cells.at(place > 0 ? place - 1 : cells.size() + place);
        return cell ? DocumentPart{false, part.notebook, cell} : DocumentPart();
    }
    const std::vector<DocumentPart> children = ChildrenOf(part);
    const std::size_t index = place > 0 ? std::size_t(place - 1) : children.size() + std::size_t(place);
    return place != 0 && index < children.size() ? children[index] : DocumentPart();
}

DocumentPart ParentOf(DocumentPart const& part, ExprObject const& which)
{
    if (BoxType const* const type = typeNamed(which)) {
        DocumentPart found = part;
        while (found.box && &found.box->type() != type)
            found = around(found);
        return found.box ? found : DocumentPart();
    }
    if (!which.isMachineInteger() || which.integerValue() < 0)
        return {};
    DocumentPart found = part;
    for (int steps = which.integerValue(); steps > 0 && found; --steps)
        found = around(found);
    return found;
}

DocumentPart SiblingOf(DocumentPart const& part, int step)
{
    if (part.box && part.box->parent) {
        const int place = part.box->parent->childIndex(part.box) + step;
        const std::span<BoxSlot> boxes = part.box->parent->children();
        const bool isThere = place >= 0 && place < int(boxes.size());
        return isThere ? DocumentPart{false, part.notebook, part.cell, boxes[std::size_t(place)].get()}
                       : DocumentPart();
    }
    if (part.box || part.isProgram)
        return {};
    if (part.cell) {
        Cell* const cell = step > 0 ? part.cell->node().next : part.cell->node().previous;
        return cell ? DocumentPart{false, part.notebook, cell} : DocumentPart();
    }
    return {false, beside(openNotebooks(), part.notebook, step)};
}

void SelectDocumentPart(DocumentPart const& part)
{
    if (!part.notebook)
        return;
    if (DesktopWindow* const window = part.notebook->window())
        window->select();
    if (!part.cell)
        return DeselectAll(*part.notebook);
    OpenGroupsHidingCell(OutermostCell(*part.cell));
    if (!part.box)
        return SelectBracket(*part.notebook, *part.cell);
    const int start = part.box->characterOffsetInAncestor();
    SelectContent(*part.notebook, *part.cell, start, start + part.box->characterCount);
}

// Changes the box as if it were selected. The user's own selection stays.
static bool editBoxInCell(DocumentPart const& part,
                          std::function<bool(CellContent&, ContentSelection&)> const& change)
{
    Notebook& notebook = *part.notebook;
    const LiveRef<Cell> cell = *part.cell;
    const int number = ObjectNumberOf(*part.box);
    const RememberedSelection users = RememberSelection(notebook);
    LayoutCell(*cell);
    const int start = part.box->characterOffsetInAncestor();
    int end = start + part.box->characterCount;
    SelectContent(notebook, *cell, start, end);
    const ProtectionOverride written;
    const bool isChanged =
        EditCell(cell, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
            const int lengthBefore = content.length();
            const bool isDone = change(content, selection);
            end += content.length() - lengthBefore;
            return isDone;
        });
    if (isChanged && number) {
        const CellScope scope(*cell);
        BoxDataBox* const root = scope.shown().boxTree();
        Box* const there = root ? SelectedBoxForRange(*root, start, end) : nullptr;
        // Where nothing stands any more, the neighbour must not be taken for it.
        if (there && there->characterOffsetInAncestor() >= start)
            ReplaceNumberedObject(number, Place(*cell).at(*there));
        else
            ForgetNumberedObject(number);
    }
    RestoreSelection(notebook, users);
    return isChanged;
}

// Where nothing is put, a placeholder keeps the place to be written again.
bool ReplaceBoxInCell(DocumentPart const& part, BoxSlot replacement)
{
    if (replacement->characterCount == 0 || BoxIsInsertedToken(replacement.get()))
        replacement = MakePlaceholderToken();
    return editBoxInCell(part, [&](CellContent& content, ContentSelection& selection) {
        return content.insertBoxes(selection, std::move(replacement));
    });
}

bool RestyleBoxInCell(DocumentPart const& part, CellStyle* options)
{
    return editBoxInCell(part, [&](CellContent& content, ContentSelection& selection) {
        return content.applyStyle(selection, options, nullptr);
    });
}

bool ReplaceCellInNotebook(Cell& old, Cell const& replacement)
{
    Notebook& notebook = old.notebook();
    const int number = NumberedObjectAt(old)->number;
    CellOwner copy = DuplicateUnchanged(replacement, notebook);
    Cell& cell = *copy;
    if (old.isLinked()) {
        CellListEdit(notebook, CellListEdit::Undo::None).replace(old, std::move(copy));
    } else if (old.isInline() && old.inlinePlacement->box && old.parentCell) {
        if (!ReplaceBoxInCell({false, &notebook, old.parentCell, old.inlinePlacement->box},
                              std::make_unique<CellBox>(MakeEmbeddedCell(std::move(copy)))))
            return false;
    } else
        return false;
    ReplaceNumberedObject(number, cell);
    return true;
}
