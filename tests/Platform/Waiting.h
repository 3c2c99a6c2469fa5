// Ways to wait on the main loop.
#pragma once

#include "Support/Desktop.h"
#include "Support/Patience.h"

#include <functional>
#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

// Runs the main loop until the condition holds; answers whether it did within the time.
inline bool runUntil(std::function<bool()> const& condition, std::chrono::milliseconds time = test::Patience)
{
    bool isLate = false;
    QTimer limit;
    limit.setTimerType(Qt::PreciseTimer); // others may be early
    QObject::connect(&limit, &QTimer::timeout, &limit, [&] { isLate = true; });
    limit.start(time);
    while (!condition() && !isLate)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return condition();
}

// Whatever is due in that time has happened, also when the machine had no time for it.
inline void runFor(int milliseconds)
{
    constexpr int turns = 10; // of what brings more
    runUntil([] { return false; }, std::chrono::milliseconds(milliseconds));
    for (int turn = 0; turn < turns; ++turn)
        QCoreApplication::processEvents();
}
