// The names among the values of PageWidth.
#pragma once

enum class PageWidthKeyword
{
    Infinity = -10000,
    PaperWidth,
    WindowWidth,
    Automatic
};
