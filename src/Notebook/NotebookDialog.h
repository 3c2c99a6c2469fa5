// The base of dialogs that change the notebook whose title they bear: they have OK and Cancel.
//
//     class FontSizeDialog final : public NotebookDialog
//     {
//         bool fillItems(bool) override { … }
//         bool keep(Notebook& notebook) override
//         {
//             const std::optional<double> size = numberIn(FontSizeItem::Points);
//             return size ? setSize(notebook, *size)
//                         : refuse(FontSizeItem::Points, TextResource::wantsNumberAboveZero);
//         }
//     };
#pragma once

#include "Foundation/Errors/Messages.h"
#include "Notebook/Notebook.h"
#include "Platform/Dialogs/ItemDialog.h"

class NotebookDialog : public ItemDialog
{
public:
    NotebookDialog(DialogID id, Notebook& notebook) : ItemDialog(id), notebook(notebook) {}

protected:
    bool itemUsed(int used, bool isDoubleClick) final
    {
        constexpr int ok = 1, cancel = 2;
        if (used == ok)
            return !notebook || keep(*notebook);
        return used == cancel || used == CancelItem || use(used, isDoubleClick);
    }
    // Does what the dialog says. False, and it stays open, where that can't be done.
    virtual bool keep(Notebook& notebook) = 0;
    // Any other item; true closes the dialog.
    virtual bool use(int /*item*/, bool /*isDoubleClick*/) { return false; }
    // For a field that makes no sense. The dialog says why.
    template <class... Arguments>
    bool refuse(int field, TextResource reason, Arguments const&... arguments)
    {
        ReportError(reason, arguments...);
        editItem(field);
        return false;
    }

    LiveRef<Notebook> const notebook;
};

// Beside the notebook, which people go on to work in.
template <class Dialog>
bool OpenNotebookDialog(Notebook& notebook)
{
    return ItemDialog::create(CountedRef<Dialog>::make(notebook), {.owner = notebook.window()});
}
// The notebook waits for the answer.
template <class Dialog>
bool RunNotebookDialog(Notebook& notebook)
{
    const auto dialog = CountedRef<Dialog>::make(notebook);
    if (!ItemDialog::create(dialog, {.owner = notebook.window(), .isShown = false}))
        return false;
    dialog->runModal();
    return true;
}
