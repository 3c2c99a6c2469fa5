#include "Kernels/Dynamic/Trust.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Kernels/KernelTask.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/WindowTitle.h"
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
#include <cstdio>
#include <filesystem>
#include <map>
#include <vector>

namespace {

namespace Item = TrustedPathItem;

struct TrustOfNotebook
{
    Notebook::Origin origin; // for which the decision holds
    Trust trust = Trust::Open;
    std::vector<ExprRef> refused; // that the user will see
    int trigger = 0;              // fired when the user has answered
    bool isAsked = false;
};

// By their numbers. They outlive the notebooks: copies of their cells may still be there.
using TrustOfNotebooks = std::map<int, TrustOfNotebook>;

// More than anybody reads.
constexpr std::size_t MostShown = 1000;

TrustOfNotebooks& trustOfNotebooks()
{
    static Everlasting<TrustOfNotebooks> only;
    return *only;
}

// A copy is as trusted as its original. When another file was read into the notebook, the answer for the one
// before says nothing any more.
TrustOfNotebook& trustOf(Notebook const& notebook)
{
    Notebook::Origin origin = notebook.origin;
    const int number = std::exchange(origin.notebook, 0);
    auto const [found, isNew] = trustOfNotebooks().try_emplace(number ? number : notebook.number);
    TrustOfNotebook& known = found->second;
    if (isNew || (number == 0 && known.origin != origin)) {
        known.origin = origin;
        // Anybody may add documentation: a page runs nothing before the user clicks on it.
        known.trust = IsHelpBrowser(notebook)        ? Trust::Refused
                      : IsFromTrustedPlace(notebook) ? Trust::Given
                                                     : Trust::Open;
        known.refused.clear();
        known.isAsked = false;
    }
    return known;
}

// Characters that turn the direction of writing, or show nothing, could hide what the code says.
std::u16string withSigns(std::u16string_view text)
{
    std::u16string shown;
    for (const char16_t character : text) {
        const bool isHidden = (character < u' ' && character != u'\n' && character != u'\t') ||
                              character == 0x061C || (character >= 0x200B && character <= 0x200F) ||
                              (character >= 0x2028 && character <= 0x202E) ||
                              (character >= 0x2060 && character <= 0x206F) || character == 0xFEFF;
        if (!isHidden) {
            shown += character;
            continue;
        }
        char sign[16];
        std::snprintf(sign, sizeof sign, "\\:%04x", unsigned(character));
        shown += FromUTF8(sign);
    }
    return shown;
}

class TrustDialog final : public NoteDialog
{
public:
    TrustDialog(Notebook& notebook, std::vector<ExprRef> refused, std::function<void()> agreed = {})
        : NoteDialog(DialogID::TrustedPath), notebook(notebook), refused(std::move(refused)),
          agreed(std::move(agreed))
    {}

private:
    bool initFunction(bool, bool) override
    {
        std::u16string text;
        for (ExprRef const& expression : refused)
            text += withSigns(NString(ExprToString(expression.get())).view()) + u'\n';
        std::string const& file = notebook->origin.file;
        item(Item::Question).setText(FormatAlertText(TextResource::trustDynamicContentText, {}));
        item(Item::File)
            .setText(withSigns(file.empty() ? NoteWindowTitle(*notebook, TitleUse::Name).view()
                                            : std::u16string_view(FromUTF8(file))));
        item(Item::Code).setText(text);
        return true;
    }
    bool itemsFunction(int chosen, bool) override
    {
        if (chosen == Item::Preferences) {
            ApplyGlobalOptionChanges(SetCellStyleString(GetGlobalCellStyle(),
                                                        CellStyleCommand::PreferencesSettingsPage, "System"));
            DoMenuCommand(nullptr, {.command = NMenuCommand::PreferencesDialog,
                                    .argument = MakeStringExpr("NotebookSecurityOptions")});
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
        if (agreed && decided.trust == Trust::Given)
            agreed();
        return true;
    }

    LiveRef<Notebook> const notebook;
    std::vector<ExprRef> const refused;
    std::function<void()> const agreed;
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

bool IsTrusted(Notebook const& notebook)
{
    return trustOf(notebook).trust == Trust::Given;
}

bool MayRunAt(LivePlace const& place, ExprObject const* expression)
{
    EvaluationContext context(place);
    return MayRun(context, expression);
}

void WhenTrusted(EvaluationContext const& context, ExprObject const* code, std::function<void()> act)
{
    Notebook* const notebook = context.notebook();
    if (!notebook || IsTrusted(*notebook))
        return act();
    if (notebook->window() && !NoDialogMode && !NoteDialog::isModalRunning())
        NoteDialog::create(
            FERef<TrustDialog>::make(*notebook, std::vector<ExprRef>{ExprRef(code)}, std::move(act)),
            {.owner = notebook->window()});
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
