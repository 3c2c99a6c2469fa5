// Remembers a function's results by its arguments.
//
//     static CachedPairMap<Font*, int, Font*> sized(MakeFontOfSize);
//     return sized.lookup(font, size);
//
// Arguments are remembered by their bits: pointers, numbers, enumerations, flags and plain records. What a
// pointer points to must stay what it is while the map remembers it. Results are not owned.
#pragma once

#include "Containers/Map.h"

#include <array>
#include <tuple>

// Empties every map of this kind.
void EmptyCachedMaps();

// What a map keeps beside a result so that an argument stays alive: nothing, unless the argument's type has a
// specialisation that holds a reference.
template <class Argument>
struct CachedArgumentHold
{
    CachedArgumentHold() = default;
    explicit CachedArgumentHold(Argument const&) {}
};

class CachedMapBase
{
public:
    virtual void removeAll() = 0;

protected:
    CachedMapBase();
    ~CachedMapBase();
    CachedMapBase(CachedMapBase const&) = delete;
    CachedMapBase& operator=(CachedMapBase const&) = delete;

private:
    friend void EmptyCachedMaps();

    CachedMapBase* next;
};

template <class Result, class First, class... Others>
class CachedResults final : public CachedMapBase
{
public:
    using Compute = Result (*)(First, Others...);
    using MayCache = bool (*)(First);

    // `mayCache` tells by the first argument whether results may be remembered at all.
    explicit CachedResults(Compute compute, MayCache mayCache = nullptr)
        : compute(compute), mayCache(mayCache)
    {}

    // A result that is null or 0 is computed anew each time. Computing may look up and even empty this map.
    Result lookup(First first, Others... others)
    {
        if (mayCache && !mayCache(first))
            return compute(first, others...);
        const Key key = keyOf(first, others...);
        if (auto const* const known = results.findNode(key))
            return known->value.result;
        const Result result = compute(first, others...);
        if (result != Result())
            results.putOrReplace(key,
                                 Remembered{result, {HoldOf(first), CachedArgumentHold<Others>(others)...}});
        return result;
    }
    void removeAll() override { results.removeAll(); }

private:
    using HoldOf = CachedArgumentHold<First>;
    template <class T>
    static constexpr std::size_t wordsFor = (sizeof(T) + 7) / 8;
    using Key = std::array<std::uint64_t, (wordsFor<First> + ... + wordsFor<Others>)>;

    struct Remembered
    {
        Result result{};
        [[no_unique_address]] std::tuple<HoldOf, CachedArgumentHold<Others>...> holds;
    };

    // Word by word, which takes no call.
    struct KeyPolicy : ElementDefaults<Key>
    {
        static bool equal(Key const& a, Key const& b)
        {
            std::uint64_t difference = 0;
            for (std::size_t i = 0; i < a.size(); ++i)
                difference |= a[i] ^ b[i];
            return difference == 0;
        }
        static std::uint32_t hash(Key const& key)
        {
            std::uint64_t hash = 0;
            for (const std::uint64_t word : key)
                hash = MixHash(hash, word);
            return std::uint32_t(hash >> 32);
        }
    };

    // Each argument has cleared words of its own.
    static Key keyOf(First const& first, Others const&... others)
    {
        Key key{};
        std::size_t word = 0;
        const auto append = [&key, &word](auto const& argument) {
            static_assert(std::is_trivially_copyable_v<std::remove_cvref_t<decltype(argument)>>);
            std::memcpy(&key[word], &argument, sizeof argument);
            word += wordsFor<std::remove_cvref_t<decltype(argument)>>;
        };
        (append(first), ..., append(others));
        return key;
    }

    Compute compute;
    MayCache mayCache;
    Map<Key, Remembered, KeyPolicy> results;
};

template <class K, class V>
using CachedMap = CachedResults<V, K>;
template <class A, class B, class V>
using CachedPairMap = CachedResults<V, A, B>;
template <class A, class B, class C, class V>
using CachedTripleMap = CachedResults<V, A, B, C>;
template <class A, class B, class C, class D, class V>
using CachedQuadrupleMap = CachedResults<V, A, B, C, D>;
