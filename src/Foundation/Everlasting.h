// Objects that outlive every static one.
#pragma once

#include <cstddef>
#include <memory>
#include <utility>

// Holds an object that is there from here until the process has ended: what goes last may still need it.
//     static Everlasting<NameTable> only;
//     return *only;
template <class T>
class Everlasting
{
public:
    template <class... Arguments>
    explicit Everlasting(Arguments&&... arguments)
        : object(std::construct_at(reinterpret_cast<T*>(room), std::forward<Arguments>(arguments)...))
    {}
    Everlasting(Everlasting const&) = delete;
    Everlasting& operator=(Everlasting const&) = delete;

    T& operator*() { return *object; }
    T* operator->() { return object; }

private:
    alignas(T) std::byte room[sizeof(T)];
    T* const object;
};
