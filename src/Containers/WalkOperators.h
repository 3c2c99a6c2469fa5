// The operators of an iterator that steps from one place to the next. Self has operator* and, for this base,
// moveForward () and moveBackward ().
#pragma once

#include <cstddef>
#include <iterator>
#include <type_traits>

template <class Self, class Value>
class WalkOperators
{
public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = std::remove_const_t<Value>;
    using difference_type = std::ptrdiff_t;
    using pointer = Value*;
    using reference = Value&;

    Value* operator->() const { return &*static_cast<Self const&>(*this); }
    Self& operator++()
    {
        self().moveForward();
        return self();
    }
    Self& operator--()
    {
        self().moveBackward();
        return self();
    }
    Self operator++(int)
    {
        const Self before = self();
        self().moveForward();
        return before;
    }
    Self operator--(int)
    {
        const Self before = self();
        self().moveBackward();
        return before;
    }

private:
    Self& self() { return static_cast<Self&>(*this); }
};
