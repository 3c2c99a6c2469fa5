#include "Platform/Toolkit/StrayClicks.h"

#include <algorithm>
#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>
#include <QWindow>

namespace {

bool isDialog(QObject const& window)
{
    return static_cast<QWindow const&>(window).type() == Qt::Dialog;
}

bool isOnButton(QObject const& window, QMouseEvent const& press)
{
    QWidget const* const dialog = QWidget::find(static_cast<QWindow const&>(window).winId());
    return dialog && qobject_cast<QAbstractButton*>(dialog->childAt(press.position().toPoint()));
}

std::chrono::milliseconds timeToSeeIt()
{
    constexpr int least = 500;
    return std::chrono::milliseconds(std::max(least, QApplication::doubleClickInterval()));
}

}

bool StrayClicks::eventFilter(QObject* receiver, QEvent* event)
{
    if (!receiver->isWindowType())
        return false;
    switch (event->type()) {
    case QEvent::Show:
    case QEvent::Hide:
        unseenSince_.erase(receiver);
        return false;
    case QEvent::Expose:
        if (isDialog(*receiver))
            unseenSince_.try_emplace(receiver, Clock::now());
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: {
        const auto unseen = unseenSince_.find(receiver);
        if (unseen == unseenSince_.end() || Clock::now() - unseen->second >= timeToSeeIt() ||
            !isOnButton(*receiver, *static_cast<QMouseEvent*>(event)))
            return false;
        unseen->second = Clock::now();
        return true;
    }
    default:
        return false;
    }
}
