// How high the cells of a file were when it was saved: they count so until they are laid out, and a notebook
// opens with its scroll bar right.
#pragma once

#include "Files/FileOutlineCache.h"
#include "Files/NotebookScanner.h"
#include "Foundation/Geometry.h"

#include <optional>
#include <string_view>
#include <vector>

class CellHeights
{
public:
    CellHeights() = default;
    CellHeights(std::string_view text, FileOutlineCache const& cache);

    // In the order of the file. None when the outline knows another cell there: the text is right, whoever
    // has changed it.
    std::optional<FixCoord> next(ScannedRange cell);

private:
    struct Entry
    {
        ScannedRange range;
        FixCoord height;
    };
    std::vector<Entry> cells;
    std::size_t at = 0;
};
