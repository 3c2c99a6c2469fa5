// Text on its way into a note stream. Where the stream leaves printable ASCII as it is, such text is gathered
// and handed over in large pieces.
#pragma once

#include "Foundation/Streams/TextStream.h"

#include <cstring>

class TextGatherer
{
public:
    explicit TextGatherer(TextStream* target)
        : stream(target), level(GetTextStreamIndentLevel(target)),
          limit(KeepsPlainText(target) ? buffer + sizeof buffer : buffer)
    {}
    ~TextGatherer() { flush(); }
    TextGatherer(TextGatherer const&) = delete;
    TextGatherer& operator=(TextGatherer const&) = delete;

    // Printable ASCII.
    [[gnu::always_inline]] void put(std::string_view text)
    {
        if (text.size() > std::size_t(limit - end))
            return putLong(text);
        copy(text, end);
        end += text.size();
    }
    void put(char c) { put(std::string_view(&c, 1)); }
    // Printable ASCII without quotes and escapes, as a string. False when there is no room for it here.
    bool putQuoted(std::string_view text)
    {
        if (text.size() + 2 > std::size_t(limit - end))
            return false;
        end[0] = '"';
        copy(text, end + 1);
        end[text.size() + 1] = '"';
        end += text.size() + 2;
        return true;
    }

    // The same, but no line is broken inside.
    void putUnit(std::string_view text)
    {
        if (isGathering())
            put(text);
        else
            WriteEscapedBytesToTextStream(stream, text.data(), int(text.size()));
    }

    // Goes one level deeper, or back.
    void advance(int step)
    {
        level += step;
        if (!isGathering())
            SetTextStreamIndentLevel(stream, level);
    }

    // For whoever writes anything else.
    TextStream* flushed()
    {
        flush();
        return stream;
    }

private:
    // Most texts are too short to be worth a call: their two ends, which may overlap, are all of them.
    [[gnu::always_inline]] static void copy(std::string_view text, char* to)
    {
        const std::size_t size = text.size();
        const auto copyEnds = [&](std::size_t width) {
            std::memcpy(to, text.data(), width);
            std::memcpy(to + size - width, text.data() + size - width, width);
        };
        if (size == 1)
            *to = text.front();
        else if (size >= 4 && size < 8)
            copyEnds(4);
        else if (size >= 8 && size <= 16)
            copyEnds(8);
        else
            text.copy(to, size);
    }
    bool isGathering() const { return limit != buffer; }
    void flush()
    {
        SetTextStreamIndentLevel(stream, level);
        WriteStringToTextStream(stream, std::string_view(buffer, std::size_t(end - buffer)));
        end = buffer;
    }
    void putLong(std::string_view text) { WriteStringToTextStream(isGathering() ? flushed() : stream, text); }

    TextStream* const stream;
    int level;
    char buffer[4096];
    char* end = buffer;
    char* const limit;
};
