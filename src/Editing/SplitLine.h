// A line of boxes with a gap in it, where an edit puts something new: the left part ends at the gap, the
// right part begins there. Boxes in it have no parent.
#pragma once

#include "Boxes/Box.h"

#include <algorithm>
#include <iterator>
#include <vector>

class SplitLine
{
public:
    int leftCount() const { return int(left.size()); }
    int rightCount() const { return int(right.size()); }
    // Counted from the gap.
    Box* leftBox(int index = 0) const { return boxAt(left, index); }
    Box* rightBox(int index = 0) const { return boxAt(right, index); }

    // The left part, in its order.
    std::span<BoxSlot> leftBoxes() { return left; }
    void truncateLeft(int count) { left.resize(std::size_t(count)); }
    // One box takes the place of those from `first` up to `last`.
    void foldLeft(int first, int last, BoxSlot&& box)
    {
        box->parent = nullptr;
        left[std::size_t(first)] = std::move(box);
        left.erase(left.begin() + first + 1, left.begin() + last);
    }

    // At the gap.
    void pushLeft(BoxSlot&& box) { push(left, std::move(box)); }
    void pushRight(BoxSlot&& box) { push(right, std::move(box)); }
    // In their order, moved out of the span.
    void pushLeft(std::span<BoxSlot> boxes)
    {
        for (BoxSlot& box : boxes)
            pushLeft(std::move(box));
    }
    void pushRight(std::span<BoxSlot> boxes)
    {
        for (std::size_t i = boxes.size(); i-- > 0;)
            pushRight(std::move(boxes[i]));
    }
    // At the end of the line.
    void append(std::span<BoxSlot> boxes)
    {
        Part all;
        for (std::size_t i = boxes.size(); i-- > 0;)
            push(all, std::move(boxes[i]));
        std::ranges::move(right, std::back_inserter(all));
        right = std::move(all);
    }
    // Null when the part is empty.
    BoxSlot popLeft() { return pop(left); }
    BoxSlot popRight() { return pop(right); }

    // Moves the gap.
    void moveToRight() { pushRight(popLeft()); }
    void moveToLeft() { pushLeft(popRight()); }
    // To the start of the line; there must be nothing on the right.
    void moveAllToRight()
    {
        left.swap(right);
        std::ranges::reverse(right);
    }

    void swapRight(SplitLine& other) { right.swap(other.right); }

private:
    using Part = std::vector<BoxSlot>;

    static Box* boxAt(Part const& part, int index)
    {
        return index >= 0 && index < int(part.size()) ? part[part.size() - 1 - std::size_t(index)].get()
                                                      : nullptr;
    }
    static void push(Part& part, BoxSlot&& box)
    {
        if (!box)
            return;
        box->parent = nullptr;
        part.push_back(std::move(box));
    }
    static BoxSlot pop(Part& part)
    {
        if (part.empty())
            return nullptr;
        BoxSlot box = std::move(part.back());
        part.pop_back();
        return box;
    }

    Part left, right; // each with its box at the gap last
};
