// Objects that end at a moment of their own, however many still hold them, and handles that notice.
//
//     void ShowCell(LiveRef<Cell> cell)
//     {
//         AskTheUser();
//         if (!cell)
//             return;
//
// A handle keeps the memory, so a reference taken before stays harmless too.
#pragma once

#include "Foundation/CountedObject.h"

#include <compare>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <utility>

// On the main thread. Made by LiveOwner::make.
class LiveObject : public PooledObject
{
public:
    LiveObject() = default;
    // A copy is an object of its own.
    LiveObject(LiveObject const&) : PooledObject() {}
    LiveObject& operator=(LiveObject const&) { return *this; }

    // Ends the object: every handle reads as null from now on. It is deleted with its owner and last handle.
    void dispose()
    {
        if (!std::exchange(disposed, true))
            letGo();
    }
    bool isDisposed() const { return disposed; }

protected:
    // Called once, when the object ends: gives up what need not wait for the last handle.
    virtual void letGo() {}

private:
    template <class>
    friend class LiveRef;
    template <class>
    friend class LiveOwner;

    void retain() const { ++holders; }
    void release() const
    {
        if (--holders == 0)
            delete this;
    }

    mutable std::uint32_t holders = 1; // the owner, and each handle
    bool disposed = false;
};

// A handle that reads as null once the object was disposed of. Handles compare, sort and hash by their
// object, also after its end, so they keep their places in containers.
template <class T>
class LiveRef
{
public:
    constexpr LiveRef() = default;
    constexpr LiveRef(std::nullptr_t) {}
    LiveRef(T& object) : LiveRef(&object) {}
    LiveRef(T* object) : object(object)
    {
        if (object)
            object->LiveObject::retain();
    }
    LiveRef(LiveRef const& other) : LiveRef(other.object) {}
    LiveRef(LiveRef&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived>
    requires std::convertible_to<Derived*, T*> LiveRef(LiveRef<Derived> const& other) : LiveRef(other.object)
    {}
    ~LiveRef()
    {
        if (object)
            object->LiveObject::release();
    }
    LiveRef& operator=(LiveRef other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }

    T* get() const { return object && !object->LiveObject::isDisposed() ? object : nullptr; }
    T& operator*() const { return *get(); }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

    friend bool operator==(LiveRef const& a, LiveRef const& b) { return a.object == b.object; }
    friend bool operator==(LiveRef const& a, std::nullptr_t) { return !a; }
    friend auto operator<=>(LiveRef const& a, LiveRef const& b)
    {
        return std::compare_three_way()(a.object, b.object);
    }

private:
    template <class>
    friend class LiveRef;
    friend std::hash<LiveRef>;

    T* object = nullptr;
};

template <class T>
struct std::hash<LiveRef<T>>
{
    std::size_t operator()(LiveRef<T> const& handle) const { return std::hash<T*>()(handle.object); }
};

// The one owner of a live object, which ends with it.
template <class T>
class LiveOwner
{
public:
    constexpr LiveOwner() = default;
    constexpr LiveOwner(std::nullptr_t) {}
    LiveOwner(LiveOwner&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived>
    requires std::convertible_to<Derived*, T*> LiveOwner(LiveOwner<Derived>&& other)
    noexcept : object(std::exchange(other.object, nullptr)) {}
    ~LiveOwner()
    {
        if (!object)
            return;
        object->LiveObject::dispose();
        object->LiveObject::release();
    }
    LiveOwner& operator=(LiveOwner other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }

    template <class... Arguments>
    static LiveOwner make(Arguments&&... arguments)
    {
        LiveOwner owner;
        owner.object = new T(std::forward<Arguments>(arguments)...);
        return owner;
    }

    // The object itself, also after it was disposed of.
    T* get() const { return object; }
    T& operator*() const { return *object; }
    T* operator->() const { return object; }
    explicit operator bool() const { return object != nullptr; }

private:
    template <class>
    friend class LiveOwner;

    T* object = nullptr;
};
