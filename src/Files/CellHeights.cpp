#include "Files/CellHeights.h"

#include "Expressions/NotebookOutline.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"

#include <algorithm>

namespace {

class CellCollector final : public OutlineActions
{
public:
    struct Cell
    {
        long start, length;
        int height;
    };

    void makeCell(OutlineCell const& cell, SYLink*, int) override
    {
        cells.push_back({cell.position.characters, cell.length.characters, cell.height});
    }
    void closeGroup(int, std::string_view, SYLink*, int) override {}

    std::vector<Cell> cells;
};

// Room for a hundred thousand lines, and for sums of such cells.
constexpr int GreatestHeight = 2'000'000;

}

CellHeights::CellHeights(std::string_view text, FileOutlineCache const& cache)
{
    const std::string_view outline = text.substr(std::size_t(cache.positions.outline.characters));
    ByteArray data(outline.substr(0, outline.find("\n*)")));
    const TextStreamHandle stream(OpenTextStreamOnData(&data, "r"));
    CellCollector collector;
    if (ParseNotebookOutline(stream.get(), nullptr, nullptr, nullptr, collector) != ParserStatus::Read)
        return;
    cells.reserve(collector.cells.size());
    for (CellCollector::Cell const& cell : collector.cells)
        cells.push_back({{std::size_t(cell.start + cache.shift), std::size_t(cell.length)},
                         std::clamp(cell.height, 0, GreatestHeight) * FixCoordsPerPoint});
}

std::optional<FixCoord> CellHeights::next(ScannedRange cell)
{
    if (at < cells.size() && cells[at].range.start == cell.start && cells[at].range.length == cell.length)
        return cells[at++].height;
    return std::nullopt;
}
