#include "Platform/BusyState.h"

#include "Foundation/Ticks.h"

#include <QCursor>
#include <QGuiApplication>
#include <utility>

namespace {

constexpr std::uint32_t TicksBetweenBeats = 10;

struct BusyState
{
    int depth = 0;
    std::uint32_t nextBeat = 0;
    bool isBeatDue = false;
    bool isShown = false;

    void startBeat() { nextBeat = TickCount() + TicksBetweenBeats; }
    void show(bool on)
    {
        if (std::exchange(isShown, on) == on || !qApp)
            return;
        if (on)
            QGuiApplication::setOverrideCursor(Qt::BusyCursor);
        else
            QGuiApplication::restoreOverrideCursor();
    }
};
BusyState busy;

}

void BeginBusyCursor()
{
    if (busy.depth++ > 0)
        return;
    busy.isBeatDue = false;
    busy.startBeat();
}

void EndBusyCursor()
{
    if (busy.depth == 0)
        return;
    if (--busy.depth == 0)
        busy.show(false);
}

void BusyCursorTick()
{
    // The count of ticks begins anew at some time.
    if (std::int32_t(TickCount() - busy.nextBeat) < 0)
        return;
    busy.startBeat();
    busy.isBeatDue = true;
    busy.show(busy.depth > 0);
}

bool IsBusyTickDue()
{
    return std::exchange(busy.isBeatDue, false);
}
