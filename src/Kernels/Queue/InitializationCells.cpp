#include "Kernels/Queue/InitializationCells.h"

#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/TextResources.h"

#include <map>
#include <utility>

namespace {

// For which notebooks and evaluators the question of their initialization cells is settled, and whether these
// were evaluated.
using Initialized = std::map<std::pair<int, char const*>, bool>;

Initialized& initialized()
{
    static Everlasting<Initialized> only;
    return *only;
}

std::pair<int, char const*> entryOf(Notebook& notebook)
{
    return {notebook.number, EvaluatorAt({notebook, nullptr})};
}

InitializationCellEvaluation settingOf(Notebook& notebook)
{
    return GetCellStyleKeyword<InitializationCellEvaluation>(notebook.style(),
                                                             StyleOption::InitializationCellEvaluation);
}

bool hasInitializationCells(Notebook& notebook)
{
    for (Cell& cell : notebook.cells) {
        if (cell.isOn(StyleOption::InitializationCell))
            return true;
    }
    return false;
}

bool asksFirst(Notebook& notebook)
{
    CellStyle const* const global = GetGlobalCellStyle();
    const bool isAskedAtAll = GetCellStyleBool(global, StyleOption::InitializationCellWarning) &&
                              GetCellStyleBool(global, StyleOption::GlobalInitializationCellWarning);
    return !ServerMode && !NoDialogMode &&
           (isAskedAtAll || notebook.isOn(StyleOption::InitializationCellWarning));
}

AlertButton ask(Notebook& notebook)
{
    String text(GetTextResourceString(TextResource::initializationCellsBefore));
    text.append(NotebookTitle(notebook, TitleUse::Name));
    text.append(String(GetTextResourceString(TextResource::initializationCellsAfter)));
    return DesktopAlert{.message = text,
                        .defaultButton = AlertButton::YesByDefault,
                        .cancelButton = AlertButton::Cancel,
                        .otherButton = AlertButton::No,
                        .parent = notebook.window()}
        .run();
}

}

void PrepareInitialization(Notebook& notebook, std::function<void()> const& next)
{
    if (initialized().contains(entryOf(notebook)))
        return next();
    const LiveRef<Notebook> asked(notebook);
    if (settingOf(notebook) != InitializationCellEvaluation::False && hasInitializationCells(notebook)) {
        const AlertButton answer = asksFirst(notebook) ? ask(notebook) : AlertButton::YesByDefault;
        if (!asked || answer == AlertButton::Cancel)
            return;
        if (answer == AlertButton::YesByDefault || answer == AlertButton::Yes)
            return EvaluateInitializationCells(notebook, next);
    }
    initialized().try_emplace(entryOf(notebook), false);
    next();
}

void InitializeOpenedNotebook(Notebook& notebook)
{
    if (settingOf(notebook) == InitializationCellEvaluation::True && IsTrusted(notebook))
        PrepareInitialization(notebook, [] {});
}

void MarkInitialized(Notebook& notebook)
{
    initialized()[entryOf(notebook)] = true;
}

bool IsInitialized(Notebook& notebook)
{
    auto const& settled = initialized();
    auto const found = settled.find(entryOf(notebook));
    return found != settled.end() && found->second;
}

void EvaluateInitializationCells(Notebook& notebook, std::function<void()> const& next)
{
    const auto goOn = [initialized = LiveRef<Notebook>(notebook), next] {
        if (initialized)
            MarkInitialized(*initialized);
        next();
    };
    EvaluateSelectedCells(notebook,
                          {.wholeNotebook = true, .onlyInitialization = true, .movesSelection = false}, goOn);
}

void ForgetInitialization(char const* evaluator)
{
    std::erase_if(initialized(), [&](auto const& entry) { return entry.first.second == evaluator; });
}

void RenameInitialization(std::function<char const*(char const*)> const& nameNow)
{
    Initialized renamed;
    for (auto const& [entry, isEvaluated] : initialized())
        renamed.emplace(std::pair(entry.first, nameNow(entry.second)), isEvaluated);
    initialized() = std::move(renamed);
}
