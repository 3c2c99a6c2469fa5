#include "Platform/MenuRefresh.h"

#include "Platform/EventLoop.h"

#include <utility>

static MenuRefresh due = MenuRefresh::None;

void InvalidateMenus(MenuRefresh what)
{
    if (due == MenuRefresh::None)
        RequestIdlePass();
    due = due | what;
}

MenuRefresh TakeMenuRefresh()
{
    return std::exchange(due, MenuRefresh::None);
}
