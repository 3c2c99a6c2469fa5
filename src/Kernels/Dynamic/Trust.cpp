#include "Kernels/Dynamic/Trust.h"

#include "Expressions/WriteExpr.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <vector>

namespace {

namespace Item = TrustedPathItem;

struct TrustOfNotebook
{
    Trust trust = Trust::Open;
    std::string path;             // for which that holds
    std::vector<ExprRef> refused; // that the user will see
    int trigger = 0;              // fired when the user has answered
    bool isAsked = false;
};
using TrustOfNotebooks = std::map<int, TrustOfNotebook>; // by their numbers

constexpr std::size_t MostShown = 20;

TrustOfNotebooks& trustOfNotebooks()
{
    static Everlasting<TrustOfNotebooks> only;
    return *only;
}

// What was saved elsewhere since keeps the user's answer.
TrustOfNotebook& trustOf(Notebook const& notebook)
{
    auto const [found, isNew] = trustOfNotebooks().try_emplace(notebook.number);
    if (isNew) {
        found->second.path = notebook.filePath;
        found->second.trust =
            notebook.filePath.empty() || IsInTrustedPlace(notebook.filePath) ? Trust::Given : Trust::Open;
    }
    return found->second;
}

class TrustDialog final : public NoteDialog
{
public:
    TrustDialog(Notebook& notebook, std::vector<ExprRef> const& refused)
        : NoteDialog(DialogID::TrustedPath), notebook(notebook), refused(refused)
    {}

private:
    bool initFunction(bool, bool) override
    {
        NString text;
        for (ExprRef const& expression : refused) {
            text.append(NString(ExprToString(expression.get())));
            text.append(NString(u"\n"));
        }
        item(Item::Question).setText(FormatAlertText(TextResource::trustDynamicContentText, {}));
        item(Item::Code).setText(text);
        return true;
    }
    bool itemsFunction(int chosen, bool) override
    {
        if (chosen == Item::Preferences) {
            ApplyGlobalOptionChanges(SetCellStyleString(GetGlobalCellStyle(),
                                                        CellStyleCommand::PreferencesSettingsPage, "System"));
            DoMenuCommand(nullptr, {NMenuCommand::PreferencesDialog});
        }
        const bool isAnswer = chosen == Item::Enable || chosen == Item::Disable ||
                              chosen == Item::Preferences || chosen == CancelItem;
        if (!isAnswer || !notebook)
            return isAnswer;
        TrustOfNotebook& decided = trustOf(*notebook);
        decided.trust = chosen == Item::Enable ? Trust::Given : Trust::Refused;
        decided.refused.clear();
        GetOptionTriggers().fire(&decided.trigger);
        if (FEObj const* const own = GetFEObj(notebook.get()))
            NoteKeptValueChanged(own->number);
        KeepNotebookEvaluated(*notebook);
        return true;
    }

    LiveRef<Notebook> const notebook;
    std::vector<ExprRef> const refused;
};

}

bool MayRun(EvaluationContext& context, ExprObject const* expression)
{
    Notebook const* const notebook = context.notebook();
    if (!notebook)
        return true;
    TrustOfNotebook& trust = trustOf(*notebook);
    if (trust.trust == Trust::Given)
        return true;
    GetOptionTriggers().registerContext(context, &trust.trigger);
    const bool isNew = std::ranges::find(trust.refused, ExprRef(expression)) == trust.refused.end();
    if (trust.trust == Trust::Open && isNew && trust.refused.size() < MostShown)
        trust.refused.emplace_back(expression);
    PostTickleEvent();
    return false;
}

void AskForTrust()
{
    if (NoDialogMode || NoteDialog::isModalRunning())
        return;
    for (auto& [number, trust] : trustOfNotebooks()) {
        Notebook* const notebook = NotebookFromNumber(number);
        const bool isDue = trust.trust == Trust::Open && !trust.refused.empty() && !trust.isAsked;
        if (!isDue || !notebook || !notebook->window())
            continue;
        trust.isAsked = true;
        NoteDialog::create(FERef<TrustDialog>::make(*notebook, trust.refused), {.owner = notebook->window()});
        return;
    }
}
