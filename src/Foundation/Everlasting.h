// Objects that outlive every static one.
#pragma once

#include <cstddef>
#include <memory>

// The one object of its type that is there from its first use until the process has ended: what goes last may
// still need it.
template <class T>
T& Everlasting()
{
    alignas(T) static std::byte room[sizeof(T)];
    static T* const object = std::construct_at(reinterpret_cast<T*>(room));
    return *object;
}
