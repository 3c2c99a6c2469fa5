#include "Notebook/View/NotebookView.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Cells/Typeset/SpokenControls.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Graphics.h"
#include "Drawing/WindowArea.h"
#include "Editing/Selection.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/Time1900.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/SelectedText.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Input/NextStop.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/Input/NotebookDrag.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/CellDrawing.h"
#include "Notebook/View/ContextMenus.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"
#include "Platform/KeyEventTranslation.h"

#include <algorithm>
#include <span>

namespace {

Rect moved(Rect rect, Point by)
{
    OffsetRect(rect, by.x, by.y);
    return rect;
}

}

NotebookView::NotebookView(DesktopWindow* window, Rect const& frame, Notebook& notebook)
    : CellsView(window, frame, notebook), caret([this](bool isShown) { showCaret(isShown); }),
      shownTemplate(notebook)
{
    notebook.display = this;
    setAcceptsDrags(true);
    notebook.raiseGeneration();
    update(Patience::ForValues);
}

NotebookView::~NotebookView()
{
    notebook.display = nullptr;
}

bool NotebookView::scrollsByPages() const
{
    return isOn(StyleOption::ScrollingOptionsPagewiseScrolling);
}

bool NotebookView::showsOnePage() const
{
    return isOn(StyleOption::ScrollingOptionsPagewiseDisplay);
}

void NotebookView::invalidateArea(Rect const& rect)
{
    Rect visible;
    if (DesktopView::window() && IntersectRects(rect, area(), visible))
        DesktopView::invalidate(ToWindowArea(*DesktopView::window(), visible));
}

Point NotebookView::placeOf(Cell const& cell) const
{
    return {0, BoundedFixCoord(notebook.cells.topOf(cell) - scrollTop())};
}

Cell* NotebookView::cellAt(Point point) const
{
    Cell* const cell = notebook.cells.atHeight(scrollTop() + point.y);
    if (!cell || !showsOnePage() || notebook.cells.pageBreaksBefore(*cell) <= pageInView())
        return cell;
    Cell* const behind = firstCellOfPage(pageInView() + 1);
    return behind ? notebook.cells.previousShown(*behind) : cell;
}

Point NotebookView::inCell(Cell const& cell, Point point) const
{
    const Point place = placeOf(cell);
    const bool isInContent = point.x < cell.frame.brackets;
    return {point.x - place.x + (isInContent ? sidewaysOf(cell) : 0), point.y - place.y};
}

FixCoord NotebookView::sidewaysOf(Cell const& cell) const
{
    return std::min(left, CellOverflow(cell));
}

Rect NotebookView::visibleRect(Cell const& cell) const
{
    if (cell.isDocked)
        return CellBounds(cell);
    return moved(area(), {sidewaysOf(cell), -placeOf(cell).y});
}

void NotebookView::invalidate(Cell& cell, Rect const& rect)
{
    if (cell.isDocked) {
        if (dockedView)
            dockedView->invalidate();
        return;
    }
    Rect changed = moved(rect, placeOf(cell));
    if (sidewaysOf(cell) > 0) {
        changed.left = 0;
        changed.right = area().right;
    }
    invalidateArea(changed);
}

void NotebookView::showDropMark(Rect const& mark)
{
    for (Rect const& changed : {std::exchange(dropMark, mark), mark})
        if (!changed.isEmpty())
            invalidateArea(changed);
}

void NotebookView::layoutChanged()
{
    if (std::exchange(isUpdateDue, true))
        return;
    if (GetMainLoop())
        GetMainLoop()->call([this, notebook = LiveRef<Notebook>(notebook)] {
            if (notebook && notebook->display == this)
                updateWhenSeen();
        });
}

// Nobody sees what changes in a minimised window, so it only looks whether it is back.
void NotebookView::updateWhenSeen()
{
    constexpr double secondsBetweenLooks = 0.5;
    if (DesktopView::window() && DesktopView::window()->isMinimized())
        updateAfter(secondsBetweenLooks);
    else
        update(Patience::ForMoment);
}

void NotebookView::updateAfter(double seconds)
{
    isUpdateDue = true;
    if (!lookAgain && GetMainLoop())
        lookAgain = GetMainLoop()->makeTimer([this] { updateWhenSeen(); });
    if (lookAgain)
        lookAgain->start(seconds, false);
}

ReadableText NotebookView::readableText() const
{
    ReadableText readable;
    readable.name = NotebookTitle(notebook, TitleUse::Window);
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return readable;
    const CellScope scope(*selection.anchorCell);
    CellContent& content = scope.shown();
    readable.text = String(SpokenText(content));
    const ContentSelection::Range range = selection.content->range();
    const auto lengthBefore = [&](int place) {
        const std::unique_ptr<ContentSelection> before = content.makeSelection();
        content.select(*before, 0, place);
        return place > 0 ? int(SpokenText(content, before.get()).size()) : 0;
    };
    readable.start = lengthBefore(range.start);
    readable.end = lengthBefore(range.end);
    return readable;
}

std::vector<ReadableControl> NotebookView::readableControls() const
{
    std::vector<ReadableControl> controls = ControlsAtCaret(notebook);
    for (ReadableControl& control : controls)
        control.area = moved(control.area, placeOf(OutermostCell(*notebook.selection.anchorCell)));
    return controls;
}

ReadableSurroundings NotebookView::aroundControls() const
{
    return TextAroundControlsAtCaret(notebook);
}

void NotebookView::operateControl(int number, ReadableAction action)
{
    OperateControlAtCaret(notebook, number, action);
}

void NotebookView::setSlider(int number, double value)
{
    SetSliderAtCaret(notebook, number, value);
}

void NotebookView::setField(int number, std::u16string const& text)
{
    SetFieldAtCaret(notebook, number, text);
}

// The user has done something. Screen readers hear of it once it shows; values may come a little later. What
// moves by itself would never let them finish.
void NotebookView::tellWhatComesOfIt()
{
    constexpr double patience = 1;
    if (!hasReader())
        return;
    toldUntil = GetSteadyTime1900() + patience;
    layoutChanged();
}

void NotebookView::selectionChanged()
{
    tellWhatComesOfIt();
    if (takesKeys)
        caret.restart();
    markSelection();
    layoutChanged(); // rulers and toolbars show the selection too
}

void NotebookView::focusChanged(bool hasFocus)
{
    if (!hasFocus) {
        leavePalette();
        isClicked = false;
    }
    takesKeys = hasFocus;
    if (hasFocus) {
        caret.restart();
    } else {
        caret.stop();
        shownTemplate.hide();
    }
    markSelection();
    if (Cell* const cell = notebook.selection.content ? notebook.selection.anchorCell : nullptr)
        notebook.invalidate(*cell, CellBounds(*cell));
}

// Where no keys go it is only framed.
void NotebookView::markSelection()
{
    if (notebook.selection.content)
        notebook.selection.content->takeKeys(takesKeys);
}

void NotebookView::showCaret(bool isShown)
{
    NotebookSelection& selection = notebook.selection;
    selection.isCaretShown = isShown;
    if (selection.type != NotebookSelection::Content || !selection.content || !selection.anchorCell)
        return;
    Rect rect;
    {
        const CellScope scope(*selection.anchorCell);
        if (!selection.content->range().isCaret())
            return;
        rect = scope.shown().selectionRect(*selection.content);
    }
    InsetRect(rect, -2 * FixCoordsPerPoint, -2 * FixCoordsPerPoint);
    notebook.invalidate(*selection.anchorCell, rect);
}

void NotebookView::draw(Graphics& graphics, Rect const& dirty)
{
    if (isUpdateDue)
        layOutWhatShows(Patience::None);
    noteWhatShows();
    drawnFrames.count();
    PaintBackgroundRect(graphics, dirty, notebook.style()->font->background, notebook.windowFrame());
    if (notebook.cells.isEmpty()) {
        if (notebook.selection.type == NotebookSelection::EmptyNotebook && isOn(StyleOption::ShowCellBracket))
            graphics.invertRect({0, 3 * FixCoordsPerPoint, area().right, 4 * FixCoordsPerPoint});
        return;
    }
    // Letters reach a little out of their cells, such as the dots of a capital.
    constexpr FixCoord usualReach = 4 * FixCoordsPerPoint;
    const auto reach = FixCoord(usualReach * GetFontMagnificationRatio(notebook.style()->font));
    const Rect inked = {dirty.left, std::max(dirty.top - reach, 0), dirty.right,
                        std::min(dirty.bottom + reach, shownHeight())};
    for (Cell* cell = cellAt({0, inked.top}); cell; cell = nextInView(*cell)) {
        const Point place = placeOf(*cell);
        if (place.y >= inked.bottom)
            break;
        if (!IsCellValid(*cell))
            LayoutCell(*cell);
        DrawCell(graphics, *cell, {place, sidewaysOf(*cell), pages.in(*cell)}, inked);
    }
    if (!dropMark.isEmpty())
        graphics.invertRect(dropMark);
    EventTrackerList::shared().trackDraw(DesktopView::window(), graphics, TrackerPhase::Before);
}

// Who has clicked in a palette types on in the document. Null where keys are for the view itself.
NotebookView* NotebookView::viewTypedInto(DesktopEvent const& event) const
{
    const EventKind kind = event.kind;
    const bool isTyped = kind == EventKind::KeyDown || kind == EventKind::KeyRepeat ||
                         kind == EventKind::TextTyped || kind == EventKind::InputMethodUpdate ||
                         kind == EventKind::InputMethodPosition ||
                         (kind == EventKind::ModifiersChanged && isClicked);
    if (!isTyped || notebook.selection.content || !IsPaletteWindow(*DesktopView::window()))
        return nullptr;
    auto* const document = dynamic_cast<NotebookWindow*>(GetFrontDocumentWindow());
    return document ? &document->view() : nullptr;
}

// Who has come to a palette by keys chooses there by keys, from the first Tab on.
bool NotebookView::enterPalette(DesktopEvent const& event)
{
    static const int tab = KeyPress("Tab").keyCode;
    const bool isWanted = event.kind == EventKind::KeyDown && event.keyCode == tab && !isClicked &&
                          !notebook.selection.content && !isOn(StyleOption::WindowClickSelect);
    return isWanted && SelectNextStop(notebook, true);
}

bool NotebookView::isChosenByKeys() const
{
    return !isClicked && !isOn(StyleOption::WindowClickSelect) && IsControlSelected(notebook);
}

// Then what is typed is for the document again.
void NotebookView::leavePalette()
{
    if (isChosenByKeys())
        DeselectAll(notebook);
}

bool NotebookView::showsSlides() const
{
    auto const* const window = dynamic_cast<NotebookWindow const*>(DesktopView::window());
    return window && window->showsSlides();
}

// Whoever presses a button means what shows then. The pointer alone finds nothing until the cell has come.
bool NotebookView::waitForCell(EventKind kind)
{
    if (kind == EventKind::MouseDown || kind == EventKind::DragMoved || kind == EventKind::Dropped)
        update();
    return kind != EventKind::MouseMoved;
}

bool NotebookView::handleEvent(DesktopEvent& event)
{
    if (enterPalette(event))
        return true;
    if (NotebookView* const other = viewTypedInto(event)) {
        if (isClicked)
            other->DesktopView::window()->select(); // menus hear only the keys of their own window
        return other->handleEvent(event);
    }
    if (comingCell && !waitForCell(event.kind))
        return true;
    switch (event.kind) {
    case EventKind::ViewBoundsChanged:
        update(Patience::ForValues);
        return true;
    case EventKind::ViewFocusChanged: {
        bool hasFocus = false;
        event.getParameter(EventParameter::Focused, hasFocus);
        focusChanged(hasFocus);
        return true;
    }
    case EventKind::MouseWheel:
        pointer.end();
        shownTemplate.hide();
        handleWheel(event);
        return true;
    case EventKind::MouseDown:
        leavePalette();
        isClicked = true;
        shownTemplate.hide();
        CellsView::handleEvent(event);
        // Who clicks beside all cells or moves a slider wants to turn the slides next, or to go on in the
        // document with what he has chosen in a palette.
        if ((showsSlides() || IsPaletteWindow(*DesktopView::window())) &&
            (notebook.selection.isGap() || IsControlSelected(notebook)))
            DeselectAll(notebook);
        caret.restart();
        return true;
    case EventKind::DragMoved:
    case EventKind::DragLeft:
    case EventKind::Dropped:
        return FollowDrag(*this, notebook, event);
    case EventKind::InputMethodUpdate:
    case EventKind::InputMethodPosition:
        return HandleInputMethod(*this, notebook, event);
    case EventKind::TextTyped:
        if (HandleInputMethod(*this, notebook, event))
            return true;
        [[fallthrough]];
    case EventKind::KeyDown:
    case EventKind::KeyRepeat:
        pointer.end();
        return handleKey(event) || CellsView::handleEvent(event);
    default:
        return CellsView::handleEvent(event);
    }
}

// What somebody has clicked on or highlighted, to point at it, is neither a control nor a field.
static bool pointsAtContent(Notebook& notebook)
{
    return notebook.selection.content && !IsControlSelected(notebook) && !IsInField(notebook);
}

// While a talk is given the keys that people press turn the slides, and none writes. Letters replace
// highlighted words, as everywhere.
bool NotebookView::handleKeyOfSlides(DesktopEvent const& event)
{
    static const int forward[] = {KeyPress("Space").keyCode, KeyPress("Return").keyCode,
                                  KeyPress("Right").keyCode, KeyPress("Down").keyCode},
                     back[] = {KeyPress("Backspace").keyCode, KeyPress("Left").keyCode,
                               KeyPress("Up").keyCode};
    static const int first = KeyPress("Home").keyCode, last = KeyPress("End").keyCode;
    if (!showsSlides() || (event.modifiers & AllModifierKeys & ~ShiftKey))
        return false;
    NotebookSelection const& selection = notebook.selection;
    const bool points = pointsAtContent(notebook);
    const bool writesNothing = selection.type == NotebookSelection::None ||
                               (points && selection.anchorCell->isOn(StyleOption::GeneratedCell));
    if (!writesNothing && (!points || selection.content->range().isCaret()))
        return false;
    if (event.keyCode == first || event.keyCode == last) {
        DeselectAll(notebook);
        scrollToPage(event.keyCode == first ? 0 : pageCount() - 1);
        return true;
    }
    const auto isOneOf = [&](std::span<int const> keys) {
        return event.keyCode && std::ranges::find(keys, event.keyCode) != keys.end();
    };
    const bool isForward = isOneOf(forward), turns = isForward || isOneOf(back);
    if (turns)
        turnPage(isForward, false);
    const std::u16string_view text = event.text.view();
    return turns || (writesNothing && !text.empty() && text[0] > u' ' && text[0] != u'\x7F');
}

// There Tab writes nothing. Behind the last link it leads to what stands beside the page, as the topics of
// the help do.
bool NotebookView::isOnlyRead() const
{
    return DesktopView::window()->isDocumentLike() && !isOn(StyleOption::Editable);
}

// Only what nobody else wants scrolls.
bool NotebookView::handleKey(DesktopEvent const& event)
{
    if (handleKeyOfSlides(event))
        return true;
    static const int escape = KeyPress("Escape").keyCode, enter = KeyPress("Return").keyCode,
                     tab = KeyPress("Tab").keyCode;
    const LiveRef<Notebook> open = notebook;
    const bool isTab = event.keyCode == tab && DesktopView::window()->isDocumentLike();
    const bool isChoice =
        isChosenByKeys() && (event.keyCode == escape || event.keyCode == enter || event.text.view() == u" ");
    const bool fillsField = event.keyCode == enter && showsSlides() && IsInField(notebook);
    const bool isDone = (!isTab || !isOnlyRead()) && HandleNotebookKey(notebook, event);
    const bool leadsOn = !isDone && isTab && (isOnlyRead() || notebook.selection.isGap());
    if (!isDone && !(leadsOn && SelectNextStop(notebook, !(event.modifiers & ShiftKey))))
        return handleViewKey(event);
    if (isChoice)
        if (DesktopWindow* const document = GetFrontDocumentWindow())
            document->select();
    if (!open)
        return true;
    // Who has filled in a field wants to turn the slides next.
    if (fillsField)
        DeselectAll(notebook);
    OfferSelectedText(notebook);
    tellWhatComesOfIt();
    scrollToSelection();
    caret.restart();
    shownTemplate.follow(event.text.isEmpty() ? u'\0' : event.text.view().back());
    return true;
}

bool NotebookView::handleViewKey(DesktopEvent const& event)
{
    static const int pageUp = KeyPress("PageUp").keyCode, pageDown = KeyPress("PageDown").keyCode,
                     menu = KeyPress("Menu").keyCode, otherMenu = KeyPress("F10").keyCode,
                     tab = KeyPress("Tab").keyCode;
    const bool isPage = event.keyCode && (event.keyCode == pageUp || event.keyCode == pageDown);
    if (event.keyCode == menu || (event.keyCode == otherMenu && event.modifiers & ShiftKey))
        OpenContextMenuAtSelection(notebook);
    else if (isPage && !(event.modifiers & AllModifierKeys & ~ShiftKey))
        turnPage(event.keyCode == pageDown, event.modifiers & ShiftKey);
    else
        return event.keyCode == tab && DesktopView::window()->isDocumentLike() &&
               !isOnlyRead(); // no tool gets what is typed next
    return true;
}
