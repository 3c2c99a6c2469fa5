// The text of a notebook's file while it is put together, with places in it as files tell them: characters,
// in which every line end counts as one, and the line ends before.
#pragma once

#include "Files/LargeText.h"
#include "Files/StoredText.h"

#include <string>
#include <string_view>
#include <vector>

struct FilePosition
{
    long characters = 0, lines = 0;

    friend FilePosition operator-(FilePosition a, FilePosition b)
    {
        return {a.characters - b.characters, a.lines - b.lines};
    }
};

// A text into which ranges of stored ones still have to be copied, by whichever thread.
struct ReferringText
{
    struct Range
    {
        std::size_t place; // in the characters
        SharedText shared;
    };
    std::string characters;
    std::vector<Range> ranges;
};

class NotebookText
{
public:
    void write(std::string_view text) { characters += text; }
    void reserve(std::size_t length) { ReserveLargeText(characters, length); }
    std::size_t length() const { return characters.size(); }
    std::string_view view() const { return characters; }
    FilePosition position();
    // In the place of text of the same length.
    void overwrite(std::size_t start, std::string_view text) { characters.replace(start, text.size(), text); }
    std::string take() { return std::move(characters); }

private:
    std::string characters; // lines end in LF
    std::size_t counted = 0;
    long lines = 0;
};

// A character between the quotes of a string in such a text.
void AppendToLiteral(std::string& literal, char16_t character);
