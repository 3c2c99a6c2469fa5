#include "Cells/Typeset/ControlClicks.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Cells/Typeset/SpokenControls.h"
#include "Controls/AnimatorBox.h"
#include "Controls/ControlBox.h"
#include "Controls/ControlPress.h"
#include "Controls/DynamicModuleBox.h"
#include "Controls/MultiValuedControlBox.h"
#include "Controls/PopupMenuBox.h"
#include "Controls/SliderBox.h"
#include "Controls/ValueBox.h"
#include "Editing/Actions/Templates.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Undo.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Temporarily.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace {

ControlPoint pointOn(ControlBox const& control, Cell const& cell, Point point, int clickCount)
{
    DesktopEvent now(EventKind::MouseMoved);
    FillEventFromInput(now);
    DesktopWindow const* const window = cell.notebook().window();
    return {PointInControl(control, PointFromOutermostCell(cell, point)), now.modifiers, clickCount,
            now.location, window ? window->magnification() : 1};
}

// Whoever keeps the value hears of it before anything else happens.
void awaitValuesOf(Cell& cell)
{
    NoLoopScope::afterwards([operated = LiveRef<Cell>(cell)] {
        if (operated)
            GetEvaluationServices().awaitValues(OutermostCell(*operated));
    });
}

// What a control has set behind its Dynamic. Another one for the same may stand there when it is taken back.
class ValueStep final : public UndoStep
{
public:
    ValueStep(Cell& cell, ControlBox const& control)
        : place(cell), written(control.value()->written()), value(control.value()->value())
    {}

    void exchange() override
    {
        Cell& cell = *place.find();
        const CellScope scope(cell);
        ControlBox* const control = find(scope.shown());
        if (!control)
            return;
        const ExprRef now(control->value()->value());
        control->setValue(std::exchange(value, now));
        awaitValuesOf(cell);
    }
    bool hasChange() const override
    {
        Cell* const cell = place.find();
        ControlBox const* const control = cell ? find(CellScope(*cell).shown()) : nullptr;
        return control && control->value()->value() != value;
    }
    bool isPossible() const override
    {
        Cell* const cell = place.find();
        return cell && find(CellScope(*cell).shown());
    }
    std::size_t bytes() const override { return sizeof(*this); }

private:
    ControlBox* find(CellContent const& content) const
    {
        Box* const root = content.boxTree();
        return root ? AsControl(FindInTree(root,
                                           [this](Box& box) {
                                               ControlBox const* const control = AsControl(&box);
                                               return control && control->value()->hasValue() &&
                                                      control->value()->written() == written;
                                           }))
                    : nullptr;
    }

    CellPath const place;
    ExprRef const written;
    ExprRef value;
};

template <class Action>
void operate(Cell& cell, ControlBox const& control, Action const& action)
{
    if (!control.hasValueOfItsOwn() || control.isButton()) {
        if (InnermostModuleAround(&control)) // whose variables are saved with the cell
            NoteChosenValue(cell.notebook());
        // What plays goes on by itself.
        const bool canTakeBack =
            !control.isButton() && !control.is(BoxTypeNumber::AnimatorBox) && control.value()->hasValue();
        if (canTakeBack) {
            const UndoScope undo(cell.notebook().changes(), UndoType::Moving, cell.number,
                                 [&] { return std::make_unique<ValueStep>(cell, control); });
            action();
        } else {
            cell.notebook().changes().endRun(); // what is typed next is another step
            action();
        }
        return awaitValuesOf(cell);
    }
    AdjustCell(
        cell, [&] { return CellScope(cell).shown().recordUndo(); },
        [&](CellContent&) { return action(), false; });
}

// Its loops may take anything away.
void carryOut(LiveRef<Cell> const& cell, ControlRef const& control, std::unique_ptr<ControlTask> given)
{
    if (!given)
        return;
    NoLoopScope::afterwards([=, task = std::shared_ptr<ControlTask>(std::move(given))] {
        if (!cell || !control)
            return;
        {
            const PlaceScope place(*cell);
            task->run(control->control);
        }
        if (!cell || !control)
            return;
        const CellScope scope(*cell);
        operate(*cell, control->control, [&] { task->finish(control->control); });
    });
}

// Its own change may take the control away, or the cell.
class ControlDrag final : public ReleasedPress
{
public:
    ControlDrag(PointedControl const& pointed, std::unique_ptr<ControlPress> press, bool isPassing = false)
        : cell(pointed.cell), control(pointed.control->handle()), place(*pointed.control),
          written(pointed.control->writtenArguments()), press(std::move(press)), isPassing(isPassing)
    {
        cell->notebook().changes().endRun();
        carryOut(cell, control, this->press->takeTask());
    }

    void dragTo(Point point) override
    {
        follow(point, [this](ControlPoint const& at) { press->dragTo(at); });
    }
    void release(Point point) override
    {
        follow(point, [this](ControlPoint const& at) { press->release(at); });
        if (cell)
            cell->notebook().changes().endRun();
    }

private:
    template <class Action>
    void follow(Point point, Action action)
    {
        if (!cell)
            return press.reset();
        const CellScope scope(*cell);
        if (press && !control)
            takeOver(scope, point);
        if (!control || !press)
            return press.reset();
        ControlPoint at = pointOn(control->control, *cell, point, 1);
        at.isPassing = isPassing;
        operate(*cell, control->control, [&] { action(at); });
        carryOut(cell, control, press->takeTask());
    }

    // A slider in the content of a Dynamic that shows the value, too, comes anew with each change.
    void takeOver(CellScope const& scope, Point point)
    {
        press.reset();
        BoxDataBox* const root = scope.shown().boxTree();
        ControlBox* const next = root ? AsControl(place.findIn(*root)) : nullptr;
        const bool isSlider =
            next && (next->is(BoxTypeNumber::SliderBox) || next->is(BoxTypeNumber::Slider2DBox));
        if (!isSlider || !next->isEnabled() || next->writtenArguments() != written)
            return;
        control = next->handle();
        press = next->press(pointOn(*next, *cell, point, 1));
    }

    LiveRef<Cell> const cell;
    ControlRef control;
    BoxPlace const place;
    std::vector<ExprRef> const written;
    std::unique_ptr<ControlPress> press;
    bool const isPassing;
};

// In one go, with the pointer where it is.
void pass(PointedControl const& pointed, Point point)
{
    const CellScope scope(*pointed.cell);
    ControlPoint at = pointOn(*pointed.control, *pointed.cell, point, 1);
    at.isPassing = true;
    if (auto press = pointed.control->press(at))
        ControlDrag(pointed, std::move(press), true).release(point);
}

void click(Cell& cell, ControlBox& control, ControlPoint const& at = {})
{
    std::unique_ptr<ControlPress> const press = control.press(at);
    if (!press)
        return;
    press->release(at);
    carryOut(cell, control.handle(), press->takeTask());
}

// Menus and dialogs open at the control. A double click is what opens that of a spectrum.
ControlPoint middleOf(ControlBox const& control, Notebook& notebook)
{
    ControlPoint at;
    at.point = {control.width / 2, (control.descent - control.ascent) / 2};
    at.clickCount = 2;
    if (const std::optional<Rect> area = SelectionOnDesktop(notebook))
        at.onDesktop = {(area->left + area->right) / 2, (area->top + area->bottom) / 2};
    at.scale = notebook.window() ? notebook.window()->magnification() : 1;
    return at;
}

bool isControlWithKeys(Box* box)
{
    return AsControl(box) && TakesKeys(*AsControl(box));
}

// The blanks beside a button are selected with it. Null where there is more.
Box* buttonAmongBlanks(Selection const& selection)
{
    const int left = selection.left(), right = selection.last();
    const FoundBox button = FindBoxFromEdge(*selection.root, left, right, true, [](Box const& box) {
        Box* const found = const_cast<Box*>(&box);
        return isControlWithKeys(found) && AsControl(found)->isButton() ? BoxAnswer::Take
                                                                        : BoxAnswer::LookInside;
    });
    if (!button || button.right > right)
        return nullptr;
    const FoundBox other = FindBoxFromEdge(*selection.root, left, right, true, [&](Box const& box) {
        const bool isBlank = box.getLexicalClass() && box.getLexicalClass()->type() == WhitespaceToken;
        return isBlank || &box == button.box ? BoxAnswer::Skip
               : box.childCount() == 0       ? BoxAnswer::Take
                                             : BoxAnswer::LookInside;
    });
    return other ? nullptr : const_cast<Box*>(button.box);
}

// One that is all of its cell or module is selected with that.
ControlBox* controlIn(Selection& selection)
{
    Box* selected = selection.selectedBox();
    if (Box* const button = selection.isRange() ? buttonAmongBlanks(selection) : nullptr)
        return AsControl(button);
    while (selected && !isControlWithKeys(selected) && selected->childCount() == 1 && selected->child(0) &&
           selected->child(0)->characterCount == selected->characterCount)
        selected = selected->child(0);
    return AsControl(selected);
}

// Null where the boxes select more than the control: the next key would replace all of that.
std::unique_ptr<ContentSelection> selectionOf(ControlBox& control, CellContent& content)
{
    Box* const selected = control.is(BoxFlag::InputField) ? control.child(0) : &control;
    std::unique_ptr<ContentSelection> selection = content.makeSelection();
    auto* const boxes = dynamic_cast<BoxSelection*>(selection.get());
    if (!boxes || !selected)
        return nullptr;
    // Also where only whole structures can be selected.
    boxes->boxes.isAcceptedAsIs = selected == &control;
    boxes->boxes.selectBox(selected, false);
    boxes->boxes.computeGeometry();
    const bool isAlone = selected == &control ? controlIn(boxes->boxes) == &control
                                              : boxes->boxes.parentInputField() == &control;
    return isAlone ? std::move(selection) : nullptr;
}

// What is typed there may have places left to fill.
bool hasPlaceholderAhead(Box& field, Selection const& selection)
{
    return FindInTree(&field, [&](Box& box) {
        return &box != &field && IsPlaceholderOfKind(box, PlaceholderKind::Any) &&
               box.characterCount < field.child(0)->characterCount &&
               box.characterOffsetInAncestor() >= selection.last();
    });
}

// Those that take keys, from the place on and around the end of the tree. Back they come from the one before
// it.
std::vector<ControlBox*> controlsFrom(Box& root, int place, bool isForward)
{
    std::vector<ControlBox*> before, behind;
    FindInTree(&root, [&](Box& box) {
        ControlBox* const control = AsControl(&box);
        if (control && TakesKeys(*control))
            (control->characterOffsetInAncestor(&root) < place ? before : behind).push_back(control);
        return false;
    });
    behind.insert(behind.end(), before.begin(), before.end());
    if (!isForward)
        std::ranges::reverse(behind);
    return behind;
}

ControlBox* selectedControl(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return selection ? SelectedControl(*selection) : nullptr;
}

// Palettes and docked cells have no places between cells.
void leaveCell(Notebook& notebook, bool isForward)
{
    Cell& cell = OutermostCell(*notebook.selection.anchorCell);
    if (notebook.isOn(StyleOption::WindowClickSelect) && !cell.isDocked)
        SelectGap(notebook, cell, isForward ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
}

bool areChoicesOfOne(ControlBox& control, ControlBox& other)
{
    const bool isChoice = control.is(BoxTypeNumber::RadioButtonBox) || control.is(BoxTypeNumber::SetterBox);
    return isChoice && other.typeNumber() == control.typeNumber() && !control.hasValueOfItsOwn() &&
           other.value()->written() == control.value()->written() &&
           InnermostModuleAround(&other) == InnermostModuleAround(&control);
}

// Of the choices for a variable Tab stops at the one that holds; arrows lead to the others.
ControlBox& stopAt(ControlBox& control, std::span<ControlBox* const> controls)
{
    const auto holds = [&control](ControlBox* other) {
        return areChoicesOfOne(control, *other) &&
               static_cast<MultiValuedControlBox const*>(other)->currentIndex() >= 0;
    };
    auto const found = std::ranges::find_if(controls, holds);
    return found == controls.end() ? control : **found;
}

// Arrows lead through the choices for a variable and take them, as in dialogs. False behind the last one.
bool takeNextChoice(Notebook& notebook, KeyAction key)
{
    const bool isForward = key == KeyAction::Right || key == KeyAction::Down;
    Cell& cell = *notebook.selection.anchorCell;
    std::unique_ptr<ContentSelection> selection;
    {
        const CellScope scope(cell);
        ControlBox* const control = selectedControl(notebook);
        if (!control)
            return false;
        Box& root = *scope.shown().boxTree();
        const int place = control->characterOffsetInAncestor(&root);
        for (ControlBox* const other : controlsFrom(root, place, isForward)) {
            const int otherPlace = other->characterOffsetInAncestor(&root);
            const bool isAhead = isForward ? otherPlace > place : otherPlace < place;
            if (!selection && isAhead && areChoicesOfOne(*control, *other))
                selection = selectionOf(*other, scope.shown());
        }
    }
    if (!selection)
        return false;
    SelectContent(notebook, cell, std::move(selection));
    return OperateSelectedControl(notebook, KeyAction::Press);
}

// What a click on the counter or value there does; null when none names another place.
ExprRef referenceAt(Cell& cell, Point point)
{
    Cell& inside = InnermostCellAt(cell, point);
    const CellScope scope(inside);
    BoxDataBox* const root = scope.shown().boxTree();
    for (Box const* box = root ? root->boxAtPoint(PointFromOutermostCell(inside, point)) : nullptr; box;
         box = box->parent)
        if (dynamic_cast<ValueBox const*>(box))
            return CallOfReference(*box->optionValues());
    return nullptr;
}

class ReferencePress final : public ReleasedPress
{
public:
    ReferencePress(Cell& cell, ExprRef call) : cell(cell), call(std::move(call)) {}

    void dragTo(Point) override {}
    void release(Point point) override
    {
        if (cell && referenceAt(*cell, point) == call)
            FollowLink(*cell, call);
    }

private:
    LiveRef<Cell> const cell;
    ExprRef const call;
};

bool isChecked(ControlBox const& control)
{
    return control.is(BoxTypeNumber::RadioButtonBox) || control.is(BoxTypeNumber::CheckboxBox) ||
           control.is(BoxTypeNumber::OpenerBox);
}

// What stands before it in its row but for blanks; null when that is none.
ControlBox* controlBefore(Box const& box)
{
    const std::span<BoxSlot const> row = std::as_const(*box.parent).children();
    auto each = std::ranges::find(row, &box, &BoxSlot::get);
    while (each != row.begin()) {
        --each;
        ControlBox* const control = AsControl(each->get());
        if (control || !SpokenText(**each).empty())
            return control;
    }
    return nullptr;
}

// The one that is checked and has its label there, right behind it. In code people click there to type.
PointedControl controlLabelledAt(Cell& cell, Point point)
{
    Cell& inside = PointedCellAt(cell, point);
    const CellScope scope(inside);
    BoxDataBox* const root = inside.isOn(StyleOption::Evaluatable) ? nullptr : scope.shown().boxTree();
    Box const* box = root ? root->boxAtPoint(PointFromOutermostCell(inside, point)) : nullptr;
    for (; box && box->parent && !box->is(BoxTypeNumber::GridBox) && !AsControl(const_cast<Box*>(box));
         box = box->parent) {
        ControlBox* const control = box->parent->is(BoxTypeNumber::RowBox) ? controlBefore(*box) : nullptr;
        if (control)
            return isChecked(*control) && TakesKeys(*control) ? PointedControl{&inside, control}
                                                              : PointedControl();
    }
    return {};
}

class LabelPress final : public ReleasedPress
{
public:
    LabelPress(Cell& cell, PointedControl const& labelled) : cell(cell), control(labelled.control->handle())
    {}

    void dragTo(Point) override {}
    void release(Point point) override
    {
        const PointedControl labelled = cell && control ? controlLabelledAt(*cell, point) : PointedControl();
        if (labelled && labelled.control == &control->control &&
            SelectControl(*labelled.cell, *labelled.control))
            OperateSelectedControl(cell->notebook(), KeyAction::Press);
    }

private:
    LiveRef<Cell> const cell;
    ControlRef const control;
};

// The one under the pointer looks different.
void markHot(PointedControl const& pointed, Point point)
{
    static LiveRef<Cell> hoveredCell;
    if (hoveredCell && !(pointed && pointed.control->isHovered())) {
        const CellScope scope(*hoveredCell);
        ControlBox::setHoveredControl(nullptr);
    }
    hoveredCell = pointed.cell;
    if (!pointed)
        return;
    const CellScope scope(*pointed.cell);
    ControlBox::setHoveredControl(pointed.control);
    pointed.control->hoverAt(PointInControl(*pointed.control, PointFromOutermostCell(*pointed.cell, point)));
}

}

bool TakesKeys(ControlBox const& control)
{
    return control.isEnabled() && control.isOperable();
}

ControlBox* SelectedControl(Selection const& selection)
{
    Selection asked = selection;
    return selection.isRange() ? controlIn(asked) : nullptr;
}

ControlBox* ControlWithKeys(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    Box* const field = selection ? selection->parentInputField() : nullptr;
    return field ? AsControl(field) : selectedControl(notebook);
}

void SelectPassedControl(Notebook& notebook)
{
    ControlBox* const control = SelectionInBoxes(notebook.selection) ? selectedControl(notebook) : nullptr;
    if (control && !control->is(BoxFlag::InputField))
        SelectControl(*notebook.selection.anchorCell, *control);
}

void SelectLabelledControlAroundCaret(Notebook& notebook, bool isForward)
{
    Selection const* const selection = SelectionInBoxes(notebook.selection);
    Cell* const cell = notebook.selection.anchorCell;
    if (!selection || !selection->isCaret() || cell->isOn(StyleOption::Evaluatable))
        return;
    Box* box = selection->enclosingBox();
    while (box && !(AsControl(box) && AsControl(box)->isLabelled()))
        box = box->parent;
    const int start = box ? box->characterOffsetInAncestor(selection->root) : 0,
              end = box ? start + box->characterCount : 0;
    if (selection->left() <= start || selection->left() >= end)
        return;
    const int beside = isForward ? end : start;
    if (!TakesKeys(*AsControl(box)) || !SelectControl(*cell, *AsControl(box)))
        SelectContent(notebook, *cell, beside, beside);
}

bool SelectControl(Cell& cell, ControlBox& control)
{
    std::unique_ptr<ContentSelection> selection = selectionOf(control, CellScope(cell).shown());
    if (!selection)
        return false;
    SelectContent(cell.notebook(), cell, std::move(selection));
    return true;
}

PointedControl FindControlAt(Cell& cell, Point point)
{
    Cell& inside = PointedCellAt(cell, point);
    const CellScope scope(inside);
    BoxDataBox* const root = scope.shown().boxTree();
    return root ? PointedControl{&inside, ControlAt(*root, PointFromOutermostCell(inside, point))}
                : PointedControl();
}

std::unique_ptr<ContentPress> PressControl(Cell& cell, Point point, int clickCount)
{
    const PointedControl pointed = FindControlAt(cell, point);
    if (!pointed) {
        if (const PointedControl labelled = controlLabelledAt(cell, point))
            return std::make_unique<LabelPress>(cell, labelled);
        ExprRef reference = referenceAt(cell, point);
        return reference ? std::make_unique<ReferencePress>(cell, std::move(reference)) : nullptr;
    }
    const CellScope scope(*pointed.cell);
    // One that is disabled takes the click too, and does nothing.
    std::unique_ptr<ControlPress> press =
        pointed.control->isEnabled()
            ? pointed.control->press(pointOn(*pointed.control, *pointed.cell, point, clickCount))
            : std::make_unique<ControlPress>();
    return press ? std::make_unique<ControlDrag>(pointed, std::move(press)) : nullptr;
}

void PointAtControl(Cell* cell, Point point)
{
    PointedControl pointed = cell ? FindControlAt(*cell, point) : PointedControl();
    if (pointed && !pointed.control->isEnabled())
        pointed = {};
    markHot(pointed, point);
    static bool isOperating = false; // menus follow the pointer too
    if (!pointed || isOperating || !pointed.control->option(ControlOption::AutoAction).boolValue())
        return;
    const Temporarily operating(isOperating, true);
    pass(pointed, point);
}

void SelectControlAt(Cell& cell, Point point)
{
    const PointedControl pointed = FindControlAt(cell, point);
    if (!pointed || pointed.control->isButton() || OutermostCell(*pointed.cell).isDocked)
        return;
    std::unique_ptr<ContentSelection> selection;
    {
        const CellScope scope(*pointed.cell);
        if (TakesKeys(*pointed.control))
            selection = selectionOf(*pointed.control, scope.shown());
    }
    if (selection)
        SelectContent(cell.notebook(), *pointed.cell, std::move(selection));
}

std::vector<ControlBox*> ControlsForKeys(Cell& cell)
{
    Box* const root = CellScope(cell).shown().boxTree();
    return root ? controlsFrom(*root, 0, true) : std::vector<ControlBox*>();
}

bool HasPlaceAheadInField(Notebook& notebook)
{
    Selection const* const present = SelectionInBoxes(notebook.selection);
    Box* const field = present ? present->parentInputField() : nullptr;
    return field && hasPlaceholderAhead(*field, *present);
}

bool SelectNextControl(Notebook& notebook, bool isForward)
{
    Selection* const present = SelectionInBoxes(notebook.selection);
    if (!present)
        return false;
    Cell& cell = *notebook.selection.anchorCell;
    std::unique_ptr<ContentSelection> selection;
    {
        const CellScope scope(cell);
        Box* const field = present->parentInputField();
        Box* const start = field ? field : selectedControl(notebook);
        if (isForward && HasPlaceAheadInField(notebook))
            return false;
        // In code a Tab is a Tab; what has come of it is only used.
        if (!start && cell.isOn(StyleOption::Evaluatable))
            return false;
        Box& root = *scope.shown().boxTree();
        const int place = start ? start->characterOffsetInAncestor(&root) : present->left();
        const std::vector<ControlBox*> controls = controlsFrom(root, place, isForward);
        ControlBox* const left = start ? AsControl(start) : nullptr;
        for (ControlBox* const control : controls)
            if (!selection && control != start && !(left && areChoicesOfOne(*left, *control)))
                selection = selectionOf(stopAt(*control, controls), scope.shown());
        if (!start && !selection)
            return false;
    }
    if (selection)
        SelectContent(notebook, cell, std::move(selection));
    else
        leaveCell(notebook, isForward);
    return true;
}

bool SelectControlInNextRow(Notebook& notebook, bool isBelow)
{
    Cell& cell = *notebook.selection.anchorCell;
    ControlBox* nearest = nullptr;
    {
        const CellScope scope(cell);
        ControlBox const* const present = selectedControl(notebook);
        if (!present)
            return false;
        // Upwards all is counted as in a mirror.
        const auto place = [isBelow](ControlBox const& control) {
            const Rect rect = RectOfBox(control);
            return isBelow ? rect : Rect{rect.left, -rect.bottom, rect.right, -rect.top};
        };
        const Rect from = place(*present);
        FixCoord rowEnd = 0;
        const auto distance = [&](Rect const& rect) {
            return std::abs(rect.left + rect.right - from.left - from.right);
        };
        std::vector<ControlBox*> controls = ControlsForKeys(cell);
        std::erase_if(controls, [&](ControlBox* control) {
            const Rect rect = place(*control);
            return rect.top + rect.bottom <= 2 * from.bottom;
        });
        for (ControlBox const* const control : controls)
            rowEnd = control == controls.front() ? place(*control).bottom
                                                 : std::min(rowEnd, place(*control).bottom);
        for (ControlBox* const control : controls)
            if (place(*control).top < rowEnd &&
                (!nearest || distance(place(*control)) < distance(place(*nearest))))
                nearest = control;
    }
    return nearest && SelectControl(cell, *nearest);
}

bool LeaveControl(Notebook& notebook)
{
    if (!notebook.isOn(StyleOption::WindowClickSelect) || !ControlWithKeys(notebook))
        return false;
    Cell& cell = *notebook.selection.anchorCell;
    GiveUpFieldAtCaret(notebook);
    LayoutCell(cell);
    if (ControlBox const* const control = ControlWithKeys(notebook)) {
        const int end = control->characterOffsetInAncestor() + control->characterCount;
        SelectContent(notebook, cell, end, end);
    }
    // In what is only used, there may be no place beside it.
    if (ControlWithKeys(notebook))
        leaveCell(notebook, true);
    return true;
}

bool IsControlSelected(Notebook& notebook)
{
    if (!SelectionInBoxes(notebook.selection))
        return false;
    const CellScope scope(*notebook.selection.anchorCell);
    ControlBox const* const control = selectedControl(notebook);
    return control && !control->is(BoxFlag::InputField) && TakesKeys(*control);
}

bool OperateSelectedControl(Notebook& notebook, KeyAction key)
{
    if (!SelectionInBoxes(notebook.selection))
        return false;
    if (key != KeyAction::Press && takeNextChoice(notebook, key))
        return true;
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    ControlBox* const control = selectedControl(notebook);
    if (!control || !control->isEnabled())
        return false;
    if (key == KeyAction::Press && control->isButton())
        return click(cell, *control), true;
    const bool opens = control->is(BoxTypeNumber::PopupMenuBox) || control->is(BoxTypeNumber::ColorSetterBox);
    if (key == KeyAction::Press && opens)
        return click(cell, *control, middleOf(*control, notebook)), true;
    bool isDone = false;
    operate(cell, *control, [&] { isDone = control->doKeyAction(key); });
    if (notebook.display)
        notebook.display->selectionChanged(); // screen readers tell the new value
    // One that means nothing to the control is no text in its place either.
    return isDone || (key == KeyAction::Press && control->is(BoxFlag::Leaf));
}

bool TypeAtSelectedControl(Notebook& notebook, std::u16string_view text)
{
    if (text == u" " && OperateSelectedControl(notebook, KeyAction::Press))
        return true;
    if (!IsControlSelected(notebook))
        return false;
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    auto* const menu = dynamic_cast<PopupMenuBox*>(selectedControl(notebook));
    const bool isForActions = menu && menu->opensBelow();
    if (menu && !isForActions && menu->isEnabled() && !text.empty())
        operate(cell, *menu, [&] { menu->chooseByText(text); });
    if (notebook.display)
        notebook.display->selectionChanged();
    return true;
}

void SetSelectedSlider(Notebook& notebook, double value)
{
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    ControlBox* const control = selectedControl(notebook);
    if (auto* const slider = dynamic_cast<SliderBox*>(control); slider && slider->isEnabled())
        operate(cell, *slider, [&] { slider->setNumber(value); });
    if (auto* const animator = dynamic_cast<AnimatorBox*>(control); animator && animator->isEnabled())
        operate(cell, *animator, [&] { animator->showValue(value, ChangePhase::AllAtOnce); });
    if (notebook.display)
        notebook.display->selectionChanged();
}

bool SetSelectedSliderToEnd(Notebook& notebook, bool isLast)
{
    if (!IsControlSelected(notebook))
        return false;
    ControlBox const& control = *selectedControl(notebook);
    if (!control.is(BoxTypeNumber::SliderBox) && !control.is(BoxTypeNumber::AnimatorBox))
        return false;
    FloatIterator const& range = control.value(ControlBox::SecondValue)->iteratorValue();
    SetSelectedSlider(notebook, isLast ? range.maximum : range.minimum);
    return true;
}
