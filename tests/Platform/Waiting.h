// Ways to wait on the main loop.
#pragma once

#include "Support/Desktop.h"

#include <functional>
#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

// Runs the main loop until the condition holds; answers whether it did within the time.
inline bool runUntil(std::function<bool()> const& condition, int milliseconds = 3000)
{
    test::desktop();
    bool isLate = false;
    QTimer limit;
    QObject::connect(&limit, &QTimer::timeout, &limit, [&] { isLate = true; });
    limit.start(milliseconds);
    while (!condition() && !isLate)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return condition();
}

inline void runFor(int milliseconds)
{
    runUntil([] { return false; }, milliseconds);
}
