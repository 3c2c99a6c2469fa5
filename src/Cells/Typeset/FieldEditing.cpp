#include "Cells/Typeset/FieldEditing.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Controls/AnimatorBox.h"
#include "Controls/InputFieldBox.h"
#include "Editing/EditingActions.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/NData.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/EventTracker.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

InputFieldBox& fieldOf(ControlRef const& field)
{
    return static_cast<InputFieldBox&>(field->control);
}

ControlRef fieldAtCaret(Notebook& notebook)
{
    Selection const* const selection = SelectionInBoxes(notebook.selection);
    Box* const field = selection ? selection->parentInputField() : nullptr;
    return field ? static_cast<InputFieldBox*>(field)->handle() : ControlRef();
}

// In a line of the window, which leaves the user where he is.
void tellWhetherTaken(Notebook& notebook, TypedValueKind kind, bool isTaken)
{
    const TextResource complaint =
        kind == TypedValueKind::Number ? TextResource::wantsNumber : TextResource::QEinternalErrorParseAction;
    ShowStatusText(notebook, isTaken ? NString() : NString(GetTextResourceString(complaint)));
}

// Making a value of boxes may take a kernel, which may do anything.
void takeValue(LiveRef<cellRecord> const& cell, ControlRef const& field)
{
    NoLoopScope::afterwards([=] {
        if (!cell || !field)
            return;
        ExprRef typed;
        {
            const CellScope scope(*cell);
            EvaluationContext context(field->control);
            const ExprRef refused = fieldOf(field).isEdited() ? fieldOf(field).refusedCode(context) : nullptr;
            if (refused)
                return GetEvaluationServices().whenTrusted(context, refused.get(),
                                                           [=] { takeValue(cell, field); });
            typed = fieldOf(field).takeTyped();
        }
        if (!typed)
            return CellChanged(*cell, CellChange::Layout);
        const EvaluationContext place(*cell);
        const TypedValueKind kind = fieldOf(field).kind();
        const bool isFinished = !fieldOf(field).takesEachChange();
        const ExprRef value = ValueOfTypedBoxes(typed, kind, place);
        if (cell && isFinished)
            tellWhetherTaken(cell->notebook(), kind, value != nullptr);
        if (!cell || !field)
            return;
        // A formula can be corrected. A number that is none would be taken for the value.
        const bool staysToCorrect = kind != TypedValueKind::Number || !isFinished;
        if (!value && staysToCorrect && !fieldOf(field).isEmpty())
            return;
        {
            const CellScope scope(*cell);
            value ? fieldOf(field).setTypedValue(typed, value) : fieldOf(field).refuseTyped(typed);
        }
        if (!value)
            return CellChanged(*cell, CellChange::Layout);
        // Whoever keeps it hears of it before anything else happens.
        if (cell)
            GetEvaluationServices().awaitValues(OutermostCell(*cell));
    });
}

bool isBetween(NMenuCommand command, NMenuCommand first, NMenuCommand last)
{
    return command >= first && command <= last;
}

bool isAboutText(NMenuCommand command)
{
    const bool isTyping = isBetween(command, NMenuCommand::InsertChar, NMenuCommand::Dump);
    return (isTyping && command != NMenuCommand::Tab) || command == NMenuCommand::Undo ||
           command == NMenuCommand::Redo ||
           isBetween(command, NMenuCommand::Cut, NMenuCommand::SelectionSaveSpecial);
}

class FieldTracker final : public EventTracker
{
public:
    FieldTracker(cellRecord& cell, ControlRef field)
        : EventTracker(cell.notebook().window(), cell.notebook(), cell), field(std::move(field))
    {}

    bool trackKeyDown(MacWindow*, MacEvent const&, MenuCommandRecord const& record) override
    {
        if (record.command == NMenuCommand::Tab)
            finish();
        return false;
    }
    bool trackCommand(MacWindow*, MenuCommandRecord const& record) override
    {
        if (!isAboutText(record.command))
            finish();
        return false;
    }
    bool trackMouseDown(MacWindow*, MacEvent const* event) override
    {
        if (!event || !isOnField(PointerPlace(*event)))
            finish();
        return false;
    }
    bool trackModifiersChanged() override { return false; }
    bool trackOwnsCell(cellRecord const*) const override { return false; }

    bool isFor(ControlRef const& other) const { return field == other; }
    cellRecord* place() const { return field ? cell.get() : nullptr; }

    void finish()
    {
        const LiveRef<cellRecord> place = cell.get();
        const ControlRef edited = field;
        dispose();
        takeValue(place, edited);
    }

private:
    bool isOnField(PointerPlace const& pressed) const
    {
        if (!pressed.cell || !field)
            return false;
        cellRecord& inside = PointedCellAt(*pressed.cell, pressed.inCell);
        if (&inside != cell.get())
            return false;
        const CellScope scope(inside);
        BoxDataBox const* const boxes = scope.shown().boxTree();
        Box const* hit = boxes ? boxes->boxAtPoint(PointFromOutermostCell(inside, pressed.inCell)) : nullptr;
        while (hit && hit != &field->control)
            hit = hit->parent;
        return hit;
    }

    ControlRef const field;
};

LiveRef<FieldTracker> edited;

template <class Control>
std::vector<Control*> controlsIn(Box& root)
{
    std::vector<Control*> controls;
    FindInTree(&root, [&](Box& box) {
        if (auto* const control = dynamic_cast<Control*>(&box))
            controls.push_back(control);
        return false;
    });
    return controls;
}

struct PlacedField
{
    cellRecord* cell;
    InputFieldBox* field;
};

std::vector<PlacedField> fieldsIn(cellRecord& cell)
{
    const CellScope scope(cell);
    std::vector<PlacedField> fields;
    if (BoxDataBox* const boxes = scope.shown().boxTree())
        for (InputFieldBox* const field : controlsIn<InputFieldBox>(*boxes))
            fields.push_back({&cell, field});
    for (cellRecord* const inside : scope.shown().inlineCells())
        std::ranges::copy(fieldsIn(*inside), std::back_inserter(fields));
    return fields;
}

template <class Control>
struct Restored
{
    Control* control;
    Control* before; // null when there was none
};

// The same one is that for the same variable, since a Dynamic may show others now.
template <class Control>
std::vector<Restored<Control>> restoredControls(Box& restored, Box& replaced)
{
    const auto variable = [](Control const* control) {
        return control->hasValueOfItsOwn() ? ExprRef() : ExprRef(control->value()->written());
    };
    std::vector<Control*> before = controlsIn<Control>(replaced);
    std::vector<Restored<Control>> controls;
    for (Control* const control : controlsIn<Control>(restored)) {
        const auto same = std::ranges::find(before, variable(control), variable);
        controls.push_back({control, same == before.end() ? nullptr : *same});
        if (same != before.end())
            before.erase(same);
    }
    return controls;
}

template <class Control>
void passOn(Box& restored, Box& replaced)
{
    for (auto const& [control, before] : restoredControls<Control>(restored, replaced))
        if (before)
            control->takePlaceOf(*before);
}

}

bool IsInField(Notebook& notebook)
{
    NoteSelection& selection = notebook.selection;
    if (!selection.content)
        return false;
    const CellScope scope(*selection.theCell);
    Selection* const inBoxes = SelectionInBoxes(selection);
    if (inBoxes && !inBoxes->box)
        inBoxes->computeSelectedBox();
    return inBoxes && inBoxes->parentInputField();
}

bool IsInTextField(Selection& selection)
{
    if (!selection.box)
        selection.computeSelectedBox();
    Box const* const field = selection.parentInputField();
    return field && static_cast<InputFieldBox const*>(field)->kind() == TypedValueKind::String;
}

bool FollowFieldEdit(Notebook& notebook)
{
    const ControlRef field = fieldAtCaret(notebook);
    if (!field)
        return false;
    cellRecord& cell = *notebook.selection.theCell;
    if (fieldOf(field).isEdited() && fieldOf(field).takesEachChange())
        takeValue(cell, field);
    else if (fieldOf(field).isEdited() && !(edited && edited->isFor(field))) {
        if (edited)
            edited->finish(); // its field may have gone
        edited = StartTracker<FieldTracker>(cell, field);
    }
    return true;
}

void NoteRestoredFields(Box& restored, Box& replaced)
{
    passOn<InputFieldBox>(restored, replaced);
    passOn<AnimatorBox>(restored, replaced);
    // Nobody has told them of changes while they were away.
    FindInTree(&restored, [](Box& box) {
        if (ControlBox* const control = AsControl(&box))
            control->markStale(WholeObjectSubID);
        return false;
    });
}

void FollowRestoredFields(cellRecord& cell, Box& restored, Box& replaced)
{
    if (edited)
        edited->dispose();
    const ControlRef atCaret = fieldAtCaret(cell.notebook());
    for (auto const& [field, before] : restoredControls<InputFieldBox>(restored, replaced)) {
        const bool goesOn = field->handle() == atCaret && before && before->isEdited();
        if (field->isEdited() && !goesOn)
            takeValue(cell, field->handle());
    }
    FollowFieldEdit(cell.notebook());
}

bool FinishFieldAtCaret(Notebook& notebook)
{
    const ControlRef field = fieldAtCaret(notebook);
    if (!field)
        return false;
    notebook.changes().endRun();
    if (edited)
        edited->finish();
    else if (fieldOf(field).isEdited())
        takeValue(*notebook.selection.theCell, field);
    return true;
}

void GiveUpFieldAtCaret(Notebook& notebook)
{
    const ControlRef field = fieldAtCaret(notebook);
    if (!field)
        return;
    if (edited)
        edited->dispose();
    const CellScope scope(*notebook.selection.theCell);
    fieldOf(field).forgetTyped();
    CellChanged(*notebook.selection.theCell, CellChange::Layout);
}

FieldDraft DraftInField(Notebook const& notebook)
{
    cellRecord* const place = edited ? edited->place() : nullptr;
    if (!place || &place->notebook() != &notebook)
        return {};
    cellRecord& cell = OutermostCell(*place);
    const std::vector<PlacedField> fields = fieldsIn(cell);
    const auto found = std::ranges::find_if(
        fields, [](PlacedField const& placed) { return edited->isFor(placed.field->handle()); });
    const CellScope scope(*place);
    const ExprRef typed = found == fields.end() ? nullptr : found->field->typedBoxes();
    return typed ? FieldDraft{&cell, int(found - fields.begin()),
                              std::string(ExprToInputText(typed.get())->text())}
                 : FieldDraft();
}

void TypeDraft(FieldDraft const& draft)
{
    const std::vector<PlacedField> fields = fieldsIn(*draft.cell);
    if (draft.field >= std::ssize(fields))
        return; // a Dynamic shows it later, or no more
    auto const& [cell, field] = fields[draft.field];
    Box const& content = *field->child(0);
    const int start = content.ncharOffsetInAncestor();
    NoteSelectContent(cell->notebook(), *cell, start, start + content.nChars);
    EditCell(*cell, UndoType::Single, [&](CellContent& shown, ContentSelection& place) {
        BoxSlot boxes = BoxFromBoxExpr(ParseStringToExpr(draft.boxes).get());
        return boxes && shown.insertBoxes(place, std::move(boxes));
    });
}

FieldGuard::FieldGuard(Notebook& notebook) : notebook(notebook), field(fieldAtCaret(notebook))
{
    if (!field)
        return;
    Selection const& selection = *SelectionInBoxes(notebook.selection);
    start = selection.left();
    end = selection.last();
}

bool FieldGuard::keepsIn(NMenuCommand command)
{
    const bool isDeletion = isBetween(command, NMenuCommand::DeletePrevious, NMenuCommand::DeleteCellEnd);
    const bool isMotion = IsMovementCommand(command) || IsSelectionCommand(command);
    if (!field || !(isDeletion || isMotion) || !notebook.selection.theCell)
        return false;
    cellRecord& cell = *notebook.selection.theCell;
    const CellScope scope(cell);
    Box const& content = *fieldOf(field).child(0);
    const int first = content.ncharOffsetInAncestor(), last = first + content.nChars;
    Selection const* const now = SelectionInBoxes(notebook.selection);
    if (now && now->type > SelectNone && now->left() >= first && now->last() <= last)
        return true;
    if (isMotion) {
        const RetryAction direction = RetryActionForCommand(command);
        const bool isBack = direction == eRetryCursorBack, isForward = direction == eRetryCursorForward;
        start = isForward ? last : direction == eRetryExtendForward ? start : first;
        end = isBack ? first : direction == eRetryExtendBack ? end : last;
    }
    NoteSelectContent(notebook, cell, std::clamp(start, first, last), std::clamp(end, first, last));
    return true;
}
