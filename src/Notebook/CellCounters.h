// Cells number themselves: their styles set counters and add to them as the cells follow one another. Nothing
// is counted beforehand; the list's totals tell what a counter is behind any cell.
#pragma once

#include "Cells/Cell.h"

#include <string_view>
#include <utility>
#include <vector>

class StyledText;

// While it lives, counters in the text are asked for in the order in which they stand there: each of them
// shows what it is at its place, and all of them together cost one walk through the text.
class CounterWalk
{
public:
    explicit CounterWalk(StyledText const& text);
    ~CounterWalk();
    CounterWalk(CounterWalk const&) = delete;
    CounterWalk& operator=(CounterWalk const&) = delete;

    void comeTo(int position) { place = position; }
    // All that were set or added to up to there.
    std::vector<CounterChange> const& here();
    // Null when nobody walks through that cell's text.
    static CounterWalk* in(Cell const& cell);

private:
    StyledText const& text;
    int place = 0, counted = -1; // up to there; -1 before somebody has asked
    std::vector<CounterChange> changes;
    CounterWalk* const around; // through a text with cells in it
};

// At the beginning of a text in which nobody walks, behind any other content; 0 for a counter that nothing
// has set. "Page" is the cell's page.
int CellCounterValue(Cell& cell, std::string_view name);
// All that were set or added to up to there. Names are interned.
std::vector<std::pair<char const*, int>> CellCounterValues(Cell& cell);
// Before the cell, for a copy of it.
std::vector<CounterChange> CountersBefore(Cell& cell);
// Those that the style sets or adds to.
std::vector<char const*> CountersOfStyle(CellStyle const* style);
