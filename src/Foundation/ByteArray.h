// A growable block of bytes: file contents, clipboard and drag data, link payloads, pictures.
#pragma once

#include "Containers/Array.h"

#include <string_view>

class ByteArray
{
public:
    ByteArray() = default;
    // Empty, with room for this many bytes.
    explicit ByteArray(int capacity) : bytes(capacity) {}
    ByteArray(void const* source, int size) { append(source, size); }
    explicit ByteArray(std::string_view text) { append(text); }

    int getSize() const { return bytes.getSize(); }
    bool isEmpty() const { return bytes.isEmpty(); }
    int getCapacity() const { return bytes.getCapacity(); }
    char* data() { return bytes.data(); }
    char const* data() const { return bytes.data(); }
    std::string_view text() const { return {data(), std::size_t(getSize())}; }

    void setCapacity(int capacity) { bytes.ensureCapacity(capacity); }
    void trimCapacity() { bytes.trimCapacity(); }

    // Copies bytes to a position, growing as needed, never shrinking.
    void setData(void const* source, int size, int position = 0);

    void append(void const* source, int size);
    void append(std::string_view text);

private:
    Array<char> bytes;
};
