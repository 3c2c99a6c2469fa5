// Texts of files, which cells are parts of.
#pragma once

#include "Foundation/FEObject.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

inline constexpr std::int64_t LongestStoredText = std::numeric_limits<std::uint32_t>::max();

// A part of one for other threads, which hold no references to the object itself.
struct SharedText
{
    std::shared_ptr<std::string const> whole = {};
    std::string_view text = {};
};

// The text of a notebook's file, read once and never changed. Cells that nobody has looked at are ranges of
// it; they keep it alive, whatever becomes of the file.
class StoredText : public FERefCountedObject
{
public:
    explicit StoredText(std::string text);

    std::string_view text() const { return whole; }
    SharedText shared(std::size_t start = 0, std::size_t length = std::string_view::npos) const
    {
        return {characters, whole.substr(start, length)};
    }

private:
    std::shared_ptr<std::string const> characters; // with the padding behind it that text readers want
    std::string_view whole;
};

// A part of it. Without a text it is none.
struct StoredRange
{
    FERef<StoredText> source;
    std::uint32_t start = 0, length = 0;
    std::uint32_t optionsStart = 0; // from the start; 0 when it is not known
    bool isKnownHarmless = false;   // without code, as was found out once

    explicit operator bool() const { return bool(source); }
    std::string_view text() const
    {
        return source ? source->text().substr(start, length) : std::string_view();
    }
};
