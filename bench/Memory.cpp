// bench on ground
// The small-block allocator against the C library's, in the patterns of boxes and strings.
#include "Bench.h"

#include "Foundation/CountedObject.h"

#include <cstdlib>
#include <memory>
#include <random>
#include <vector>

namespace {

constexpr double bound = 1;

struct Size
{
    std::size_t bytes;
    void* block = nullptr;
};

std::vector<Size> mixedSizes(int count)
{
    std::mt19937 random(3);
    std::vector<Size> sizes;
    for (int i = 0; i < count; ++i)
        sizes.push_back({8 + random() % 200});
    return sizes;
}

// Allocates all, then frees all.
template <class Allocate, class Free>
auto wave(std::vector<Size>& sizes, Allocate allocate, Free release)
{
    return [&sizes, allocate, release] {
        for (Size& size : sizes)
            size.block = allocate(size.bytes);
        for (Size& size : sizes)
            release(size.block, size.bytes);
    };
}

// Frees one of many and allocates another.
template <class Allocate, class Free>
auto churn(std::vector<Size>& sizes, Allocate allocate, Free release)
{
    for (Size& size : sizes)
        size.block = allocate(size.bytes);
    return [&sizes, allocate, release, at = std::size_t(0)]() mutable {
        at = (at * 5 + 1) % sizes.size();
        Size& size = sizes[at];
        release(size.block, size.bytes);
        size.bytes = 8 + (size.bytes * 7 + at) % 200;
        size.block = allocate(size.bytes);
    };
}

struct Plain
{
    virtual ~Plain() = default;
    long content[6];
};

struct Ours : PooledObject
{
    long content[6];
};

}

int main()
{
    const auto malloc = [](std::size_t size) { return std::malloc(size); };
    const auto free = [](void* block, std::size_t) { std::free(block); };
    for (int const count : {10, 1000, 1000000}) {
        const std::string suffix = ", " + std::to_string(count) + " blocks";
        std::vector<Size> a = mixedSizes(count), b = mixedSizes(count);
        bench::compare("FEAllocN: taking and freeing all" + suffix, bound,
                       wave(a, AllocateBlock, ReleaseBlock), wave(b, malloc, free), count);
        bench::compare("FEAllocN: freeing one, taking another" + suffix, bound,
                       churn(a, AllocateBlock, ReleaseBlock), churn(b, malloc, free));
    }
    bench::compare(
        "FEObject: making and deleting one", bound,
        [] {
            const auto object = std::make_unique<Ours>();
            bench::keep(object.get());
        },
        [] {
            const auto object = std::make_unique<Plain>();
            bench::keep(object.get());
        });
}
