// What an open text stream consists of. Only the stream's own sources include this.
#pragma once

#include "Foundation/Streams/LineBreaker.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Streams/StreamSink.h"

#include <string>
#include <vector>

struct CharacterReplacement
{
    Unicode character;
    std::string bytes; // in the stream's encoding
};

// The settings that decide what becomes of a character. Writers save them, change them and set them back.
struct NoteStreamModes
{
    int stringDepth = 0; // in how many quoted strings the text stands
    bool isUnit = false; // line breaks inside the text need a backslash
    bool isBreakable = true;
    bool rawNewlines = false;
    bool rawStar = false;
    bool indentsAfterNewline = true;
    bool translatesNewlines = true;
    bool namedCharacters = false;
    bool unicodeCharacters = false;
    bool wideInput = false;
};

struct sNoteStream
{
    explicit sNoteStream(std::string name) : name(std::move(name)) {}
    sNoteStream(std::string name, NData* data) : name(std::move(name)), sink(data) {}
    sNoteStream(std::string name, FILE* file, bool isCommand) : name(std::move(name)), sink(file, isCommand)
    {}

    // Writes all pending text, broken into lines; without `final` only the lines that are certain.
    void flush(bool final = true);
    void addPending(std::string_view bytes, BreakAttribute attribute)
    {
        pending += bytes;
        if (lineWidth > 0)
            attributes.resize(pending.size(), attribute);
        if (pending.size() > pendingLimit)
            flush(false);
    }
    // What CharacterWriter takes as 8-bit and as 16-bit text.
    void write(std::string_view text);
    void write(std::u16string_view text);

    std::string name;
    StreamSink sink;
    bool isReadable = false, isWritable = false;

    NoteStreamModes modes;
    bool crlf = false;
    int indentLevel = 0;
    int lineWidth = -1;
    char linePrefix = 0;
    int lineCount = 0;

    sNoteFont* targetFont = nullptr;
    const StreamEncoding* encoding = nullptr; // of the target font
    sNoteFont* sourceFont = nullptr;
    std::vector<CharacterReplacement> replacements;

    static constexpr std::size_t PendingRoom = 8192;

    // Kept for callers.
    const ExprObject* contexts = nullptr;
    bool clientFlag = false;

    // Text that is written but not yet broken into lines, with an attribute for each byte when it will be.
    std::string pending;
    std::vector<BreakAttribute> attributes;
    std::size_t pendingLimit = PendingRoom;
    LineBreaker breaker;
    std::string lines; // room for what the breaker gives
};
