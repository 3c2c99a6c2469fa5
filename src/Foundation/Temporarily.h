// A variable that has another value for a while, and gets its own back also when an exception ends that:
//
//     const Temporarily drawing(isDrawing, true);
//     draw();
#pragma once

#include <type_traits>
#include <utility>

template <class T, class Owner = std::true_type>
class [[nodiscard]] Temporarily
{
public:
    // The variable may go before this ends when `owner` is false from then on.
    Temporarily(T& target, std::type_identity_t<T> value, Owner owner = {})
        : variable(target), before(std::exchange(target, std::move(value))), owner(std::move(owner))
    {}
    // Keeps its value, and what is done to it meanwhile is undone.
    explicit Temporarily(T& target) : Temporarily(target, target) {}
    ~Temporarily()
    {
        if (owner)
            variable = std::move(before);
    }
    Temporarily(Temporarily const&) = delete;
    Temporarily& operator=(Temporarily const&) = delete;

private:
    T& variable;
    T before;
    [[no_unique_address]] Owner const owner;
};
