// Owns a file descriptor.
#pragma once

#include <unistd.h>
#include <utility>

class Descriptor
{
public:
    Descriptor() = default;
    explicit Descriptor(int owned) : number(owned) {}
    Descriptor(Descriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() { close(); }

    int get() const { return number; }
    explicit operator bool() const { return number >= 0; }
    // False when the system could not keep what was written.
    bool close() { return number < 0 || ::close(std::exchange(number, -1)) == 0; }
    // Leaves the descriptor to the caller.
    int detach() { return std::exchange(number, -1); }

private:
    int number = -1;
};
