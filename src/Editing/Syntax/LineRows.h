// Rows on a line that is being parsed, and the tokens that they are made of.
#pragma once

#include "Editing/SplitLine.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <vector>

// A row that ends a statement within it.
bool HoldsLineBreak(Box const& box);
// A comment that nobody has closed.
bool IsOpenComment(Box const& box);
// The first token in it is "("; not for strings.
bool BeginsWithParenthesis(Box const* box);

// The first box of the right part becomes its children when it is a row, and so does the first of these. What
// is wrapped around the row goes around each of them.
void OpenFirstRow(SplitLine& line);
// The same for the box at that distance from the gap.
void OpenRowAt(SplitLine& line, int distance);

// The boxes side by side, as one that nobody has parsed yet.
BoxSlot MakeUnparsedRow(std::span<BoxSlot> boxes);

// The box, or the parts of it where the test says that it is to be opened, in their order.
template <class Test>
void AppendOpened(BoxSlot box, std::vector<BoxSlot>& parts, Test isToBeOpened)
{
    std::vector<BoxSlot> waiting;
    waiting.push_back(std::move(box));
    while (!waiting.empty()) {
        BoxSlot next = std::move(waiting.back());
        waiting.pop_back();
        if (isToBeOpened(*next))
            std::ranges::move(next->children() | std::views::reverse, std::back_inserter(waiting));
        else
            parts.push_back(std::move(next));
    }
}
