#include "Foundation/System/MainLoop.h"

#include <atomic>

namespace {

std::atomic<MainLoop*> mainLoop = nullptr;

}

void SetMainLoop(MainLoop* loop)
{
    mainLoop = loop;
}

MainLoop* GetMainLoop()
{
    return mainLoop;
}
