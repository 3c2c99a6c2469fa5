// Copies of the pass-through boxes around an edited box, outermost first. Edits take wrappers off, work
// on what is in them and put such copies around the result; a selection keeps them to know the style of what
// is typed there.
#pragma once

#include "Boxes/Box.h"

#include <vector>

class PassThroughStack
{
public:
    PassThroughStack() = default;
    PassThroughStack(PassThroughStack const& other) { copyFrom(other); }
    PassThroughStack(PassThroughStack&&) = default;
    PassThroughStack& operator=(PassThroughStack const& other)
    {
        copyFrom(other);
        return *this;
    }
    PassThroughStack& operator=(PassThroughStack&&) = default;

    void clear() { wrappers.clear(); }
    bool isEmpty() const { return wrappers.empty(); }
    void copyFrom(PassThroughStack const& other);
    // The box and what it wraps, as far down as there are wrappers.
    void setFromBox(Box const* box);
    // Ignores everything that is no pass-through box.
    void push(Box const* box);

    // Copies of all of them around the box.
    void rewrap(BoxSlot& slot) const;
    Box const* innermostStyleBox() const;
    void markStylesInUse() const;

private:
    // Style boxes go outward and join, and of adjustments in a row the inner one stays.
    void normalize();
    bool joinStyleBoxes(std::size_t outer);

    std::vector<BoxSlot> wrappers;
};
