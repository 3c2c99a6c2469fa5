#include "Dialogs/Options/OptionInspector.h"

#include "Dialogs/Options/OptionRows.h"
#include "Dialogs/Options/OptionTexts.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Resources/TextResources.h"

#include <utility>

namespace {

namespace Item = OptionInspectorItem;

using View = InspectorView;

String resourceText(TextResource text)
{
    return String(GetTextResourceString(text));
}

View keptView()
{
    return GetCellStyleKeyword<View>(GetGlobalCellStyle(), StyleOption::OptionInspectorSettingsViewAs);
}

// Its scopes have names of their own, in the same order.
OptionScope keptScope()
{
    return OptionScope(
        GetCellStyleKeyword<InspectorScope>(GetGlobalCellStyle(), StyleOption::OptionInspectorSettingsScope));
}

template <class Setting>
void keep(StyleOption option, Setting setting)
{
    CellStyle* const style = GetGlobalCellStyle();
    if (GetCellStyleKeyword<Setting>(style, option) != setting)
        ApplyGlobalOptionChanges(SetCellStyleKeyword(style, option, setting));
}

class OptionInspectorDialog final : public ItemDialog
{
public:
    OptionInspectorDialog(std::optional<OptionScope> scope, std::u16string_view search)
        : ItemDialog(DialogID::OptionInspector), wantedScope(scope), wantedSearch(search)
    {}

protected:
    void takeOverFromNew(ItemDialog& other) override
    {
        auto& asked = static_cast<OptionInspectorDialog&>(other);
        wantedScope = asked.wantedScope;
        wantedSearch = std::move(asked.wantedSearch);
    }

    bool fillItems(bool isNew) override
    {
        if (isNew) {
            rows = CountedRef<OptionInspectorList>::make(this);
            setItemView(Item::Options, rows->list());
            constexpr TextResource views[] = {TextResource::inspectorViewByCategory,
                                              TextResource::inspectorViewAlphabetical,
                                              TextResource::inspectorViewAsText};
            std::vector<ControlItem> items;
            for (const TextResource view : views)
                items.push_back({resourceText(view)});
            item(Item::View).setItems(items);
        }
        target.chosen = nullptr;
        const bool looksForOption = wantedScope == OptionScope::GlobalPreferences || !wantedSearch.empty();
        view = looksForOption ? View::Browser : keptView();
        if (isNew || !wantedSearch.empty())
            item(Item::Search).setText(wantedSearch);
        refreshTarget();
        showView();
        editItem(Item::Search);
        return true;
    }

    bool itemUsed(int used, bool isReturn) override
    {
        switch (used) {
        case Item::Search:
            if (isReturn)
                goToOptions();
            else
                showView();
            return false;
        case Item::Scope:
            chooseScope(item(Item::Scope).value());
            return false;
        case Item::View:
            view = View(item(Item::View).value());
            keep(StyleOption::OptionInspectorSettingsViewAs, view);
            showView();
            return false;
        case Item::Apply:
            applyText();
            return false;
        case Item::CopySchema:
            copySchema();
            return false;
        default:
            return used == Item::Close || used == CancelItem;
        }
    }

    // Options, the selection, or the windows have changed.
    void updateItems(bool) override
    {
        if (std::exchange(isUpdating, true))
            return;
        refresh();
        isUpdating = false;
    }

private:
    void refresh()
    {
        refreshTarget();
        if (view == View::Text)
            showText();
        else
            rows->update(target);
    }

    // Where to look, and what the pop-up and the title say of it.
    void refreshTarget()
    {
        Notebook* const notebook = target.notebook();
        target.scope = !notebook ? OptionScope::GlobalPreferences : wantedScope.value_or(keptScope());
        fillScopes();
        String title = String(FromUTF8(FindDialogRow(dialogID())->title));
        if (target.scope == OptionScope::GlobalSession)
            title.append(resourceText(TextResource::inspectorSessionSubject));
        else if (target.scope == OptionScope::GlobalPreferences || !notebook || !notebook->window())
            title = resourceText(TextResource::inspectorGlobalSubject);
        else
            title.append(u" ").append(notebook->window()->getTitle());
        if (title != getTitle())
            setTitle(title);
    }

    // The program, the notebook in front and the selection; below a line all notebooks.
    static constexpr int GlobalEntry = 1, FrontEntry = 2, SelectionEntry = 3, FirstNotebookEntry = 5;

    void fillScopes()
    {
        std::vector<ControlItem> entries = {{resourceText(TextResource::inspectorScopeGlobal)}};
        notebooks.clear();
        for (Notebook* const notebook : InspectedNotebooks())
            notebooks.emplace_back(notebook);
        if (!notebooks.empty()) {
            entries.push_back({resourceText(TextResource::inspectorScopeNotebook)});
            entries.push_back({resourceText(TextResource::inspectorScopeSelection)});
            entries.push_back({});
        }
        for (LiveRef<Notebook> const& notebook : notebooks)
            entries.push_back({notebook->window()->getTitle()});
        DesktopControl& popUp = item(Item::Scope);
        bool isSame = popUp.itemCount() == int(entries.size());
        for (int i = 1; isSame && i <= popUp.itemCount(); ++i)
            isSame = popUp.item(i).text == entries[std::size_t(i) - 1].text;
        if (!isSame)
            popUp.setItems(entries);
        popUp.setValue(chosenEntry());
    }

    int chosenEntry() const
    {
        switch (target.scope) {
        case OptionScope::GlobalPreferences:
            return GlobalEntry;
        case OptionScope::Selection:
            return SelectionEntry;
        case OptionScope::NotebookDefault:
            break;
        default:
            return 0;
        }
        const auto found = std::ranges::find(notebooks, target.chosen);
        return target.chosen && found != notebooks.end() ? FirstNotebookEntry + int(found - notebooks.begin())
                                                         : FrontEntry;
    }

    void chooseScope(int entry)
    {
        const std::size_t place = std::size_t(std::max(entry - FirstNotebookEntry, 0));
        wantedScope.reset();
        target.chosen = entry >= FirstNotebookEntry && place < notebooks.size() ? notebooks[place] : nullptr;
        keep(StyleOption::OptionInspectorSettingsScope, entry == GlobalEntry      ? InspectorScope::Global
                                                        : entry == SelectionEntry ? InspectorScope::Selection
                                                                                  : InspectorScope::Notebook);
        showView();
    }

    void showView()
    {
        const bool isText = view == View::Text;
        item(Item::View).setValue(int(view));
        setItemVisible(Item::Options, !isText);
        setItemVisible(Item::Text, isText);
        item(Item::Apply).setEnabled(isText);
        item(Item::Search).setEnabled(!isText);
        refresh();
        if (!isText)
            rows->show(view == View::Alphabetical ? OptionInspectorList::View::Alphabetical
                                                  : OptionInspectorList::View::Browser,
                       item(Item::Search).text(), DebugFlag);
    }

    void goToOptions()
    {
        rows->selectOption(item(Item::Search).text());
        setFocus(&rows->list());
    }

    // The options that the scope sets. What the user writes stays until they are others.
    void showText()
    {
        std::u16string text = FromUTF8(WriteToText({}, [&](TextStream* stream) {
            bool needComma = false;
            WriteCellStyle(target.style(), {stream, nullptr}, needComma);
        }));
        if (text == shownText)
            return;
        shownText = std::move(text);
        item(Item::Text).setText(shownText);
    }

    void applyText()
    {
        const std::string text = "{" + item(Item::Text).text().toUTF8() + "}";
        const ExprRef rules =
            ParseStringToExpr(text, TextEncoding::Bytes, int(TextResource::syntaxErrorInOptionValue));
        if (rules && rules->isList() && SetAllOptionsAt(target, rules.get())) {
            shownText.clear();
            showText();
        }
    }

    static void copySchema()
    {
        ExchangedData scrap;
        scrap.items.emplace_back().addFormat(ExchangeFormat::Text, WriteOptionSchema(DebugFlag));
        PutSystemClipboard(std::move(scrap));
    }

    std::optional<OptionScope> wantedScope; // in place of what the user has chosen last
    std::u16string wantedSearch;
    CountedRef<OptionInspectorList> rows;
    OptionTarget target;
    View view{};
    std::vector<LiveRef<Notebook>> notebooks; // in the order of the pop-up
    std::u16string shownText;
    bool isUpdating = false;
};

// The argument is what to look up.
bool openInspector(CommandCall& call)
{
    char const* const search = call.record.argument ? call.record.argument->text() : nullptr;
    const bool isForPreferences = call.record.command == CommandOrOption::PreferencesDialog;
    return OpenOptionInspector(isForPreferences ? std::optional(OptionScope::GlobalPreferences)
                                                : std::nullopt,
                               search ? FromUTF8(search) : std::u16string());
}

}

bool OpenOptionInspector(std::optional<OptionScope> scope, std::u16string_view search)
{
    ItemDialog::Request request;
    request.geometry = {StyleOption::OptionInspectorSettingsWindowMargins,
                        StyleOption::OptionInspectorSettingsWindowSize};
    return ItemDialog::create(CountedRef<OptionInspectorDialog>::make(scope, search), request);
}

void InitOptionInspector()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::OptionInspector, openInspector},
        {CommandOrOption::PreferencesDialog, openInspector},
    };
    AddCommandHandlers(Handlers);
}
