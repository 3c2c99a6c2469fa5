// Menus are brought up to date in the idle pass and when they open. Whoever changes what they show says so;
// that costs nothing while typing.
#pragma once

enum class MenuRefresh : unsigned
{
    None = 0,
    Checks = 1,
    Enabling = 2,
    Windows = 4, // a window opened, closed, or has another title
    All = 7
};
constexpr MenuRefresh operator|(MenuRefresh a, MenuRefresh b)
{
    return MenuRefresh(unsigned(a) | unsigned(b));
}
constexpr bool operator&(MenuRefresh a, MenuRefresh b)
{
    return (unsigned(a) & unsigned(b)) != 0;
}

void InvalidateMenus(MenuRefresh what = MenuRefresh::All);
// For whoever brings the menus up to date: what is due, which then counts as done.
MenuRefresh TakeMenuRefresh();
