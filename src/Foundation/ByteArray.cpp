#include "Foundation/ByteArray.h"

namespace {

// Where `size` bytes from `position` on end. No buffer reaches past the range of int.
int checkedEnd(int position, int size)
{
    int end;
    if (position < 0 || size < 0 || __builtin_add_overflow(position, size, &end))
        throw std::bad_alloc();
    return end;
}

}

void ByteArray::setData(void const* source, int size, int position)
{
    const int end = checkedEnd(position, size);
    if (end > getSize())
        bytes.setSize(end);
    if (size > 0)
        std::memcpy(data() + position, source, std::size_t(size));
}

void ByteArray::append(void const* source, int size)
{
    append(std::string_view(static_cast<char const*>(source), std::size_t(std::max(size, 0))));
}

void ByteArray::append(std::string_view text)
{
    bytes.addAll(text);
}
