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
            if (!inner->parent->is(BoxTypeNumber::LineWrapBox))
                numbers.push_back(inner->parent->childIndex(inner));
        std::ranges::reverse(numbers);
    }

    // Null when no box of that type stands there.
    Box* findIn(Box& root) const
    {
        Box* box = withoutLines(&root);
        for (const int number : numbers)
            if (box = box ? withoutLines(box->child(number)) : nullptr; !box)
                return nullptr;
        return box->is(type) ? box : nullptr;
    }

    friend bool operator==(BoxPlace const&, BoxPlace const&) = default;

private:
    // Those come and go with the width of what is in them.
    static Box* withoutLines(Box* box)
    {
        while (box && box->is(BoxTypeNumber::LineWrapBox))
            box = box->child(0);
        return box;
    }

    BoxTypeNumber type;
    std::vector<int> numbers;
};
