#include "Dialogs/StyleNameDialog.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/Styles/StyleSheet.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

class StyleNameDialog final : public ItemDialog
{
public:
    StyleNameDialog(Cell const* cell, Notebook& notebook)
        : ItemDialog(DialogID::OtherStyle), present(cell ? cell->styleName : nullptr),
          isDefinition(cell ? cell->type == CellType::StyleData : IsBelowStyleDefinition(notebook))
    {
        for (char const* const known : notebook.styleSheet()->styleNames())
            styles.push_back({.text = String(known)});
        std::ranges::sort(styles, {}, [](ControlItem const& style) { return ToUTF8(style.text); });
    }

    String name; // empty until OK

protected:
    bool fillItems(bool) override
    {
        item(OtherStyleItem::Name).setText(String(present ? present : ""));
        item(OtherStyleItem::Name).setItems(styles);
        editItem(OtherStyleItem::Name);
        return true;
    }
    bool itemUsed(int used, bool) override
    {
        if (used == OtherStyleItem::OK) {
            const String chosen = item(OtherStyleItem::Name).text();
            if (!chosen.isEmpty() && !isDefinition && !isKnown(chosen) &&
                std::exchange(warnedOf, chosen) != chosen) {
                ReportError(TextResource::unknownStyleChosen);
                return false;
            }
            name = chosen;
        }
        return used == OtherStyleItem::OK || used == OtherStyleItem::Cancel || used == CancelItem;
    }

private:
    bool isKnown(String const& chosen) const
    {
        return chosen == String(present ? present : "") ||
               std::ranges::find(styles, chosen, &ControlItem::text) != styles.end();
    }

    char const* const present; // interned
    bool const isDefinition;   // which gets any name
    String warnedOf;
    std::vector<ControlItem> styles;
};

}

bool AskForStyle(Notebook& notebook)
{
    const LiveRef<Notebook> open = notebook;
    const auto dialog = CountedRef<StyleNameDialog>::make(FirstSelectedCell(notebook), notebook);
    ItemDialog::Request request;
    request.owner = notebook.window();
    request.isShown = false;
    if (ItemDialog::create(dialog, request))
        dialog->runModal();
    return open && !dialog->name.isEmpty() &&
           SetSelectionStyle(notebook, MakeStringExprFromUnicode(dialog->name).get());
}
