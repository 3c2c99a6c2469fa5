// The place of a box in its owner. What may put another box in its place gets the slot and leaves there what
// stands from now on.
#pragma once

#include "Foundation/CountedObject.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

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

// The slots of a box with any number of children, in the program's own memory.
class BoxSlotArray
{
public:
    BoxSlotArray() = default;
    // Moves the boxes in.
    explicit BoxSlotArray(std::span<BoxSlot> boxes) : BoxSlotArray(std::uint32_t(boxes.size()))
    {
        std::uninitialized_move_n(boxes.begin(), count, slots);
    }
    static BoxSlotArray empty(std::uint32_t count)
    {
        BoxSlotArray array(count);
        std::uninitialized_value_construct_n(array.slots, count);
        return array;
    }
    BoxSlotArray(BoxSlotArray&& other) noexcept
        : slots(std::exchange(other.slots, nullptr)), count(std::exchange(other.count, 0u))
    {}
    BoxSlotArray& operator=(BoxSlotArray other) noexcept
    {
        std::swap(slots, other.slots);
        std::swap(count, other.count);
        return *this;
    }
    ~BoxSlotArray()
    {
        if (!slots)
            return;
        std::destroy_n(slots, count);
        ReleaseBlock(slots, count * sizeof(BoxSlot));
    }

    std::span<BoxSlot> all() const { return {slots, count}; }

private:
    explicit BoxSlotArray(std::uint32_t count)
        : slots(count ? static_cast<BoxSlot*>(AllocateBlock(count * sizeof(BoxSlot))) : nullptr), count(count)
    {}

    BoxSlot* slots = nullptr;
    std::uint32_t count = 0;
};
