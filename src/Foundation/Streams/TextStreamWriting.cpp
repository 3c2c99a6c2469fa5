#include "Foundation/ByteArray.h"
#include "Foundation/Streams/SixBitText.h"
#include "Foundation/Streams/TextStreamState.h"
#include "Foundation/String.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

namespace {

// Most texts need no change. The others are written from where the first change is.
template <class Char>
void writeText(TextStream* stream, std::basic_string_view<Char> text)
{
    if (stream->copiesPlainText && text.size() <= TextStream::MostAtOnce) [[likely]] {
        TextStreamModes const& modes = stream->modes;
        const BreakAttribute attribute = modes.breakAttribute();
        char* const to = stream->pending.makeRoom(text.size());
        const std::size_t copied = modes.plainText().copy(text.data(), text.size(), to);
        stream->addedText(copied, attribute);
        if (copied == text.size()) [[likely]]
            return;
        text.remove_prefix(copied);
    }
    stream->write(text, stream->modes);
}

[[gnu::cold, gnu::noinline]] void writeChangedMark(TextStream* stream, TextStreamMark mark)
{
    writeText<char>(stream, {mark.characters, mark.length});
}

// Writes the usual token of a formula: it is short, stands in no string and needs nothing but its quotes.
template <class Char>
[[gnu::always_inline]] inline bool writeToken(TextStream* stream, std::basic_string_view<Char> text)
{
    constexpr std::size_t longest = 14;
    const TextStreamModes& modes = stream->modes;
    const bool isPlain =
        stream->copiesPlainText && modes.stringDepth == 0 && !modes.rawStar && modes.isBreakable;
    if (!isPlain || text.empty() || text.size() > longest) [[unlikely]]
        return false;
    char* const to = stream->pending.makeRoom(longest + 2);
    if (PlainInStrings.copy(text.data(), text.size(), to + 1) != text.size()) [[unlikely]]
        return false;
    to[0] = to[text.size() + 1] = '"';
    stream->addedText(text.size() + 2, {modes.indentLevel, true});
    return true;
}

// Writes the usual literal. Most of them need nothing but their quotes.
template <class Char>
bool writeSimpleLiteral(TextStream* stream, std::basic_string_view<Char> text)
{
    constexpr int deepest = 4;
    const TextStreamModes& modes = stream->modes;
    if (!stream->copiesPlainText || modes.stringDepth > deepest)
        return false;
    const BreakAttribute attribute =
        modes.isBreakable ? BreakAttribute(modes.indentLevel, true) : BreakAttribute::unbreakable();
    const PlainCharacters& plain = modes.rawStar ? PlainInStringsOfComments : PlainInStrings;
    constexpr std::size_t longestQuote = std::size_t(1) << deepest;
    const std::size_t backslashes = (std::size_t(1) << modes.stringDepth) - 1;
    const auto putQuote = [backslashes](char* to) {
        std::memset(to, '\\', longestQuote);
        to[backslashes] = '"';
        return to + backslashes + 1;
    };

    // Longer texts are likely to have something to escape.
    constexpr std::size_t longestSimple = 32;
    const std::size_t n = text.size() < longestSimple ? text.size() : 0;
    char* start = stream->pending.makeRoom(n + 2 * longestQuote);
    char* to = putQuote(start);
    const std::size_t copied = plain.copy(text.data(), n, to);
    to += copied;
    if (copied < text.size()) {
        stream->addedText(std::size_t(to - start), attribute);
        TextStreamModes contentModes = modes;
        ++contentModes.stringDepth;
        contentModes.isUnit = true;
        contentModes.rawNewlines = false;
        stream->write(text.substr(copied), contentModes);
        start = to = stream->pending.makeRoom(longestQuote);
    }
    stream->addedText(std::size_t(putQuote(to) - start), attribute);
    return true;
}

// Writes a string literal. Its content is deeper by one string than its quotes.
template <class WriteContent>
void writeQuoted(TextStream* stream, bool hasOwnLines, WriteContent writeContent)
{
    TextStreamModes& modes = stream->modes;
    const Temporarily kept(modes);
    modes.isUnit = true;
    modes.rawNewlines = hasOwnLines;
    writeText<char>(stream, hasOwnLines ? "\"\\<" : "\"");
    if (hasOwnLines)
        writeText<char>(stream, "\\\n");
    SetTextStreamStringDepth(stream, true, 1);
    writeContent();
    SetTextStreamStringDepth(stream, true, -1);
    if (hasOwnLines)
        writeText<char>(stream, "\\\n");
    writeText<char>(stream, hasOwnLines ? "\\>\"" : "\"");
}

}

bool KeepsPlainText(const TextStream* stream)
{
    return stream->copiesPlainText && stream->modes.stringDepth == 0 && stream->lineWidth < 0;
}

void WriteStringToTextStream(TextStream* stream, std::string_view text)
{
    writeText(stream, text);
}

void WriteMarkToTextStream(TextStream* stream, TextStreamMark mark)
{
    if (!stream->copiesPlainText)
        return writeChangedMark(stream, mark);
    std::memcpy(stream->pending.makeRoom(sizeof mark.characters), mark.characters, sizeof mark.characters);
    stream->addedText(mark.length, stream->modes.breakAttribute());
}

void WriteBytesToTextStream(TextStream* stream, const char* bytes, int n)
{
    if (bytes && n > 0)
        writeText<char>(stream, {bytes, std::size_t(n)});
}

void WriteUnicodeToTextStream(TextStream* stream, const Unicode* characters, int n)
{
    if (characters && n > 0)
        WriteUnicodeToTextStream(stream, {characters, std::size_t(n)});
}

void WriteUnicodeToTextStream(TextStream* stream, std::u16string_view text)
{
    writeText(stream, text);
}

void WriteLinkTextToTextStream(TextStream* stream, const char* linkText)
{
    if (linkText)
        WriteUnicodeToTextStream(stream, String(linkText));
}

void WriteEscapedBytesToTextStream(TextStream* stream, const char* bytes, int n)
{
    if (!bytes || n <= 0)
        return;
    {
        const Temporarily unit(stream->modes.isBreakable, false);
        WriteBytesToTextStream(stream, bytes, n - 1);
    }
    // A line may end behind the unit.
    WriteBytesToTextStream(stream, bytes + n - 1, 1);
}

void WriteQuotedStringToTextStream(TextStream* stream, std::string_view text)
{
    if (!writeToken(stream, text) && !writeSimpleLiteral(stream, text))
        writeQuoted(stream, false, [=] { WriteStringToTextStream(stream, text); });
}

void WriteQuotedLinkTextToTextStream(TextStream* stream, const char* linkText)
{
    if (linkText)
        writeQuoted(stream, false, [=] { WriteLinkTextToTextStream(stream, linkText); });
}

void WriteQuotedLinesToTextStream(TextStream* stream, std::u16string_view text)
{
    writeQuoted(stream, true, [=] { WriteUnicodeToTextStream(stream, text); });
}

// Most texts have no names at all. A fixed number of characters is compared in one go.
static bool mayHoldName(std::u16string_view text)
{
    constexpr std::size_t atOnce = 16;
    const auto isStart = [text](std::size_t at) { return (text[at] == '\\') & (text[at + 1] == '['); };
    std::size_t at = 0;
    for (; at + atOnce < text.size(); at += atOnce) {
        std::uint16_t found = 0;
        for (std::size_t i = 0; i < atOnce; ++i)
            found |= std::uint16_t(isStart(at + i));
        if (found)
            return true;
    }
    while (at + 1 < text.size() && !isStart(at))
        ++at;
    return at + 1 < text.size();
}

// The first name of a character that is none here; empty without one. Another version of the program may know
// it, so it has to stay a name. After another backslash it never was one.
static std::u16string_view findUnknownName(std::u16string_view text)
{
    const auto isNameCharacter = [](Unicode c) { return IsASCIILetter(c) || IsASCIIDigit(c); };
    for (std::size_t at = 0; (at = text.find(u"\\[", at)) != text.npos; at += 2) {
        std::string name;
        std::size_t end = at + 2;
        while (end < text.size() && isNameCharacter(text[end]))
            name += char(text[end++]);
        const bool isEscaped = at > 0 && text[at - 1] == '\\';
        if (!isEscaped && !name.empty() && end < text.size() && text[end] == ']' &&
            CharacterNames().find(name) < 0)
            return text.substr(at, end + 1 - at);
    }
    return {};
}

static void writeKeepingNames(TextStream* stream, std::u16string_view text)
{
    for (std::u16string_view name; !(name = findUnknownName(text)).empty();) {
        WriteUnicodeToTextStream(stream, text.substr(0, std::size_t(name.data() - text.data())));
        const std::string bytes(name.begin(), name.end());
        WriteRawBytesToTextStream(stream, bytes.data(), int(bytes.size()));
        text.remove_prefix(std::size_t(name.data() - text.data()) + name.size());
    }
    WriteUnicodeToTextStream(stream, text);
}

void WriteQuotedUnicodeToTextStream(TextStream* stream, std::u16string_view text)
{
    if (writeToken(stream, text))
        return;
    if ((mayHoldName(text) && !findUnknownName(text).empty()) || !writeSimpleLiteral(stream, text))
        writeQuoted(stream, false, [=] { writeKeepingNames(stream, text); });
}

void WriteRawBytesToTextStream(TextStream* stream, const void* bytes, int n)
{
    stream->flush();
    if (bytes && n > 0)
        stream->sink.write({static_cast<const char*>(bytes), std::size_t(n)});
}

void WriteLongTextToTextStream(TextStream* stream, std::shared_ptr<std::string const> text)
{
    if (stream->longTexts)
        stream->longTexts->push_back({std::size_t(TellTextStream(stream)), std::move(text)});
    else
        WriteRawBytesToTextStream(stream, text->data(), int(text->size()));
}
