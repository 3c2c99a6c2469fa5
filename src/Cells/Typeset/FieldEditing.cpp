#include "Cells/Typeset/FieldEditing.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Controls/AnimatorBox.h"
#include "Controls/InputFieldBox.h"
#include "Editing/EditingActions.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/String.h"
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
#include <cctype>
#include <iterator>
#include <optional>
#include <utility>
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
    ShowStatusText(notebook, isTaken ? String() : String(GetTextResourceString(complaint)));
}

// Making a value of boxes may take a kernel, which may do anything.
void takeValue(LiveRef<Cell> const& cell, ControlRef const& field, FieldCaret caret)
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
                                                           [=] { takeValue(cell, field, caret); });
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
        // It can be corrected. Once the caret is elsewhere, a number that is none would be taken for the
        // value.
        const bool isNumber = kind == TypedValueKind::Number && isFinished;
        const bool hasCaret = caret == FieldCaret::Stays && fieldAtCaret(cell->notebook()) == field;
        if (!value && (!isNumber || hasCaret) && !fieldOf(field).isEmpty()) {
            if (isNumber) {
                fieldOf(field).awaitCorrection();
                FollowFieldEdit(cell->notebook());
            }
            return;
        }
        {
            const CellScope scope(*cell);
            if (value)
                fieldOf(field).setTypedValue(typed, value);
            else
                fieldOf(field).refuseTyped(typed);
        }
        if (!value)
            return CellChanged(*cell, CellChange::Layout);
        // Whoever keeps it hears of it before anything else happens.
        if (cell)
            GetEvaluationServices().awaitValues(OutermostCell(*cell));
    });
}

bool isBetween(CommandOrOption command, CommandOrOption first, CommandOrOption last)
{
    return command >= first && command <= last;
}

bool isAboutText(CommandOrOption command)
{
    const bool isTyping = isBetween(command, CommandOrOption::InsertChar, CommandOrOption::Dump);
    return (isTyping && command != CommandOrOption::Tab) || command == CommandOrOption::Undo ||
           command == CommandOrOption::Redo ||
           isBetween(command, CommandOrOption::Cut, CommandOrOption::SelectionSaveSpecial);
}

class FieldTracker final : public EventTracker
{
public:
    FieldTracker(Cell& cell, ControlRef field)
        : EventTracker(cell.notebook().window(), cell.notebook(), cell), field(std::move(field))
    {}

    bool trackKeyDown(DesktopWindow*, DesktopEvent const&, CommandRecord const& record) override
    {
        if (record.command == CommandOrOption::Tab)
            finish();
        return false;
    }
    bool trackCommand(DesktopWindow*, CommandRecord const& record) override
    {
        if (!isAboutText(record.command))
            finish();
        return false;
    }
    bool trackMouseDown(DesktopWindow*, DesktopEvent const* event) override
    {
        if (!event || !isOnField(PointerPlace(*event)))
            finish();
        return false;
    }
    bool trackModifiersChanged() override { return false; }
    bool trackOwnsCell(Cell const*) const override { return false; }

    bool isFor(ControlRef const& other) const { return field == other; }
    Cell* place() const { return field ? cell.get() : nullptr; }

    void finish(FieldCaret caret = FieldCaret::Leaves)
    {
        const LiveRef<Cell> place = cell.get();
        const ControlRef edited = field;
        dispose();
        takeValue(place, edited, caret);
    }

private:
    bool isOnField(PointerPlace const& pressed) const
    {
        if (!pressed.cell || !field)
            return false;
        Cell& inside = PointedCellAt(*pressed.cell, pressed.inCell);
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
    Cell* cell;
    InputFieldBox* field;
};

std::vector<PlacedField> fieldsIn(Cell& cell)
{
    const CellScope scope(cell);
    std::vector<PlacedField> fields;
    if (BoxDataBox* const boxes = scope.shown().boxTree())
        for (InputFieldBox* const field : controlsIn<InputFieldBox>(*boxes))
            fields.push_back({&cell, field});
    for (Cell* const inside : scope.shown().inlineCells())
        std::ranges::copy(fieldsIn(*inside), std::back_inserter(fields));
    return fields;
}

// The same one is that for the same variable, since a Dynamic may show others now.
ExprRef variableOf(ControlBox const& control)
{
    return control.hasValueOfItsOwn() ? ExprRef() : ExprRef(control.value()->written());
}

// What was typed in a field is exchanged there, wherever that stands now, and nowhere else. What somebody
// else has set since then stays: after a row has gone from a table its field has the value of the next one.
class FieldStep final : public UndoStep
{
public:
    FieldStep(Cell& cell, InputFieldBox const& field) : place(cell), variable(variableOf(field))
    {
        for (PlacedField const& other : fieldsOf(cell)) {
            if (other.field == &field)
                break;
            number += variableOf(*other.field) == variable;
        }
        others = {field.content(), selectedIn(field, cell.notebook()), field.isEdited()};
    }

    void exchange() override
    {
        Cell& cell = *place.find();
        Notebook& notebook = cell.notebook();
        InputFieldBox* const field = find();
        isOver = !field || (left && !field->isLeftBy(left->content.typing));
        if (isOver)
            return ShowStatusForMoment(notebook, String(GetTextResourceString(TextResource::cantUndoThat)));
        const bool wasEdited = field->isEdited();
        const State now = {field->content(), left ? left->selected : selectedIn(*field, notebook), wasEdited};
        if (edited)
            edited->dispose();
        {
            const CellScope scope(cell);
            const BoxSlot replaced = field->putBack(others.content);
            CellChanged(cell);
            LayoutCell(cell);
            if (InputFieldBox const* const shown = find()) {
                const int start = shown->child(0)->characterOffsetInAncestor();
                SelectContent(notebook, cell, start + others.selected.start, start + others.selected.end);
            }
        }
        left = std::exchange(others, now);
        InputFieldBox* const shown = find();
        const bool waitsForMore = shown && left->isOpen && (wasEdited || shown->isEmpty());
        if (shown && shown->isEdited() && !waitsForMore)
            takeValue(cell, shown->handle(), FieldCaret::Stays);
        FollowFieldEdit(notebook);
    }
    void endChange() override
    {
        if (InputFieldBox const* const field = find())
            left = {field->content(), selectedIn(*field, place.find()->notebook())};
    }
    bool hasChange() const override
    {
        InputFieldBox const* const field = find();
        return field && field->content().boxes != others.content.boxes;
    }
    bool isPossible() const override { return !isOver && place.find(); }
    std::size_t bytes() const override { return sizeof(*this); }

private:
    struct State
    {
        InputFieldBox::Content content;
        ContentSelection::Range selected; // from the field's first character
        bool isOpen = false;              // it was no value yet: somebody has made room for one
    };

    static ContentSelection::Range selectedIn(InputFieldBox const& field, Notebook& notebook)
    {
        Selection const* const selection = SelectionInBoxes(notebook.selection);
        if (!selection || selection->parentInputField() != &field)
            return {};
        const int start = field.child(0)->characterOffsetInAncestor();
        return {selection->left() - start, selection->last() - start};
    }
    static std::vector<PlacedField> fieldsOf(Cell& cell)
    {
        std::vector<PlacedField> fields = fieldsIn(cell);
        std::erase_if(fields, [&](PlacedField const& field) { return field.cell != &cell; });
        return fields;
    }
    InputFieldBox* find() const
    {
        Cell* const cell = place.find();
        int before = number;
        for (PlacedField const& other : cell ? fieldsOf(*cell) : std::vector<PlacedField>())
            if (variableOf(*other.field) == variable && before-- == 0)
                return other.field;
        return nullptr;
    }

    CellPath const place;
    ExprRef const variable;
    int number = 0; // among the fields for the same one
    State others;
    std::optional<State> left; // in the field, as far as this step knows
    bool isOver = false;
};

}

bool IsInField(Notebook& notebook)
{
    NotebookSelection& selection = notebook.selection;
    if (!selection.content)
        return false;
    const CellScope scope(*selection.anchorCell);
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
    Cell& cell = *notebook.selection.anchorCell;
    if (fieldOf(field).isEdited() && fieldOf(field).takesEachChange())
        takeValue(cell, field, FieldCaret::Stays);
    else if (fieldOf(field).isEdited() && !(edited && edited->isFor(field))) {
        if (edited)
            edited->finish(); // its field may have gone
        edited = StartTracker<FieldTracker>(cell, field);
    }
    return true;
}

std::unique_ptr<UndoStep> RecordAtCaret(Cell& cell)
{
    const ControlRef field = fieldAtCaret(cell.notebook());
    return field ? std::make_unique<FieldStep>(cell, fieldOf(field)) : CellScope(cell).shown().recordUndo();
}

void NoteRestoredControls(Box& restored, Box& replaced)
{
    std::vector<AnimatorBox*> before = controlsIn<AnimatorBox>(replaced);
    for (AnimatorBox* const control : controlsIn<AnimatorBox>(restored)) {
        const auto same = std::ranges::find(before, variableOf(*control),
                                            [](AnimatorBox const* other) { return variableOf(*other); });
        if (same == before.end())
            continue;
        control->takePlaceOf(**same);
        before.erase(same);
    }
    for (InputFieldBox* const field : controlsIn<InputFieldBox>(restored))
        field->forgetTyped();
    // Nobody has told them of changes while they were away.
    FindInTree(&restored, [](Box& box) {
        if (ControlBox* const control = AsControl(&box))
            control->markStale(AllObjectValues);
        return false;
    });
}

void FollowRestoredCaret(Notebook& notebook)
{
    if (edited)
        edited->dispose();
    FollowFieldEdit(notebook);
}

bool FinishFieldAtCaret(Notebook& notebook, FieldCaret caret)
{
    const ControlRef field = fieldAtCaret(notebook);
    if (!field)
        return false;
    notebook.changes().endRun();
    if (edited)
        edited->finish(caret);
    else if (fieldOf(field).isEdited())
        takeValue(*notebook.selection.anchorCell, field, caret);
    return true;
}

void GiveUpFieldAtCaret(Notebook& notebook)
{
    const ControlRef field = fieldAtCaret(notebook);
    if (!field)
        return;
    if (edited)
        edited->dispose();
    const CellScope scope(*notebook.selection.anchorCell);
    fieldOf(field).forgetTyped();
    CellChanged(*notebook.selection.anchorCell, CellChange::Layout);
}

// As files and other sessions know it: kernels number what is local.
static std::string nameOfVariable(InputFieldBox const& field)
{
    const ExprRef variable = variableOf(field);
    std::string name;
    for (const char letter : variable ? std::string(ExprToInputText(variable.get())->text()) : "")
        if (!name.ends_with('$') || !std::isdigit(std::uint8_t(letter)))
            name += letter;
    return name;
}

static std::vector<PlacedField> fieldsFor(std::string const& variable, Cell& cell)
{
    std::vector<PlacedField> fields = fieldsIn(cell);
    std::erase_if(fields,
                  [&](PlacedField const& placed) { return nameOfVariable(*placed.field) != variable; });
    return fields;
}

FieldDraft DraftInField(Notebook const& notebook)
{
    Cell* const place = edited ? edited->place() : nullptr;
    if (!place || &place->notebook() != &notebook)
        return {};
    const auto isEdited = [](PlacedField const& placed) { return edited->isFor(placed.field->handle()); };
    Cell& cell = OutermostCell(*place);
    const std::vector<PlacedField> all = fieldsIn(cell);
    const auto found = std::ranges::find_if(all, isEdited);
    const CellScope scope(*place);
    const ExprRef typed = found == all.end() ? nullptr : found->field->typedBoxes();
    if (!typed)
        return {};
    const std::string variable = nameOfVariable(*found->field);
    const std::vector<PlacedField> alike = fieldsFor(variable, cell);
    const auto number = std::ranges::find_if(alike, isEdited) - alike.begin();
    return {
        &cell, {variable, int(number), int(alike.size())}, std::string(ExprToInputText(typed.get())->text())};
}

bool TypeDraft(FieldDraft const& draft)
{
    const std::vector<PlacedField> fields = fieldsFor(draft.field.variable, *draft.cell);
    if (draft.field.alike != std::ssize(fields) || draft.field.number >= draft.field.alike)
        return false;
    auto const& [cell, field] = fields[std::size_t(draft.field.number)];
    Box const& content = *field->child(0);
    const int start = content.characterOffsetInAncestor();
    SelectContent(cell->notebook(), *cell, start, start + content.characterCount);
    EditCell(*cell, UndoType::Single, [&](CellContent& shown, ContentSelection& place) {
        BoxSlot boxes = BoxFromExpression(ParseStringToExpr(draft.boxes).get());
        return boxes && shown.insertBoxes(place, std::move(boxes));
    });
    return true;
}

FieldGuard::FieldGuard(Notebook& notebook) : notebook(notebook), field(fieldAtCaret(notebook))
{
    if (!field)
        return;
    Selection const& selection = *SelectionInBoxes(notebook.selection);
    start = selection.left();
    end = selection.last();
}

bool FieldGuard::keepsIn(CommandOrOption command)
{
    const bool isDeletion =
        isBetween(command, CommandOrOption::DeletePrevious, CommandOrOption::DeleteCellEnd);
    const bool isMotion = IsMovementCommand(command) || IsSelectionCommand(command);
    if (!field || !(isDeletion || isMotion) || !notebook.selection.anchorCell)
        return false;
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    Box const& content = *fieldOf(field).child(0);
    const int first = content.characterOffsetInAncestor(), last = first + content.characterCount;
    Selection const* const now = SelectionInBoxes(notebook.selection);
    if (now && now->type > SelectNone && now->left() >= first && now->last() <= last)
        return true;
    if (isMotion) {
        const RetryAction direction = RetryActionForCommand(command);
        const bool isBack = direction == RetryCaretBack, isForward = direction == RetryCaretForward;
        start = isForward ? last : direction == RetryExtendForward ? start : first;
        end = isBack ? first : direction == RetryExtendBack ? end : last;
    }
    SelectContent(notebook, cell, std::clamp(start, first, last), std::clamp(end, first, last));
    return true;
}
