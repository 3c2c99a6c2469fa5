#include "Dialogs/SpellChecker.h"

#include "Dialogs/Options/OptionInspector.h"
#include "Dialogs/SearchDialog.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CheckSpelling.h"
#include "Notebook/Notebook.h"
#include "Notebook/ReplaceInNotebook.h"
#include "Notebook/SpellingSettings.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/TextResources.h"

namespace {

namespace Item = SpellCheckerItem;

// In the order of the pop-up's items.
constexpr OptionScope Scopes[] = {OptionScope::GlobalPreferences, OptionScope::GlobalSession,
                                  OptionScope::NotebookDefault, OptionScope::SelectionCell};

bool isSamePlace(RememberedSelection const& a, RememberedSelection const& b)
{
    return a.part == b.part && a.range.start == b.range.start && a.range.end == b.range.end &&
           a.cells == b.cells;
}

class SpellChecker final : public SearchDialog
{
public:
    SpellChecker() : SearchDialog(DialogID::SpellChecker) {}

protected:
    bool fillItems(bool isNew) override
    {
        if (isNew)
            fillScopes();
        setFocus(&item(Item::ReplaceWith));
        round = {};
        findNext();
        return true;
    }

    bool itemUsed(int used, bool isDoubleClick) override
    {
        if (used == CancelItem)
            return true;
        const LiveRef<Notebook> notebook = frontNotebook();
        const bool isReplacing = used == Item::Replace || (used == Item::Suggestions && isDoubleClick);
        if (used == Item::Word)
            lookUp(notebook.get());
        else if (used == Item::Suggestions)
            takeSuggestion();
        else if (used == Item::Options)
            openOptions();
        if (!notebook)
            return false;
        if (isReplacing && !replace(*notebook))
            return false;
        if (used == Item::StopReporting)
            StopReporting(*notebook, scope(), found.problem);
        else if (used == Item::AddToDictionary)
            AcceptWord(*notebook, scope(), found.word);
        else if (used != Item::Skip && !isReplacing)
            return false;
        findNext();
        return false;
    }

private:
    void fillScopes()
    {
        std::vector<ControlItem> scopes;
        for (std::string const& name : LoadKeywordDisplayNames(KeywordList::SpellCheckerScope))
            scopes.push_back({String(FromUTF8(name))});
        item(Item::Scope).setItems(scopes);
        item(Item::Scope).setValue(1);
    }
    OptionScope scope() const
    {
        const int chosen = item(Item::Scope).value();
        return chosen > 0 ? Scopes[std::size_t(chosen) - 1] : Scopes[0];
    }

    void findNext()
    {
        const LiveRef<Notebook> notebook = frontNotebook();
        if (!notebook)
            return showItems();
        if (round.next && &round.next->notebook() != notebook.get())
            round = {};
        if (!round.hasBegun)
            before = RememberSelection(*notebook);
        const std::optional<FoundMisspelling> next = SelectNextMisspelling(*notebook, round);
        found = next.value_or(FoundMisspelling());
        if (!next && !round.next) {
            found.language = round.unknownLanguage;
            found.problem =
                found.language.empty() ? TextResource::spellingDone : TextResource::noSpellingDictionary;
            RestoreSelection(*notebook, before);
            round = {};
        }
        if (round.next)
            goOnLater(*notebook);
        else
            showSelection(*notebook);
        item(Item::Word).setText(found.word);
        suggest();
    }

    // Keys come in between. Whoever works on in the notebook has other things in mind.
    void goOnLater(LiveRef<Notebook> const& notebook)
    {
        later = GetMainLoop()->makeTimer([this, notebook, left = RememberSelection(*notebook)] {
            const bool isWaiting = isVisible() && notebook && notebook == frontNotebook() &&
                                   isSamePlace(RememberSelection(*notebook), left);
            if (isWaiting)
                findNext();
            else
                round = {};
        });
        later->start(0, false);
    }

    // Any word may be looked up. It is checked as the one before it, or as the notebook is.
    void lookUp(Notebook* notebook)
    {
        if (!found.cell) {
            CellStyle const* const style = notebook ? notebook->style() : GetGlobalCellStyle();
            found.language = GetCellSpellingLanguage(style);
            found.lists = GetSpellingWordLists(style);
        }
        found.word = item(Item::Word).text().view();
        found.problem = TextResource::spellingUnknownWord;
        suggest();
    }

    void suggest()
    {
        const std::vector<std::u16string> suggestions =
            found.word.empty() ? std::vector<std::u16string>()
                               : SpellingSuggest(found.language, found.word, found.lists, found.problem);
        std::vector<ControlItem> items;
        for (std::u16string const& suggestion : suggestions)
            items.push_back({String(suggestion)});
        item(Item::Suggestions).setItems(items);
        setReplacement(suggestions.empty() ? found.word : suggestions.front());
        showItems();
    }
    void takeSuggestion()
    {
        DesktopControl const& list = item(Item::Suggestions);
        setReplacement(list.item(list.value()).text.view());
    }
    void setReplacement(std::u16string_view text)
    {
        item(Item::ReplaceWith).setText(text);
        item(Item::ReplaceWith).selectText(0, int(text.size()));
    }

    void showItems()
    {
        const MessageArgument language = found.language;
        item(Item::Problem)
            .setText(int(found.problem) ? FormatAlertText(found.problem, {&language, 1}) : String());
        item(Item::Replace).setEnabled(!found.word.empty());
        item(Item::AddToDictionary).setEnabled(!found.word.empty());
        item(Item::StopReporting).setEnabled(CanStopReporting(found.problem));
    }

    // Only what the checker has selected, and not what the user has meanwhile. False where nothing may be
    // changed, which the user has been told then.
    bool replace(Notebook& notebook)
    {
        const std::u16string replacement(item(Item::ReplaceWith).text().view());
        if (!found.isSelected())
            return true;
        if (!ReplaceSelectedText(notebook, replacement))
            return false;
        const bool isUnknown = found.problem == TextResource::spellingUnknownWord ||
                               found.problem == TextResource::spellingIncorrectWord;
        if (isUnknown && replacement != found.word)
            RememberReplacement(found.word, replacement);
        return true;
    }

    void openOptions()
    {
        const OptionScope chosen = scope();
        OpenOptionInspector(chosen == OptionScope::SelectionCell ? OptionScope::Selection : chosen,
                            u"SpellingOptions");
    }

    FoundMisspelling found;
    SpellingRound round;
    RememberedSelection before; // the round; whoever asked for it goes on there
    std::unique_ptr<MainLoop::Timer> later;
};

}

bool OpenSpellChecker(Notebook& notebook)
{
    const LiveRef<Notebook> open = notebook;
    auto* const dialog = static_cast<SpellChecker*>(ItemDialog::create(CountedRef<SpellChecker>::make(), {}));
    if (dialog && open)
        dialog->showSelection(notebook);
    return dialog;
}
