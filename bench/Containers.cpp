// bench on ground
// The program's containers against the standard library's, with few, many and very many elements.
#include "Bench.h"

#include "Containers/Array.h"
#include "Containers/Deque.h"
#include "Containers/List.h"
#include "Containers/Map.h"

#include <array>
#include <deque>
#include <list>
#include <numeric>
#include <random>
#include <unordered_map>
#include <vector>

namespace {

// Loops of the same instructions differ by as much.
constexpr double bound = 1.2;

std::string name(char const* what, int size)
{
    return std::string(what) + ", " + std::to_string(size);
}

// Each search goes for another element, in an order that no cache foresees.
class Picks
{
public:
    explicit Picks(int size) : picks(std::size_t(std::min(size * 4, 1 << 20)))
    {
        std::mt19937 random(7);
        for (int& pick : picks)
            pick = int(random() % unsigned(size));
    }
    int next()
    {
        at = at + 1 == picks.size() ? 0 : at + 1;
        return picks[at];
    }

private:
    std::vector<int> picks;
    std::size_t at = 0;
};

// A large map is found in faster or slower by half, as it happens to lie in memory. So each round goes
// through several.
template <class Map>
class MapsInTurn
{
public:
    template <class Fill>
    explicit MapsInTurn(Fill fill)
    {
        for (Map& map : maps)
            fill(map);
    }
    Map& next() { return maps[(turn++ >> 14) % maps.size()]; }

private:
    std::array<Map, 4> maps;
    std::size_t turn = 0;
};

template <class Ours, class Reference>
void compareSequences(std::string const& kind, int size)
{
    const auto fillOurs = [size](Ours& list) {
        for (int i = 0; i < size; ++i)
            list.add(i);
    };
    const auto fillReference = [size](Reference& list) {
        for (int i = 0; i < size; ++i)
            list.push_back(i);
    };
    bench::compare(
        name((kind + ": filling").c_str(), size), bound,
        [&] {
            Ours list;
            fillOurs(list);
            bench::keep(list);
        },
        [&] {
            Reference list;
            fillReference(list);
            bench::keep(list);
        },
        size);

    Ours ours;
    Reference reference;
    fillOurs(ours);
    fillReference(reference);
    const auto sum = [](auto const& list) {
        return [&list] {
            long total = 0;
            for (int element : list)
                total += element;
            bench::keep(total);
        };
    };
    bench::compare(name((kind + ": walking").c_str(), size), bound, sum(ours), sum(reference), size);
    bench::compare(
        name((kind + ": finding").c_str(), size), bound, [&] { bench::keep(ours.contains(size - 1)); },
        [&] { bench::keep(std::find(reference.begin(), reference.end(), size - 1) != reference.end()); },
        size);
}

void compareArrays(int size)
{
    compareSequences<Array<int>, std::vector<int>>("NArray", size);
    Array<int> ours;
    std::vector<int> reference;
    for (int i = 0; i < size; ++i) {
        ours.add(i);
        reference.push_back(i);
    }
    bench::compare(
        name("NArray: removing and inserting in the middle", size), bound,
        [&] {
            ours.removeIndex(size / 2);
            ours.insert(size, size / 2);
        },
        [&] {
            reference.erase(reference.begin() + size / 2);
            reference.insert(reference.begin() + size / 2, size);
        });
}

void compareDeques(int size)
{
    compareSequences<Deque<int>, std::deque<int>>("NDeque", size);
    Deque<int> ours;
    std::deque<int> reference;
    for (int i = 0; i < size; ++i) {
        ours.add(i);
        reference.push_back(i);
    }
    bench::compare(
        name("NDeque: queueing", size), bound, [&] { ours.enqueue(ours.dequeue()); },
        [&] {
            const int first = reference.front();
            reference.pop_front();
            reference.push_back(first);
        });
}

void compareLists(int size)
{
    compareSequences<List<int>, std::list<int>>("NList", size);
    List<int> ours;
    std::list<int> reference;
    for (int i = 0; i < size; ++i) {
        ours.add(i);
        reference.push_back(i);
    }
    bench::compare(
        name("NList: removing and appending", size), bound,
        [&] {
            ours.removeNode(ours.firstNode());
            ours.append(size);
        },
        [&] {
            reference.erase(reference.begin());
            reference.push_back(size);
        });
}

// Keys as the program has them: addresses of objects.
struct Object
{
    char content[48];
};

void compareMaps(int size)
{
    const std::vector<Object> objects(std::size_t(size) * 2);
    Object const* const present = objects.data();
    Object const* const absent = present + size;
    using Ours = Map<Object const*, int>;
    using Reference = std::unordered_map<Object const*, int>;

    const auto fillOurs = [&](Ours& map) {
        for (int i = 0; i < size; ++i)
            map.put(present + i, i, false);
    };
    const auto fillReference = [&](Reference& map) {
        for (int i = 0; i < size; ++i)
            map.emplace(present + i, i);
    };
    bench::compare(
        name("NMap: filling", size), bound,
        [&] {
            Ours map;
            fillOurs(map);
            bench::keep(map);
        },
        [&] {
            Reference map;
            fillReference(map);
            bench::keep(map);
        },
        size);

    Picks picks(size), samePicks(size);
    {
        MapsInTurn<Ours> ours(fillOurs);
        MapsInTurn<Reference> reference(fillReference);
        // Beyond the caches it counts that our buckets, which are never full, take twice the room.
        const double findingBound = size > 100'000 ? 1.8 : bound;
        bench::compare(
            name("NMap: finding", size), findingBound,
            [&] { bench::keep(ours.next().get(present + picks.next())); },
            [&] { bench::keep(reference.next().find(present + samePicks.next())->second); });
        bench::compare(
            name("NMap: missing", size), findingBound,
            [&] { bench::keep(ours.next().get(absent + picks.next())); },
            [&] {
                Reference const& map = reference.next();
                bench::keep(map.find(absent + samePicks.next()) == map.end());
            });
    }
    Ours ours;
    Reference reference;
    fillOurs(ours);
    fillReference(reference);
    bench::compare(
        name("NMap: removing and putting back", size), bound,
        [&] {
            Object const* const key = present + picks.next();
            ours.removeKey(key);
            ours.put(key, 1, false);
        },
        [&] {
            Object const* const key = present + samePicks.next();
            reference.erase(key);
            reference.emplace(key, 1);
        });
    bench::compare(
        name("NMap: walking", size), bound,
        [&] {
            long total = 0;
            for (auto const& entry : ours)
                total += entry.value;
            bench::keep(total);
        },
        [&] {
            long total = 0;
            for (auto const& entry : reference)
                total += entry.second;
            bench::keep(total);
        },
        size);
}

void compareTextMaps(int size)
{
    std::vector<std::string> names;
    for (int i = 0; i < size; ++i)
        names.push_back("OptionName" + std::to_string(i));
    Map<std::string, int> ours;
    std::unordered_map<std::string, int> reference;
    for (int i = 0; i < size; ++i) {
        ours.put(names[std::size_t(i)], i, false);
        reference.emplace(names[std::size_t(i)], i);
    }
    Picks picks(size), samePicks(size);
    bench::compare(
        name("NMap: finding texts", size), bound,
        [&] { bench::keep(ours.get(names[std::size_t(picks.next())])); },
        [&] { bench::keep(reference.find(names[std::size_t(samePicks.next())])->second); });
}

}

int main()
{
    for (int const size : {10, 1000, 1000000}) {
        compareArrays(size);
        compareDeques(size);
        compareLists(size);
        compareMaps(size);
        compareTextMaps(size);
    }
    bench::compare(
        "NStaticArray<10>: filling, 10", bound,
        [] {
            InlineArray<10, int> list;
            for (int i = 0; i < 10; ++i)
                list.add(i);
            bench::keep(list);
        },
        [] {
            std::vector<int> list;
            for (int i = 0; i < 10; ++i)
                list.push_back(i);
            bench::keep(list);
        },
        10);
}
