// The roots of the program's classes.
#pragma once

#include "Foundation/Memory.h"

#include <concepts>
#include <cstddef>
#include <new>
#include <utility>

// An object of the program's own memory.
class PooledObject
{
public:
    virtual ~PooledObject() = default;

    static void* operator new(std::size_t size) { return AllocateBlock(size); }
    static void operator delete(void* object, std::size_t size) { ReleaseBlock(object, size); }

    // Blocks of that memory are aligned to 8 bytes; what needs more comes from the C library.
    static void* operator new(std::size_t size, std::align_val_t alignment)
    {
        return ::operator new(size, alignment);
    }
    static void operator delete(void* object, std::size_t size, std::align_val_t alignment)
    {
        ::operator delete(object, size, alignment);
    }
};

// An object that may be made, passed on and destroyed on any thread: it comes from the C library.
class AnyThreadObject
{
public:
    virtual ~AnyThreadObject() = default;
};

// An object with several holders, all on the main thread, which goes when the last of them lets go. A new one
// has one reference, its maker's. CountedRef is the handle for one reference.
class CountedObject : public PooledObject
{
public:
    CountedObject() = default;
    // A copy is an object of its own, with holders of its own.
    CountedObject(CountedObject const&) : PooledObject() {}
    CountedObject& operator=(CountedObject const&) { return *this; }

    void retain() const { ++refCount; }
    void release() const
    {
        if (--refCount == 0)
            delete this;
    }
    int getRefCount() const { return refCount; }

private:
    mutable int refCount = 1;
};

// Holds one reference to an object that has `retain` and `release`, or null.
template <class T>
class CountedRef
{
public:
    constexpr CountedRef() = default;
    constexpr CountedRef(std::nullptr_t) {}
    // Takes a reference of its own. For a reference that the caller gives away, see adopt.
    explicit CountedRef(T* object) : object(object)
    {
        if (object)
            object->retain();
    }
    CountedRef(CountedRef const& other) : CountedRef(other.object) {}
    CountedRef(CountedRef&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived>
    requires std::convertible_to<Derived*, T*> CountedRef(CountedRef<Derived> other) : object(other.detach())
    {}
    ~CountedRef()
    {
        if (object)
            object->release();
    }
    CountedRef& operator=(CountedRef other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }

    // Takes over the reference that the caller holds, as that of a new object.
    static CountedRef adopt(T* object)
    {
        CountedRef handle;
        handle.object = object;
        return handle;
    }
    template <class... Arguments>
    static CountedRef make(Arguments&&... arguments)
    {
        return adopt(new T(std::forward<Arguments>(arguments)...));
    }

    // Leaves the reference to the caller.
    [[nodiscard]] T* detach() { return std::exchange(object, nullptr); }

    T* get() const { return object; }
    T& operator*() const { return *object; }
    T* operator->() const { return object; }
    explicit operator bool() const { return object != nullptr; }

    friend bool operator==(CountedRef const& a, CountedRef const& b) { return a.object == b.object; }
    friend bool operator==(CountedRef const& a, T const* b) { return a.object == b; }

private:
    T* object = nullptr;
};
