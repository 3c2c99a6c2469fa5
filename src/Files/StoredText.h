// Texts of files, which cells are parts of.
#pragma once

#include "Foundation/CountedObject.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

// A part of one for other threads, which hold no references to the object itself.
struct SharedText
{
    std::shared_ptr<std::string const> whole = {};
    std::string_view text = {};
};

// The text of a notebook's file, read once and never changed. Cells that nobody has looked at are ranges of
// it; they keep it alive, whatever becomes of the file.
class StoredText : public CountedObject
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
    CountedRef<StoredText> source;
    std::size_t start = 0;
    std::size_t length = 0;

    explicit operator bool() const { return bool(source); }
    std::string_view text() const
    {
        return source ? source->text().substr(start, length) : std::string_view();
    }
};
