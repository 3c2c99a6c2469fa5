// What a container does with an element when it takes it, drops it, compares it, sorts it, hashes it.
//
// The policy is a container's last argument, and DefaultPolicy unless said otherwise. An element type that
// differs from the rule says so beside its own declaration:
//
//     template <>
//     struct DefaultPolicy<OptionRule> : ElementDefaults<OptionRule>
//     {
//         static bool equal(OptionRule const& a, OptionRule const& b);
//     };
//
// So only ownership is ever written out: Array<Kernel*, OwningPolicy<Kernel*>>.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Hash.h"

#include <concepts>
#include <functional>
#include <memory>
#include <tuple>
#include <type_traits>

template <class T>
struct DefaultPolicy;

// The neutral policy, to derive others from.
template <class T>
struct ElementDefaults
{
    // The type in which ownership passes between caller and container.
    using Owned = T;
    // Whether `store` or `release` does something. Owned elements are handed out read-only.
    static constexpr bool owns = false;
    // Whether an element may stand in several places. One that may not is only given away, as Owned.
    static constexpr bool shares = true;

    // What the container keeps of an element given to it.
    static T store(T const& element) { return element; }
    // The element leaves. It must not change the container meanwhile.
    static void release(T&) {}
    // Ownership comes in and goes out without `store` and `release`.
    static T take(T element) { return element; }
    static T give(T& element) { return std::move(element); }

    static bool equal(T const& a, T const& b) requires requires { a == b; }
    {
        return a == b;
    }
    // Order, where arrays are sorted: below, at or above 0.
    static int compare(T const& a, T const& b) requires requires { a < b; }
    {
        return a < b ? -1 : b < a ? 1 : 0;
    }
    // Equal elements hash alike. Texts hash by their characters, pairs and tuples by their parts, records
    // without a hash of their own by their bytes.
    static std::uint32_t hash(T const& element)
    {
        if constexpr (std::is_floating_point_v<T>)
            return element == 0 ? 0 : HashBytes(&element, sizeof element);
        else if constexpr (std::is_pointer_v<T>)
            return HashAddress(element);
        else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
            return HashWord(std::uint64_t(element));
        else if constexpr (requires {
                               requires std::integral<std::remove_cvref_t<decltype(*element.data())>>;
                           })
            return HashBytes(element.data(), element.size() * sizeof *element.data());
        else if constexpr (requires { std::tuple_size<T>::value; })
            return std::apply([](auto const&... parts) { return hashOfParts(parts...); }, element);
        else if constexpr (requires { std::hash<T>()(element); })
            return HashWord(std::hash<T>()(element));
        else {
            static_assert(std::has_unique_object_representations_v<T>,
                          "bytes that mean nothing would be hashed");
            return HashBytes(&element, sizeof element);
        }
    }

private:
    template <class... Parts>
    static std::uint32_t hashOfParts(Parts const&... parts)
    {
        std::uint64_t hash = 0;
        ((hash = MixHash(hash, DefaultPolicy<Parts>::hash(parts))), ...);
        return std::uint32_t(hash >> 32);
    }
};

template <class T>
struct DefaultPolicy : ElementDefaults<T>
{};

// Texts that someone else keeps.
template <>
struct DefaultPolicy<char const*> : ElementDefaults<char const*>
{
    static bool equal(char const* a, char const* b) { return std::strcmp(a, b) == 0; }
    static int compare(char const* a, char const* b) { return std::strcmp(a, b); }
    static std::uint32_t hash(char const* text) { return HashBytes(text, std::strlen(text)); }
};

// Plain records, compared by their bytes: without padding, or zeroed before they are filled.
template <class T>
struct BytewisePolicy : ElementDefaults<T>
{
    static_assert(std::is_trivially_copyable_v<T>);

    static bool equal(T const& a, T const& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
    static std::uint32_t hash(T const& element) { return HashBytes(&element, sizeof element); }
};

// Objects that the container owns. They come in and go out as std::unique_ptr.
template <class Pointer>
struct OwningPolicy : ElementDefaults<Pointer>
{
    using Owned = std::unique_ptr<std::remove_pointer_t<Pointer>>;
    static constexpr bool owns = true;
    static constexpr bool shares = false;

    static void release(Pointer& object) { delete object; }
    static Pointer take(Owned object) { return object.release(); }
    static Owned give(Pointer& object) { return Owned(object); }
};

// The handle for one reference to a T: CountedRef, unless the type has one of its own.
template <class T>
struct ReferenceHandle
{
    using Type = CountedRef<T>;
};

// Objects that the container holds one reference to.
template <class Pointer>
struct CountingPolicy : ElementDefaults<Pointer>
{
    using Owned = typename ReferenceHandle<std::remove_pointer_t<Pointer>>::Type;
    static constexpr bool owns = true;

    static Pointer store(Pointer const& object)
    {
        if (object)
            object->retain();
        return object;
    }
    static void release(Pointer& object)
    {
        if (object)
            object->release();
    }
    static Pointer take(Owned handle) { return handle.detach(); }
    static Owned give(Pointer& object) { return Owned::adopt(object); }
};

// The same policy for a container that shows its elements and lets nobody write them.
template <class Policy>
struct ReadOnlyPolicy : Policy
{
    static constexpr bool owns = true;
};

template <class Policy, class T>
concept ElementPolicy = requires(T& element, typename Policy::Owned owned)
{
    {
        Policy::owns&& Policy::shares
        } -> std::convertible_to<bool>;
    {
        Policy::store(element)
        } -> std::convertible_to<T>;
    {
        Policy::take(std::move(owned))
        } -> std::convertible_to<T>;
    {
        Policy::give(element)
        } -> std::convertible_to<typename Policy::Owned>;
    Policy::release(element);
};

template <class Policy, class T>
concept EqualityPolicy = requires(T const& element)
{
    Policy::equal(element, element);
};

// What callers hand to `add` and its like.
template <class T, class Policy>
using GivenElement = std::conditional_t<Policy::shares, T, typename Policy::Owned>;

// What the container keeps of it.
template <class T, class Policy>
T StoreElement(GivenElement<T, Policy>& given)
{
    if constexpr (!Policy::shares)
        return Policy::take(std::move(given));
    else if constexpr (Policy::owns)
        return Policy::store(given);
    else
        return std::move(given);
}
