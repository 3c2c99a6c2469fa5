// Bytes as Base64, for any thread.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Appends to a text, in lines; without line breaks when the line length is 0.
class Base64Lines
{
public:
    explicit Base64Lines(int lineLength, std::string_view lineEnd = "\n")
        : lineLength(lineLength), lineEnd(lineEnd)
    {}

    void add(std::string_view bytes, std::string& text);
    // The last group, filled up with "=".
    void finish(std::string& text);

private:
    void addGroups(std::string_view bytes, std::string& text);

    int const lineLength;
    int column = 0;
    std::string_view const lineEnd;
    std::string pending; // fewer than three bytes
};

// Ignores blanks, line ends and continuations of lines, also as they are written in a literal, and stops at
// "=" or in front of anything else.
class Base64Reader
{
public:
    explicit Base64Reader(std::string_view text) : rest(text) {}

    // How many bytes came; fewer than there is room for only at the end.
    std::size_t read(std::span<std::uint8_t> room);
    // What stands in front of the data is its reader's business; -1 at the end.
    int nextCharacter();

private:
    void putBack(int character);
    int nextValue();
    bool readGroup();
    std::size_t readGroups(std::span<std::uint8_t> room);

    std::string_view rest;
    std::uint8_t group[3];
    int taken = 0, available = 0;
    bool hasEnded = false;
};

// The value of a character in the standard alphabet, -1 for any other.
int Base64Value(int character);
