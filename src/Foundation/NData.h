// A growable block of bytes: file contents, clipboard and drag data, link payloads, pictures.
#pragma once

#include "Containers/NArray.h"

#include <string_view>

class NData
{
public:
    NData() = default;
    // Empty, with room for this many bytes.
    explicit NData(int capacity) : bytes(capacity) {}
    NData(void const* source, int size) { append(source, size); }
    explicit NData(std::string_view text) { append(text); }

    int getSize() const { return bytes.getSize(); }
    bool isEmpty() const { return bytes.isEmpty(); }
    int getCapacity() const { return bytes.getCapacity(); }
    char* data() { return bytes.data(); }
    char const* data() const { return bytes.data(); }
    std::string_view text() const { return {data(), std::size_t(getSize())}; }
    // The same with a zero behind the last byte.
    char const* getCString();

    void setCapacity(int capacity) { bytes.ensureCapacity(capacity); }
    void trimCapacity() { bytes.trimCapacity(); }
    // New bytes are zero.
    void setSize(int size) { bytes.setSize(size); }

    // Copies bytes to a position, growing as needed, never shrinking.
    void setData(void const* source, int size, int position = 0);
    // Copies bytes from a position; false, and nothing copied, when they reach past the end.
    void setText(std::string_view text);

    void append(void const* source, int size);
    void append(std::string_view text);
    NData& operator+=(NData const& other);

    // A byte outside reads as 0 and takes no value.
    char operator[](int index) const;
    char& operator[](int index);

    friend bool operator==(NData const& a, NData const& b) { return a.text() == b.text(); }
    friend bool operator==(NData const& a, std::string_view text) { return a.text() == text; }

private:
    NArray<char> bytes;
};
