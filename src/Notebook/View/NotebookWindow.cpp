#include "Notebook/View/NotebookWindow.h"

#include "Boxes/EvaluationServices.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/DockedCells.h"
#include "Notebook/View/NotebookToolbar.h"
#include "Notebook/View/RulerView.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventTracker.h"
#include "Platform/MenuRefresh.h"
#include "Platform/Menus/DesktopMenu.h"
#include "Platform/WindowGeometry.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <optional>
#include <string>

namespace {

constexpr Rect DefaultPlace = {120 * FixCoordsPerPoint, 60 * FixCoordsPerPoint, 880 * FixCoordsPerPoint,
                               880 * FixCoordsPerPoint};
constexpr WindowGeometryOptions PlaceOptions = {StyleOption::WindowMargins, StyleOption::WindowSize};
constexpr int Magnifications[] = {50, 75, 100, 125, 150, 200, 300};

std::vector<CountedRef<DesktopMenu>>& notebookMenus()
{
    static Everlasting<std::vector<CountedRef<DesktopMenu>>> only;
    return *only;
}

// By the values of WindowFrame.
struct FrameLook
{
    WindowClass windowClass;
    unsigned attributes;
};
constexpr FrameLook Frames[] = {
    {WindowClass::Document, 0},       {WindowClass::Floating, HideInBackground | NoActivation},
    {WindowClass::Document, 0},       {WindowClass::Modal, NoTitleBar},
    {WindowClass::MovableModal, 0},   {WindowClass::Plain, NoTitleBar},
    {WindowClass::Sheet, 0},          {WindowClass::Drawer, 0},
    {WindowClass::Plain, NoTitleBar}, {WindowClass::Plain, NoTitleBar},
    {WindowClass::Document, 0}};

// Palettes float above other windows, unless the notebook says who does.
FrameLook frameOf(Notebook& notebook)
{
    static_assert(std::size(Frames) == int(WindowFrame::Generic));
    FrameLook const& frame = Frames[int(notebook.windowFrame()) - 1];
    const auto floats = GetCellStyleKeyword<Decision>(notebook.style(), StyleOption::WindowFloating);
    const bool isFloating = frame.windowClass == WindowClass::Floating;
    if (!isFloating && !MayReachOut(notebook))
        return Frames[0];
    if (floats == Decision::True && !isFloating)
        return {WindowClass::Floating, frame.attributes};
    if (floats == Decision::False && isFloating)
        return {WindowClass::Document, 0};
    return frame;
}

// Only palettes of others can do without the bars and the status line.
CellStyle const* styleOfBars(Notebook& notebook)
{
    const bool isPlain = !MayReachOut(notebook) && frameOf(notebook).windowClass == WindowClass::Document;
    return isPlain ? GetGlobalCellStyle() : notebook.style();
}

bool fillsScreen(Notebook& notebook)
{
    return IsFullScreenSize(notebook.style(), PlaceOptions) && MayReachOut(notebook);
}

// Slides of others have a window like all notebooks.
bool staysInWindow(Notebook& notebook)
{
    return IsFullScreenSize(notebook.style(), PlaceOptions) && !MayReachOut(notebook);
}

unsigned attributesOf(Notebook& notebook)
{
    constexpr struct
    {
        WindowFrameElement element;
        unsigned attribute;
    } elements[] = {{WindowFrameElement::CloseBox, CloseBox},
                    {WindowFrameElement::ZoomBox, ZoomBox},
                    {WindowFrameElement::MinimizeBox, MinimizeBox},
                    {WindowFrameElement::ResizeArea, Resizable}};
    const auto wanted =
        GetCellStyleKeywords<WindowFrameElement>(notebook.style(), StyleOption::WindowFrameElements);
    unsigned attributes = frameOf(notebook).attributes;
    if (fillsScreen(notebook))
        attributes |= NoTitleBar | Resizable;
    for (auto const& row : elements)
        if (!MayReachOut(notebook) || wanted.has(row.element))
            attributes |= row.attribute;
    return attributes;
}

// Of a window that stands there now.
Rect placeOf(Notebook& notebook, Rect const& present)
{
    constexpr Point leastDocument = {250 * FixCoordsPerPoint, 70 * FixCoordsPerPoint},
                    leastPalette = {20 * FixCoordsPerPoint, 10 * FixCoordsPerPoint};
    CellStyle const* const style = staysInWindow(notebook) ? GetGlobalCellStyle() : notebook.style();
    const Rect place = ComputeWindowRect(present, style, PlaceOptions, {DefaultPlace, {}});
    const bool isDocument = frameOf(notebook).windowClass == WindowClass::Document;
    return ReachablePlace(place, isDocument ? leastDocument : leastPalette);
}

int inPoints(std::int64_t length)
{
    return int(std::min<std::int64_t>(length / FixCoordsPerPoint, 1 << 30));
}

String pageText(int page)
{
    const MessageArgument number(page);
    return String(FormatMessageText(GetTextResourceString(TextResource::printingPageStatus), {&number, 1}));
}

String percentText(int percent)
{
    return String(percent, 10).append(u"%");
}

// The usual ones, and the one that the notebook has.
std::vector<ControlItem> magnificationItems(int present)
{
    std::vector<int> all(std::begin(Magnifications), std::end(Magnifications));
    if (auto const place = std::ranges::lower_bound(all, present); place == all.end() || *place != present)
        all.insert(place, present);
    std::vector<ControlItem> items;
    for (const int percent : all)
        items.push_back({percentText(percent)});
    return items;
}

// A part that has no place in the window hides.
void placeView(DesktopView& view, Rect const& frame)
{
    view.setVisible(!frame.isEmpty());
    if (!frame.isEmpty() && view.frame() != frame)
        view.setFrame(frame);
}

}

NotebookWindow::NotebookWindow(Notebook& notebook)
    : DesktopWindow(frameOf(notebook).windowClass, attributesOf(notebook), placeOf(notebook, DefaultPlace)),
      shown(notebook)
{
    if (frameOf(notebook).windowClass == WindowClass::Document && !IsDialogWindow(notebook))
        setMenus(notebookMenus());
    const auto control = [this](ControlKind kind) {
        return CountedRef<DesktopControl>::make(this, Rect{}, kind);
    };
    verticalBar = control(ControlKind::VerticalScrollBar);
    horizontalBar = control(ControlKind::HorizontalScrollBar);
    status = control(ControlKind::Text);
    magnificationPopUp = control(ControlKind::PopUp);
    magnificationPopUp->setItems(magnificationItems(Magnifications[0]));

    docked = CountedRef<DockedCellsView>::make(this, notebook);
    // At once as wide as it stays, so that what shows is laid out once.
    const WindowParts parts = ComputeWindowParts(contentBounds(), styleOfBars(notebook), {});
    cells = CountedRef<NotebookView>::make(this, parts.cells, notebook);
    cells->setDockedView(docked.get());
    ruler = CountedRef<RulerView>::make(this, *cells, notebook);
    cells->setScrollListener([this] { followScrolling(); });
    const auto showStatusText = [this](std::u16string_view text) {
        setStatusText(text);
        return status->showsWholeText();
    };
    cells->setStatusListener(showStatusText);
    docked->setStatusListener(showStatusText);
    verticalBar->setScrollAction([this](DesktopView::Part part) {
        const int value = verticalBar->value();
        const std::int64_t last = cells->lastScrollTop();
        if (part != DesktopView::Thumb)
            cells->scroll(part);
        else if (cells->scrollsByPages())
            cells->scrollToPage(value);
        else
            cells->scrollTo(value == inPoints(last) ? last : std::int64_t(value) * FixCoordsPerPoint);
    });
    horizontalBar->setScrollAction([this](DesktopView::Part part) { scrollSideways(part); });
    followed = readWindowOptions();
    updateParts();
    if (followed.isFullScreen)
        placeAt(wantedPlace());
    followContent();
    updateTitle();
    setFocus(cells.get());
}

NotebookWindow::~NotebookWindow()
{
    cells->setScrollListener({});
    cells->setStatusListener({});
    docked->setStatusListener({});
}

double NotebookWindow::magnification() const
{
    return GetFontExactMagnification(shown.style()->font);
}

bool NotebookWindow::showsFrameRate() const
{
    return shown.isOn(StyleOption::ShowFrameRateCounter);
}

CellsView& NotebookWindow::viewOf(Cell const& cell) const
{
    return cell.isDocked ? static_cast<CellsView&>(*docked) : *cells;
}

CellsView& NotebookWindow::cellsViewAt(Point onDesktop) const
{
    const bool isDocked =
        docked->isVisible() && docked->bounds().contains(docked->convertFromDesktop(onDesktop));
    return isDocked ? static_cast<CellsView&>(*docked) : *cells;
}

void NotebookWindow::updateTitle()
{
    const String before = getTitle();
    String title = NotebookTitle(shown, TitleUse::Window);
    if (showsFrameRate()) {
        char rate[32];
        std::snprintf(rate, sizeof rate, " (%.1f fps)", cells->frames().takePerSecond());
        title.append(String(rate));
    }
    setTitle(title);
    // Only the modified mark changes while the user types, and no menu shows that.
    if (getTitle().view() != before.view()) {
        InvalidateMenus(MenuRefresh::Windows);
        UpdateDialogTitles(this);
    }
    isModifiedShown = ShowsModifiedMark(shown);
    isEvaluationShown = GetEvaluationServices().hasRunningEvaluation(shown);
    setModified(isModifiedShown);
    fileShown = shown.filePath;
    setProxyFile(fileShown);
}

void NotebookWindow::updateParts()
{
    partsGeneration = shown.generation();
    CellStyle const* const style = shown.style();
    setAlpha(MayReachOut(shown) ? GetCellStyleDouble(style, StyleOption::WindowOpacity) : 1);
    const ExprRef cellsOnTop(GetCellStyleExpr(style, StyleOption::DockedCells));
    if (std::exchange(dockedCellsMadeOf, cellsOnTop).get() != cellsOnTop.get())
        UpdateDockedCells(shown);
    placeParts();
    showMagnification();
    showStatus();
    showToolbars();
}

void NotebookWindow::showToolbars()
{
    const bool isUsual =
        staysInWindow(shown) && !CellStyleSetsOption(shown.ownStyle(), StyleOption::WindowToolbars);
    const bool hasToolbar = HasWindowBar(isUsual ? GetGlobalCellStyle() : shown.style(), WindowBar::EditBar);
    if (hasToolbar && !tools) {
        tools = CountedRef<NotebookToolbar>::make();
        setToolbar(CountedRef<DesktopToolbar>(tools));
    }
    if (isToolbarVisible() != hasToolbar)
        showToolbar(hasToolbar);
    if (hasToolbar)
        tools->update(shown);
    if (ruler->isVisible())
        ruler->update();
}

void NotebookWindow::setViewAbove(CountedRef<DesktopView> view, FixCoord height)
{
    above = std::move(view);
    heightAbove = height;
    placeParts();
}

void NotebookWindow::setTools(CountedRef<NotebookToolbar> other)
{
    tools = std::move(other);
    setToolbar(CountedRef<DesktopToolbar>(tools));
    showToolbars();
}

void NotebookWindow::placeParts()
{
    if (std::exchange(isPlacing, true))
        return;
    WindowContents contents;
    dockedHeight = docked->wantedHeight();
    contents.dockedHeight = FixCoord(dockedHeight * magnification());
    if (HasWindowBar(shown.style(), WindowBar::RulerBar))
        contents.rulerHeight = FixCoord(RulerView::Height * magnification());
    contents.scrollsSideways = scrollsSideways();
    contents.heightAbove = heightAbove;
    const WindowParts parts = ComputeWindowParts(contentBounds(), styleOfBars(shown), contents);
    beginViewLayout();
    if (above)
        placeView(*above, parts.above);
    placeView(*docked, parts.dockedCells);
    placeView(*ruler, parts.ruler);
    placeView(*cells, parts.cells);
    placeView(*verticalBar, parts.verticalBar);
    placeView(*horizontalBar, parts.horizontalBar);
    Rect room = parts.status;
    for (CountedRef<DesktopControl> const& button : statusButtons) {
        constexpr FixCoord width = 26 * FixCoordsPerPoint;
        placeView(*button, {room.left, room.top, std::min(room.left + width, room.right), room.bottom});
        room.left = std::min(room.left + width, room.right);
    }
    constexpr FixCoord space = 6 * FixCoordsPerPoint;
    if (!statusButtons.empty())
        room.left = std::min(room.left + space, room.right);
    placeView(*status, room);
    placeView(*magnificationPopUp, parts.magnification);
    endViewLayout();
    isPlacing = false;
}

// Palettes are as large as what they hold. One that holds nothing can still be seen, and closed.
void NotebookWindow::followContent()
{
    const Point size = GetCellStylePoint(shown.style(), StyleOption::WindowSize);
    const auto fits = [](FixCoord length) {
        return length == OptionCode::FitSize || length == OptionCode::AllSize;
    };
    const CellNode::Totals totals = shown.cells.totals();
    const bool isFitted = totals.height == contentHeight && totals.width == contentBeyond;
    if ((!fits(size.x) && !fits(size.y)) || isFitted || std::exchange(isFitting, true))
        return;
    const Rect window = contentBounds(), area = cells->bounds();
    constexpr Point empty = {200 * FixCoordsPerPoint, 50 * FixCoordsPerPoint};
    const Point content = shown.cells.isEmpty() ? empty : cells->sizeOfContent();
    const Point around = {window.width() - area.width(), window.height() - area.height()};
    const Rect place = ComputeWindowRect(globalContentBounds(), shown.style(), PlaceOptions,
                                         {DefaultPlace, [&] {
                                              return Point{content.x + around.x, content.y + around.y};
                                          }});
    sizeTo(place.width(), place.height());
    const Rect margins = GetCellStyleRect(shown.style(), StyleOption::WindowMargins);
    const bool keepsRight = margins.left == OptionCode::AutomaticMargin && margins.right != margins.left;
    const bool keepsBottom = margins.top == OptionCode::AutomaticMargin && margins.bottom != margins.top;
    const Rect present = globalContentBounds();
    if (keepsRight || keepsBottom)
        moveTo({keepsRight ? place.left : present.left, keepsBottom ? place.top : present.top});
    FitWindowOnScreen(this); // what finds no room there scrolls
    placeParts();            // a hidden window does not hear of it
    cells->update();
    contentHeight = shown.cells.totals().height;
    contentBeyond = shown.cells.totals().width;
    isFitting = false;
}

void NotebookWindow::followScrolling()
{
    followContent();
    const bool isByPages = cells->scrollsByPages();
    verticalBar->setRange(0, isByPages ? cells->pageCount() - 1 : inPoints(cells->lastScrollTop()));
    verticalBar->setSteps(isByPages ? 1 : inPoints(cells->bounds().height()) * 7 / 8, isByPages ? 1 : 24);
    verticalBar->setValue(isByPages ? cells->pageInView() : inPoints(cells->scrollTop()));
    if (scrollSteps == 0) {
        horizontalBar->setRange(0, inPoints(cells->lastScrollLeft()));
        horizontalBar->setSteps(inPoints(cells->bounds().width()) / 2, 16);
        horizontalBar->setValue(inPoints(cells->scrollLeft()));
    }
    const bool hasBar = horizontalBar->isVisible();
    if (partsGeneration != shown.generation()) {
        followWindowOptions();
        updateParts();
        updateTitle();
    } else if (docked->wantedHeight() != dockedHeight ||
               (hasBar != scrollsSideways() &&
                HasWindowElement(styleOfBars(shown), WindowElement::HorizontalScrollBar)))
        placeParts();
    showStatus();
    showToolbars();
    if (isModifiedShown != ShowsModifiedMark(shown) || fileShown != shown.filePath ||
        isEvaluationShown != GetEvaluationServices().hasRunningEvaluation(shown) ||
        (showsFrameRate() && cells->frames().isSecondOver()))
        updateTitle();
}

bool NotebookWindow::scrollsSideways() const
{
    return scrollSteps > 0 || cells->lastScrollLeft() > 0;
}

void NotebookWindow::scrollSideways(DesktopView::Part part)
{
    if (scrollSteps == 0 && part == DesktopView::Thumb)
        return cells->scrollSidewaysTo(horizontalBar->value() * FixCoordsPerPoint);
    if (scrollSteps == 0)
        return cells->scrollSideways(part);
    const bool isBack = part == DesktopView::UpArrow || part == DesktopView::PageUp;
    const int way = part == DesktopView::Thumb ? 0 : isBack ? -1 : 1;
    const std::function<void(int)> wanted = scrollStepWanted; // which may end the steps
    wanted(std::clamp(horizontalBar->value() + way, 0, scrollSteps - 1));
}

void NotebookWindow::setScrollSteps(int count, std::function<void(int)> wanted)
{
    scrollSteps = count;
    scrollStepWanted = std::move(wanted);
    horizontalBar->setRange(0, count - 1);
    horizontalBar->setSteps(1, 1);
    if (count == 0)
        followScrolling();
    placeParts();
}

void NotebookWindow::showScrollStep(int step)
{
    horizontalBar->setValue(step);
}

void NotebookWindow::setStatusText(std::u16string_view text, double seconds)
{
    statusText = text;
    statusEnd.reset();
    if (seconds > 0)
        statusEnd =
            std::make_unique<CallbackTimer>(seconds, false, [this](CallbackTimer&) { setStatusText({}); });
    showStatus();
}

void NotebookWindow::setStatusButtons(std::span<StatusButton const> buttons, std::function<void(int)> used)
{
    for (CountedRef<DesktopControl> const& old : statusButtons)
        old->setVisible(false);
    statusButtons.clear();
    statusButtonUsed = std::move(used);
    for (StatusButton const& button : buttons) {
        statusButtons.push_back(CountedRef<DesktopControl>::make(this, Rect{}, ControlKind::Button));
        statusButtons.back()->setText(button.sign);
        statusButtons.back()->setTooltip(button.tooltip);
        if (button.repetition > 0)
            statusButtons.back()->repeatEvery(button.repetition);
    }
    placeParts();
}

void NotebookWindow::setStatusButtonMarked(int button, bool isMarked)
{
    statusButtons.at(std::size_t(button))->setValue(isMarked);
}

// How to go on, where the document ends and nobody would guess it.
static std::optional<TextResource> hintFor(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!notebook.isOn(StyleOption::Editable))
        return std::nullopt;
    const bool isBehindLast = selection.isGap() && !PlaceForNewCell(notebook);
    if (isBehindLast || selection.type == NotebookSelection::EmptyNotebook) {
        const bool isInput =
            !selection.prospectiveCell || selection.prospectiveCell->isOn(StyleOption::Evaluatable);
        return isInput ? std::optional(TextResource::beginHint) : std::nullopt;
    }
    if (!selection.content)
        return std::nullopt;
    Cell& cell = *selection.anchorCell;
    if (cell.isInline()) {
        const bool isInText =
            cell.type == CellType::Typeset && cell.parentCell && cell.parentCell->type == CellType::Text;
        return isInText ? std::optional(TextResource::leaveFormulaHint) : std::nullopt;
    }
    if (&cell != notebook.cells.last())
        return std::nullopt;
    if (cell.isOn(StyleOption::Evaluatable))
        return TextResource::evaluateHint;
    const bool staysByReturn = cell.type == CellType::Text && !cell.isOn(StyleOption::ReturnCreatesNewCell);
    return staysByReturn ? std::optional(TextResource::leaveTextHint) : std::nullopt;
}

// The notebook may have a text of its own, or none.
void NotebookWindow::showStatus()
{
    char const* const asked = GetCellStyleString(shown.style(), StyleOption::WindowStatusArea);
    const bool isOwn = !asked || std::string_view(asked) != "Automatic";
    String text;
    // That of a stranger could stand for the address of a link.
    if (isOwn && MayReachOut(shown))
        text = String(asked ? asked : "");
    else if (!statusText.empty())
        text = String(statusText);
    else if (cells->lastPage() > 0)
        text = pageText(cells->lastPage());
    else if (const std::optional<TextResource> hint = hintFor(shown))
        text = String(GetTextResourceString(*hint));
    if (status->text().view() != text.view())
        status->setText(text);
}

void NotebookWindow::showMagnification()
{
    const int percent = int(std::lround(100 * shown.style()->font->magnification));
    if (magnificationPopUp->chooseValue(percentText(percent)))
        return;
    magnificationPopUp->setItems(magnificationItems(percent));
    magnificationPopUp->chooseValue(percentText(percent));
}

void NotebookWindow::chooseMagnification()
{
    const int percent = std::atoi(ToUTF8(magnificationPopUp->text().view()).c_str());
    if (percent <= 0)
        return;
    SetOptionInScope(shown, OptionScope::NotebookDefault, CommandOrOption::Magnification,
                     MakeRealExpr(percent / 100.0).get());
    setFocus(cells.get());
}

void NotebookWindow::recordPlace(GeometryRecording const& recording)
{
    // Two people who merge their changes would meet at the places of their windows.
    const bool isMerged = !shown.isOn(StyleOption::PrivateNotebookOptionsFileOutlineCache);
    if (isMerged && (recording.forceSize || recording.forceMargins))
        return;
    shown.recordWindowOptions(
        SetWindowGeometryOptions(globalContentBounds(), shown.ownStyle(), PlaceOptions, recording));
    followed = readWindowOptions();
}

bool NotebookWindow::showsSlides() const
{
    return followed.isFullScreen && cells->scrollsByPages();
}

// The bars of other windows, which the whole screen does not have.
static CellStyle* withUsualBars(CellStyle const* shown, CellStyle* own)
{
    CellStyle const* const global = GetGlobalCellStyle();
    for (const StyleOption option : {StyleOption::WindowToolbars, StyleOption::WindowElements})
        if (!GetCellStyleBool(shown, option))
            own = MarkCellStyleOption(
                SetCellStyleOptionValue(own, option, CellStyleOptionValue(global, option)), option, true);
    return own;
}

bool NotebookWindow::leaveFullScreen()
{
    if (!fillsScreen(shown))
        return false;
    const Rect before = followed.isFullScreen ? placeBeforeFullScreen : globalContentBounds();
    const Rect place = before.isEmpty() ? DefaultPlace : before;
    shown.recordWindowOptions(
        withUsualBars(shown.style(), SetWindowGeometryOptions(place, shown.ownStyle(), PlaceOptions,
                                                              {.forceSize = true, .forceMargins = true})));
    followWindowOptions();
    return true;
}

// The user has moved or sized the window.
void NotebookWindow::followUser(DesktopEvent const& change)
{
    bool isByUser = false, isSized = false;
    change.getParameter(EventParameter::UserResize, isByUser);
    change.getParameter(EventParameter::SizeChanged, isSized);
    if (isByUser && !NoDialogMode && isVisible() && !followed.isFullScreen && !isFollowing)
        recordPlace({.forceSize = isSized, .forceMargins = true});
}

NotebookWindow::WindowOptions NotebookWindow::readWindowOptions() const
{
    CellStyle const* const style = shown.style();
    return {GetCellStylePoint(style, StyleOption::WindowSize),
            GetCellStyleRect(style, StyleOption::WindowMargins),
            attributesOf(shown),
            GetCellStyleBool(style, StyleOption::Visible),
            GetCellStyleBool(style, StyleOption::Selectable),
            fillsScreen(shown)};
}

// Menus and toolbars stand above the content, on the screen that it fills.
Rect NotebookWindow::wantedPlace() const
{
    Rect place = placeOf(shown, globalContentBounds());
    if (followed.isFullScreen)
        place.top += rootView()->frame().top;
    return place;
}

void NotebookWindow::placeAt(Rect const& place)
{
    moveTo({place.left, place.top});
    sizeTo(place.width(), place.height());
}

// A kernel, or the user in the option inspector, wants the window otherwise.
void NotebookWindow::followWindowOptions()
{
    const WindowOptions before = std::exchange(followed, readWindowOptions());
    if (followed == before || std::exchange(isFollowing, true))
        return;
    if (followed.isFullScreen && !before.isFullScreen)
        placeBeforeFullScreen = globalContentBounds();
    const bool wasActive = isActive();
    setAttributes(followed.attributes);
    if (followed.isVisible != before.isVisible)
        setVisible(followed.isVisible);
    const bool beginsSlides = showsSlides() && !before.isFullScreen && !shown.cells.isEmpty();
    if (beginsSlides || (before.isSelectable && !followed.isSelectable))
        DeselectAll(shown);
    if (followed.size != before.size || followed.margins != before.margins ||
        followed.isFullScreen != before.isFullScreen) {
        showToolbars(); // for which the place leaves room
        if (!before.isFullScreen || followed.isFullScreen)
            placeAt(wantedPlace());
        else
            placeAt(placeBeforeFullScreen.isEmpty() ? placeOf(shown, DefaultPlace) : placeBeforeFullScreen);
    }
    // With another frame it is a new window to the desktop, which has to show it first.
    if (followed.isVisible && followed.attributes != before.attributes)
        CallOnMainThread([window = CountedRef<NotebookWindow>(this), wasActive] {
            if (!window->followed.isFullScreen)
                FitWindowOnScreen(window.get());
            if (wasActive)
                window->select();
        });
    isFollowing = false;
}

bool NotebookWindow::handleEvent(DesktopEvent& event)
{
    switch (event.kind) {
    case EventKind::WindowActivated:
        InvalidateMenus(MenuRefresh::Windows);
        GetOptionTriggers().fire(FrontNotebookTrigger());
        return DesktopWindow::handleEvent(event);
    case EventKind::WindowDeactivated:
        EventTrackerList::shared().trackMouseDown(this, nullptr, TrackerPhase::Before);
        return DesktopWindow::handleEvent(event);
    case EventKind::WindowBoundsChanged:
        followUser(event);
        placeParts();
        return true;
    case EventKind::CommandProcess: {
        DesktopView* control = nullptr;
        event.getParameter(EventParameter::Control, control);
        if (control == magnificationPopUp.get()) {
            chooseMagnification();
            return true;
        }
        const auto button = std::ranges::find(
            statusButtons, control, [](CountedRef<DesktopControl> const& each) { return each.get(); });
        if (button != statusButtons.end()) {
            const std::function<void(int)> used = statusButtonUsed; // which may change the buttons
            used(int(button - statusButtons.begin()));
            setFocus(cells.get());
            return true;
        }
        bool isReturn = false;
        event.getParameter(EventParameter::DoubleClick, isReturn);
        const auto choice =
            control && tools ? tools->takeChoice(*control, isReturn) : NotebookToolbar::Choice::NotMine;
        if (choice == NotebookToolbar::Choice::NotMine)
            return DesktopWindow::handleEvent(event);
        if (choice == NotebookToolbar::Choice::Taken)
            setFocus(cells.get());
        return true;
    }
    default:
        return DesktopWindow::handleEvent(event);
    }
}

NotebookWindow* WindowOf(Notebook const& notebook)
{
    return dynamic_cast<NotebookWindow*>(notebook.window());
}

void ShowStatusText(Notebook const& notebook, std::u16string_view text)
{
    if (NotebookWindow* const window = WindowOf(notebook))
        window->setStatusText(text);
}

void ShowStatusForMoment(Notebook const& notebook, std::u16string_view text)
{
    constexpr double Seconds = 30;
    if (NotebookWindow* const window = WindowOf(notebook))
        window->setStatusText(text, Seconds);
}

void SetNotebookMenus(std::span<const CountedRef<DesktopMenu>> menus)
{
    notebookMenus().assign(menus.begin(), menus.end());
}
