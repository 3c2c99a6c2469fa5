// Kernels walk through notebooks, cells and boxes by references, and read and replace what these name.
#include "Boxes/Box.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Kernels/Packets/DocumentParts.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ShowSelection.h"
#include "Kernels/Queue/OldOutput.h"
#include "Options/Dynamic/DynamicTargets.h"
#include "Options/EvaluationContext.h"
#include "Options/PacketNumbers.h"

namespace {

// Values that the program knows, and options.

ExprRef evaluate(PacketCall& call)
{
    const ExprRef asked = call.argument();
    const bool isTracked = !call.hasArgument() || call.nextArgument()->text() == nullptr ||
                           std::string_view(call.nextArgument()->text()) != "False";
    const ExprRef expression = asked->isSymbolOrString() ? MakeFunctionExpr("FrontEndValue", asked) : asked;
    return call.evaluate(expression.get(), isTracked);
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

// Parts of documents.

void child(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    call.reply(DocumentPartReference(ChildOf(part, *call.argument())));
}

void parent(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    call.reply(DocumentPartReference(ParentOf(part, *call.argument())));
}

void children(PacketCall& call)
{
    std::vector<ExprRef> references;
    for (DocumentPart const& child : ChildrenOf(TakeDocumentPart(call)))
        references.push_back(DocumentPartReference(child));
    call.reply(MakeListExpr(std::span(references)));
}

void childCount(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    const bool isNotebook = part.notebook && !part.cell;
    call.reply(MakeIntegerExpr(isNotebook ? part.notebook->cells.size() : int(ChildrenOf(part).size())));
}

template <int step>
void sibling(PacketCall& call)
{
    call.reply(DocumentPartReference(SiblingOf(TakeDocumentPart(call), step)));
}

ExprRef parsed(std::string const& text)
{
    const ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    return expression ? expression : ExprRef(Symbol::Failed);
}

ExprRef boxExpr(Box const& box)
{
    const ExprRef expression = ExpressionFromBox(box);
    return expression ? expression : ExprRef(Symbol::Failed);
}

void get(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    WritingOptions options;
    options.lineWidth = -1;
    options.writesFileOutlineCache = false;
    if (part.isProgram)
        throw NothingThere();
    if (part.box)
        call.reply(boxExpr(*part.box));
    else
        call.reply(parsed(part.cell ? WriteCellText(*part.cell, options)
                                    : WriteNotebookText(*part.notebook, options)));
}

template <class Visit>
void forEachRule(ExprObject const& rules, Visit visit)
{
    if (rules.isRule())
        visit(*rules.part(1), *rules.part(2));
    for (int i = 1; rules.isList() && i <= rules.length(); ++i)
        forEachRule(*rules.part(i), visit);
}

bool isSameName(ExprObject const& a, ExprObject const& b)
{
    return a.text() && b.text() && std::string_view(a.text()) == b.text();
}

// Of a box: 0 is the box itself, the others count from 1, or from the end.
DocumentPart takeArgument(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    const ExprRef place = MakeIntegerExpr(call.integer());
    const DocumentPart wanted = place->integerValue() == 0 ? part : ChildOf(part, *place);
    if (!part.box || !wanted.box)
        throw NothingThere();
    return wanted;
}

void argument(PacketCall& call)
{
    call.reply(boxExpr(*takeArgument(call).box));
}

void setArgument(PacketCall& call)
{
    const DocumentPart replaced = takeArgument(call);
    BoxSlot replacement = BoxFromExpression(call.argument().get());
    if (!replacement || !ReplaceBoxInCell(replaced, std::move(replacement)))
        throw NothingThere();
}

// Gives values to what the parameters of an applet follow.
void setAppletParameters(PacketCall& call)
{
    const ExprRef object = MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(call.integer()));
    const ExprRef given = call.argument();
    Cell* const cell = FindReferredCell(object.get());
    if (!cell || cell->type != CellType::Applet || !GetEvaluationServices().isTrusted(cell->notebook()))
        return;
    ExprRef applet;
    if (auto const* const content = dynamic_cast<PictureContent*>(CellScope(*cell).native()))
        applet = ExprRef(&content->data());
    constexpr int parameters = 3;
    if (!applet || applet->length() < parameters)
        return;
    EvaluationContext context(*cell);
    forEachRule(*applet->part(parameters), [&](ExprObject const& name, ExprObject const& value) {
        forEachRule(*given, [&](ExprObject const& givenName, ExprObject const& newValue) {
            if (value.isCallOf(Symbol::Dynamic) && isSameName(name, givenName))
                SetThroughDynamic(context, &value, &newValue, false, ChangePhase::AllAtOnce);
        });
    });
}

void select(PacketCall& call)
{
    const DocumentPart part = TakeDocumentPart(call);
    SelectDocumentPart(part);
    if (part.notebook)
        ShowSelectionSoon(*part.notebook);
}

// The cell, or in formulas the box.
void selected(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    NotebookSelection& selection = notebook.selection;
    if (!selection.anchorCell || selection.isGap())
        throw NothingThere();
    DocumentPart part{false, &notebook, selection.anchorCell};
    if (selection.type == NotebookSelection::Content) {
        Selection* const boxes = SelectionInBoxes(selection);
        part.box = boxes ? boxes->selectedBox() : nullptr;
        if (!part.box)
            throw NothingThere();
    }
    call.reply(DocumentPartReference(part));
}

// What the evaluation that runs, or ran here before, has left below its cell.
void outputCells(PacketCall& call)
{
    const std::string style = call.hasArgument() ? call.text() : std::string();
    FlushPendingOutput(*call.kernel);
    Cell const* const input = call.place().listedCell();
    if (!input)
        throw NothingThere();
    std::vector<ExprRef> found;
    Cell* next = input->node().next;
    for (; next && IsOverwritableOutputCell(*next); next = next->node().next)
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
    {PacketCommand::SetArgument, setArgument, 3},
    {PacketCommand::ChildObject, child, 2, true},
    {PacketCommand::ObjectChildren, children, 1, true},
    {PacketCommand::ObjectChildCount, childCount, 1, true},
    {PacketCommand::NextSiblingObject, sibling<1>, 1, true},
    {PacketCommand::PreviousSiblingObject, sibling<-1>, 1, true},
    {PacketCommand::ParentObject, parent, 2, true},
    {PacketCommand::SelectObject, select, 1},
    {PacketCommand::SetJavaParameter, setAppletParameters, 2},
    {PacketCommand::SelectedObject, selected, 1, true},
    {PacketCommand::OutputCellObject, outputCells, 0, true},
    {PacketCommand::ObjectGet, get, 1, true},
};

}

void InitObjectPackets()
{
    AddPacketHandlers(Handlers);
}
