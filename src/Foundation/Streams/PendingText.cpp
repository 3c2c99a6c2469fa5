#include "Foundation/Streams/PendingText.h"

#include <algorithm>

void PendingText::removeFront(std::size_t n)
{
    size -= n;
    std::memmove(bytes.get(), bytes.get() + n, size);
    std::memmove(byteAttributes.get(), byteAttributes.get() + n, size);
}

void PendingText::grow(std::size_t n)
{
    constexpr std::size_t smallest = 512;
    const std::size_t newCapacity = std::max({smallest, 2 * capacity, size + n + 1});
    const auto enlarge = [this]<class Element>(std::unique_ptr<Element[]>& array, std::size_t newSize) {
        auto enlarged = std::make_unique_for_overwrite<Element[]>(newSize);
        std::copy_n(array.get(), size, enlarged.get());
        array = std::move(enlarged);
    };
    enlarge(bytes, newCapacity);
    enlarge(byteAttributes, newCapacity + Slack);
    capacity = newCapacity;
}
