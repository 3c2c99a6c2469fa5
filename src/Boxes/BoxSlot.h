// The place of a box in its owner. What may put another box in its place gets the slot and leaves there what
// stands from now on.
#pragma once

#include "Foundation/FEObject.h"

#include <array>
#include <memory>

class Box;

// Takes a whole tree down without recursion, however deep it is.
struct DestroyBoxTree
{
    DestroyBoxTree() = default;
    template <class Derived>
    DestroyBoxTree(std::default_delete<Derived>)
    {}
    void operator()(Box* box) const;
};

using BoxSlot = std::unique_ptr<Box, DestroyBoxTree>;

// A slot for a root that somebody else owns, for calls that want one. The same box stands there afterwards.
class BorrowedRoot
{
public:
    explicit BorrowedRoot(Box* root) : borrowed(root) {}
    ~BorrowedRoot() { (void)borrowed.release(); }
    BorrowedRoot(BorrowedRoot const&) = delete;
    BorrowedRoot& operator=(BorrowedRoot const&) = delete;

    BoxSlot& slot() { return borrowed; }

private:
    BoxSlot borrowed;
};

// The slots of a box with a fixed number of children. Those of a copy are empty: Box::clone fills them.
template <std::size_t Count>
class BoxSlots : public std::array<BoxSlot, Count>
{
public:
    BoxSlots() = default;
    BoxSlots(BoxSlots const&) : std::array<BoxSlot, Count>() {}
    BoxSlots& operator=(BoxSlots const&) = delete;
};
