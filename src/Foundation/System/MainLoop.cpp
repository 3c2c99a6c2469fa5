#include "Foundation/System/MainLoop.h"

#include "Foundation/System/Signals.h"

#include <atomic>

namespace {

std::atomic<MainLoop*> mainLoop = nullptr;

}

void SetMainLoop(MainLoop* loop)
{
    mainLoop = loop;
    DispatchSignalsOn(loop);
}

MainLoop* GetMainLoop()
{
    return mainLoop;
}
