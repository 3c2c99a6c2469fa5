#include "Kernels/Dynamic/Trust.h"

#include "Cells/CellCode.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ReadableCode.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/KernelTask.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventLoop.h"
#include "Platform/WriterFirst.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <utility>
#include <vector>

// All versions of a file share it until the user agrees to one of them.
struct TrustInContent
{
    Trust trust;
    std::map<ContentOrigin const*, std::vector<ExprRef>> refused{}; // that the user will see, by version
    int trigger = 0;                                                // fired when the user has answered
    bool isAsked = false;

    ~TrustInContent() { GetOptionTriggers().forget(&trigger); }
};

namespace {

namespace Item = TrustedPathItem;

// More than anybody reads.
constexpr std::size_t MostShown = 1000;

TrustInContent& trustOf(Notebook const& notebook)
{
    ContentOrigin const& origin = *notebook.origin;
    if (!origin.trust)
        origin.trust = std::make_shared<TrustInContent>(
            TrustInContent{origin.kind == ContentOrigin::Documentation ? Trust::Refused
                           : IsFromTrustedPlace(notebook)              ? Trust::Given
                                                                       : Trust::Open});
    return *origin.trust;
}

// What did not run here. It stays known after a refusal, since the user may be asked again.
std::vector<ExprRef>& refusedIn(Notebook const& notebook)
{
    return trustOf(notebook).refused[notebook.origin.get()];
}

// Whoever goes back to what was there before he agreed has not seen all of it.
class AgreementStep final : public UndoStep
{
public:
    AgreementStep(Notebook& notebook, ContentOriginRef before) : notebook(notebook), other(std::move(before))
    {}

    void exchange() override { std::swap(notebook.origin, other); }
    bool hasChange() const override { return true; }
    std::size_t bytes() const override { return 0; }

private:
    Notebook& notebook;
    ContentOriginRef other;
};

// What was cut or copied before has the old origin, and stays from elsewhere.
void agree(Notebook& notebook)
{
    ContentOriginRef seen = CountedRef<ContentOrigin>::make(notebook.origin->kind, notebook.origin->file);
    seen->trust = std::make_shared<TrustInContent>(TrustInContent{Trust::Given});
    notebook.changes().addToNewest(
        std::make_unique<AgreementStep>(notebook, std::exchange(notebook.origin, std::move(seen))));
}

void decide(Notebook& notebook, Trust answer)
{
    trustOf(notebook);
    const std::shared_ptr<TrustInContent> shared = notebook.origin->trust;
    shared->isAsked = false;
    if (answer == Trust::Given)
        agree(notebook);
    else
        shared->trust = answer;
    GetOptionTriggers().fire(&shared->trigger);
    if (NumberedObject const* const own = NumberedObjectAt(&notebook))
        NoteKeptValueChanged(own->number);
    KeepNotebookEvaluated(notebook);
}

// The program's own pages wait for the reader to use them, since what is live there sets his variables.
bool isAllowedByUse(Notebook& notebook)
{
    ContentOrigin const& origin = *notebook.origin;
    if (origin.kind != ContentOrigin::Documentation || !IsPartOfProgram(origin.file))
        return false;
    decide(notebook, Trust::Given);
    return true;
}

std::u16string nameOf(Notebook& notebook)
{
    std::string const& file = notebook.origin->file;
    return ReadableName(file.empty() ? NotebookTitle(notebook, TitleUse::Name).view()
                                     : std::u16string_view(FromUTF8(file)));
}

void ask(Notebook& notebook, ReadableCodeList first, std::function<void()> agreed);

// Whoever agrees has agreed to all that the notebook holds, and sees it.
class TrustDialog final : public ItemDialog
{
public:
    // First stands what he has clicked on.
    TrustDialog(Notebook& notebook, ReadableCodeList first, std::function<void()> agreed)
        : ItemDialog(DialogID::TrustedPath), notebook(notebook), asked(notebook.origin),
          changed(NotebookChangeTime(notebook)), first(std::move(first)),
          code(allCodeOf(notebook, this->first)), agreed(std::move(agreed))
    {}

private:
    static ReadableCodeList allCodeOf(Notebook& notebook, ReadableCodeList code)
    {
        for (ExprRef const& refused : refusedIn(notebook))
            code.add(ReadableCode(*refused));
        code.add(notebook);
        return code;
    }
    // The file has changed since, or the user has brought back what he had taken out.
    bool isOutdated() const { return notebook->origin != asked || NotebookChangeTime(*notebook) != changed; }

    bool fillItems(bool) override
    {
        item(Item::Question).setText(FormatAlertText(TextResource::trustDynamicContentText, {}));
        item(Item::File).setText(nameOf(*notebook));
        item(Item::Code).setText(code.text());
        item(Item::Enable).setWithoutAltLetter();
        return true;
    }
    bool itemUsed(int chosen, bool) override
    {
        if (chosen == Item::Preferences) {
            ApplyGlobalOptionChanges(
                SetCellStyleString(GetGlobalCellStyle(), StyleOption::PreferencesSettingsPage, "System"));
            RunCommand(nullptr, {.command = CommandOrOption::PreferencesDialog,
                                 .argument = MakeStringExpr("NotebookSecurityOptions")});
        }
        const bool isAnswer = chosen == Item::Enable || chosen == Item::Disable ||
                              chosen == Item::Preferences || chosen == CancelItem;
        if (!isAnswer || !notebook || notebook->origin->trust != asked->trust)
            return isAnswer;
        if (chosen == Item::Enable && isOutdated()) {
            ask(*notebook, first, agreed);
            return true;
        }
        decide(*notebook, chosen == Item::Enable ? Trust::Given : Trust::Refused);
        if (!IsTrusted(*notebook))
            return true;
        // Now it gets the style sheet and the window that it asks for.
        notebook->setStyleDefinitions(notebook->getStyleDefinitions());
        agreed();
        return true;
    }

    LiveRef<Notebook> const notebook;
    ContentOriginRef const asked; // of what the question shows
    double const changed;         // when that was
    ReadableCodeList const first, code;
    std::function<void()> const agreed;
};

// A question that is open already shows other code.
void ask(Notebook& notebook, ReadableCodeList first, std::function<void()> agreed)
{
    DesktopWindow* const window = notebook.window();
    if (ItemDialog* const open = FindDialogWindow(DialogID::TrustedPath, window))
        open->close();
    ItemDialog::create(CountedRef<TrustDialog>::make(notebook, std::move(first), std::move(agreed)),
                       {.owner = window});
}

}

bool MayRun(EvaluationContext& context, ExprObject const* expression)
{
    Notebook const* const notebook = context.notebook();
    if (!notebook) // what the program or its settings say; nobody knows who has written a box alone
        return !context.hasObject();
    TrustInContent& trust = trustOf(*notebook);
    if (trust.trust == Trust::Given)
        return true;
    GetOptionTriggers().registerContext(context, &trust.trigger);
    std::vector<ExprRef>& refused = refusedIn(*notebook);
    const auto isSameCode = [&](ExprRef const& known) {
        return known == expression || (!known->head()->isSymbol() && known->head() == expression->head());
    };
    if (refused.size() < MostShown && std::ranges::none_of(refused, isSameCode))
        refused.emplace_back(expression);
    RequestIdlePass();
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

static void whenTrusted(Notebook& notebook, std::function<void(ReadableCodeList&)> const& addFirst,
                        std::function<void()> act)
{
    if (IsTrusted(notebook) || isAllowedByUse(notebook))
        return act();
    if (NoDialogMode) {
        const std::string name = ToUTF8(nameOf(notebook));
        const MessageArgument file[] = {name};
        return ReportConsoleError(FormatAlertText(TextResource::codeNotAgreedTo, file), 0);
    }
    if (!notebook.window() || ItemDialog::isModalRunning())
        return;
    ReadableCodeList code;
    addFirst(code);
    ask(notebook, std::move(code), std::move(act));
}

void WhenTrusted(EvaluationContext const& context, std::vector<ExprRef> code, std::function<void()> act)
{
    Notebook* const notebook = context.notebook();
    if (!notebook)
        return act();
    const auto addFirst = [&](ReadableCodeList& list) {
        for (ExprRef const& expression : code)
            list.add(ReadableCode(*expression));
    };
    whenTrusted(*notebook, addFirst, std::move(act));
}

void WhenTrusted(Notebook& notebook, std::vector<LiveRef<Cell>> const& cells, std::function<void()> act)
{
    const auto addFirst = [&](ReadableCodeList& list) {
        for (LiveRef<Cell> const& cell : cells)
            list.add(*cell);
    };
    whenTrusted(notebook, addFirst, std::move(act));
}

void AskForTrust()
{
    if (NoDialogMode || ItemDialog::isModalRunning())
        return;
    for (DesktopWindow* const window :
         MatchingWindows(NotebookWindows | PaletteWindows | OtherWindows | HiddenWindowsToo)) {
        Notebook* const notebook = window->notebook();
        TrustInContent* const known = notebook ? notebook->origin->trust.get() : nullptr;
        if (!known || known->trust != Trust::Open || known->isAsked || refusedIn(*notebook).empty())
            continue;
        known->isAsked = true;
        const WriterFirst writerFirst;
        ask(*notebook, {}, [] {});
        return;
    }
}
