// A box by the way to it from the root of its tree, for who comes back when other boxes may stand there.
#pragma once

#include "Boxes/Box.h"

#include <algorithm>
#include <vector>

class BoxPlace
{
public:
    explicit BoxPlace(Box const& box) : type(box.typeNumber())
    {
        for (Box const* inner = &box; inner->parent; inner = inner->parent)
            numbers.push_back(inner->parent->childIndex(inner));
        std::ranges::reverse(numbers);
    }

    // Null when no box of that type stands there.
    Box* findIn(Box& root) const
    {
        Box* box = &root;
        for (const int number : numbers)
            if (box = box ? box->child(number) : nullptr; !box)
                return nullptr;
        return box->is(type) ? box : nullptr;
    }

    friend bool operator==(BoxPlace const&, BoxPlace const&) = default;

private:
    BoxTypeNumber type;
    std::vector<int> numbers;
};
