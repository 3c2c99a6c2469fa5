// Cells number themselves: their styles set counters and add to them as the cells follow one another. Nothing
// is counted beforehand; the list's totals tell what a counter is behind any cell.
#pragma once

#include "Cells/CellRecord.h"

#include <string_view>
#include <utility>
#include <vector>

class VXRec;

// While it lives, counters in the text are asked for in the order in which they stand there: each of them
// shows what it is at its place, and all of them together cost one walk through the text.
class CounterWalk
{
public:
    explicit CounterWalk(VXRec const& text);
    ~CounterWalk();
    CounterWalk(CounterWalk const&) = delete;
    CounterWalk& operator=(CounterWalk const&) = delete;

    void comeTo(int position) { place = position; }
    // All that were set or added to up to there.
    std::vector<CounterChange> const& here();
    // Null when nobody walks through that cell's text.
    static CounterWalk* in(cellRecord const& cell);

private:
    VXRec const& text;
    int place = 0, counted = -1; // up to there; -1 before somebody has asked
    std::vector<CounterChange> changes;
    CounterWalk* const around; // through a text with cells in it
};

// At the beginning of a text in which nobody walks, behind any other content; 0 for a counter that nothing
// has set. "Page" is the cell's page.
int CellCounterValue(cellRecord& cell, std::string_view name);
// All that were set or added to up to there. Names are interned.
std::vector<std::pair<char const*, int>> CellCounterValues(cellRecord& cell);
// Before the cell, for a copy of it.
std::vector<CounterChange> CountersBefore(cellRecord& cell);
// That the style sets or adds to.
std::vector<char const*> CountersOfStyle(sCellStyle const* style);
