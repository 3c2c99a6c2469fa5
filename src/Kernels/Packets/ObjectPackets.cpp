// Kernels walk through notebooks, cells and boxes by references, and read and replace what these name.
#include "Boxes/Box.h"
#include "Boxes/BoxExpressions.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ShowSelection.h"
#include "Kernels/Queue/OldOutput.h"
#include "Options/EvaluationContext.h"

namespace {

// Values that the program knows, and options.

ExprRef evaluate(PacketCall& call)
{
    const ExprRef asked = call.argument();
    const bool isTracked = !call.hasArgument() || call.nextArgument()->text() == nullptr ||
                           std::string_view(call.nextArgument()->text()) != "False";
    const ExprRef expression = asked->isSymbolOrString() ? MakeFunctionExpr("FrontEndValue", asked) : asked;
    const TaskPlace place = call.place();
    EvaluationContext context(place.notebook ? place.notebook->window() : nullptr, place.notebook.get(),
                              place.cell.get());
    return EvaluateFullFormForOption(context, expression.get(),
                                     {.kernelAllowed = false, .withoutDependencies = !isTracked});
}

void value(PacketCall& call)
{
    const ExprRef value = evaluate(call);
    call.reply(value ? value : ExprRef(Symbol::Failed));
}

void setValue(PacketCall& call)
{
    evaluate(call);
}

// Objects. What a reference names: a notebook, a cell, or a box in one.

struct Object
{
    Notebook* notebook = nullptr;
    cellRecord* cell = nullptr;
    Box* box = nullptr;

    explicit operator bool() const { return notebook != nullptr; }
};

Object takeObject(PacketCall& call)
{
    const ExprRef reference = call.argument();
    if (FEObj const* const object = FindReferredObject(reference.get()))
        return {object->notebook(), object->cell(), object->box};
    const FoundNotebook found = FindNotebookOf(reference.get(), call);
    if (!found.notebook)
        throw NothingThere();
    return {found.notebook.get()};
}

void reply(PacketCall& call, Object const& object)
{
    call.reply(object ? ObjectReference(GetFEObj(object.notebook, object.cell, object.box))
                      : ExprRef(Symbol::Failed));
}

Box* rootOf(cellRecord& cell)
{
    const CellScope scope(cell);
    auto* const typeset = dynamic_cast<TypesetContent*>(&scope.shown());
    return typeset ? &typeset->root() : nullptr;
}

std::vector<Object> childrenOf(Object const& object)
{
    std::vector<Object> children;
    if (object.box) {
        for (BoxSlot const& child : object.box->children())
            if (child)
                children.push_back({object.notebook, object.cell, child.get()});
    } else if (object.cell) {
        if (Box* const root = rootOf(*object.cell))
            children.push_back({object.notebook, object.cell, root});
    } else {
        for (cellRecord& cell : object.notebook->cells)
            children.push_back({object.notebook, &cell});
    }
    return children;
}

// From 1, or from the end; nothing outside.
Object childAt(Object const& object, int place)
{
    const std::vector<Object> children = childrenOf(object);
    const std::size_t index = place > 0 ? std::size_t(place - 1) : children.size() + std::size_t(place);
    return place != 0 && index < children.size() ? children[index] : Object();
}

Object parentOf(Object const& object)
{
    if (object.box && object.box->parent)
        return {object.notebook, object.cell, object.box->parent};
    if (object.box)
        return {object.notebook, object.cell};
    return object.cell ? Object{object.notebook, object.cell->parentCell} : Object();
}

void child(PacketCall& call)
{
    const Object object = takeObject(call);
    reply(call, childAt(object, call.integer()));
}

void parent(PacketCall& call)
{
    Object object = takeObject(call);
    for (int steps = call.integer(); steps > 0 && object; --steps)
        object = parentOf(object);
    reply(call, object);
}

void children(PacketCall& call)
{
    std::vector<ExprRef> references;
    for (Object const& child : childrenOf(takeObject(call)))
        references.push_back(ObjectReference(GetFEObj(child.notebook, child.cell, child.box)));
    call.reply(MakeListExpr(std::span(references)));
}

void childCount(PacketCall& call)
{
    call.reply(MakeIntegerExpr(int(childrenOf(takeObject(call)).size())));
}

template <int step>
void sibling(PacketCall& call)
{
    const Object object = takeObject(call);
    if (object.box && object.box->parent) {
        const int place = object.box->parent->childIndex(object.box) + step;
        const std::span<BoxSlot> boxes = object.box->parent->children();
        const bool isThere = place >= 0 && place < int(boxes.size());
        return reply(call, isThere ? Object{object.notebook, object.cell, boxes[std::size_t(place)].get()}
                                   : Object());
    }
    if (!object.cell || object.box)
        throw NothingThere();
    cellRecord* const cell = step > 0 ? object.cell->node.next : object.cell->node.previous;
    reply(call, cell ? Object{object.notebook, cell} : Object());
}

ExprRef parsed(std::string const& text)
{
    const ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    return expression ? expression : ExprRef(Symbol::Failed);
}

ExprRef boxExpr(Box const& box)
{
    const ExprRef expression = ReadExprThroughLoopback(box);
    return expression ? expression : ExprRef(Symbol::Failed);
}

void get(PacketCall& call)
{
    const Object object = takeObject(call);
    PutFileOptions options;
    options.lineWidth = -1;
    options.writesFileCache = false;
    if (object.box)
        call.reply(boxExpr(*object.box));
    else
        call.reply(parsed(object.cell ? WriteCellText(*object.cell, options)
                                      : WriteNotebookText(*object.notebook, options)));
}

void argument(PacketCall& call)
{
    const Object object = takeObject(call);
    const Object part = object.box ? childAt(object, call.integer()) : Object();
    call.reply(part.box ? boxExpr(*part.box) : ExprRef(Symbol::Failed));
}

void select(PacketCall& call)
{
    const Object object = takeObject(call);
    if (object.cell)
        NoteSelectBracket(*object.notebook, *object.cell);
    ShowSelectionSoon(*object.notebook);
}

void selected(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    NoteSelection const& selection = notebook.selection;
    if (!selection.theCell || selection.isGap() || selection.type == NoteSelection::Content)
        throw NothingThere();
    reply(call, {&notebook, selection.theCell});
}

// What the evaluation that runs, or ran here before, has left below its cell.
void outputCells(PacketCall& call)
{
    const std::string style = call.hasArgument() ? call.text() : std::string();
    cellRecord const* const input = call.place().listedCell();
    std::vector<ExprRef> found;
    cellRecord* next = input ? input->node.next : nullptr;
    for (; next && IsOverwritableOutputCell(*next); next = next->node.next)
        if (style.empty() || (next->styleName && style == next->styleName))
            found.push_back(ObjectReference(next));
    if (style.empty())
        call.reply(MakeListExpr(std::span(found)));
    else
        call.reply(found.empty() ? ExprRef(Symbol::Failed) : found.front());
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::Value, value, 1, true},
    {PacketCommand::SetValue, setValue, 1},
    {PacketCommand::Argument, argument, 2, true},
    {PacketCommand::ChildObject, child, 2, true},
    {PacketCommand::ObjectChildren, children, 1, true},
    {PacketCommand::ObjectChildCount, childCount, 1, true},
    {PacketCommand::NextSiblingObject, sibling<1>, 1, true},
    {PacketCommand::PreviousSiblingObject, sibling<-1>, 1, true},
    {PacketCommand::ParentObject, parent, 2, true},
    {PacketCommand::SelectObject, select, 1},
    {PacketCommand::SelectedObject, selected, 1, true},
    {PacketCommand::OutputCellObject, outputCells, 0, true},
    {PacketCommand::ObjectGet, get, 1, true},
};

}

void InitObjectPackets()
{
    AddPacketHandlers(Handlers);
}
