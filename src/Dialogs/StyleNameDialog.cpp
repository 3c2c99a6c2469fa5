#include "Dialogs/StyleNameDialog.h"

#include "Expressions/MakeExpr.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Platform/Dialogs/NoteDialog.h"

namespace {

class StyleNameDialog final : public NoteDialog
{
public:
    explicit StyleNameDialog(char const* present) : NoteDialog(DialogID::OtherStyle), present(present) {}

    NString name; // empty until OK

protected:
    bool initFunction(bool, bool) override
    {
        item(OtherStyleItem::Name).setText(NString(present ? present : ""));
        editItem(OtherStyleItem::Name);
        return true;
    }
    bool itemsFunction(int used, bool) override
    {
        if (used == OtherStyleItem::OK)
            name = item(OtherStyleItem::Name).text();
        return used == OtherStyleItem::OK || used == OtherStyleItem::Cancel || used == CancelItem;
    }

private:
    char const* const present; // interned
};

}

bool AskForStyle(Notebook& notebook)
{
    const LiveRef<Notebook> open = notebook;
    cellRecord const* const cell = FirstSelectedCell(notebook);
    const auto dialog = FERef<StyleNameDialog>::make(cell ? cell->styleName : nullptr);
    NoteDialog::Request request;
    request.owner = notebook.window();
    request.isShown = false;
    if (NoteDialog::create(dialog, request))
        dialog->runModal();
    return open && !dialog->name.isEmpty() &&
           SetSelectionStyle(notebook, MakeStringExprFromUnicode(dialog->name).get());
}
