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
#include "Notebook/EditingCommands.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionReports.h"
#include "Platform/EventUtilities.h"
#include "Text/StyledText.h"

namespace {

OutputPlace messagesPlace()
{
    return {MessagesNotebook(), nullptr};
}

StyleOption styleOptionOf(OutputKind kind)
{
    switch (kind) {
    case OutputKind::Result:
        return StyleOption::GeneratedCellStylesOutput;
    case OutputKind::Picture:
        return StyleOption::GeneratedCellStylesGraphics;
    case OutputKind::Print:
        return StyleOption::GeneratedCellStylesPrint;
    case OutputKind::PrintTemporary:
        return StyleOption::GeneratedCellStylesPrintTemporary;
    default:
        return StyleOption::GeneratedCellStylesMessage;
    }
}

// What its style does not make of it already.
void markAsOutput(Cell& cell)
{
    for (const StyleOption option : {StyleOption::GeneratedCell, StyleOption::CellAutoOverwrite}) {
        if (!cell.isOn(option) && !CellStyleSetsOption(cell.ownStyle(), option))
            SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), option, true));
    }
}

// What the user has set at the cell that this one replaces.
void takeOverSettings(Cell& cell, Cell const& input, KernelTask const& task)
{
    ReplacedStyles::OfOutput* const replaced =
        task.replacedStyles ? task.replacedStyles->find(cell.styleName) : nullptr;
    if (replaced && cell.tags.empty())
        cell.tags = std::exchange(replaced->tags, {});
    const bool keepsLook = replaced && input.isOn(StyleOption::PreserveOldOutputGraphicsAttributes);
    if (BoxDataBox* const boxes = cell.content ? cell.content->boxTree() : nullptr) {
        SettingsByHand none;
        (keepsLook ? replaced->graphics : none).giveTo(*boxes);
    }
    if (!keepsLook)
        return;
    CellStyle* kept = replaced->own;
    for (const StyleOption ofContent :
         {StyleOption::SingleLetterItalics, StyleOption::MultiLetterItalics, StyleOption::ScriptLevel,
          StyleOption::FormatType, StyleOption::Evaluator})
        kept = MarkCellStyleOption(kept, ofContent, false);
    // The new picture has a shape of its own: a negative height asks for as large an area.
    constexpr StyleOption size = StyleOption::ImageSize;
    const Point present = GetCellStylePoint(kept, size);
    if (IsGraphicsType(cell.type) && CellStyleSetsOption(kept, size) && present.x > 0 && present.y > 0)
        kept = SetCellStylePoint(kept, size, {present.x, -present.y});
    SetOwnCellStyle(cell, MergeCellStyleValues(kept, cell.ownStyle()));
}

// What is live in the cell asks the kernel that has brought it, which is named even where it is the
// notebook's: that may get another one.
void takeOverKernel(Cell& cell, Cell& input)
{
    constexpr StyleOption option = StyleOption::Evaluator;
    char const* const kernel = EvaluatorAt({input.notebook(), input});
    const bool isOther = kernel != EvaluatorAt({input.notebook(), cell});
    const bool outlastsNotebook = HoldsDynamicContent(cell);
    if ((isOther || outlastsNotebook) && !CellStyleSetsOption(cell.ownStyle(), option))
        SetOwnCellStyle(cell, SetCellStyleString(cell.ownStyle(), option, kernel));
}

bool isOutput(Cell& cell)
{
    return IsGeneratedCell(cell) || IsOverwritableOutputCell(cell);
}

// Looks on from the last output that the task has brought.
Cell* endOfOutput(Cell& input, KernelTask const* task)
{
    Cell* const last = task ? task->output.lastCell.get() : nullptr;
    const bool isThere = last && last->isLinked() && &last->notebook() == &input.notebook();
    Cell* next = (isThere ? *last : input).node().next;
    while (next && isOutput(*next))
        next = next->node().next;
    return next;
}

// Groups that are closed stay so, whatever is evaluated in there.
bool staysHidden(Cell const& input)
{
    const auto actions = GetCellStyleKeywords<CompletionAction>(input.notebook().style(),
                                                                StyleOption::EvaluationCompletionAction);
    return (input.isHidden || CellGroupState(input) == GroupState::Closed) &&
           !actions.has(CompletionAction::ScrollToOutput);
}

// Two clicks at a result hide its input.
bool isHiddenByOutput(Cell const& input)
{
    return input.isHidden && CellGroupState(input) == GroupState::Partly;
}

void hideInput(CellListEdit& edit, Cell& input, Cell const& lastOutput)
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
    SelectionAbove(Notebook& notebook, Cell const* above) : notebook(notebook)
    {
        NotebookSelection const& selection = notebook.selection;
        if (!above)
            return;
        isGap = selection.type == NotebookSelection::AtCell &&
                selection.cellPart == NotebookSelection::BelowCell && selection.anchorCell == above;
        isRange = selection.type == NotebookSelection::Range && above->selectionLevel >= 0;
    }
    void moveBelow(Cell& cell) const
    {
        if (cell.isHidden)
            return;
        if (isGap)
            LeadCaretBelow(notebook, cell);
        if (isRange) {
            MarkCells(notebook, cell, cell);
            NormalizeSelection(notebook);
        }
    }

private:
    Notebook& notebook;
    bool isGap = false, isRange = false;
};

// Who cuts an input that runs, and pastes it, looks for the answer there. The label tells it from other
// inputs.
Cell* pastedAgain(Notebook& notebook, Cell& cut)
{
    if (cut.label.empty())
        return nullptr;
    const std::u16string text = TextOfCell(cut, TextUse::Input);
    for (Cell& cell : notebook.cells)
        if (cell.label == cut.label && TextOfCell(cell, TextUse::Input) == text)
            return &cell;
    return nullptr;
}

}

bool OutputPlace::isMessages() const
{
    return notebook && notebook.get() == FindMessagesNotebook();
}

Cell* InputOfTask(KernelTask const& task)
{
    Notebook* const notebook = task.place.notebook.get();
    Cell* const input = notebook ? task.place.listedCell() : nullptr;
    return notebook && !input && task.place.cell ? pastedAgain(*notebook, *task.place.cell) : input;
}

LaterEdits const& EditsOfTask(KernelTask const& task)
{
    Cell const* const input = InputOfTask(task);
    if (input && input != task.place.listedCell())
        task.edits.goOnBelow(*input);
    return task.edits;
}

OutputPlace PlaceOfTask(KernelTask const* task)
{
    Notebook* const notebook = task ? task->place.notebook.get() : nullptr;
    Cell* const input = task ? InputOfTask(*task) : nullptr;
    const bool isInputGone =
        notebook && task->isEvaluation() && !input; // anywhere else it would seem to answer others
    if (!notebook || isInputGone || notebook->isOn(StyleOption::Deployed))
        return messagesPlace();
    return {notebook, input};
}

std::vector<OutputPlace> PlacesForOutput(PacketOrigin const& origin, OutputKind kind)
{
    if (kind == OutputKind::Result || kind == OutputKind::Picture)
        return {PlaceOfTask(origin.task.get())};
    const StyleOption option =
        IsMessage(kind) ? StyleOption::MessageOptionsKernelMessageAction : StyleOption::PrintAction;
    const auto actions = MessageActionsOf(GetGlobalCellStyle(), option);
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
    CellStyle const* const style = place.input ? place.input->style() : place.notebook->style();
    ExprObject const* const value = GetCellStyleExpr(style, styleOptionOf(kind));
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    return InternText(name ? name : "Output");
}

CellOwner MakeOutputCell(OutputPlace const& place, ExprObject const* expression, char const* styleName)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    if (!link || !expression->putToLink(link.get()))
        return nullptr;
    CellOwner cell = ReadCellFromExpression(link.get(), *place.notebook);
    if (cell && !cell->styleName)
        cell->styleName = styleName;
    return cell;
}

CellOwner MakeOutputTextCell(OutputPlace const& place, std::u16string_view text, char const* styleName)
{
    CellOwner cell = NewCellInNotebook(*place.notebook, styleName, CellType::Text);
    AppendOutputText(*cell, text);
    return cell;
}

bool AppendOutputText(Cell& cell, std::u16string_view text)
{
    const CellScope scope(cell);
    StyledText* const characters = scope.shown().styledText();
    if (!characters)
        return false;
    const int end = characters->length();
    // Programs print what they have read, and nobody knows whose words these are.
    characters->replace(end, end, WithSpelledOperators(text), characters->typingFormat(end));
    return true;
}

static void finishPicture(Cell& cell)
{
    if (auto* const picture = dynamic_cast<PictureContent*>(CellScope(cell).native()))
        picture->finishPicture();
}

Cell& InsertOutputCell(OutputPlace const& place, CellOwner handle, KernelTask* task)
{
    Notebook& notebook = *place.notebook;
    Cell* const input = place.input.get();
    Cell& cell = *handle;
    markAsOutput(cell);
    if (place.isMessages() && !CellStyleSetsOption(cell.ownStyle(), StyleOption::ShowCellLabel))
        SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), StyleOption::ShowCellLabel, true));
    Cell* next = nullptr;
    const bool hidesInput = input && isHiddenByOutput(*input);
    if (input) {
        cell.isHidden = staysHidden(*input);
        // Who looks at output that is replaced goes on looking at the same place.
        if (Cell const* const old = input->node().next; old && task && task->replacesOldOutput)
            cell.measures.height = old->measures.height;
        if (task && std::exchange(task->replacesOldOutput, false))
            DeleteOldOutputCells(*task);
        if (task)
            takeOverSettings(cell, *input, *task);
        takeOverKernel(cell, *input);
        next = endOfOutput(*input, task);
    }
    const SelectionAbove selection(notebook, next ? next->node().previous : notebook.cells.last());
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
        if (cell.isOn(StyleOption::GenerateImageCachesOnPlacement))
            finishPicture(cell);
        SaveWithNewOutput(notebook);
    }
    return cell;
}
