// Real windows, driven the way the desktop drives them.
#include "Platform/Waiting.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/DrawingSurface.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/WindowSurface.h"

#include <gtest/gtest.h>
#include <QShortcut>
#include <QTest>
#include <QWidget>
#include <QWindow>

namespace {

constexpr Rect Place{1600, 1600, 1600 + 200 * 16, 1600 + 100 * 16};
constexpr RGBColor Red{65535, 0, 0}, Blue{0, 0, 65535};

// Writes down what it gets, and paints itself red.
class RecordingView final : public DrawnView
{
public:
    using DrawnView::DrawnView;

    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::ViewFocusChanged)
            event.getParameter(EventParameter::Focused, hasKeys);
        if (event.kind >= EventKind::ViewDraw || event.kind == EventKind::MouseMoved)
            return false;
        if (event.kind != EventKind::MouseMoved) // without a button held
            events.push_back(event);
        if (onEvent)
            onEvent(event);
        return event.isInput() && !isPassing;
    }

    std::vector<DesktopEvent> events;
    std::vector<Rect> drawn;
    std::function<void(DesktopEvent const&)> onEvent;
    bool isPassing = false;
    bool hasKeys = false;

    std::vector<EventKind> kinds() const
    {
        std::vector<EventKind> all;
        for (DesktopEvent const& event : events)
            all.push_back(event.kind);
        return all;
    }

protected:
    void draw(Graphics& graphics, Rect const& dirty) override
    {
        drawn.push_back(dirty);
        graphics.setForeground(Red);
        graphics.paintRect(dirty);
    }
};

class WindowTest : public testing::Test
{
protected:
    WindowTest()
    {
        window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
        view = CountedRef<RecordingView>::make(window.get(), window->contentBounds());
    }

    void show()
    {
        window->setVisible(true);
        window->select();
        window->setFocus(view.get());
        ASSERT_TRUE(runUntil([&] { return window->isActive() && !view->drawn.empty(); }));
        view->drawn.clear();
        view->events.clear();
    }

    QWindow* desktopWindow() const { return window->toolkitWidget()->windowHandle(); }
    // On any screen: there may be several pixels to a point.
    QColor pixelAt(QPoint const& point) const
    {
        const QImage image = window->toolkitWidget()->grab().toImage();
        return image.pixelColor(point * image.devicePixelRatio());
    }

    CountedRef<DesktopWindow> window;
    CountedRef<RecordingView> view;
};

}

TEST_F(WindowTest, DrawsWhatIsInvalidAndShowsWhatIsDrawn)
{
    show();
    EXPECT_EQ(QColor(Qt::red), pixelAt({100, 50}));

    view->invalidate({160, 160, 320, 320});
    EXPECT_EQ((Rect{160, 160, 320, 320}), window->invalidBounds());
    window->drawNow();
    ASSERT_EQ(1u, view->drawn.size());
    EXPECT_EQ((Rect{160, 160, 320, 320}), view->drawn[0]);
    EXPECT_TRUE(window->invalidBounds().isEmpty());

    // Drawing at any other time stands until the view draws there again.
    {
        const GraphicsScope port(window.get());
        Graphics& graphics = *GetCurrentGraphics();
        graphics.setForeground(Blue);
        graphics.paintRect(Rect{800, 800, 960, 960});
        GetCurrentGraphics()->flush();
    }
    view->drawn.clear();
    EXPECT_EQ(QColor(Qt::blue), pixelAt({55, 55}));
    EXPECT_EQ(QColor(Qt::red), pixelAt({70, 70}));
    EXPECT_TRUE(view->drawn.empty());
}

TEST_F(WindowTest, LosesTheFocusAsSoonAsItIsHidden)
{
    show();
    ASSERT_EQ(GetFocusWindow(), window.get());
    window->setVisible(false);
    EXPECT_NE(GetFocusWindow(), window.get()) << "the system says so later";
}

// What a list does that opens for the first time: its own window takes the keys, too.
TEST_F(WindowTest, TakesKeysAgainBehindAList)
{
    show();
    const auto change = [&](QEvent::Type type, Qt::FocusReason reason) {
        QFocusEvent event(type, reason);
        QApplication::sendEvent(view->widget(), &event);
        return view->hasKeys;
    };
    EXPECT_TRUE(change(QEvent::FocusOut, Qt::PopupFocusReason));
    EXPECT_FALSE(change(QEvent::FocusOut, Qt::OtherFocusReason));
    EXPECT_TRUE(change(QEvent::FocusIn, Qt::PopupFocusReason));
}

TEST_F(WindowTest, DrawsSmallChangesFarApartOneByOne)
{
    show();
    view->invalidate({160, 160, 320, 320});
    view->invalidate({2880, 1280, 3040, 1440});
    window->drawNow();
    EXPECT_EQ((std::vector<Rect>{{160, 160, 320, 320}, {2880, 1280, 3040, 1440}}), view->drawn);

    view->drawn.clear();
    for (FixCoord y = 0; y < 100; y += 2)
        for (FixCoord x = 0; x < 200; x += 2)
            view->invalidate({x * 16, y * 16, x * 16 + 16, y * 16 + 16});
    window->drawNow();
    EXPECT_LE(view->drawn.size(), 8u);
    Rect all = InvertedRect;
    for (Rect const& part : view->drawn)
        all.unionWith(part);
    EXPECT_EQ((Rect{0, 0, 199 * 16, 99 * 16}), all);
}

TEST_F(WindowTest, DrawsAnewOnAScreenOfAnotherDensity)
{
    class ScreenWidget final : public QWidget
    {
    public:
        using QWidget::QWidget;
        int density = 2;

    protected:
        int metric(PaintDeviceMetric what) const override
        {
            if (what == PdmDevicePixelRatio)
                return density;
            return what == PdmDevicePixelRatioScaled ? int(density * devicePixelRatioFScale())
                                                     : QWidget::metric(what);
        }
    };
    ScreenWidget widget;
    widget.resize(200, 100);
    WindowSurface surface(*window, widget);
    EXPECT_EQ(400, surface.surface()->image()->width());
    surface.drawNow();
    widget.density = 1;
    EXPECT_EQ(200, surface.surface()->image()->width());
    EXPECT_EQ(widget.rect(), surface.invalidBounds());
}

// Views draw in their own coordinates, whatever the magnification of the notebook and their place.
TEST_F(WindowTest, DrawsMagnified)
{
    class MagnifiedWindow final : public DesktopWindow
    {
    public:
        using DesktopWindow::DesktopWindow;
        double magnification() const override { return 2; }
    };
    window = CountedRef<MagnifiedWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    view = CountedRef<RecordingView>::make(window.get(), Rect{320, 160, 1600, 960});
    show();
    view->invalidate({160, 160, 320, 320});
    window->drawNow();
    ASSERT_EQ(1u, view->drawn.size());
    EXPECT_EQ((Rect{80, 80, 160, 160}), view->drawn[0]);
    EXPECT_EQ(QColor(Qt::red), pixelAt({21, 11}));
    EXPECT_EQ(QColor(Qt::red), pixelAt({99, 59}));
    EXPECT_NE(QColor(Qt::red), pixelAt({101, 61}));
}

TEST_F(WindowTest, DrawsForTheDesktopWhileRedrawingIsDeferred)
{
    struct DeferringWindow : DesktopWindow
    {
        using DesktopWindow::DesktopWindow;
        bool defersRedrawing() const override { return true; }
    };
    window = CountedRef<DeferringWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    view = CountedRef<RecordingView>::make(window.get(), window->contentBounds());
    show();
    EXPECT_EQ(QColor(Qt::red), pixelAt({100, 50}));
    EXPECT_TRUE(window->invalidBounds().isEmpty());
}

TEST_F(WindowTest, TakesClicksAndKeys)
{
    show();
    QTest::mouseClick(desktopWindow(), Qt::LeftButton, Qt::ShiftModifier, {30, 20});
    ASSERT_EQ((std::vector{EventKind::MouseDown, EventKind::MouseUp}), view->kinds());
    const DesktopEvent press = view->events[0];
    EXPECT_EQ(MouseButton::Primary, press.button);
    EXPECT_EQ(ShiftKey, press.modifiers);
    EXPECT_EQ(1, press.clickCount);
    EXPECT_EQ((Point{30 * 16, 20 * 16}), GetEventPosition(view.get(), 1, &press));
    EXPECT_EQ((Point{15 * 16, 10 * 16}), GetEventPosition(view.get(), 2, &press));

    view->events.clear();
    QTest::mouseDClick(desktopWindow(), Qt::LeftButton, {}, {80, 20});
    QTest::mouseClick(desktopWindow(), Qt::LeftButton, {}, {80, 20});
    std::vector<int> clicks;
    for (DesktopEvent const& event : view->events)
        if (event.kind == EventKind::MouseDown)
            clicks.push_back(event.clickCount);
    EXPECT_EQ((std::vector{1, 2, 1}), clicks) << "the last click comes too late";

    view->events.clear();
    QTest::keyClick(desktopWindow(), 'a');
    QTest::keyClick(desktopWindow(), Qt::Key_Tab);
    ASSERT_EQ((std::vector{EventKind::KeyDown, EventKind::KeyUp, EventKind::KeyDown, EventKind::KeyUp}),
              view->kinds());
    EXPECT_EQ(String(u"a"), view->events[0].text);
    EXPECT_EQ(int(Qt::Key_Tab), view->events[2].keyCode);
}

TEST_F(WindowTest, ADragIsNoFirstClick)
{
    show();
    const auto send = [&](EventKind kind, FixCoord x) {
        DesktopEvent event(kind);
        event.window = window.get();
        event.button = MouseButton::Primary;
        event.location = view->convertPoint({x, 20 * 16}, nullptr);
        SendInput(event);
    };
    const auto clickCounts = [&](FixCoord end) {
        view->events.clear();
        for (FixCoord const x : {end, FixCoord(80 * 16)}) {
            send(EventKind::MouseDown, 80 * 16);
            send(EventKind::MouseDragged, x);
            send(EventKind::MouseUp, x);
        }
        std::vector<int> clicks;
        for (DesktopEvent const& event : view->events)
            if (event.kind == EventKind::MouseDown)
                clicks.push_back(event.clickCount);
        return clicks;
    };
    EXPECT_EQ((std::vector{1, 1}), clickCounts(140 * 16));
    runFor(500); // then another row begins
    EXPECT_EQ((std::vector{1, 2}), clickCounts(80 * 16));
}

// Input of the desktop comes while somebody looks whether to stop, which the timer stands for.
TEST_F(WindowTest, InputWaitsForTheEndOfAnOperationInOrder)
{
    show();
    int arrived = 0;
    QTimer desktop;
    QObject::connect(&desktop, &QTimer::timeout, &desktop, [&] {
        if (++arrived == 1)
            QTest::keyClick(desktopWindow(), 'x');
        else if (arrived == 2) {
            QInputMethodEvent composed;
            composed.setCommitString(QStringLiteral("\u00E9"));
            QCoreApplication::sendEvent(view->widget(), &composed);
            QTest::keyClick(desktopWindow(), 'y');
        } else if (arrived == 3)
            QTest::mouseRelease(desktopWindow(), Qt::LeftButton, {}, {60, 60});
    });
    view->onEvent = [&](DesktopEvent const& event) {
        if (event.kind != EventKind::MouseDown)
            return;
        desktop.start(2);
        while (arrived < 3)
            EXPECT_FALSE(IsInterruptPending());
        EXPECT_TRUE(FindQueuedEvent(
            [](DesktopEvent const& queued) { return queued.text == std::u16string_view(u"x"); }));
        EXPECT_EQ(1u, view->events.size()) << "nothing may reach the view meanwhile";
    };
    QTest::mousePress(desktopWindow(), Qt::LeftButton, {}, {40, 40});
    ASSERT_TRUE(runUntil([&] { return view->events.size() == 7; }));
    EXPECT_EQ((std::vector{EventKind::MouseDown, EventKind::KeyDown, EventKind::KeyUp, EventKind::TextTyped,
                           EventKind::KeyDown, EventKind::KeyUp, EventKind::MouseUp}),
              view->kinds());
    EXPECT_EQ(String(u"\u00E9"), view->events[3].text);
}

// A menu key that comes in the midst of an operation waits for its end, and is a menu key then.
TEST_F(WindowTest, MenuKeysWaitLikeOtherInput)
{
    show();
    int runs = 0;
    QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_W), window->toolkitWidget());
    QObject::connect(&shortcut, &QShortcut::activated, &shortcut, [&] { ++runs; });
    QTimer::singleShot(0, &shortcut,
                       [&] { QTest::keyClick(desktopWindow(), Qt::Key_W, Qt::ControlModifier); });
    while (!FindQueuedEvent([](DesktopEvent const& event) { return event.kind == EventKind::KeyDown; })) {
    }
    EXPECT_EQ(0, runs);
    EXPECT_TRUE(runUntil([&] { return runs == 1; }));
    EXPECT_EQ(0, std::ranges::count(view->kinds(), EventKind::KeyDown));
}

TEST_F(WindowTest, GetsTheInputThatNoViewWants)
{
    struct ListeningWindow : DesktopWindow
    {
        using DesktopWindow::DesktopWindow;
        bool handleEvent(DesktopEvent& event) override
        {
            if (event.isInput())
                kinds.push_back(event.kind);
            return DesktopWindow::handleEvent(event);
        }
        std::vector<EventKind> kinds;
    };
    const auto listening =
        CountedRef<ListeningWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    window = listening;
    view = CountedRef<RecordingView>::make(window.get(), window->contentBounds());
    show();
    QTest::keyClick(desktopWindow(), 'a');
    EXPECT_TRUE(listening->kinds.empty());
    view->isPassing = true;
    QTest::keyClick(desktopWindow(), Qt::Key_Return);
    QTest::mouseClick(desktopWindow(), Qt::LeftButton, {}, {30, 20});
    EXPECT_EQ((std::vector{EventKind::KeyDown, EventKind::KeyUp, EventKind::MouseDown, EventKind::MouseUp}),
              listening->kinds);
}

TEST_F(WindowTest, PostedInputTakesTheRoadOfRealInput)
{
    show();
    DesktopEvent click(EventKind::MouseDown);
    click.button = MouseButton::Secondary;
    click.location = {Place.left + 160, Place.top + 160};
    click.window = window.get();
    click.post();
    click.kind = EventKind::MouseUp;
    click.post();
    ASSERT_TRUE(runUntil([&] { return view->events.size() == 2; }));
    EXPECT_EQ(MouseButton::Secondary, view->events[0].button);
    EXPECT_EQ((Point{160, 160}), GetEventPosition(view.get(), 1, &view->events[0]));
}

TEST_F(WindowTest, MayCloseInItsOwnHandler)
{
    show();
    view->onEvent = [&](DesktopEvent const&) {
        view->onEvent = nullptr;
        window = nullptr;
    };
    QTest::mouseClick(desktopWindow(), Qt::LeftButton, {}, {10, 10});
    EXPECT_FALSE(window);
    EXPECT_EQ(nullptr, view->widget());
    runFor(10);
}

TEST_F(WindowTest, LetsGoOfRemovedViews)
{
    show();
    const auto inner = CountedRef<RecordingView>::make(window.get(), Rect{0, 0, 160, 160});
    view->addChild(inner.get());
    window->beginViewLayout();
    inner->setFrame({0, 0, 320, 320});
    window->contentView()->removeChild(view.get());
    view->setFrame({0, 0, 480, 480});
    window->endViewLayout();
    EXPECT_EQ((Rect{0, 0, 160, 160}), inner->frame());
    EXPECT_EQ(nullptr, inner->window());
    view->setVisible(true);
    EXPECT_FALSE(view->isVisible());

    // What was taken out of a window that has gone can be put into another.
    window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    runFor(10);
    inner->invalidate();
    window->contentView()->addChild(view.get());
    show();
    EXPECT_EQ(window.get(), inner->window());
    EXPECT_EQ(QColor(Qt::red), pixelAt({20, 20}));
}

TEST_F(WindowTest, ASheetOutlivesItsWindow)
{
    show();
    const auto sheet = CountedRef<DesktopDialog>::make(WindowClass::Sheet, 0, Place);
    sheet->setParent(window.get());
    window->setAttachedDialog(sheet.get());
    sheet->setVisible(true);
    window = nullptr;
    runFor(10);
    EXPECT_EQ(nullptr, sheet->parentWindow());
    EXPECT_TRUE(sheet->isVisible());
    sheet->setTitle(u"alone");
}

TEST_F(WindowTest, KeepsOrderAndPlaces)
{
    show();
    const auto second =
        CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    const auto palette = CountedRef<DesktopWindow>::make(WindowClass::Floating, CloseBox, Place);
    palette->setVisible(true);
    second->setVisible(true);
    EXPECT_EQ(palette.get(), GetFrontWindow());
    EXPECT_EQ(second.get(), GetFrontNonFloatingWindow());
    second->sendBehind(window.get());
    EXPECT_EQ(window.get(), GetFrontNonFloatingWindow());
    EXPECT_EQ(second.get(), GetWindowAfter(window.get()));
    palette->sendBehind(window.get());
    EXPECT_EQ(palette.get(), GetFrontWindow());

    second->moveTo({320, 480});
    second->sizeTo(1600, 800);
    EXPECT_EQ((Rect{320, 480, 1920, 1280}), second->globalContentBounds());
    second->zoom(true);
    EXPECT_TRUE(second->isInStandardState());
    second->zoom(false);
    EXPECT_EQ((Rect{320, 480, 1920, 1280}), second->globalContentBounds());
}
