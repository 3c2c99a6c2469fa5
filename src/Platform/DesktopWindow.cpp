#include "Platform/DesktopWindow.h"

#include "Drawing/Graphics.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/DesktopView.h"
#include "Platform/EventLoop.h"
#include "Platform/EventUtilities.h"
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
    case WindowClass::Modal:
    case WindowClass::MovableModal:
        return Qt::Dialog;
    case WindowClass::Help:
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
    flags.setFlag(Qt::WindowMinimizeButtonHint, attributes & MinimizeBox);
    return flags;
}

bool takesActivation(WindowClass windowClass, unsigned attributes)
{
    return !(attributes & NoActivation) && windowClass != WindowClass::Help;
}

// The toolkit's side of a window: tells it what the desktop does.
class WindowWidget final : public QWidget
{
public:
    WindowWidget(DesktopWindow& window, Qt::WindowFlags flags) : QWidget(nullptr, flags), window_(&window) {}

    void detach() { window_ = nullptr; }
    void beginSettling() { shown_.start(); }

protected:
    void closeEvent(QCloseEvent* event) override
    {
        // Whether it closes is the program's decision.
        event->ignore();
        DesktopEvent close(EventKind::WindowClose);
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
        DesktopEvent input = ToDesktopEvent(*event);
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
        DesktopEvent change(isActiveWindow() ? EventKind::WindowActivated : EventKind::WindowDeactivated);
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
        const Rect before = std::exchange(bounds_, ToRect(geometry()));
        if (!window_ || before == bounds_)
            return;
        DesktopEvent change(EventKind::WindowBoundsChanged);
        change.setParameter(EventParameter::OldBounds, before);
        change.setParameter(EventParameter::NewBounds, bounds_);
        change.setParameter(EventParameter::UserResize, !window_->isSizingItself && isSettled());
        change.setParameter(EventParameter::SizeChanged, sizeChanged);
        window_->placeDrawers();
        pass(change);
    }

    bool pass(DesktopEvent& event)
    {
        if (!window_)
            return false;
        const CountedRef<DesktopWindow> window(window_);
        const CallbackScope scope;
        event.window = window.get();
        if (!PollScope::isActive())
            return window->handleEvent(event);
        // A walk through the document may be going on.
        if (!event.isInput())
            GetMainLoop()->call([window, event]() mutable { window->handleEvent(event); });
        return false;
    }

    DesktopWindow* window_;
    Rect bounds_;
    QElapsedTimer shown_; // where it is, since when
};

}

struct DesktopWindow::Toolkit
{
    WindowClass windowClass;
    unsigned attributes;
    WindowModality modality = WindowModality::None;
    WindowWidget* widget;
    CountedRef<DesktopView> root;
    CountedRef<DesktopView> content;
    std::unique_ptr<WindowSurface> surface;
    bool isVisible = false;
    bool getsOtherFrame = false;
    String title;
    DesktopWindow* parent = nullptr;
    DesktopWindow* attachedDialog = nullptr;
    Rect userState;
    Rect standardState;
    std::shared_ptr<DesktopWindow> reference;
    int layoutDepth = 0;
    std::map<DesktopView*, Rect> frames;
    std::unique_ptr<WindowChrome> chrome;

    int heightAboveContent() const { return heightAboveContent(widget->width()); }
    int heightAboveContent(int width) const { return chrome ? chrome->height(width) : 0; }
};

DesktopWindow::DesktopWindow(WindowClass windowClass, unsigned attributes, Rect const& bounds)
    : toolkit_(std::make_unique<Toolkit>())
{
    toolkit_->windowClass = windowClass;
    toolkit_->attributes = attributes;
    toolkit_->widget = new WindowWidget(*this, flagsOf(windowClass, attributes));
    toolkit_->widget->setAttribute(Qt::WA_ShowWithoutActivating, !takesActivation(windowClass, attributes));
    toolkit_->root =
        CountedRef<DesktopView>::adopt(new DesktopView(DesktopView::Container{this, toolkit_->widget}));
    toolkit_->content = CountedRef<DesktopView>::adopt(
        new DesktopView(DesktopView::Container{this, toolkit_->root->widget()}));
    toolkit_->root->addChild(toolkit_->content.get());
    toolkit_->surface = std::make_unique<WindowSurface>(*this, *toolkit_->root->widget());
    place(bounds);
    toolkit_->userState = bounds;
    toolkit_->reference = std::shared_ptr<DesktopWindow>(this, [](DesktopWindow*) {});
    WindowOrder::add(*this);
    AddMenuKeys(*this);
}

static void endShowing(DesktopWindow* window)
{
    QuitModalLoop(window);
    RequestIdlePass(); // the program ends with its last window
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
DesktopWindow::~DesktopWindow()
{
    toolkit_->reference.reset();
    WindowOrder::remove(*this);
    // The toolkit would take the windows that belong to this one along.
    for (DesktopWindow* const window : WindowOrder::all()) {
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

void DesktopWindow::layOutViews()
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

WindowChrome& DesktopWindow::chrome()
{
    if (!toolkit_->chrome)
        toolkit_->chrome = std::make_unique<WindowChrome>(*toolkit_->widget);
    return *toolkit_->chrome;
}

void DesktopWindow::setMenus(std::span<const CountedRef<DesktopMenu>> menus)
{
    const Rect content = globalContentBounds();
    chrome().setMenus(menus);
    chrome().setMenusBehindContent(hasAttribute(NoTitleBar));
    place(content);
}

void DesktopWindow::setToolbar(CountedRef<DesktopToolbar> toolbar)
{
    const Rect content = globalContentBounds();
    chrome().setToolbar(this, std::move(toolbar));
    place(content);
}

DesktopToolbar* DesktopWindow::toolbar() const
{
    return toolkit_->chrome ? toolkit_->chrome->toolbar() : nullptr;
}

void DesktopWindow::showToolbar(bool shown)
{
    if (shown == isToolbarVisible())
        return;
    const QScopedValueRollback<bool> changing(isChangingToolbar, true);
    const Rect content = globalContentBounds();
    chrome().showToolbar(shown);
    place(content);
}

bool DesktopWindow::isToolbarVisible() const
{
    return toolkit_->chrome && toolkit_->chrome->isToolbarShown();
}

WindowClass DesktopWindow::windowClass() const
{
    return toolkit_->windowClass;
}

bool DesktopWindow::hasAttribute(WindowAttribute attribute) const
{
    return toolkit_->attributes & attribute;
}

void DesktopWindow::setAttributes(unsigned attributes)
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

WindowModality DesktopWindow::modality() const
{
    return toolkit_->modality;
}

void DesktopWindow::setModality(WindowModality modality)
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
void DesktopWindow::placeDrawers()
{
    for (DesktopWindow* const window : WindowOrder::all()) {
        if (window->windowClass() != WindowClass::Drawer || window->parentWindow() != this)
            continue;
        const Rect beside = globalContentBounds(), frame = frameBounds();
        window->place(
            {frame.right, beside.top, frame.right + window->contentBounds().width(), beside.bottom});
    }
}

void DesktopWindow::setVisible(bool visible)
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
    DesktopWindow* const written = takesKeyboard ? WriterFirst::windowInFrontOf(*this) : nullptr;
    std::optional<InactiveShowing> inactive;
    if (written)
        inactive.emplace(*toolkit_->widget);
    toolkit_->widget->setVisible(true);
    if (written) {
        sendBehind(written);
        written->toolkitWidget()->activateWindow(); // some desktops activate whatever is new
    }
}

void DesktopWindow::showInactive()
{
    const InactiveShowing inactive(*toolkit_->widget);
    setVisible(true);
}

void DesktopWindow::showInForeground(bool isForeground)
{
    if (hasAttribute(HideInBackground) && toolkit_->isVisible)
        toolkit_->widget->setVisible(isForeground);
}

bool DesktopWindow::isVisible() const
{
    return toolkit_->isVisible;
}

void DesktopWindow::select()
{
    QWidget* const widget = toolkit_->widget;
    WriterFirst::noteSelected(*this);
    if (DesktopWindow* const written = WriterFirst::windowInFrontOf(*this)) {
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

void DesktopWindow::bringForward()
{
    WindowOrder::bringToFront(*this);
    toolkit_->widget->raise();
    WindowOrder::keepPalettesAbove(*this);
}

void DesktopWindow::sendBehind(DesktopWindow* other)
{
    if (other && windowClass() == WindowClass::Floating && other->windowClass() != WindowClass::Floating)
        return bringForward(); // it can stand nowhere else
    WindowOrder::sendBehind(*this, other);
    if (!other) {
        toolkit_->widget->lower();
        return;
    }
    WindowOrder::raiseInFrontOf(*this);
}

bool DesktopWindow::isActive() const
{
    return toolkit_->widget->isActiveWindow();
}

void DesktopWindow::setMinimized(bool collapsed)
{
    const Qt::WindowStates states = toolkit_->widget->windowState();
    toolkit_->widget->setWindowState(collapsed ? states | Qt::WindowMinimized
                                               : states & ~Qt::WindowMinimized);
}

bool DesktopWindow::isMinimized() const
{
    return toolkit_->widget->isMinimized();
}

bool DesktopWindow::canMinimize() const
{
    return hasAttribute(MinimizeBox);
}

void DesktopWindow::setAlpha(double alpha)
{
    toolkit_->widget->setWindowOpacity(alpha);
}

void DesktopWindow::place(Rect const& bounds)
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

void DesktopWindow::moveTo(Point const& position, bool forward)
{
    Rect bounds = globalContentBounds();
    OffsetRect(bounds, position.x - bounds.left, position.y - bounds.top);
    place(bounds);
    if (forward)
        bringForward();
}

void DesktopWindow::sizeTo(FixCoord width, FixCoord height)
{
    const Rect bounds = globalContentBounds();
    place({bounds.left, bounds.top, bounds.left + width, bounds.top + height});
}

void DesktopWindow::setSizeLimits(Point const& least, Point const& most)
{
    const QPoint smallest = ToQPoint(least), largest = ToQPoint(most);
    const int above = toolkit_->heightAboveContent();
    toolkit_->widget->setMinimumSize(smallest.x(), smallest.y() + above);
    toolkit_->widget->setMaximumSize(largest.x(), qMin(largest.y(), QWIDGETSIZE_MAX - above) + above);
}

void DesktopWindow::zoom(bool toStandard)
{
    if (toStandard == isInStandardState())
        return;
    if (toStandard)
        toolkit_->userState = globalContentBounds();
    Rect state = toStandard ? toolkit_->standardState : toolkit_->userState;
    if (state.isEmpty()) {
        // The screen's free area, less the desktop's frame around the window.
        const QRect frame = toolkit_->widget->frameGeometry(), content = ToQRect(globalContentBounds());
        state = ToRect(toolkit_->widget->screen()->availableGeometry().adjusted(
            content.left() - frame.left(), content.top() - frame.top(), content.right() - frame.right(),
            content.bottom() - frame.bottom()));
        toolkit_->standardState = state;
    }
    place(state);
}

bool DesktopWindow::isInStandardState() const
{
    return !toolkit_->standardState.isEmpty() && globalContentBounds() == toolkit_->standardState;
}

Rect DesktopWindow::contentBounds() const
{
    return ToRect(toolkit_->root->widget()->rect());
}

Rect DesktopWindow::globalContentBounds() const
{
    return ToRect(toolkit_->widget->geometry().adjusted(0, toolkit_->heightAboveContent(), 0, 0));
}

// The desktop makes the frame some time after the window shows for the first time, or with other attributes.
// Before that, one is expected that is as high as on most desktops.
Rect DesktopWindow::frameBounds() const
{
    constexpr int UsualTitleBar = 28;
    const QRect frame = toolkit_->widget->frameGeometry();
    const bool isAwaited = !toolkit_->widget->isVisible() || toolkit_->getsOtherFrame;
    const bool isExpected = isAwaited && frame == toolkit_->widget->geometry() &&
                            toolkit_->widget->isWindow() && !hasAttribute(NoTitleBar);
    return ToRect(isExpected ? frame.adjusted(0, -UsualTitleBar, 0, 0) : frame);
}

// Desktops take no title of any length; some end the program over one.
void DesktopWindow::setTitle(std::u16string_view title)
{
    constexpr std::size_t mostCharacters = 400;
    toolkit_->title = String(title.substr(0, mostCharacters));
    // A title that holds the toolkit's own mark has it doubled, which means the mark itself.
    const QString text = ToQString(toolkit_->title.view()).replace(ModifiedMark, QLatin1String("[*][*]"));
    toolkit_->widget->setWindowTitle(text + ModifiedMark);
}

String DesktopWindow::getTitle() const
{
    return toolkit_->title;
}

void DesktopWindow::setModified(bool modified)
{
    toolkit_->widget->setWindowModified(modified);
}

void DesktopWindow::setProxyFile(std::string const& path)
{
    toolkit_->widget->setWindowFilePath(QString::fromStdString(path));
}

void DesktopWindow::setParent(DesktopWindow* parent)
{
    toolkit_->parent = parent;
    toolkit_->widget->setParent(parent ? parent->toolkit_->widget : nullptr, toolkit_->widget->windowFlags());
    toolkit_->widget->setVisible(toolkit_->isVisible);
}

DesktopWindow* DesktopWindow::parentWindow() const
{
    return toolkit_->parent;
}

void DesktopWindow::setAttachedDialog(DesktopWindow* dialog)
{
    toolkit_->attachedDialog = dialog;
}

DesktopWindow* DesktopWindow::attachedDialog() const
{
    return toolkit_->attachedDialog;
}

std::weak_ptr<DesktopWindow> DesktopWindow::reference() const
{
    return toolkit_->reference;
}

DesktopView* DesktopWindow::rootView() const
{
    return toolkit_->root.get();
}

DesktopView* DesktopWindow::contentView() const
{
    return toolkit_->content.get();
}

void DesktopWindow::setFocus(DesktopView* view)
{
    if (view && view->widget())
        view->widget()->setFocus();
    else if (QWidget* const focused = toolkit_->widget->focusWidget())
        focused->clearFocus();
}

void DesktopWindow::beginViewLayout()
{
    ++toolkit_->layoutDepth;
}

void DesktopWindow::endViewLayout()
{
    if (--toolkit_->layoutDepth > 0)
        return;
    toolkit_->layoutDepth = 0;
    for (auto const& [view, frame] : std::exchange(toolkit_->frames, {}))
        view->setFrame(frame);
}

bool DesktopWindow::deferFrame(DesktopView* view, Rect const& frame)
{
    if (toolkit_->layoutDepth == 0)
        return false;
    toolkit_->frames[view] = frame;
    return true;
}

void DesktopWindow::forgetFrame(DesktopView* view)
{
    toolkit_->frames.erase(view);
}

void DesktopWindow::invalidate(Rect const& rect)
{
    toolkit_->surface->invalidate(ToQRect(rect));
}

Rect DesktopWindow::invalidBounds() const
{
    return ToRect(toolkit_->surface->invalidBounds());
}

void DesktopWindow::drawNow()
{
    toolkit_->surface->drawNow();
}

DrawingSurface* DesktopWindow::surface()
{
    return toolkit_->surface->surface();
}

void DesktopWindow::showSurface(Rect const& rect)
{
    toolkit_->surface->show(ToQRect(rect));
}

std::shared_ptr<Graphics>& DesktopWindow::graphics()
{
    return toolkit_->surface->graphics();
}

QWidget* DesktopWindow::toolkitWidget() const
{
    return toolkit_->widget;
}

WindowSurface& DesktopWindow::windowSurface()
{
    return *toolkit_->surface;
}

bool DesktopWindow::handleEvent(DesktopEvent& event)
{
    if (event.kind != EventKind::WindowClose)
        return false;
    closeRequested();
    return true;
}

void DesktopWindow::closeRequested()
{
    setVisible(false);
}
