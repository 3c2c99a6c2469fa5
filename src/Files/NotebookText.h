// The text of a notebook's file while it is put together, with places in it as files tell them: characters,
// in which every line end counts as one, and the line ends before.
#pragma once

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

// With all that it refers to.
std::string WholeText(ReferringText const& text);

class NotebookText
{
public:
    // For about so many characters.
    void reserve(std::size_t size) { written.characters.reserve(size); }
    void write(std::string_view text) { written.characters += text; }
    void write(long number);
    void write(FilePosition position);
    // What stands in another text is copied by whoever wants the whole.
    void refer(SharedText text);
    std::size_t length() const { return written.characters.size() + referred; }
    FilePosition position();
    bool endsLine() const { return written.characters.ends_with('\n'); }
    // Both from a place on before which nothing is referred to. The new text has the same length.
    void overwrite(std::size_t start, std::string_view text);
    bool holds(std::string_view word, std::size_t start) const;
    ReferringText take() { return std::move(written); }

private:
    ReferringText written; // lines end in LF
    std::size_t referred = 0;
    std::size_t counted = 0;
    long lines = 0;
};

// A character between the quotes of a string in such a text.
void AppendToLiteral(std::string& literal, char16_t character);
