#include "Notebook/Input/NoteClick.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Cells/Typeset/WaysInGraphics.h"
#include "Editing/Undo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Ticks.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/SelectedText.h"
#include "Notebook/Input/AutoScroll.h"
#include "Notebook/Input/CellResize.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Input/NoteDrag.h"
#include "Notebook/Input/PictureClick.h"
#include "Notebook/Input/PictureResize.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellsView.h"
#include "Notebook/View/ErrorIcons.h"
#include "Notebook/View/GroupOpeners.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MacEvent.h"
#include "Platform/MousePress.h"

#include <algorithm>
#include <utility>

namespace {

CellPlace placeOf(cellRecord& cell, CellHit const& hit)
{
    const auto part = hit.part == HitPart::GapBelow   ? NoteSelection::BelowCell
                      : hit.part == HitPart::GapAbove ? NoteSelection::AboveCell
                                                      : NoteSelection::OnCell;
    return {&cell, part, hit.level};
}

// A selection of whole cells or a gap that is drawn out from where the button went down.
class BracketDrag final : public NotePress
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
        const CellSpan span = NoteSelectionSpan(anchor, anchor);
        first = span.first;
        last = span.last;
    }

    // A mouse above or below the window stands for its first and its last line.
    void dragTo(CellsView& view, NPoint point) override
    {
        point.y = std::clamp(point.y, 0, std::max(view.area().bottom - FixCoordsPerPoint, 0));
        cellRecord* const cell = view.cellAt(point);
        if (!cell || !anchor || !anchor->isLinked())
            return;
        extendTo(placeOf(*cell, CellHitPart(*cell, view.inCell(*cell, point))));
    }
    bool scrollsSideways() const override { return false; }

    void extendTo(CellPlace const& target)
    {
        const CellSpan span = NoteSelectionSpan(place, target);
        if (first == span.first && last == span.last)
            return;
        CellList const& cells = notebook.cells;
        const bool isBackward = cells.indexOf(*target.cell) < cells.indexOf(*place.cell);
        if (!span.first)
            NoteSelectGap(notebook, *place.cell, place.part);
        else if (mode == Select)
            NoteSelectRange(notebook, isBackward ? *span.last : *span.first,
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
            NoteUnmarkCells(notebook, *first, *last);
        (mode == Add ? NoteMarkCells : NoteUnmarkCells)(notebook, *span.first, *span.last);
        notebook.selection.type = NoteSelection::Range;
        NoteNormalizeSelection(notebook);
    }

    Notebook& notebook;
    LiveRef<cellRecord> const anchor;
    CellPlace const place;
    Mode const mode;
    LiveRef<cellRecord> first, last; // what is covered
};

// Contents do not say what a press changes of their selection.
void showSelectionAgain(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (notebook.isDisposed() || !selection.content)
        return;
    const NRect area = CellScope(*selection.theCell).shown().selectionRect(*selection.content);
    notebook.invalidate(*selection.theCell, area);
}

class ContentDrag final : public NotePress
{
public:
    ContentDrag(Notebook& notebook, std::unique_ptr<ContentPress> begun) : notebook(notebook)
    {
        take(std::move(begun));
    }

    void dragTo(CellsView& view, NPoint point) override
    {
        takeInTextAround(view, point);
        if (press)
            inSelectedCell(view, point, [&](NPoint place) { press->dragTo(place); });
    }
    void release(CellsView& view, NPoint point) override
    {
        if (press)
            inSelectedCell(view, point, [&](NPoint place) { ReleaseContentPress(*press, place); });
    }

private:
    void take(std::unique_ptr<ContentPress> begun)
    {
        press = std::move(begun);
        selected = press && SelectsContent(*press) ? notebook.selection.content.get() : nullptr;
    }

    // A mouse that leaves an inline cell goes on selecting around it, with the cell as a whole. Around a text
    // in a graphic there is nothing to select.
    void takeInTextAround(CellsView& view, NPoint point)
    {
        constexpr FixCoord reach = 6 * FixCoordsPerPoint; // above and below
        cellRecord* const cell = notebook.selection.theCell;
        const bool isInside =
            notebook.selection.type == NoteSelection::Content && cell && cell->isInline() && cell->parentCell;
        if (!isInside || IsTextOfElement(*cell) || !press || !SelectsContent(*press))
            return;
        cellRecord &around = *cell->parentCell, &outermost = OutermostCell(*cell);
        const NPoint place = view.inCell(outermost, point);
        NRect area = RectInOutermostCell(*cell, {0, 0, cell->measures.width, cell->measures.height});
        InsetNRect(area, 0, -reach);
        if (area.contains(place))
            return;
        const ContentSelection::Range range = CellScope(around).shown().rangeOfInlineCell(*cell);
        NoteSelectContent(notebook, around, range.start, range.end);
        take(PressInContent(notebook, outermost, place, 1, true));
    }

    template <class Action>
    void inSelectedCell(CellsView& view, NPoint point, Action action) const
    {
        cellRecord* const cell = notebook.selection.theCell;
        if (!cell || notebook.selection.type != NoteSelection::Content ||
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
class ControlPress final : public NotePress
{
public:
    ControlPress(cellRecord& cell, std::unique_ptr<ContentPress> press) : cell(cell), press(std::move(press))
    {}

    void dragTo(CellsView& view, NPoint point) override
    {
        if (cell)
            press->dragTo(view.inCell(*cell, point));
    }
    void release(CellsView& view, NPoint point) override
    {
        if (cell)
            ReleaseContentPress(*press, view.inCell(*cell, point));
    }

private:
    LiveRef<cellRecord> const cell;
    std::unique_ptr<ContentPress> const press;
};

// The group opens or closes when the button is released on the opener.
class OpenerPress final : public NotePress
{
public:
    OpenerPress(Notebook& notebook, cellRecord& head) : notebook(notebook), head(head)
    {
        SetPressedGroupOpener(&head);
    }
    ~OpenerPress() override { SetPressedGroupOpener(nullptr); }

    void dragTo(CellsView& view, NPoint point) override
    {
        SetPressedGroupOpener(isOnOpener(view, point) ? head.get() : nullptr);
    }
    void release(CellsView& view, NPoint point) override
    {
        if (isOnOpener(view, point))
            SetGroupOpen(notebook, *head, CellGroupState(*head) != GroupState::Open);
    }
    bool scrollsSideways() const override { return false; }

private:
    bool isOnOpener(CellsView const& view, NPoint point) const
    {
        return head && head->isLinked() && head->frame.opener.contains(view.inCell(*head, point));
    }

    Notebook& notebook;
    LiveRef<cellRecord> const head;
};

std::unique_ptr<NotePress> pressControl(NoteMouseDown const& click)
{
    LayoutCell(*click.cell);
    if (!CellAttachedAt(*click.cell, click.point))
        SelectControlAt(*click.cell, click.point);
    LayoutCell(*click.cell);
    auto control = PressControl(*click.cell, click.point, click.clickCount);
    return control ? std::make_unique<ControlPress>(*click.cell, std::move(control)) : nullptr;
}

std::unique_ptr<NotePress> pressInContent(Notebook& notebook, NoteMouseDown const& click)
{
    LayoutCell(*click.cell);
    // Once selected, it would make room for the label that is typed next.
    if (IsClosedToDrawing(*click.cell, click.point)) {
        PutGraphicsToolAway(Tools2D);
        ReportError(TextResource::GEOperationNotPermitted);
        return nullptr;
    }
    showSelectionAgain(notebook);
    auto press =
        PressInContent(notebook, *click.cell, click.point, click.clickCount, click.modifiers & ShiftKey);
    showSelectionAgain(notebook);
    return press ? std::make_unique<ContentDrag>(notebook, std::move(press)) : nullptr;
}

// A movement acts in the graphic; without one it is a click on it.
class GraphicPress final : public NotePress
{
public:
    GraphicPress(Notebook& notebook, NoteMouseDown const& click, std::unique_ptr<ContentPress> press)
        : notebook(notebook), cell(*click.cell), click(click), press(std::move(press))
    {}

    void dragTo(CellsView& view, NPoint point) override
    {
        if (!cell)
            return;
        const NPoint now = view.inCell(*cell, point);
        constexpr FixCoord nearby = 2 * FixCoordsPerPoint;
        const bool isAway =
            std::abs(now.x - click.point.x) > nearby || std::abs(now.y - click.point.y) > nearby;
        if (isAway && !std::exchange(hasMoved, true))
            isRefused = EditsContent(*press) && NoteSelectionIsProtected(notebook, SelectionChange::Edit);
        if (!hasMoved || isRefused || !cell)
            return;
        press->dragTo(now);
        view.showStatus(StatusOfPress(*press));
    }
    void release(CellsView& view, NPoint point) override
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
    LiveRef<cellRecord> const cell;
    NoteMouseDown const click;
    std::unique_ptr<ContentPress> const press;
    bool hasMoved = false, isRefused = false;
};

std::unique_ptr<NotePress> pressGraphic(Notebook& notebook, NoteMouseDown const& click)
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
void clickBracket(Notebook& notebook, cellRecord& cell, int level, bool isSecond)
{
    static std::vector<LiveRef<cellRecord>> selectedBefore;
    if (!isSecond) {
        const std::vector<cellRecord*> cells = SelectedCells(notebook);
        const bool isAmongThem = SelectionIsCellRange(notebook) && cell.selectionLevel == level;
        selectedBefore.assign(cells.begin(), isAmongThem ? cells.end() : cells.begin());
        return NoteSelectBracket(notebook, cell, level);
    }
    if (cellRecord* const head = level > 0 ? CellNthParent(cell, level) : nullptr) {
        SetGroupOpen(notebook, *head, CellGroupState(*head) != GroupState::Open);
        return;
    }
    if (std::ranges::find(selectedBefore, &cell, &LiveRef<cellRecord>::get) != selectedBefore.end())
        NoteSelectCells(notebook, selectedBefore);
    CloseGroupsAroundSelection(notebook);
}

std::unique_ptr<NotePress> clickPart(Notebook& notebook, NoteMouseDown const& click, CellHit const& hit)
{
    cellRecord& cell = *click.cell;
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
        NoteSelectGapBefore(notebook, notebook.cells.nextShown(cell));
        break;
    case HitPart::GapAbove:
        NoteSelectGap(notebook, cell, NoteSelection::AboveCell);
        break;
    case HitPart::Label:
        NoteSelectGap(notebook, cell, NoteSelection::OnCellLabel);
        break;
    case HitPart::HeaderLine:
        NoteSelectGap(notebook, cell, NoteSelection::OnName);
        break;
    case HitPart::ErrorIcon:
        ReportCellErrors(cell);
        return nullptr;
    case HitPart::SizeHandle:
        return NoteTrackCellResize(notebook, cell, click.point);
    }
    return std::make_unique<BracketDrag>(notebook, placeOf(cell, hit), BracketDrag::Select);
}

std::unique_ptr<NotePress> shiftClick(Notebook& notebook, NoteMouseDown const& click, CellHit const& hit)
{
    NoteSelection const& selection = notebook.selection;
    if (hit.part == HitPart::Content || !selection.theCell)
        return clickPart(notebook, click, hit);
    cellRecord& anchor = OutermostCell(*selection.theCell);
    const CellPlace from{&anchor, selection.isGap() ? selection.cellPart : NoteSelection::OnCell,
                         std::max<int>(anchor.selectionLevel, 0)};
    auto drag = std::make_unique<BracketDrag>(notebook, from, BracketDrag::Select);
    drag->extendTo(placeOf(*click.cell, hit));
    return drag;
}

std::unique_ptr<NotePress> commandClick(Notebook& notebook, NoteMouseDown const& click, CellHit const& hit)
{
    if (hit.part != HitPart::Bracket)
        return clickPart(notebook, click, hit);
    if (!SelectionIsCellRange(notebook))
        NoteDeselect(notebook);
    const CellPlace place = placeOf(*click.cell, hit);
    const CellSpan span = NoteSelectionSpan(place, place);
    const bool removes = click.cell->selectionLevel >= 0;
    (removes ? NoteUnmarkCells : NoteMarkCells)(notebook, *span.first, *span.last);
    notebook.selection.type = NoteSelection::Range;
    notebook.selection.cellPart = NoteSelection::OnCell;
    notebook.selection.theCell = click.cell;
    NoteNormalizeSelection(notebook);
    return std::make_unique<BracketDrag>(notebook, place, removes ? BracketDrag::Remove : BracketDrag::Add);
}

// With Shift more kinds of cells come to those that are selected.
void optionClick(Notebook& notebook, NoteMouseDown const& click, CellHit const& hit)
{
    const CellSpan models =
        hit.level > 0 ? CellGroupRangeAtLevel(*click.cell, hit.level) : CellSpan{click.cell, click.cell};
    std::vector<char const*> names;
    for (cellRecord* model = models.first; model; model = model == models.last ? nullptr : model->node.next)
        names.push_back(model->styleName);
    std::vector<LiveRef<cellRecord>> alike;
    for (cellRecord& cell : notebook.cells)
        if (std::ranges::find(names, cell.styleName) != names.end() ||
            (click.modifiers & ShiftKey && cell.selectionLevel >= 0))
            alike.emplace_back(cell);
    NoteSelectCells(notebook, alike);
}

bool isClickAllowed(Notebook& notebook, cellRecord const& cell, HitPart part)
{
    const bool isFree = notebook.isOn(CellStyleCommand::Selectable) &&
                        !notebook.isOn(CellStyleCommand::Active) &&
                        !notebook.isOn(CellStyleCommand::Deployed);
    const bool isAlwaysAllowed = part == HitPart::Content || part == HitPart::ErrorIcon;
    return isAlwaysAllowed || (!cell.isDocked && (isFree || part == HitPart::GroupOpener));
}

class FollowedPress final : public MousePress
{
public:
    FollowedPress(CellsView& view, Notebook& notebook, cellRecord& cell, std::unique_ptr<NotePress> press)
        : view(view), notebook(notebook), press(std::move(press)), cell(cell),
          scrolling(ReadAutoScrollSpeed(notebook.style()))
    {
        view.standStillAt(&cell);
    }

    void dragTo(MacEvent const& event) override
    {
        if (!notebook)
            return;
        const NPoint point = view.pointOf(event);
        const NPoint step = scrolling.stepFor(point, view.area(), TickCount() / double(TicksPerSecond));
        view.scrollWhileDragging({press->scrollsSideways() ? step.x : 0, step.y});
        view.standStillAt(cell.get());
        press->dragTo(view, point);
    }
    void end(MacEvent const& event) override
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
    std::unique_ptr<NotePress> const press;
    LiveRef<cellRecord> const cell; // that was clicked
    AutoScroll scrolling;
};

}

std::unique_ptr<NotePress> NoteClick(Notebook& notebook, NoteMouseDown const& click)
{
    SettleComposition();
    notebook.changes().endRun();
    const HitPart clicked = CellHitPart(*click.cell, click.point).part;
    if (clicked == HitPart::Content && IsGraphicsType(click.cell->type)) {
        constexpr unsigned soundKeys = ShiftKey | CommandKey;
        if (click.clickCount == 2 && PlayClickedPicture(*click.cell))
            return nullptr;
        if ((click.modifiers & soundKeys) == soundKeys)
            if (auto sound = PressSoundOfPlot(*click.cell, click.point))
                return sound;
    }
    if (PictureGripAt(*click.cell, click.point))
        return NoteTrackGraphicResize(notebook, *click.cell, click.point, click.modifiers);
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
    if (!notebook.isOn(CellStyleCommand::WindowClickSelect)) {
        if (hit.part != HitPart::GroupOpener)
            hit = {};
        return clickPart(notebook, click, hit);
    }
    if (click.modifiers & OptionKey && hit.part == HitPart::Bracket)
        return optionClick(notebook, click, hit), nullptr;
    if (click.modifiers & ShiftKey)
        return shiftClick(notebook, click, hit);
    if (click.modifiers & CommandKey)
        return commandClick(notebook, click, hit);
    return clickPart(notebook, click, hit);
}

// An event function may take the click, or close the notebook.
void BeginNotebookPress(CellsView& view, Notebook& notebook, MacEvent const& event)
{
    const NPoint point = view.pointOf(event);
    const LiveRef<cellRecord> cell = view.cellAt(point);
    const LiveRef<Notebook> open = notebook;
    if (GetEvaluationServices().offerEvent(notebook, cell.get(), event) || !open)
        return;
    if (!cell) {
        if (notebook.cells.isEmpty() && notebook.isOn(CellStyleCommand::Selectable))
            NoteSelectStart(notebook);
        return;
    }
    const NoteMouseDown click{cell.get(), view.inCell(*cell, point), event.clickCount, event.modifiers};
    // These move themselves, selected or not.
    const std::optional<PictureGrip> grip = PictureGripAt(*cell, click.point);
    const bool isOnMovingPart = CellHitPart(*cell, click.point).part == HitPart::Content &&
                                ((grip && !grip->isPicture()) || FindControlAt(*cell, click.point) ||
                                 PressGraphic(*cell, click.point, click.modifiers));
    if (!isOnMovingPart && BeginSelectionPress(view, notebook, click))
        return;
    auto press = NoteClick(notebook, click);
    if (press && cell)
        BeginMousePress(&view, std::make_unique<FollowedPress>(view, notebook, *cell, std::move(press)));
}
