#include "Dialogs/StyleNameDialog.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/Styles/StyleSheet.h"
#include "Platform/Dialogs/NoteDialog.h"

#include <algorithm>
#include <vector>

namespace {

class StyleNameDialog final : public NoteDialog
{
public:
    StyleNameDialog(char const* present, Notebook& notebook)
        : NoteDialog(DialogID::OtherStyle), present(present)
    {
        for (char const* const known : notebook.styleSheet()->styleNames())
            styles.push_back({.text = NString(known)});
        std::ranges::sort(styles, {}, [](ControlItem const& style) { return ToUTF8(style.text); });
    }

    NString name; // empty until OK

protected:
    bool initFunction(bool, bool) override
    {
        item(OtherStyleItem::Name).setText(NString(present ? present : ""));
        item(OtherStyleItem::Name).setItems(styles);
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
    std::vector<ControlItem> styles;
};

}

bool AskForStyle(Notebook& notebook)
{
    const LiveRef<Notebook> open = notebook;
    cellRecord const* const cell = FirstSelectedCell(notebook);
    const auto dialog = FERef<StyleNameDialog>::make(cell ? cell->styleName : nullptr, notebook);
    NoteDialog::Request request;
    request.owner = notebook.window();
    request.isShown = false;
    if (NoteDialog::create(dialog, request))
        dialog->runModal();
    return open && !dialog->name.isEmpty() &&
           SetSelectionStyle(notebook, MakeStringExprFromUnicode(dialog->name).get());
}
