#include "Dialogs/FindDialog.h"

#include "Dialogs/SearchDialog.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/Notebook.h"
#include "Notebook/ReplaceInNotebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"

namespace {

namespace Item = FindItem;

constexpr auto IgnoreCase = StyleOption::FindSettingsIgnoreCase;

class FindDialog final : public SearchDialog
{
public:
    FindDialog() : SearchDialog(DialogID::Find) {}

protected:
    bool fillItems(bool) override
    {
        item(Item::Text).setText(CurrentFind().text);
        item(Item::Replacement).setText(CurrentFind().replacement);
        item(Item::IgnoreCase).setValue(GetCellStyleBool(GetGlobalCellStyle(), IgnoreCase));
        setItemVisible(Item::Replaced, false);
        setFocus(&item(Item::Text));
        item(Item::Text).selectText(0, int(CurrentFind().text.size()));
        return true;
    }

    // As in the notebook's own window.
    int itemForKey(DesktopEvent const& event) override
    {
        static const int again = KeyPress("F3").keyCode;
        if (event.keyCode != again)
            return 0;
        return event.modifiers & ShiftKey ? int(Item::FindPrevious) : int(Item::FindNext);
    }

    bool itemUsed(int used, bool) override
    {
        if (used == CancelItem)
            return true;
        remember();
        const LiveRef<Notebook> notebook = frontNotebook();
        if (!notebook)
            return false;
        const int replaced = act(*notebook, used);
        if (replaced < 0)
            ReportError(TextResource::textNotFound);
        setItemVisible(Item::Replaced, used == Item::ReplaceAll);
        item(Item::Replaced).setText(String(std::max(replaced, 0), 10).view());
        if (notebook)
            showSelection(*notebook);
        return false;
    }

private:
    void remember()
    {
        // As where somebody types into a cell.
        const auto typed = [this](int field) {
            return WithResolvedCharacterEscapes(item(field).text().view());
        };
        CurrentFind() = {typed(Item::Text), WithSpelledOperators(typed(Item::Replacement))};
        const bool ignoresCase = item(Item::IgnoreCase).value() != 0;
        if (ignoresCase != GetCellStyleBool(GetGlobalCellStyle(), IgnoreCase))
            ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), IgnoreCase, ignoresCase));
    }

    // How many places were replaced; -1 when what was looked for is nowhere.
    static int act(Notebook& notebook, int used)
    {
        constexpr int nowhere = -1;
        std::u16string const& replacement = CurrentFind().replacement;
        switch (used) {
        case Item::FindNext:
            return FindNextInNotebook(notebook) ? 0 : nowhere;
        case Item::FindPrevious:
            return FindPreviousInNotebook(notebook) ? 0 : nowhere;
        case Item::Replace:
            return ReplaceMatch(notebook, CurrentQuery(), replacement);
        case Item::ReplaceAndFind:
            ReplaceMatch(notebook, CurrentQuery(), replacement);
            return FindNextInNotebook(notebook) ? 0 : nowhere;
        case Item::ReplaceAll:
            return ReplaceAllInNotebook(notebook, CurrentQuery(), replacement);
        default:
            return 0;
        }
    }
};

}

bool OpenFindDialog(Notebook& notebook)
{
    if (SelectedPlainText(notebook).find(u'\n') == std::u16string::npos)
        LookForSelection(notebook);
    ItemDialog::Request request;
    request.geometry.margins = StyleOption::FindSettingsWindowMargins;
    return ItemDialog::create(CountedRef<FindDialog>::make(), request);
}
