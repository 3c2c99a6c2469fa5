#include "Kernels/Output/MessagesWindow.h"

#include "Cells/CellCode.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Output/OutputCells.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Resources/TextResources.h"

namespace {

struct Messages
{
    LiveRef<Notebook> notebook;
};

LiveRef<Notebook>& messagesNotebook()
{
    static Everlasting<Messages> only;
    return only->notebook;
}

// A cell, the boxes of one, or a text. It may quote any document, and none may act here.
void writeMessage(ExprRef message, bool)
{
    if (!message->isAtom() && !message->hasHead("Cell") && !message->hasHead("BoxData"))
        message = MakeFunctionExpr("BoxData", std::move(message));
    const OutputPlace place = {MessagesNotebook(), nullptr};
    CellOwner cell =
        MakeOutputCell(place, message.get(), GeneratedCellStyle(place, OutputKind::ConsoleMessage));
    if (!cell)
        return;
    if (ContentHoldsCode(*cell))
        BecomeCharacters(*cell);
    InsertOutputCell(place, std::move(cell), nullptr);
}

}

// In a corner of the screen: nobody has asked for it, and the user's own work stays to be seen.
static CellStyle* withPlaceOfMessages(CellStyle* style)
{
    constexpr FixCoord width = 480 * FixCoordsPerPoint, height = 240 * FixCoordsPerPoint;
    constexpr FixCoord gap = 20 * FixCoordsPerPoint, any = OptionCode::AutomaticMargin;
    style = SetCellStylePoint(style, StyleOption::WindowSize, {width, height});
    return SetCellStyleRect(style, StyleOption::WindowMargins, {any, any, gap, gap});
}

Notebook& MessagesNotebook()
{
    LiveRef<Notebook>& messages = messagesNotebook();
    if (!messages) {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        notebook->name = GetTextResourceString(TextResource::messagesWindowTitle);
        notebook->setOwnStyle(withPlaceOfMessages(notebook->ownStyle()));
        messages = *notebook;
        ShowNotebook(std::move(notebook), false);
    }
    return *messages;
}

Notebook* FindMessagesNotebook()
{
    return messagesNotebook().get();
}

void ShowNewMessages()
{
    Notebook& messages = MessagesNotebook();
    messages.setModified(false);
    // Without an interface it would come before the notebook that scripts ask for.
    if (!NoDialogMode && messages.window() && !messages.window()->isVisible())
        SetNotebookVisible(messages, true);
}

void ConnectMessagesWindow()
{
    SetMessageCellWriter(writeMessage);
}
