// Bytes as Base64 inside the text of a note stream.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct sNoteStream;

class Base64Writer
{
public:
    // Without line breaks when the line length is 0.
    Base64Writer(sNoteStream* stream, int lineLength) : stream(stream), lineLength(lineLength) {}

    void write(std::string_view bytes);
    // The last group, filled up with "=".
    void finish();

private:
    void writeGroups(std::string_view bytes);

    sNoteStream* stream;
    int lineLength, column = 0;
    std::string pending; // fewer than three bytes
};

// Ignores blanks, line ends and continuations of lines, and stops at "=" or in front of anything else.
class Base64Reader
{
public:
    explicit Base64Reader(sNoteStream* stream) : stream(stream) {}

    // How many bytes came; fewer than there is room for only at the end.
    std::size_t read(std::span<std::uint8_t> room);
    // The text did not end as Base64 does.
    bool isDamaged() const { return hasDamage; }

private:
    int nextValue();
    bool readGroup();

    sNoteStream* stream;
    std::uint8_t group[3];
    int taken = 0, available = 0;
    bool hasEnded = false, hasDamage = false;
};

// The value of a character in the standard alphabet, -1 for any other.
int Base64Value(int character);

// Without line breaks when the line length is 0.
void WriteBase64ToNoteStream(sNoteStream* stream, void const* bytes, int length, int lineLength = 0);
