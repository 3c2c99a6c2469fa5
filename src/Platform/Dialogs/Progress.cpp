#include "Platform/Dialogs/Progress.h"

#include "Foundation/ProgramState.h"
#include "Foundation/Ticks.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventUtilities.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/UserInterrupt.h"

#include <algorithm>
#include <cstdint>
#include <exception>
#include <QApplication>
#include <QWidget>
#include <QWindow>
#include <utility>

namespace {

constexpr std::uint32_t ShortDelay = 40, TicksBetweenChanges = 20;

class ProgressDialog final : public ItemDialog
{
public:
    ProgressDialog(String const& text, bool canStop) : ItemDialog(DialogID::Progress)
    {
        item(ProgressItem::Message).setText(text);
        showStop(canStop);
        // What is typed meanwhile is for the notebook. Before there is any, nobody else hears the key that
        // stops.
        if (QApplication::activeWindow() || GetFrontNonFloatingWindow())
            toolkitWidget()->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
    }

    bool isPressOnStop(DesktopEvent const& event)
    {
        QWidget const* const stop = item(ProgressItem::Stop).controlWidget();
        if (!stop->isVisible())
            return false;
        if (event.kind == EventKind::KeyDown)
            return toolkitWidget()->isActiveWindow() && takesKeys() &&
                   (event.keyCode == Qt::Key_Return || event.keyCode == Qt::Key_Enter);
        const QPoint place = ToQPoint(event.location);
        return event.kind == EventKind::MouseDown && stop->rect().contains(stop->mapFromGlobal(place));
    }

    void show(long done, long total, std::u16string_view text)
    {
        DesktopControl& bar = item(ProgressItem::Done);
        constexpr int Percent = 100;
        bar.setRange(0, total > 0 ? Percent : 0);
        if (total > 0)
            bar.setValue(int(std::clamp(done, 0L, total) * double(Percent) / double(total)));
        if (!text.empty())
            item(ProgressItem::Message).setText(text);
        // The operation lets no event through; nothing but painting happens here.
        InputQueue::shared().pollUntil([] { return true; }, 0);
    }

    void showStop(bool canStop)
    {
        setItemVisible(ProgressItem::HowToStop, canStop);
        setItemVisible(ProgressItem::Stop, canStop);
    }

    void awaitDrawing()
    {
        constexpr int longestWait = 500;
        QWindow const* const window = toolkitWidget()->windowHandle();
        InputQueue::shared().pollUntil([window] { return !window || window->isExposed(); }, longestWait);
    }

protected:
    // The operation goes on whatever happens to its window.
    bool itemUsed(int, bool) override { return false; }

private:
    bool takesKeys() { return !(toolkitWidget()->windowFlags() & Qt::WindowDoesNotAcceptFocus); }
};

struct ProgressState
{
    ProgressScope* outermost = nullptr;
    bool isUnseen = false;
    std::uint32_t due = 0;
    CountedRef<ProgressDialog> dialog;

    bool isDue() const { return !isUnseen && std::int32_t(TickCount() - due) >= 0; }
};
ProgressState state;

}

bool StopsProgress(DesktopEvent const& event)
{
    return state.dialog && state.dialog->isPressOnStop(event);
}

ProgressScope::ProgressScope(std::u16string_view text, ProgressDelay delay, bool canStop)
    : text_(text), canStop_(canStop), interrupts_(UserInterruptCount())
{
    if (state.outermost)
        return;
    state.outermost = this;
    state.isUnseen = delay == ProgressDelay::Never;
    state.due = TickCount() + ShortDelay;
}

ProgressScope::~ProgressScope()
{
    if (state.outermost != this)
        return;
    state.outermost = nullptr;
    const auto dialog = std::exchange(state.dialog, {});
    // Where memory has run out, what handles events would throw once more, and end the program.
    const bool isLeftByException = std::uncaught_exceptions() > 0;
    if (canStop_ && !isLeftByException && (dialog || interrupts_ != UserInterruptCount()))
        DiscardInterrupts();
    if (dialog) {
        QGuiApplication::restoreOverrideCursor();
        dialog->close();
    }
}

void ProgressScope::show(long done, long total, std::u16string_view text, bool force)
{
    if (state.outermost != this) {
        if (!state.dialog)
            state.outermost->show(0, 0);
        return;
    }
    if (NoDialogMode || !(state.isDue() || (force && state.dialog)))
        return;
    state.due = TickCount() + TicksBetweenChanges;
    if (!state.dialog) {
        const auto dialog = CountedRef<ProgressDialog>::make(text_, canStop_);
        if (!ItemDialog::create(dialog, {.takesKeyboard = false}))
            return;
        state.dialog = dialog;
        QGuiApplication::setOverrideCursor(Qt::BusyCursor);
    }
    state.dialog->show(done, total, text);
}

void ProgressScope::showAhead()
{
    if (state.outermost != this)
        return;
    state.due = TickCount();
    show(0, 0);
    if (!state.dialog)
        return;
    state.dialog->showStop(false);
    state.dialog->awaitDrawing();
}
