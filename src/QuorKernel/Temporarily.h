#pragma once

#include <utility>

// Sets a value for as long as this lives.
template <class T>
class Temporarily
{
public:
    Temporarily(T& target, T value) : variable(target), before(std::exchange(target, std::move(value))) {}
    ~Temporarily() { variable = std::move(before); }
    Temporarily(Temporarily const&) = delete;
    Temporarily& operator=(Temporarily const&) = delete;

private:
    T& variable;
    T before;
};
