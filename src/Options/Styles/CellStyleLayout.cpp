// Where the options stand in styles, worked out when the program is compiled.
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

namespace {

static_assert(CellStyleCommandCount <= CellStyleLayout::largestCount);

consteval CellStyleLayout layOut()
{
    CellStyleLayout layout = {};
    for (int& offset : layout.recordOffsets)
        offset = sizeof(StyleGroup);
    for (int option = 1; option < CellStyleCommandCount; ++option) {
        StyleOption const& row = StyleOptions[option];
        if (row.command == NMenuCommand::None)
            continue;
        layout.places[std::size_t(option)] = {row.command, row.level, row.valueClass,
                                              std::uint16_t(layout.counts[row.level]++), 0};
    }
    // Large values first, so that none needs padding in front of it.
    for (const bool isWide : {true, false}) {
        for (const int alignment : {8, 4, 1}) {
            for (CellStylePlace& place : layout.places) {
                const int size = SizeOfOptionClass(place.valueClass);
                const int own = size % 8 == 0 ? 8 : size % 4 == 0 ? 4 : 1;
                if (size == 0 || own != alignment || (size > 8) != isWide)
                    continue;
                int& end = layout.recordOffsets[place.group];
                end = (end + alignment - 1) / alignment * alignment;
                place.offset = std::uint16_t(end);
                end += size;
            }
        }
    }
    for (int& offset : layout.recordOffsets)
        offset = (offset + 7) / 8 * 8;
    return layout;
}

}

constinit CellStyleLayout const StyleLayout = layOut();
