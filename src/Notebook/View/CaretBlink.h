// The caret comes and goes at the desktop's pace, and stays for a while after each change.
#pragma once

#include "Foundation/System/MainLoop.h"

#include <functional>
#include <memory>

class CaretBlink
{
public:
    // Called whenever the caret appears or vanishes.
    explicit CaretBlink(std::function<void(bool isShown)> changed);

    void restart();
    void stop(); // the caret stays away

private:
    void show(bool isShown);

    std::function<void(bool isShown)> const changed;
    std::unique_ptr<MainLoop::Timer> timer;
    bool isShown = true;
};
