#include "Notebook/SpellingSettings.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Values/OptionConversion.h"
#include "Synaptor/LinkText.h"
#include "Text/Spelling/Spelling.h"

#include <map>
#include <string>
#include <vector>

namespace {

using Replacements = std::map<std::u16string, std::u16string>;

Replacements& replacements()
{
    static Everlasting<Replacements> only;
    return *only;
}

void offerReplacements()
{
    std::vector<ExprRef> rules;
    for (auto const& [word, replacement] : replacements())
        rules.push_back(
            MakeRuleExpr(MakeStringExprFromUnicode(word), MakeStringExprFromUnicode(replacement)));
    SetSpellingReplacements(MakeListExpr(std::span(rules)));
}

// Without what holds around it: lists further out count by themselves.
CellStyle const* ownStyle(Notebook& notebook, OptionScope scope)
{
    switch (scope) {
    case OptionScope::GlobalPreferences:
        return GetGlobalCellStyle();
    case OptionScope::GlobalSession:
        return GetSessionCellStyle();
    case OptionScope::NotebookDefault:
        return notebook.ownStyle();
    default:
        Cell const* const cell = FirstSelectedCell(notebook);
        return cell ? cell->ownStyle() : GetBaseCellStyle();
    }
}

struct WordList
{
    std::vector<ExprRef> others;
    bool hasWord = false;
};

WordList listWithout(std::u16string_view word, Notebook& notebook, OptionScope scope, CommandOrOption option)
{
    WordList words;
    CellStyle const* const style = ownStyle(notebook, scope);
    ExprObject const* const list = CellStyleSetsOption(style, option)
                                       ? GetCellStyleExpr(style, CommandStyleOption(option))
                                       : SharedExprs().emptyList;
    for (int i = 1; i <= list->length(); ++i)
        if (list->part(i)->isString() && DecodeLinkText(list->text(i)) == word)
            words.hasWord = true;
        else
            words.others.emplace_back(list->part(i));
    return words;
}

using Problems = KeywordSet<SpellingProblem>;

Problems problemsIn(Notebook& notebook, OptionScope scope, CommandOrOption option)
{
    const std::vector<CellStyle*> styles = StylesInScope(notebook, scope);
    return styles.empty() ? Problems()
                          : GetCellStyleKeywords<SpellingProblem>(styles.front(), CommandStyleOption(option));
}

void setProblems(Notebook& notebook, OptionScope scope, CommandOrOption option, Problems problems)
{
    const ExprRef names = KeywordSetExpr(option, problems.asBits());
    SetOptionInScope(notebook, scope, option, names->isList() ? names.get() : MakeListExpr(names).get());
}

}

void AcceptWord(Notebook& notebook, OptionScope scope, std::u16string_view written)
{
    using enum CommandOrOption;
    const std::u16string word = ListedWord(written);
    if (replacements().erase(word) > 0)
        offerReplacements();
    CommandOrOption option = SpellingDictionariesIncorrectWords;
    WordList words = listWithout(word, notebook, scope, option);
    if (!words.hasWord) {
        option = SpellingDictionariesCorrectWords;
        words = listWithout(word, notebook, scope, option);
        words.others.push_back(MakeStringExprFromUnicode(word));
    }
    SetOptionInScope(notebook, scope, option, MakeListExpr(std::span(words.others)).get());
}

bool CanStopReporting(TextResource problem)
{
    return SpellingProblemOf(problem).has_value();
}

void StopReporting(Notebook& notebook, OptionScope scope, TextResource problem)
{
    using enum CommandOrOption;
    const std::optional<SpellingProblem> named = SpellingProblemOf(problem);
    if (!named)
        return;
    const Problems always = problemsIn(notebook, scope, SpellingOptionsAlwaysStop);
    if (always.has(*named))
        setProblems(notebook, scope, SpellingOptionsAlwaysStop, always.without(*named));
    else
        setProblems(notebook, scope, SpellingOptionsAlwaysSkip,
                    problemsIn(notebook, scope, SpellingOptionsAlwaysSkip).with(*named));
}

void RememberReplacement(std::u16string_view word, std::u16string_view replacement)
{
    replacements()[ListedWord(word)] = replacement;
    offerReplacements();
}
