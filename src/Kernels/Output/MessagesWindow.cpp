#include "Kernels/Output/MessagesWindow.h"

#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Output/OutputCells.h"
#include "Notebook/Notebook.h"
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

// A cell, the boxes of one, or a text.
void writeMessage(ExprRef message, bool)
{
    if (!message->isAtom() && !message->hasHead("Cell") && !message->hasHead("BoxData"))
        message = MakeFunctionExpr("BoxData", std::move(message));
    const OutputPlace place = {MessagesNotebook(), nullptr};
    if (CellHandle cell =
            MakeOutputCell(place, message.get(), GeneratedCellStyle(place, OutputKind::ConsoleMessage)))
        InsertOutputCell(place, std::move(cell), nullptr);
}

}

Notebook& MessagesNotebook()
{
    LiveRef<Notebook>& messages = messagesNotebook();
    if (!messages) {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        notebook->name = GetTextResourceString(TextResource::messagesWindowTitle);
        messages = *notebook;
        ShowNotebook(std::move(notebook), false);
    }
    return *messages;
}

Notebook* FindMessagesNotebook()
{
    return messagesNotebook().get();
}

void ConnectMessagesWindow()
{
    SetMessageCellWriter(writeMessage);
}
