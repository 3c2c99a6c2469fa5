// What kernels ask to test the program: how it reads typed text, and what its drawing looks like.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Kernels/Packets/DrawingReplay.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/PacketNumbers.h"
#include "Options/Styles/StyleRules.h"

namespace {

// A cell of input with these options, in the notebook of the evaluation's styles.
CellOwner inputCell(PacketCall& call, Notebook& room)
{
    if (Notebook* const around = call.place().notebook.get())
        room.setStyleDefinitions(around->getStyleDefinitions());
    CellOwner cell = NewCellInNotebook(room, InternText("Input"));
    std::vector<ExprRef> held;
    std::vector<ExprObject const*> rules;
    while (call.argumentsLeft() > 0)
        rules.push_back(held.emplace_back(call.argument()).get());
    if (CellStyle* const style =
            rules.empty() ? nullptr : ReadCellStyleFromExprs(rules, cell->ownStyle(), {room}))
        SetOwnCellStyle(*cell, style);
    return cell;
}

// {boxes, form} of a text as if somebody had typed it. With False the boxes stand without BoxData.
void readTypedText(PacketCall& call)
{
    const String text{std::string_view(call.text())};
    const bool keepsData = !call.hasArgument() || call.flag();
    Clipboard room;
    const CellOwner styled = inputCell(call, room.notebook());
    const CellOwner piece = MakePieceOfText(std::u16string(text.view()), room.notebook());
    const CellOwner typed = MakeCellOfPiece(*piece, *styled);
    LayoutCell(*typed);
    const CellScope scope(*typed);
    BoxDataBox const* const root = scope.shown().boxTree();
    const ExprRef boxes = root ? ExpressionFromBox(*root) : nullptr;
    if (!boxes)
        throw NothingThere();
    call.reply(MakeListExpr(keepsData || !boxes->isCallOf("BoxData") ? boxes : ExprRef(boxes->part(1)),
                            MakeSymbolExpr(root->formatType())));
}

// The name of a back end, {width, height}, and the calls. All names stand for the one that draws on the
// screen.
void drawCalls(PacketCall& call)
{
    const ExprRef backEnd = call.argument(), size = call.argument(), calls = call.argument();
    const bool isWellFormed = backEnd->isString() && size->isListOf(2) && size->part(1)->isMachineInteger() &&
                              size->part(2)->isMachineInteger() && calls->isList();
    const ExprRef picture =
        isWellFormed ? ReplayDrawingCalls(*calls, size->partInteger(1), size->partInteger(2)) : nullptr;
    if (!picture)
        throw NothingThere();
    call.reply(picture);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::UndocumentedTestFEParserPacket, readTypedText, 1, true},
    {PacketCommand::UndocumentedGetNGraphicsImagePacket, drawCalls, 3, true},
};

}

void InitDiagnosticPackets()
{
    AddPacketHandlers(Handlers);
}
