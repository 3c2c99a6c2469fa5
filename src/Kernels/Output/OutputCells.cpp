#include "Kernels/Output/OutputCells.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellCode.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Kernel.h"
#include "Kernels/Output/AutomaticSaving.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventUtilities.h"
#include "Text/VXRec.h"

namespace {

constexpr int ScrollToOutput = 8; // of EvaluationCompletionAction

OutputPlace messagesPlace()
{
    return {MessagesNotebook(), nullptr};
}

CellStyleCommand styleOptionOf(OutputKind kind)
{
    switch (kind) {
    case OutputKind::Result:
        return CellStyleCommand::GeneratedCellStylesOutput;
    case OutputKind::Picture:
        return CellStyleCommand::GeneratedCellStylesGraphics;
    case OutputKind::Print:
        return CellStyleCommand::GeneratedCellStylesPrint;
    case OutputKind::PrintTemporary:
        return CellStyleCommand::GeneratedCellStylesPrintTemporary;
    default:
        return CellStyleCommand::GeneratedCellStylesMessage;
    }
}

// What its style does not make of it already.
void markAsOutput(cellRecord& cell)
{
    for (const CellStyleCommand option :
         {CellStyleCommand::GeneratedCell, CellStyleCommand::CellAutoOverwrite}) {
        if (!cell.isOn(option) && !CellStyleSetsOption(cell.ownStyle(), option))
            SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), option, true));
    }
}

// What the user has set at the cell that this one replaces.
void takeOverSettings(cellRecord& cell, cellRecord const& input, KernelTask const& task)
{
    ReplacedStyles::OfOutput* const replaced =
        task.replacedStyles ? task.replacedStyles->find(cell.styleName) : nullptr;
    if (!replaced)
        return;
    if (cell.tags.empty())
        cell.tags = std::exchange(replaced->tags, {});
    if (!input.isOn(CellStyleCommand::PreserveOldOutputGraphicsAttributes))
        return;
    if (BoxDataBox* const boxes = cell.content ? cell.content->boxTree() : nullptr)
        replaced->graphics.giveTo(*boxes);
    sCellStyle* kept = replaced->own;
    for (const CellStyleCommand ofContent :
         {CellStyleCommand::SingleLetterItalics, CellStyleCommand::MultiLetterItalics,
          CellStyleCommand::ScriptLevel, CellStyleCommand::FormatType, CellStyleCommand::Evaluator})
        kept = SetCellStyleFlag(kept, ofContent, false);
    // The new picture has a shape of its own: a negative height asks for as large an area.
    constexpr CellStyleCommand size = CellStyleCommand::ImageSize;
    const NPoint present = GetCellStylePoint(kept, size);
    if (IsGraphicsType(cell.type) && CellStyleSetsOption(kept, size) && present.x > 0 && present.y > 0)
        kept = SetCellStylePoint(kept, size, {present.x, -present.y});
    SetOwnCellStyle(cell, MergeCellStyleValues(kept, cell.ownStyle()));
}

// What is live in the cell asks the kernel that has brought it, which is named even where it is the
// notebook's: that may get another one.
void takeOverKernel(cellRecord& cell, cellRecord& input)
{
    constexpr CellStyleCommand option = CellStyleCommand::Evaluator;
    char const* const kernel = EvaluatorAt({input.notebook(), input});
    const bool isOther = kernel != EvaluatorAt({input.notebook(), cell});
    const bool outlastsNotebook = HoldsWhatIsLive(cell);
    if ((isOther || outlastsNotebook) && !CellStyleSetsOption(cell.ownStyle(), option))
        SetOwnCellStyle(cell, SetCellStyleString(cell.ownStyle(), option, kernel));
}

bool isOutput(cellRecord& cell)
{
    return IsGeneratedCell(cell) || IsOverwritableOutputCell(cell);
}

// Looks on from the last output that the task has brought.
cellRecord* endOfOutput(cellRecord& input, KernelTask const* task)
{
    cellRecord* const last = task ? task->output.lastCell.get() : nullptr;
    const bool isThere = last && last->isLinked() && &last->notebook() == &input.notebook();
    cellRecord* next = (isThere ? *last : input).node.next;
    while (next && isOutput(*next))
        next = next->node.next;
    return next;
}

// Groups that are closed stay so, whatever is evaluated in there.
bool staysHidden(cellRecord const& input)
{
    const int actions =
        GetCellStyleInt(input.notebook().style(), CellStyleCommand::EvaluationCompletionAction);
    return (input.isHidden || CellGroupState(input) == GroupState::Closed) && !(actions & ScrollToOutput);
}

// Two clicks at a result hide its input.
bool isHiddenByOutput(cellRecord const& input)
{
    return input.isHidden && CellGroupState(input) == GroupState::Partly;
}

void hideInput(CellListEdit& edit, cellRecord& input, cellRecord const& lastOutput)
{
    CellList const& cells = input.notebook().cells;
    GroupState state;
    state.kind = GroupState::Partly;
    for (int place = 2; place <= cells.indexOf(lastOutput) - cells.indexOf(input) + 1; ++place)
        state.shownPlaces.push_back(place);
    edit.setGroupState(input, std::move(state));
}

// Whoever stands right above a new cell goes on below it, and a selection of cells up to there includes it.
class SelectionAbove
{
public:
    SelectionAbove(Notebook& notebook, cellRecord const* above) : notebook(notebook)
    {
        NoteSelection const& selection = notebook.selection;
        if (!above)
            return;
        isGap = selection.type == NoteSelection::Cell && selection.cellPart == NoteSelection::BelowCell &&
                selection.theCell == above;
        isRange = selection.type == NoteSelection::Range && above->selectionLevel >= 0;
    }
    void moveBelow(cellRecord& cell) const
    {
        if (cell.isHidden)
            return;
        if (isGap)
            NoteSelectGap(notebook, cell, NoteSelection::BelowCell);
        if (isRange) {
            NoteMarkCells(notebook, cell, cell);
            NoteNormalizeSelection(notebook);
        }
    }

private:
    Notebook& notebook;
    bool isGap = false, isRange = false;
};

// Who cuts an input that runs, and pastes it, looks for the answer there. The label tells it from other
// inputs.
cellRecord* pastedAgain(Notebook& notebook, cellRecord& cut)
{
    if (cut.label.empty())
        return nullptr;
    const std::u16string text = TextOfCell(cut, TextUse::Input);
    for (cellRecord& cell : notebook.cells)
        if (cell.label == cut.label && TextOfCell(cell, TextUse::Input) == text)
            return &cell;
    return nullptr;
}

}

bool OutputPlace::isMessages() const
{
    return notebook && notebook.get() == FindMessagesNotebook();
}

cellRecord* InputOfTask(KernelTask const& task)
{
    Notebook* const notebook = task.place.notebook.get();
    cellRecord* const input = notebook ? task.place.listedCell() : nullptr;
    return notebook && !input && task.place.cell ? pastedAgain(*notebook, *task.place.cell) : input;
}

LaterEdits const& EditsOfTask(KernelTask const& task)
{
    cellRecord const* const input = InputOfTask(task);
    if (input && input != task.place.listedCell())
        task.edits.goOnBelow(*input);
    return task.edits;
}

OutputPlace PlaceOfTask(KernelTask const* task)
{
    Notebook* const notebook = task ? task->place.notebook.get() : nullptr;
    cellRecord* const input = task ? InputOfTask(*task) : nullptr;
    const bool isInputGone =
        notebook && task->isEvaluation() && !input; // anywhere else it would seem to answer others
    if (!notebook || isInputGone || notebook->isOn(CellStyleCommand::Deployed))
        return messagesPlace();
    return {notebook, input};
}

std::vector<OutputPlace> PlacesForOutput(PacketOrigin const& origin, OutputKind kind)
{
    if (kind == OutputKind::Result || kind == OutputKind::Picture)
        return {PlaceOfTask(origin.task.get())};
    const CellStyleCommand option =
        IsMessage(kind) ? CellStyleCommand::MessageOptionsKernelMessageAction : CellStyleCommand::PrintAction;
    const auto actions = MessageAction(GetCellStyleInt(GetGlobalCellStyle(), option));
    if (actions & MessageAction::Beep)
        Beep();
    std::vector<OutputPlace> places;
    if (actions & MessageAction::PrintToNotebook)
        places.push_back(PlaceOfTask(origin.task.get()));
    if ((actions & MessageAction::PrintToConsole) && (places.empty() || !places.front().isMessages()))
        places.push_back(messagesPlace());
    return places;
}

char const* GeneratedCellStyle(OutputPlace const& place, OutputKind kind)
{
    sCellStyle const* const style = place.input ? place.input->style() : place.notebook->style();
    ExprObject const* const value = GetCellStyleExpr(style, styleOptionOf(kind));
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    return InternCString(name ? name : "Output");
}

CellHandle MakeOutputCell(OutputPlace const& place, ExprObject const* expression, char const* styleName)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    if (!link || !expression->putToLink(link.get()))
        return nullptr;
    CellHandle cell = ReadCellFromExpression(link.get(), *place.notebook);
    if (cell && !cell->styleName)
        cell->styleName = styleName;
    return cell;
}

CellHandle MakeOutputTextCell(OutputPlace const& place, std::u16string_view text, char const* styleName)
{
    CellHandle cell = NewCellInNotebook(*place.notebook, styleName, CellType::Text);
    AppendOutputText(*cell, text);
    return cell;
}

bool AppendOutputText(cellRecord& cell, std::u16string_view text)
{
    const CellScope scope(cell);
    VXRec* const characters = scope.shown().styledText();
    if (!characters)
        return false;
    const int end = characters->length();
    // Programs print what they have read, and nobody knows whose words these are.
    characters->replace(end, end, WithSpelledOperators(text), characters->typingFormat(end));
    return true;
}

static void finishPicture(cellRecord& cell)
{
    if (auto* const picture = dynamic_cast<PictureContent*>(CellScope(cell).native()))
        picture->finishPicture();
}

cellRecord& InsertOutputCell(OutputPlace const& place, CellHandle handle, KernelTask* task)
{
    Notebook& notebook = *place.notebook;
    cellRecord* const input = place.input.get();
    cellRecord& cell = *handle;
    markAsOutput(cell);
    if (place.isMessages() && !CellStyleSetsOption(cell.ownStyle(), CellStyleCommand::ShowCellLabel))
        SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), CellStyleCommand::ShowCellLabel, true));
    cellRecord* next = nullptr;
    const bool hidesInput = input && isHiddenByOutput(*input);
    if (task && task->isUsersAct && !IsTrusted(notebook) && ContentHoldsCode(cell))
        AskForTrustAgain(notebook);
    if (input) {
        cell.isHidden = staysHidden(*input);
        // Who looks at output that is replaced goes on looking at the same place.
        if (cellRecord const* const old = input->node.next; old && task && task->replacesOldOutput)
            cell.measures.height = old->measures.height;
        if (task && std::exchange(task->replacesOldOutput, false))
            DeleteOldOutputCells(*task);
        if (task)
            takeOverSettings(cell, *input, *task);
        takeOverKernel(cell, *input);
        next = endOfOutput(*input, task);
    }
    const SelectionAbove selection(notebook, next ? next->node.previous : notebook.cells.last());
    // What a button prints is one step, unless all of it goes again.
    const bool isPassing = cell.styleName == GeneratedCellStyle(place, OutputKind::PrintTemporary);
    if (task && task->isUsersAct && !task->edits && !isPassing && task->place.notebook.get() == &notebook)
        task->edits = LaterEdits(notebook);
    {
        CellListEdit edit(notebook, task ? EditsOfTask(*task) : LaterEdits());
        edit.insert(std::move(handle), next);
        if (hidesInput)
            hideInput(edit, *input, cell);
    }
    selection.moveBelow(cell);
    if (task) {
        if (input)
            task->output.lastCell = cell;
        task->output.printCell = {}; // what is printed from now on stands below this one
    }
    if (place.isMessages()) {
        ShowNewMessages();
    } else {
        if (cell.isOn(CellStyleCommand::GenerateImageCachesOnPlacement))
            finishPicture(cell);
        SaveWithNewOutput(notebook);
    }
    return cell;
}
