// Keeps the input that arrives while a long operation or a tracking loop looks at waiting events, so that
// none is lost and all comes in order. For the sources of this folder only.
#pragma once

#include "Platform/DesktopEvent.h"

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <QEvent>
#include <QObject>
#include <QPointer>
#include <QWindow>

class QInputMethodEvent;
class QKeyEvent;

class InputQueue final : public QObject
{
public:
    static InputQueue& shared();

    // Delivers waiting events for at most so long, keeping input; returns as soon as the test is true.
    bool pollUntil(std::function<bool()> const& isDone, std::int64_t milliseconds);

    using Wanted = std::function<bool(DesktopEvent const& event)>;
    // The first kept event that is wanted; with `remove` it is taken out.
    bool find(Wanted const& isWanted, bool remove, DesktopEvent* found = nullptr);
    // Drops what is unwanted, up to the first event that ends the search.
    void removeUntil(Wanted const& isUnwanted, Wanted const& isEnd);

    // Takes out the end of a press that waits, with the movements before it.
    std::optional<DesktopEvent> takeRelease(Qt::MouseButton button);

    // While a press of the mouse is on, keys wait for its end and everything else goes on.
    void holdKeys(bool hold);
    Qt::MouseButton pressedButton() const { return pressed_; }

    // Hands it on at once, before all that is kept.
    void pass(QWindow* window, QEvent& event);
    // A window comes up to be typed into: if a shortcut has brought it, the keys behind are for it, also
    // those that come before the desktop has given it the keyboard.
    void handKeysTo(QWindow* window);
    // A dialog comes up that nobody has asked for. Until he pauses, who writes has not seen it: his keys are
    // for the window that he writes in.
    void leaveKeysToWriter();
    struct PressedKey
    {
        quint32 number = 0, time = 0;
    };
    // On the keyboard. The toolkit drops both from a press that is handed on.
    PressedKey keyOf(QKeyEvent const& press) const;

    // Composed text that has been written. Some input methods settle it, too, when they are reset.
    void passOverOnce(QString const& written) { composedBefore_ = written; }

    bool isWriting() const { return isWriting_; }

    // Where the mouse was seen last, on the desktop.
    Point mousePosition() const;

    // What has come to another window is for this one, before all that waits.
    void putBack(QWindow* window, QEvent const& event);

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    using Clock = std::chrono::steady_clock;
    struct Kept
    {
        QPointer<QWindow> window;
        std::unique_ptr<QEvent> event;
        bool isBlocked = false; // by a dialog that has opened since; the toolkit would drop it
    };

    void keep(QWindow* window, QEvent const& event);
    bool isHeld(QEvent const& event) const;
    bool isDue(Kept const& kept) const
    {
        return !kept.isBlocked && !isHeld(*kept.event) && (!coming_ || kept.event->isPointerEvent());
    }
    void setBlocked(QObject* window, bool isBlocked);
    bool mustWait(QEvent const& event);
    bool isAnyWaiting() const; // for the program, not for the mouse
    void keepKeysBefore();
    bool isWrittenAlready(QInputMethodEvent const& composed);
    bool isWritingOn(QEvent const& event) const;
    void keepForWriter(QEvent const& event);
    bool isWindowComing();
    void waitForWindow();
    // Keys wait until the desktop has given it the keyboard: without that, the toolkit finds no shortcut.
    void awaitKeyboard(QWindow* window);
    void releaseLater();
    void noteWriting(QWindow* window, QEvent const& event);
    // Hands the kept input on, in order, before any new.
    void release();

    std::deque<Kept> kept_;
    QEvent::Type passing_ = QEvent::None; // the event that is being handed on
    PressedKey passingKey_;
    bool isPassingShortcut_ = false;
    std::optional<Clock::time_point> shortcutAt_; // when the last key came, if it was one
    QPointer<QWindow> coming_;                    // which a shortcut or the end of a dialog has brought
    Clock::time_point comesSince_;
    bool isReleaseDue_ = false;
    bool areKeysHeld_ = false;
    QString composedBefore_;
    bool isWriting_ = false;
    QPointer<QWindow> written_; // where that was
    bool isWrittenBlocked_ = false;
    std::optional<Clock::time_point> overlookedAt_; // when he wrote on in spite of a dialog
    QPointF mousePosition_;
    bool hasSeenMouse_ = false;
    Qt::MouseButton pressed_ = Qt::NoButton; // the last one that the program was told of
    quint64 passedPress_ = 0;                // when that was
};

// Sends an event the way that the desktop's own come.
void SendToWindow(QWindow* window, QEvent& event);
