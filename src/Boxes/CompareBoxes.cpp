#include "Boxes/CompareBoxes.h"

#include "Boxes/BoxTree.h"
#include "Expressions/LexicalClass.h"

#include <algorithm>

bool AreSameBoxes(Box const& a, Box const& b)
{
    const std::span<BoxSlot const> ours = a.children(), others = b.children();
    if (a.typeNumber() != b.typeNumber() || a.optionValues() != b.optionValues() ||
        a.ownOptions() != b.ownOptions() || ours.size() != others.size() ||
        a.writtenArguments() != b.writtenArguments())
        return false;
    // Numbers with other digits may show the same.
    if (ours.empty() || a.is(BoxTypeNumber::NumberBox))
        return a.equal(b, {}) && a.getLexicalClass()->implicit == b.getLexicalClass()->implicit;
    return std::ranges::equal(ours, others, [](BoxSlot const& x, BoxSlot const& y) {
        return x && y ? AreSameBoxes(*x, *y) : x == y;
    });
}
