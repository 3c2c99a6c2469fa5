#include "Platform/MacWindow.h"

#include "Drawing/NGraphics.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/EventLoop.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacView.h"
#include "Platform/Menus/ProgramMenus.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"
#include "Platform/Toolkit/WindowChrome.h"
#include "Platform/Toolkit/WindowOrder.h"
#include "Platform/Toolkit/WindowSurface.h"
#include "Platform/WriterFirst.h"

#include <map>
#include <QApplication>
#include <QCloseEvent>
#include <QElapsedTimer>
#include <QPointer>
#include <QScopedValueRollback>
#include <QScreen>

namespace {

constexpr QLatin1String ModifiedMark("[*]");

Qt::WindowFlags kindOf(WindowClass windowClass)
{
    switch (windowClass) {
    case WindowClass::Floating:
        return Qt::Tool;
    case WindowClass::Sheet:
        return Qt::Sheet;
    case WindowClass::Alert:
    case WindowClass::Modal:
    case WindowClass::MovableModal:
        return Qt::Dialog;
    case WindowClass::Help:
    case WindowClass::Overlay:
        return Qt::ToolTip;
    case WindowClass::Plain:
        return Qt::Window | Qt::FramelessWindowHint;
    default:
        return Qt::Window;
    }
}

Qt::WindowFlags flagsOf(WindowClass windowClass, unsigned attributes)
{
    Qt::WindowFlags flags = kindOf(windowClass) | Qt::CustomizeWindowHint;
    if (attributes & NoTitleBar)
        return flags | Qt::FramelessWindowHint;
    flags |= Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
    flags.setFlag(Qt::WindowCloseButtonHint, attributes & CloseBox);
    flags.setFlag(Qt::WindowMaximizeButtonHint, attributes & ZoomBox);
    flags.setFlag(Qt::WindowMinimizeButtonHint, attributes & CollapseBox);
    return flags;
}

bool takesActivation(WindowClass windowClass, unsigned attributes)
{
    return !(attributes & NoActivation) && windowClass != WindowClass::Help &&
           windowClass != WindowClass::Overlay;
}

// The toolkit's side of a window: tells it what the desktop does.
class WindowWidget final : public QWidget
{
public:
    WindowWidget(MacWindow& window, Qt::WindowFlags flags) : QWidget(nullptr, flags), window_(&window) {}

    void detach() { window_ = nullptr; }
    void beginSettling() { shown_.start(); }

protected:
    void closeEvent(QCloseEvent* event) override
    {
        // Whether it closes is the program's decision.
        event->ignore();
        MacEvent close(EventKind::WindowClose);
        pass(close);
    }
    // A window that gets another size too hears of both when its views have their places.
    void moveEvent(QMoveEvent*) override
    {
        if (geometry().size() == ToQRect(bounds_).size())
            passBounds(false);
    }
    void resizeEvent(QResizeEvent*) override
    {
        if (!PollScope::isActive()) {
            takeSize();
            return;
        }
        GetMainLoop()->call([widget = QPointer(this)] {
            if (widget)
                widget->takeSize();
        });
    }
    void showEvent(QShowEvent*) override { beginSettling(); }
    // What no view deals with.
    bool event(QEvent* event) override
    {
        MacEvent input = ToMacEvent(*event);
        if (input.isInput() && pass(input)) {
            event->accept();
            return true;
        }
        return QWidget::event(event);
    }
    void changeEvent(QEvent* event) override
    {
        if (event->type() != QEvent::ActivationChange || !window_)
            return;
        if (isActiveWindow()) {
            WindowOrder::bringToFront(*window_);
            WindowOrder::keepPalettesAbove(*window_);
        }
        MacEvent change(isActiveWindow() ? EventKind::WindowActivated : EventKind::WindowDeactivated);
        pass(change);
    }

private:
    void takeSize()
    {
        if (window_)
            window_->layOutViews();
        passBounds(true);
    }

    // Before a window shows, and for a moment after the program has placed it, the desktop looks for a place.
    bool isSettled() const
    {
        constexpr int moment = 1000;
        const bool hasDesktop = QGuiApplication::platformName() != QLatin1String("offscreen");
        return !hasDesktop || (shown_.isValid() && shown_.hasExpired(moment));
    }

    void passBounds(bool sizeChanged)
    {
        const NRect before = std::exchange(bounds_, ToNRect(geometry()));
        if (!window_ || before == bounds_)
            return;
        MacEvent change(EventKind::WindowBoundsChanged);
        change.setParameter(EventParameter::OldBounds, before);
        change.setParameter(EventParameter::NewBounds, bounds_);
        change.setParameter(EventParameter::UserResize, !window_->isSizingItself && isSettled());
        change.setParameter(EventParameter::SizeChanged, sizeChanged);
        window_->placeDrawers();
        pass(change);
    }

    bool pass(MacEvent& event)
    {
        if (!window_)
            return false;
        const FERef<MacWindow> window(window_);
        const CallbackScope scope;
        event.window = window.get();
        if (!PollScope::isActive())
            return window->handleEvent(event);
        // A walk through the document may be going on.
        if (!event.isInput())
            GetMainLoop()->call([window, event]() mutable { window->handleEvent(event); });
        return false;
    }

    MacWindow* window_;
    NRect bounds_;
    QElapsedTimer shown_; // where it is, since when
};

}

struct MacWindow::Toolkit
{
    WindowClass windowClass;
    unsigned attributes;
    WindowModality modality = WindowModality::None;
    WindowWidget* widget;
    FERef<MacView> root;
    FERef<MacView> content;
    std::unique_ptr<WindowSurface> surface;
    bool isVisible = false;
    bool getsOtherFrame = false;
    NString title;
    MacWindow* parent = nullptr;
    MacWindow* attachedDialog = nullptr;
    NRect userState;
    NRect standardState;
    std::shared_ptr<MacWindow> reference;
    int layoutDepth = 0;
    std::map<MacView*, NRect> frames;
    std::unique_ptr<WindowChrome> chrome;

    int heightAboveContent() const { return heightAboveContent(widget->width()); }
    int heightAboveContent(int width) const { return chrome ? chrome->height(width) : 0; }
};

MacWindow::MacWindow(WindowClass windowClass, unsigned attributes, NRect const& bounds)
    : toolkit_(std::make_unique<Toolkit>())
{
    toolkit_->windowClass = windowClass;
    toolkit_->attributes = attributes;
    toolkit_->widget = new WindowWidget(*this, flagsOf(windowClass, attributes));
    toolkit_->widget->setAttribute(Qt::WA_ShowWithoutActivating, !takesActivation(windowClass, attributes));
    toolkit_->root = FERef<MacView>::adopt(new MacView(MacView::Container{this, toolkit_->widget}));
    toolkit_->content =
        FERef<MacView>::adopt(new MacView(MacView::Container{this, toolkit_->root->widget()}));
    toolkit_->root->addChild(toolkit_->content.get());
    toolkit_->surface = std::make_unique<WindowSurface>(*this, *toolkit_->root->widget());
    place(bounds);
    toolkit_->userState = bounds;
    toolkit_->reference = std::shared_ptr<MacWindow>(this, [](MacWindow*) {});
    WindowOrder::add(*this);
    AddMenuKeys(*this);
}

static void endShowing(MacWindow* window)
{
    QuitModalLoop(window);
    PostTickleEvent(); // the program ends with its last window
}

class InactiveShowing
{
public:
    explicit InactiveShowing(QWidget& widget)
        : widget_(widget), before_(widget.testAttribute(Qt::WA_ShowWithoutActivating))
    {
        widget.setAttribute(Qt::WA_ShowWithoutActivating);
    }
    ~InactiveShowing() { widget_.setAttribute(Qt::WA_ShowWithoutActivating, before_); }
    InactiveShowing(InactiveShowing const&) = delete;
    InactiveShowing& operator=(InactiveShowing const&) = delete;

private:
    QWidget& widget_;
    bool const before_;
};

// The widget may be in the middle of an event; it ends with it.
MacWindow::~MacWindow()
{
    toolkit_->reference.reset();
    WindowOrder::remove(*this);
    // The toolkit would take the windows that belong to this one along.
    for (MacWindow* const window : WindowOrder::all()) {
        if (window->parentWindow() == this)
            window->setParent(nullptr);
        if (window->attachedDialog() == this)
            window->setAttachedDialog(nullptr);
    }
    endShowing(this);
    toolkit_->root->leaveWindow();
    toolkit_->widget->detach();
    toolkit_->widget->hide();
    toolkit_->widget->deleteLater();
}

void MacWindow::layOutViews()
{
    if (!toolkit_->content)
        return;
    const QSize size = toolkit_->widget->size();
    const int top = toolkit_->heightAboveContent();
    if (toolkit_->chrome)
        toolkit_->chrome->layOut(size.width());
    toolkit_->root->widget()->setGeometry(0, top, size.width(), size.height() - top);
    toolkit_->content->widget()->resize(toolkit_->root->widget()->size());
}

WindowChrome& MacWindow::chrome()
{
    if (!toolkit_->chrome)
        toolkit_->chrome = std::make_unique<WindowChrome>(*toolkit_->widget);
    return *toolkit_->chrome;
}

void MacWindow::setMenus(std::span<const FERef<MacMenu>> menus)
{
    const NRect content = globalContentBounds();
    chrome().setMenus(menus);
    chrome().setMenusBehindContent(hasAttribute(NoTitleBar));
    place(content);
}

void MacWindow::setToolbar(FERef<MacToolbar> toolbar)
{
    const NRect content = globalContentBounds();
    chrome().setToolbar(this, std::move(toolbar));
    place(content);
}

MacToolbar* MacWindow::toolbar() const
{
    return toolkit_->chrome ? toolkit_->chrome->toolbar() : nullptr;
}

void MacWindow::showToolbar(bool shown)
{
    if (shown == isToolbarVisible())
        return;
    const QScopedValueRollback<bool> changing(isChangingToolbar, true);
    const NRect content = globalContentBounds();
    chrome().showToolbar(shown);
    place(content);
}

bool MacWindow::isToolbarVisible() const
{
    return toolkit_->chrome && toolkit_->chrome->isToolbarShown();
}

WindowClass MacWindow::windowClass() const
{
    return toolkit_->windowClass;
}

bool MacWindow::hasAttribute(WindowAttribute attribute) const
{
    return toolkit_->attributes & attribute;
}

void MacWindow::setAttributes(unsigned attributes)
{
    if (std::exchange(toolkit_->attributes, attributes) == attributes)
        return;
    // New flags hide a window.
    toolkit_->getsOtherFrame = true;
    toolkit_->widget->setWindowFlags(flagsOf(toolkit_->windowClass, attributes));
    toolkit_->widget->setVisible(toolkit_->isVisible);
    if (toolkit_->chrome)
        toolkit_->chrome->setMenusBehindContent(attributes & NoTitleBar);
    layOutViews();
}

WindowModality MacWindow::modality() const
{
    return toolkit_->modality;
}

void MacWindow::setModality(WindowModality modality)
{
    constexpr Qt::WindowModality modalities[] = {Qt::NonModal, Qt::WindowModal, Qt::ApplicationModal};
    toolkit_->modality = modality;
    QWidget& widget = *toolkit_->widget;
    const bool wasVisible = widget.isVisible();
    widget.hide(); // shown windows keep what they were
    widget.setWindowModality(modalities[int(modality)]);
    if (wasVisible)
        widget.show();
}

// A drawer stands at the right side of its window.
void MacWindow::placeDrawers()
{
    for (MacWindow* const window : WindowOrder::all()) {
        if (window->windowClass() != WindowClass::Drawer || window->parentWindow() != this)
            continue;
        const NRect beside = globalContentBounds(), frame = frameBounds();
        window->place(
            {frame.right, beside.top, frame.right + window->contentBounds().width(), beside.bottom});
    }
}

void MacWindow::setVisible(bool visible)
{
    if (visible == toolkit_->isVisible)
        return;
    if (visible && toolkit_->parent)
        toolkit_->parent->placeDrawers();
    toolkit_->isVisible = visible;
    if (!visible) {
        toolkit_->widget->setVisible(false);
        return endShowing(this);
    }
    WindowOrder::bringToFront(*this);
    const bool takesKeyboard = !toolkit_->widget->testAttribute(Qt::WA_ShowWithoutActivating);
    MacWindow* const written = takesKeyboard ? WriterFirst::windowInFrontOf(*this) : nullptr;
    std::optional<InactiveShowing> inactive;
    if (written)
        inactive.emplace(*toolkit_->widget);
    toolkit_->widget->setVisible(true);
    if (written) {
        sendBehind(written);
        written->toolkitWidget()->activateWindow(); // some desktops activate whatever is new
    }
}

void MacWindow::showInactive()
{
    const InactiveShowing inactive(*toolkit_->widget);
    setVisible(true);
}

void MacWindow::showInForeground(bool isForeground)
{
    if (hasAttribute(HideInBackground) && toolkit_->isVisible)
        toolkit_->widget->setVisible(isForeground);
}

bool MacWindow::isVisible() const
{
    return toolkit_->isVisible;
}

void MacWindow::select()
{
    QWidget* const widget = toolkit_->widget;
    WriterFirst::noteSelected(*this);
    if (MacWindow* const written = WriterFirst::windowInFrontOf(*this)) {
        QApplication::alert(widget);
        return sendBehind(written);
    }
    widget->activateWindow();
    InputQueue::shared().handKeysTo(widget->windowHandle());
    // Window managers raise what is activated above the palettes, too.
    bringForward();
    // After new flags the desktop's window has the focus already, and the toolkit hears of no change.
    if (!widget->isActiveWindow() && widget->windowHandle() &&
        widget->windowHandle() == QGuiApplication::focusWindow())
        QApplication::setActiveWindow(widget);
}

void MacWindow::bringForward()
{
    WindowOrder::bringToFront(*this);
    toolkit_->widget->raise();
    WindowOrder::keepPalettesAbove(*this);
}

void MacWindow::sendBehind(MacWindow* other)
{
    WindowOrder::sendBehind(*this, other);
    if (!other) {
        toolkit_->widget->lower();
        return;
    }
    WindowOrder::raiseInFrontOf(*this);
}

bool MacWindow::isActive() const
{
    return toolkit_->widget->isActiveWindow();
}

void MacWindow::setCollapsed(bool collapsed)
{
    const Qt::WindowStates states = toolkit_->widget->windowState();
    toolkit_->widget->setWindowState(collapsed ? states | Qt::WindowMinimized
                                               : states & ~Qt::WindowMinimized);
}

bool MacWindow::isCollapsed() const
{
    return toolkit_->widget->isMinimized();
}

bool MacWindow::canCollapse() const
{
    return hasAttribute(CollapseBox);
}

void MacWindow::setAlpha(double alpha)
{
    toolkit_->widget->setWindowOpacity(alpha);
}

void MacWindow::place(NRect const& bounds)
{
    const QScopedValueRollback<bool> sizing(isSizingItself, true);
    QRect place = ToQRect(bounds);
    place.adjust(0, -toolkit_->heightAboveContent(place.width()), 0, 0);
    // The toolkit hides a window without a size, such as that of a palette that fits around no cells.
    place.setSize(place.size().expandedTo({1, 1}));
    if (!hasAttribute(Resizable))
        toolkit_->widget->setFixedSize(place.size());
    toolkit_->widget->setGeometry(place);
    if (toolkit_->widget->isVisible())
        toolkit_->widget->beginSettling();
    layOutViews();
}

void MacWindow::moveTo(NPoint const& position, bool forward)
{
    NRect bounds = globalContentBounds();
    OffsetNRect(bounds, position.x - bounds.left, position.y - bounds.top);
    place(bounds);
    if (forward)
        bringForward();
}

void MacWindow::sizeTo(FixCoord width, FixCoord height)
{
    const NRect bounds = globalContentBounds();
    place({bounds.left, bounds.top, bounds.left + width, bounds.top + height});
}

void MacWindow::setSizeLimits(NPoint const& least, NPoint const& most)
{
    const QPoint smallest = ToQPoint(least), largest = ToQPoint(most);
    const int above = toolkit_->heightAboveContent();
    toolkit_->widget->setMinimumSize(smallest.x(), smallest.y() + above);
    toolkit_->widget->setMaximumSize(largest.x(), qMin(largest.y(), QWIDGETSIZE_MAX - above) + above);
}

void MacWindow::zoom(bool toStandard)
{
    if (toStandard == isInStandardState())
        return;
    if (toStandard)
        toolkit_->userState = globalContentBounds();
    NRect state = toStandard ? toolkit_->standardState : toolkit_->userState;
    if (state.isEmpty()) {
        // The screen's free area, less the desktop's frame around the window.
        const QRect frame = toolkit_->widget->frameGeometry(), content = ToQRect(globalContentBounds());
        state = ToNRect(toolkit_->widget->screen()->availableGeometry().adjusted(
            content.left() - frame.left(), content.top() - frame.top(), content.right() - frame.right(),
            content.bottom() - frame.bottom()));
        toolkit_->standardState = state;
    }
    place(state);
}

bool MacWindow::isInStandardState() const
{
    return !toolkit_->standardState.isEmpty() && globalContentBounds() == toolkit_->standardState;
}

NRect MacWindow::contentBounds() const
{
    return ToNRect(toolkit_->root->widget()->rect());
}

NRect MacWindow::globalContentBounds() const
{
    return ToNRect(toolkit_->widget->geometry().adjusted(0, toolkit_->heightAboveContent(), 0, 0));
}

// The desktop makes the frame some time after the window shows for the first time, or with other attributes.
// Before that, one is expected that is as high as on most desktops.
NRect MacWindow::frameBounds() const
{
    constexpr int UsualTitleBar = 28;
    const QRect frame = toolkit_->widget->frameGeometry();
    const bool isAwaited = !toolkit_->widget->isVisible() || toolkit_->getsOtherFrame;
    const bool isExpected = isAwaited && frame == toolkit_->widget->geometry() &&
                            toolkit_->widget->isWindow() && !hasAttribute(NoTitleBar);
    return ToNRect(isExpected ? frame.adjusted(0, -UsualTitleBar, 0, 0) : frame);
}

// Desktops take no title of any length; some end the program over one.
void MacWindow::setTitle(std::u16string_view title)
{
    constexpr std::size_t mostCharacters = 400;
    toolkit_->title = NString(title.substr(0, mostCharacters));
    // A title that holds the toolkit's own mark has it doubled, which means the mark itself.
    const QString text = ToQString(toolkit_->title.view()).replace(ModifiedMark, QLatin1String("[*][*]"));
    toolkit_->widget->setWindowTitle(text + ModifiedMark);
}

NString MacWindow::getTitle() const
{
    return toolkit_->title;
}

void MacWindow::setModified(bool modified)
{
    toolkit_->widget->setWindowModified(modified);
}

void MacWindow::setProxyFile(std::string const& path)
{
    toolkit_->widget->setWindowFilePath(QString::fromStdString(path));
}

void MacWindow::setParent(MacWindow* parent)
{
    toolkit_->parent = parent;
    toolkit_->widget->setParent(parent ? parent->toolkit_->widget : nullptr, toolkit_->widget->windowFlags());
    toolkit_->widget->setVisible(toolkit_->isVisible);
}

MacWindow* MacWindow::parentWindow() const
{
    return toolkit_->parent;
}

void MacWindow::setAttachedDialog(MacWindow* dialog)
{
    toolkit_->attachedDialog = dialog;
}

MacWindow* MacWindow::attachedDialog() const
{
    return toolkit_->attachedDialog;
}

std::weak_ptr<MacWindow> MacWindow::reference() const
{
    return toolkit_->reference;
}

MacView* MacWindow::rootView() const
{
    return toolkit_->root.get();
}

MacView* MacWindow::contentView() const
{
    return toolkit_->content.get();
}

void MacWindow::setFocus(MacView* view)
{
    if (view && view->widget())
        view->widget()->setFocus();
    else if (QWidget* const focused = toolkit_->widget->focusWidget())
        focused->clearFocus();
}

void MacWindow::beginViewLayout()
{
    ++toolkit_->layoutDepth;
}

void MacWindow::endViewLayout()
{
    if (--toolkit_->layoutDepth > 0)
        return;
    toolkit_->layoutDepth = 0;
    for (auto const& [view, frame] : std::exchange(toolkit_->frames, {}))
        view->setFrame(frame);
}

bool MacWindow::deferFrame(MacView* view, NRect const& frame)
{
    if (toolkit_->layoutDepth == 0)
        return false;
    toolkit_->frames[view] = frame;
    return true;
}

void MacWindow::forgetFrame(MacView* view)
{
    toolkit_->frames.erase(view);
}

void MacWindow::invalidate(NRect const& rect)
{
    toolkit_->surface->invalidate(ToQRect(rect));
}

NRect MacWindow::invalidBounds() const
{
    return ToNRect(toolkit_->surface->invalidBounds());
}

void MacWindow::drawNow()
{
    toolkit_->surface->drawNow();
}

DrawingSurface* MacWindow::surface()
{
    return toolkit_->surface->surface();
}

void MacWindow::showSurface(NRect const& rect)
{
    toolkit_->surface->show(ToQRect(rect));
}

std::shared_ptr<NGraphics>& MacWindow::graphics()
{
    return toolkit_->surface->graphics();
}

QWidget* MacWindow::toolkitWidget() const
{
    return toolkit_->widget;
}

WindowSurface& MacWindow::windowSurface()
{
    return *toolkit_->surface;
}

bool MacWindow::handleEvent(MacEvent& event)
{
    if (event.kind != EventKind::WindowClose)
        return false;
    closeRequested();
    return true;
}

void MacWindow::closeRequested()
{
    setVisible(false);
}
