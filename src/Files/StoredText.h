// The text of a notebook's file, read once and never changed. Cells that nobody has looked at are ranges of
// it; they keep it alive, whatever becomes of the file.
#pragma once

#include "Foundation/FEObject.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

inline constexpr std::int64_t LongestStoredText = std::numeric_limits<std::uint32_t>::max();

class StoredText : public FERefCountedObject
{
public:
    explicit StoredText(std::string text);

    std::string_view text() const { return {characters.data(), length}; }

private:
    std::string characters; // with the padding behind it that text readers want
    std::size_t length;
};

// A part of it. Without a text it is none.
struct StoredRange
{
    FERef<StoredText> source;
    std::uint32_t start = 0, length = 0;
    std::uint32_t optionsStart = 0; // from the start; 0 when it is not known

    explicit operator bool() const { return bool(source); }
    std::string_view text() const
    {
        return source ? source->text().substr(start, length) : std::string_view();
    }
};
