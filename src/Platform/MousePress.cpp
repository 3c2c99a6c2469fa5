#include "Platform/MousePress.h"

#include "Foundation/Everlasting.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <optional>
#include <QApplication>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>

namespace {

constexpr int FeedMilliseconds = 50;

class IdlePress final : public MousePress
{
    void dragTo(DesktopEvent const&) override {}
    void end(DesktopEvent const&) override {}
    void cancel() override {}
};

// Takes the mouse's events from the widgets and feeds them to the press.
class PressFeeder final : public QObject
{
public:
    PressFeeder()
    {
        QObject::connect(&timer_, &QTimer::timeout, this, [this] { feed(); });
    }

    void begin(DesktopView* view, std::unique_ptr<MousePress> press)
    {
        std::shared_ptr<PressListener> listener = std::exchange(nextListener_, {});
        cancel();
        listener_ = std::move(listener);
        view_ = CountedRef<DesktopView>(view);
        press_ = std::move(press);
        button_ = InputQueue::shared().pressedButton();
        takeInput(true);
    }

    void cancel()
    {
        if (const auto press = take())
            press->cancel();
        listener_ = nullptr;
    }

    void listen(std::unique_ptr<PressListener> listener) { nextListener_ = std::move(listener); }
    void beginForListener(DesktopView* view)
    {
        if (!view)
            nextListener_ = nullptr;
        if (nextListener_)
            begin(view, std::make_unique<IdlePress>());
    }

    bool isActive() const { return press_ != nullptr; }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (!press_ || !receiver->isWidgetType())
            return false;
        switch (event->type()) {
        case QEvent::MouseMove:
            // Those that wait already are fed as one.
            timer_.start(0);
            return true;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return true;
        case QEvent::MouseButtonRelease:
            if (static_cast<QMouseEvent*>(event)->button() == button_)
                release(ToDesktopEvent(*event));
            return true;
        default:
            return false;
        }
    }

private:
    // The press may begin another one, or end itself, in any of its functions.
    std::shared_ptr<MousePress> take()
    {
        if (!press_)
            return nullptr;
        takeInput(false);
        return std::move(press_);
    }

    void takeInput(bool take)
    {
        hasInput_ = take;
        InputQueue::shared().holdKeys(take);
        if (take) {
            qApp->installEventFilter(this);
            timer_.start(FeedMilliseconds);
        } else {
            qApp->removeEventFilter(this);
            timer_.stop();
        }
    }

    // A movement may run a loop of its own, or open a dialog, which gets all that comes behind the release.
    bool isFeeding() const { return press_ && fed_ == press_; }

    bool isViewGone() const { return !view_->window() || !view_->window()->isVisible(); }

    void feed()
    {
        if (PollScope::isActive())
            return;
        timer_.start(FeedMilliseconds);
        // The mouse may be elsewhere by now.
        if (const auto released = InputQueue::shared().takeRelease(button_))
            return release(*released);
        const bool isDown = IsMouseButtonHeld();
        if (isFeeding()) {
            if (!isDown)
                takeInput(false);
            return;
        }
        if (isViewGone())
            return cancel();
        DesktopEvent event(EventKind::MouseDragged);
        FillEventFromInput(event);
        // The release went to a window that opened meanwhile.
        if (!isDown)
            return end(event);
        const CallbackScope scope;
        event.view = view_.get();
        event.window = view_->window();
        const std::shared_ptr<MousePress> press = press_;
        const std::shared_ptr<PressListener> listener = listener_;
        {
            const QScopedValueRollback fed(fed_, press);
            if (!listener || !listener->dragTo(event))
                press->dragTo(event);
        }
        const std::optional<DesktopEvent> released = std::exchange(released_, {});
        if (press == press_ && !hasInput_)
            end(released.value_or(event));
    }

    // Never in the middle of a movement.
    void release(DesktopEvent const& event)
    {
        if (!isFeeding())
            return end(event);
        released_ = event;
        takeInput(false);
    }

    void end(DesktopEvent event)
    {
        const CallbackScope scope;
        event.kind = EventKind::MouseUp;
        event.view = view_.get();
        event.window = view_->window();
        const auto press = take();
        const auto listener = std::exchange(listener_, {});
        EventTrackerList::shared().trackMouseUp(TrackerPhase::Before);
        if (listener && !isViewGone())
            listener->end(event);
        if (isViewGone())
            press->cancel();
        else
            press->end(event);
    }

    CountedRef<DesktopView> view_;
    std::shared_ptr<MousePress> press_;
    std::shared_ptr<PressListener> listener_, nextListener_;
    Qt::MouseButton button_ = Qt::NoButton;
    QTimer timer_;
    bool hasInput_ = false;
    std::shared_ptr<MousePress> fed_;
    std::optional<DesktopEvent> released_;
};

PressFeeder& feeder()
{
    static Everlasting<PressFeeder> only;
    return *only;
}

}

void BeginMousePress(DesktopView* view, std::unique_ptr<MousePress> press)
{
    if (view && press)
        feeder().begin(view, std::move(press));
}

void CancelMousePress()
{
    feeder().cancel();
}

void ListenToMousePress(std::unique_ptr<PressListener> listener)
{
    feeder().listen(std::move(listener));
}

void BeginPressOfListener(DesktopView* view)
{
    feeder().beginForListener(view);
}

bool IsMousePressed()
{
    return feeder().isActive();
}
