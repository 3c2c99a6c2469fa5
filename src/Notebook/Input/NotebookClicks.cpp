#include "Notebook/Input/NotebookClicks.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/GraphicNavigation.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Editing/Undo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Ticks.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/SelectedText.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/AutoScroll.h"
#include "Notebook/Input/CellResize.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Input/NotebookDrag.h"
#include "Notebook/Input/PictureClick.h"
#include "Notebook/Input/PictureResize.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Notebook/View/ErrorIcons.h"
#include "Notebook/View/GroupOpeners.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/MousePress.h"

#include <algorithm>
#include <utility>

namespace {

CellPlace placeOf(Cell& cell, CellHit const& hit)
{
    const auto part = hit.part == HitPart::GapBelow   ? NotebookSelection::BelowCell
                      : hit.part == HitPart::GapAbove ? NotebookSelection::AboveCell
                                                      : NotebookSelection::OnCell;
    return {&cell, part, hit.level};
}

// A selection of whole cells or a gap that is drawn out from where the button went down.
class BracketDrag final : public NotebookPress
{
public:
    enum Mode
    {
        Select,
        Add,
        Remove
    };
    BracketDrag(Notebook& notebook, CellPlace const& anchor, Mode mode)
        : notebook(notebook), anchor(*anchor.cell), place(anchor), mode(mode)
    {
        const CellSpan span = CellsBetween(anchor, anchor);
        first = span.first;
        last = span.last;
    }

    // A mouse above or below the window stands for its first and its last line.
    void dragTo(CellsView& view, Point point) override
    {
        point.y = std::clamp(point.y, 0, std::max(view.area().bottom - FixCoordsPerPoint, 0));
        Cell* const cell = view.cellAt(point);
        if (!cell || !anchor || !anchor->isLinked())
            return;
        extendTo(placeOf(*cell, CellHitPart(*cell, view.inCell(*cell, point))));
    }
    bool scrollsSideways() const override { return false; }

    void extendTo(CellPlace const& target)
    {
        const CellSpan span = CellsBetween(place, target);
        if (first == span.first && last == span.last)
            return;
        CellList const& cells = notebook.cells;
        const bool isBackward = cells.indexOf(*target.cell) < cells.indexOf(*place.cell);
        if (!span.first)
            SelectGap(notebook, *place.cell, place.part);
        else if (mode == Select)
            SelectCellRange(notebook, isBackward ? *span.last : *span.first,
                            isBackward ? *span.first : *span.last);
        else
            markInstead(span);
        first = span.first;
        last = span.last;
    }

private:
    void markInstead(CellSpan const& span)
    {
        if (mode == Add && first && last && first->isLinked() && last->isLinked())
            UnmarkCells(notebook, *first, *last);
        (mode == Add ? MarkCells : UnmarkCells)(notebook, *span.first, *span.last);
        notebook.selection.type = NotebookSelection::Range;
        NormalizeSelection(notebook);
    }

    Notebook& notebook;
    LiveRef<Cell> const anchor;
    CellPlace const place;
    Mode const mode;
    LiveRef<Cell> first, last; // what is covered
};

// Contents do not say what a press changes of their selection.
void showSelectionAgain(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (notebook.isDisposed() || !selection.content)
        return;
    const Rect area = CellScope(*selection.anchorCell).shown().selectionRect(*selection.content);
    notebook.invalidate(*selection.anchorCell, area);
}

class ContentDrag final : public NotebookPress
{
public:
    ContentDrag(Notebook& notebook, std::unique_ptr<ContentPress> begun) : notebook(notebook)
    {
        take(std::move(begun));
    }

    void dragTo(CellsView& view, Point point) override
    {
        takeInTextAround(view, point);
        if (press)
            inSelectedCell(view, point, [&](Point place) { press->dragTo(place); });
    }
    void release(CellsView& view, Point point) override
    {
        if (press)
            inSelectedCell(view, point, [&](Point place) { ReleaseContentPress(*press, place); });
    }

private:
    void take(std::unique_ptr<ContentPress> begun)
    {
        press = std::move(begun);
        selected = press && SelectsContent(*press) ? notebook.selection.content.get() : nullptr;
    }

    void takeInTextAround(CellsView& view, Point point)
    {
        if (!press || !SelectsContent(*press) || !notebook.selection.anchorCell)
            return;
        Cell& outermost = OutermostCell(*notebook.selection.anchorCell);
        const Point place = view.inCell(outermost, point);
        if (LeavesInlineCell(notebook, place))
            take(PressInContent(notebook, outermost, place, 1, true));
    }

    template <class Action>
    void inSelectedCell(CellsView& view, Point point, Action action) const
    {
        Cell* const cell = notebook.selection.anchorCell;
        if (!cell || notebook.selection.type != NotebookSelection::Content ||
            (selected && selected != notebook.selection.content.get()))
            return;
        showSelectionAgain(notebook);
        {
            const CellScope scope(*cell);
            action(view.inCell(OutermostCell(*cell), point));
        }
        showSelectionAgain(notebook);
    }

    Notebook& notebook;
    std::unique_ptr<ContentPress> press; // null when nothing can be selected around an inline cell
    // What the press selects in, if it does. When somebody else has put another selection in its place, the
    // press is over.
    ContentSelection const* selected = nullptr;
};

// The selection stays where it is.
class ControlPress final : public NotebookPress
{
public:
    ControlPress(Cell& cell, std::unique_ptr<ContentPress> press) : cell(cell), press(std::move(press)) {}

    void dragTo(CellsView& view, Point point) override
    {
        if (cell)
            press->dragTo(view.inCell(*cell, point));
    }
    void release(CellsView& view, Point point) override
    {
        if (cell)
            ReleaseContentPress(*press, view.inCell(*cell, point));
    }

private:
    LiveRef<Cell> const cell;
    std::unique_ptr<ContentPress> const press;
};

// The group opens or closes when the button is released on the opener.
class OpenerPress final : public NotebookPress
{
public:
    OpenerPress(Notebook& notebook, Cell& head) : notebook(notebook), head(head)
    {
        SetPressedGroupOpener(&head);
    }
    ~OpenerPress() override { SetPressedGroupOpener(nullptr); }

    void dragTo(CellsView& view, Point point) override
    {
        SetPressedGroupOpener(isOnOpener(view, point) ? head.get() : nullptr);
    }
    void release(CellsView& view, Point point) override
    {
        if (isOnOpener(view, point))
            SetGroupOpen(notebook, *head, CellGroupState(*head) != GroupState::Open);
    }
    bool scrollsSideways() const override { return false; }

private:
    bool isOnOpener(CellsView const& view, Point point) const
    {
        return head && head->isLinked() && head->frame.opener.contains(view.inCell(*head, point));
    }

    Notebook& notebook;
    LiveRef<Cell> const head;
};

std::unique_ptr<NotebookPress> pressControl(CellClick const& click)
{
    LayoutCell(*click.cell);
    if (!CellAttachedAt(*click.cell, click.point))
        SelectControlAt(*click.cell, click.point);
    LayoutCell(*click.cell);
    auto control = PressControl(*click.cell, click.point, click.clickCount);
    return control ? std::make_unique<ControlPress>(*click.cell, std::move(control)) : nullptr;
}

std::unique_ptr<NotebookPress> pressInContent(Notebook& notebook, CellClick const& click)
{
    LayoutCell(*click.cell);
    // Once selected, it would make room for the label that is typed next.
    const TextResource refusal = ReasonNotToDrawAt(*click.cell, click.point);
    if (refusal != TextResource()) {
        PutGraphicsToolAway(Tools2D);
        ReportError(refusal);
        return nullptr;
    }
    showSelectionAgain(notebook);
    auto press =
        PressInContent(notebook, *click.cell, click.point, click.clickCount, click.modifiers & ShiftKey);
    showSelectionAgain(notebook);
    return press ? std::make_unique<ContentDrag>(notebook, std::move(press)) : nullptr;
}

// A movement acts in the graphic; without one it is a click on it.
class GraphicPress final : public NotebookPress
{
public:
    GraphicPress(Notebook& notebook, CellClick const& click, std::unique_ptr<ContentPress> press)
        : notebook(notebook), cell(*click.cell), click(click), press(std::move(press))
    {}

    void dragTo(CellsView& view, Point point) override
    {
        if (!cell)
            return;
        const Point now = view.inCell(*cell, point);
        constexpr FixCoord nearby = 3 * FixCoordsPerPoint; // a hand that clicks is not quite still
        const bool isAway =
            std::abs(now.x - click.point.x) > nearby || std::abs(now.y - click.point.y) > nearby;
        if (isAway && !std::exchange(hasMoved, true))
            isRefused = EditsContent(*press) && IsSelectionProtected(notebook, SelectionChange::Edit);
        if (!hasMoved || isRefused || !cell)
            return;
        press->dragTo(now);
        view.showStatus(StatusOfPress(*press));
    }
    void release(CellsView& view, Point point) override
    {
        dragTo(view, point);
        view.showStatus({});
        if (!cell || isRefused)
            return;
        if (hasMoved || TakesClicks(*press))
            ReleaseContentPress(*press, view.inCell(*cell, point));
        else if (!SelectsContent(*press))
            pressInContent(notebook, click);
    }

private:
    Notebook& notebook;
    LiveRef<Cell> const cell;
    CellClick const click;
    std::unique_ptr<ContentPress> const press;
    bool hasMoved = false, isRefused = false;
};

std::unique_ptr<NotebookPress> pressGraphic(Notebook& notebook, CellClick const& click)
{
    LayoutCell(*click.cell);
    auto press = PressGraphic(*click.cell, click.point, click.modifiers, click.clickCount);
    if (!press)
        return nullptr;
    if (SelectsContent(*press))
        pressInContent(notebook, click);
    return std::make_unique<GraphicPress>(notebook, click, std::move(press));
}

// One click selects what the bracket stands for. Two close the groups around all that was selected by such
// brackets before.
void clickBracket(Notebook& notebook, Cell& cell, int level, bool isSecond)
{
    static std::vector<LiveRef<Cell>> selectedBefore;
    if (!isSecond) {
        const std::vector<Cell*> cells = SelectedCells(notebook);
        const bool isAmongThem = SelectionIsCellRange(notebook) && cell.selectionLevel == level;
        selectedBefore.assign(cells.begin(), isAmongThem ? cells.end() : cells.begin());
        return SelectBracket(notebook, cell, level);
    }
    if (Cell* const head = level > 0 ? CellNthParent(cell, level) : nullptr) {
        SetGroupOpen(notebook, *head, CellGroupState(*head) != GroupState::Open);
        return;
    }
    if (std::ranges::find(selectedBefore, &cell, &LiveRef<Cell>::get) != selectedBefore.end())
        SelectCells(notebook, selectedBefore);
    CloseGroupsAroundSelection(notebook);
}

std::unique_ptr<NotebookPress> clickPart(Notebook& notebook, CellClick const& click, CellHit const& hit)
{
    Cell& cell = *click.cell;
    if (hit.part != HitPart::Content)
        LeaveTextInGraphic(notebook);
    switch (hit.part) {
    case HitPart::Content:
        return pressInContent(notebook, click);
    case HitPart::GroupOpener:
        return std::make_unique<OpenerPress>(notebook, cell);
    case HitPart::Bracket:
        clickBracket(notebook, cell, hit.level, click.clickCount > 1);
        if (click.clickCount > 1)
            return nullptr;
        break;
    // Behind all that a closed group hides.
    case HitPart::GapBelow:
        SelectGapBefore(notebook, notebook.cells.nextShown(cell));
        break;
    case HitPart::GapAbove:
        SelectGap(notebook, cell, NotebookSelection::AboveCell);
        break;
    case HitPart::Label:
        SelectGap(notebook, cell, NotebookSelection::OnCellLabel);
        break;
    case HitPart::HeaderLine:
        SelectGap(notebook, cell, NotebookSelection::OnHeaderLine);
        break;
    case HitPart::ErrorIcon:
        ReportCellErrors(cell);
        return nullptr;
    case HitPart::SizeHandle:
        return PressCellSizeHandle(notebook, cell, click.point);
    }
    return std::make_unique<BracketDrag>(notebook, placeOf(cell, hit), BracketDrag::Select);
}

std::unique_ptr<NotebookPress> shiftClick(Notebook& notebook, CellClick const& click, CellHit const& hit)
{
    NotebookSelection const& selection = notebook.selection;
    if (hit.part == HitPart::Content || !selection.anchorCell)
        return clickPart(notebook, click, hit);
    Cell& anchor = OutermostCell(*selection.anchorCell);
    const CellPlace from{&anchor, selection.isGap() ? selection.cellPart : NotebookSelection::OnCell,
                         std::max<int>(anchor.selectionLevel, 0)};
    auto drag = std::make_unique<BracketDrag>(notebook, from, BracketDrag::Select);
    drag->extendTo(placeOf(*click.cell, hit));
    return drag;
}

std::unique_ptr<NotebookPress> commandClick(Notebook& notebook, CellClick const& click, CellHit const& hit)
{
    if (hit.part != HitPart::Bracket)
        return clickPart(notebook, click, hit);
    if (!SelectionIsCellRange(notebook))
        DeselectAll(notebook);
    const CellPlace place = placeOf(*click.cell, hit);
    const CellSpan span = CellsBetween(place, place);
    const bool removes = click.cell->selectionLevel >= 0;
    (removes ? UnmarkCells : MarkCells)(notebook, *span.first, *span.last);
    notebook.selection.type = NotebookSelection::Range;
    notebook.selection.cellPart = NotebookSelection::OnCell;
    notebook.selection.anchorCell = click.cell;
    NormalizeSelection(notebook);
    return std::make_unique<BracketDrag>(notebook, place, removes ? BracketDrag::Remove : BracketDrag::Add);
}

// With Shift more kinds of cells come to those that are selected.
void optionClick(Notebook& notebook, CellClick const& click, CellHit const& hit)
{
    const CellSpan models =
        hit.level > 0 ? CellGroupSpanAtLevel(*click.cell, hit.level) : CellSpan{click.cell, click.cell};
    std::vector<char const*> names;
    for (Cell* model = models.first; model; model = model == models.last ? nullptr : model->node().next)
        names.push_back(model->styleName);
    std::vector<LiveRef<Cell>> alike;
    for (Cell& cell : notebook.cells)
        if (std::ranges::find(names, cell.styleName) != names.end() ||
            (click.modifiers & ShiftKey && cell.selectionLevel >= 0))
            alike.emplace_back(cell);
    SelectCells(notebook, alike);
}

bool isClickAllowed(Notebook& notebook, Cell const& cell, HitPart part)
{
    const bool isFree = notebook.isOn(StyleOption::Selectable) && !notebook.isOn(StyleOption::Active) &&
                        !notebook.isOn(StyleOption::Deployed);
    const bool isAlwaysAllowed = part == HitPart::Content || part == HitPart::ErrorIcon;
    return isAlwaysAllowed || (!cell.isDocked && (isFree || part == HitPart::GroupOpener));
}

class FollowedPress final : public MousePress
{
public:
    FollowedPress(CellsView& view, Notebook& notebook, Cell& cell, std::unique_ptr<NotebookPress> press)
        : view(view), notebook(notebook), press(std::move(press)), cell(cell),
          scrolling(ReadAutoScrollSpeed(notebook.style()))
    {
        view.standStillAt(&cell);
    }

    void dragTo(DesktopEvent const& event) override
    {
        if (!notebook)
            return;
        const Point point = view.pointOf(event);
        const Point step = scrolling.stepFor(point, view.area(), TickCount() / double(TicksPerSecond));
        view.scrollWhileDragging({press->scrollsSideways() ? step.x : 0, step.y});
        view.standStillAt(cell.get());
        press->dragTo(view, point);
    }
    void end(DesktopEvent const& event) override
    {
        if (!notebook)
            return;
        view.standStillAt(nullptr);
        press->release(view, view.pointOf(event));
        if (notebook)
            OfferSelectedText(*notebook);
    }
    void cancel() override {}

private:
    CellsView& view; // the mouse is followed only as long as it is there
    LiveRef<Notebook> const notebook;
    std::unique_ptr<NotebookPress> const press;
    LiveRef<Cell> const cell; // that was clicked
    AutoScroll scrolling;
};

}

std::unique_ptr<NotebookPress> PressInNotebook(Notebook& notebook, CellClick const& click)
{
    SettleComposition();
    EndTypedFormula(notebook);
    notebook.changes().endRun();
    const HitPart clicked = CellHitPart(*click.cell, click.point).part;
    if (clicked == HitPart::Content && IsGraphicsType(click.cell->type)) {
        constexpr unsigned soundKeys = ShiftKey | CtrlKey;
        if (click.clickCount == 2 && PlayClickedPicture(*click.cell))
            return nullptr;
        if ((click.modifiers & soundKeys) == soundKeys)
            if (auto sound = PressSoundOfPlot(*click.cell, click.point))
                return sound;
    }
    if (PictureHandleAt(*click.cell, click.point))
        return PressPictureHandle(notebook, *click.cell, click.point, click.modifiers);
    CellHit hit = CellHitPart(*click.cell, click.point);
    if (!isClickAllowed(notebook, *click.cell, hit.part))
        return nullptr;
    // Modifier keys mean something to controls too.
    if (hit.part == HitPart::Content)
        if (auto control = pressControl(click))
            return control;
    if (hit.part == HitPart::Content)
        if (auto graphic = pressGraphic(notebook, click))
            return graphic;
    if (CellAttachedAt(*click.cell, click.point))
        return nullptr; // labels take no caret
    if (!notebook.isOn(StyleOption::WindowClickSelect)) {
        if (hit.part != HitPart::GroupOpener)
            hit = {};
        return clickPart(notebook, click, hit);
    }
    if (click.modifiers & AltKey && hit.part == HitPart::Bracket)
        return optionClick(notebook, click, hit), nullptr;
    if (click.modifiers & ShiftKey)
        return shiftClick(notebook, click, hit);
    if (click.modifiers & CtrlKey)
        return commandClick(notebook, click, hit);
    return clickPart(notebook, click, hit);
}

// An event function may take the click, or close the notebook.
void BeginNotebookPress(CellsView& view, Notebook& notebook, DesktopEvent const& event)
{
    const Point point = view.pointOf(event);
    const LiveRef<Cell> cell = view.cellAt(point);
    const LiveRef<Notebook> open = notebook;
    if (GetEvaluationServices().offerEvent(notebook, cell.get(), event) || !open)
        return;
    if (!cell) {
        if (notebook.cells.isEmpty() && notebook.isOn(StyleOption::Selectable))
            SelectNotebookStart(notebook);
        return;
    }
    const CellClick click{cell.get(), view.inCell(*cell, point), event.clickCount, event.modifiers};
    // These move themselves, selected or not.
    const std::optional<PictureHandle> grip = PictureHandleAt(*cell, click.point);
    const bool isOnMovingPart = CellHitPart(*cell, click.point).part == HitPart::Content &&
                                ((grip && !grip->isPicture()) || FindControlAt(*cell, click.point) ||
                                 PressGraphic(*cell, click.point, click.modifiers));
    if (!isOnMovingPart && BeginSelectionPress(view, notebook, click))
        return;
    auto press = PressInNotebook(notebook, click);
    if (press && cell)
        BeginMousePress(&view, std::make_unique<FollowedPress>(view, notebook, *cell, std::move(press)));
}
