#include "Application/WindowArrangement.h"

#include "Drawing/Screens.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"

#include <algorithm>

namespace {

constexpr FixCoord points(int count)
{
    return count * FixCoordsPerPoint;
}

int rowsFor(int count, bool isWide)
{
    struct Row
    {
        int leastWindows, rows;
    };
    constexpr Row wide[] = {{36, 6}, {25, 5}, {8, 4}, {3, 3}, {2, 2}, {0, 1}};
    constexpr Row tall[] = {{36, 6}, {25, 5}, {16, 4}, {9, 3}, {4, 2}, {0, 1}};
    for (Row const& row : isWide ? wide : tall)
        if (count >= row.leastWindows)
            return row.rows;
    return 1;
}

std::vector<DesktopWindow*> windowsToArrange()
{
    std::vector<DesktopWindow*> windows = MatchingWindows(NotebookWindows);
    std::erase_if(windows, [](DesktopWindow* window) {
        return window->isMinimized() || !window->hasAttribute(Resizable);
    });
    return windows;
}

void place(NotebookWindow& window, Rect const& place)
{
    constexpr FixCoord leastWidth = points(250), leastHeight = points(70);
    const Rect frame = window.frameBounds(), content = window.globalContentBounds();
    const Point corner = {place.left + content.left - frame.left, place.top + content.top - frame.top};
    window.sizeTo(std::max(place.width() - frame.width() + content.width(), leastWidth),
                  std::max(place.height() - frame.height() + content.height(), leastHeight));
    window.moveTo(corner);
    window.recordPlace({.forceSize = true, .forceMargins = true});
}

template <class Places>
bool arrange(Places placesFor)
{
    const std::vector<DesktopWindow*> windows = windowsToArrange();
    const std::vector<Rect> places = placesFor(int(windows.size()), GetMainScreenBounds());
    for (std::size_t i = 0; i < windows.size(); ++i)
        place(dynamic_cast<NotebookWindow&>(*windows[i]), places[i]);
    return !windows.empty();
}

template <bool isWide>
bool tile(CommandCall&)
{
    return arrange([](int count, Rect const& area) { return TiledPlaces(count, area, isWide); });
}

bool zoom(CommandCall& call)
{
    if (!call.window)
        return false;
    auto* const window = dynamic_cast<NotebookWindow*>(call.window.get());
    if (window && window->leaveFullScreen())
        return true;
    call.window->zoom(!call.window->isInStandardState());
    return true;
}

}

std::vector<Rect> StackedPlaces(int count, Rect const& area)
{
    constexpr FixCoord margin = points(4), step = points(20), mostWidth = points(640),
                       mostHeight = points(750);
    const Rect room = {area.left + margin, area.top + margin, area.right - margin, area.bottom - margin};
    const auto steps = [](FixCoord free) { return std::max(free / step, 0) + 1; };
    const int across = steps(room.width() - mostWidth), down = steps(room.height() - mostHeight);
    std::vector<Rect> places;
    for (int number = count - 1; number >= 0; --number) {
        const FixCoord left = room.left + number % across * step, top = room.top + number % down * step;
        places.push_back(
            {left, top, std::min(room.right, left + mostWidth), std::min(room.bottom, top + mostHeight)});
    }
    return places;
}

std::vector<Rect> TiledPlaces(int count, Rect const& area, bool isWide)
{
    constexpr FixCoord margin = points(5), gap = points(1);
    const int rows = rowsFor(count, isWide);
    const FixCoord width = area.width() - 2 * margin, height = (area.height() - 2 * margin) / rows;
    std::vector<Rect> places;
    for (int row = 0; row < rows; ++row) {
        const bool isLast = row == rows - 1;
        const int columns = isLast ? count - int(places.size()) : count / rows;
        for (int column = 0; column < columns; ++column) {
            const FixCoord left = area.left + margin + column * (width / columns);
            const FixCoord top = area.top + gap + row * height;
            places.push_back({left + gap, top + gap, left + width / columns, top + height});
        }
    }
    return places;
}

void InitWindowCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::StackWindows, [](CommandCall&) { return arrange(StackedPlaces); }},
        {CommandOrOption::TileWindowsWide, tile<true>},
        {CommandOrOption::TileWindowsTall, tile<false>},
        {CommandOrOption::WindowZoom, zoom},
    };
    AddCommandHandlers(Handlers);
}
