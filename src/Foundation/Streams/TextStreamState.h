// What an open text stream consists of. Only the stream's own sources include this.
#pragma once

#include "Foundation/Streams/LineCutter.h"
#include "Foundation/Streams/LongTexts.h"
#include "Foundation/Streams/PlainCharacters.h"
#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Streams/StreamSink.h"
#include "Foundation/Streams/TextStream.h"

#include <string>
#include <vector>

// The settings that decide what becomes of a character. Writers save them, change them and set them back.
struct TextStreamModes
{
    int stringDepth = 0; // in how many quoted strings the text stands
    bool isUnit = false; // line breaks inside the text need a backslash
    bool isBreakable = true;
    bool rawNewlines = false;
    bool rawStar = false;
    bool indentsAfterNewline = true;
    int indentLevel = 0;

    // What is written as it stands, and how it may be broken.
    PlainCharacters const& plainText() const
    {
        if (stringDepth == 0)
            return PlainOutsideStrings;
        return rawStar ? PlainInStringsOfComments : PlainInStrings;
    }
    BreakAttribute breakAttribute() const
    {
        if (rawNewlines)
            return {0, isUnit};
        return isBreakable ? BreakAttribute(indentLevel, isUnit) : BreakAttribute::unbreakable();
    }
};

struct TextStream
{
    TextStream() = default;
    explicit TextStream(ByteArray* data) : sink(data) {}
    TextStream(FILE* file, bool isCommand) : sink(file, isCommand) {}

    void updateCopying()
    {
        copiesPlainText = !encoding || (encodingKind != CharacterSetKind::Unicode && encoding->keepsASCII());
    }

    // Writes all pending text, broken into lines; without `final` only the lines that are certain.
    void flush(bool final = true);
    // Writes the text with the line ends that the cutter found.
    void writeLines(std::string_view text);
    // Accounts for n bytes that were put into the room of the pending text.
    void addedText(std::size_t n, BreakAttribute attribute)
    {
        if (lineWidth < 0)
            pending.add(n);
        else
            pending.add(n, attribute);
        flushIfFull();
    }
    void flushIfFull()
    {
        if (pending.text().size() > pendingLimit)
            flush(false);
    }
    // Copies the plain text that the text begins with, and gives its length.
    template <class Char>
    std::size_t copyPlainText(std::basic_string_view<Char> text, PlainCharacters const& plain,
                              BreakAttribute attribute)
    {
        const std::size_t n = std::min(text.size(), MostAtOnce);
        const std::size_t copied = plain.copy(text.data(), n, pending.makeRoom(n));
        addedText(copied, attribute);
        return copied;
    }
    // Control characters go by their names in 16-bit text, and by their codes in 8-bit text.
    void write(std::string_view text, TextStreamModes const& modes);
    void write(std::u16string_view text, TextStreamModes const& modes);

    StreamSink sink;
    bool isWritable = false;

    TextStreamModes modes;
    int lineWidth = -1;

    Font* targetFont = nullptr;
    const StreamEncoding* encoding = nullptr; // of the target font
    CharacterSetKind encodingKind = CharacterSetKind::SingleByte;
    bool copiesPlainText = true; // the encoding keeps ASCII

    // Kept for callers.
    const ExprObject* contexts = nullptr;
    bool writesFileCache = false;
    std::vector<LongText>* longTexts = nullptr;

    // Pending text goes on its way when there is this much.
    static constexpr std::size_t PendingRoom = 8192;
    static constexpr std::size_t MostAtOnce = 4096;
    std::size_t pendingLimit = PendingRoom;
    PendingText pending;
    LineCutter cutter;
    std::vector<LineCut> breaks;
    std::string lines; // what the breaks make of the pending text
};
