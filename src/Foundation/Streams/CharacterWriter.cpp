// Turns characters into the bytes of a text stream.
#include "Foundation/Streams/PlainCharacters.h"
#include "Foundation/Streams/TextStreamState.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace {

constexpr std::string_view indentation = "                    ";
static_assert(indentation.size() == LineCutter::DeepestIndentation);

// One piece of text on its way into a stream.
class CharacterWriter
{
public:
    CharacterWriter(TextStream& stream, TextStreamModes const& modes, bool isUnicode)
        : stream(stream), modes(modes), attribute(modes.breakAttribute()), isUnicode(isUnicode),
          isTwoByte(stream.encodingKind == CharacterSetKind::Unicode), plain(&modes.plainText())
    {}

    template <class Char>
    void write(std::basic_string_view<Char> text);

private:
    // The usual characters inside strings, and how many there were: plain ones, and those with short escapes.
    template <class Char>
    std::size_t writeStringContent(std::basic_string_view<Char> text);
    void writeCharacter(Unicode c, bool isEscaped);
    bool writeInEncoding(Unicode c);
    void writeInString(char c);
    void writeOutsideStrings(char c, bool isEscaped);
    void writeLineEnd();
    void writeByName(Unicode c);
    void enterFragment(int step);

    void put(std::string_view text, BreakAttribute textAttribute);
    void put(std::string_view text) { put(text, attribute); }
    void put(char c) { put(std::string_view(&c, 1)); }
    // So many backslashes that one is left when the strings around the text have been read.
    void putEscaped(char c, unsigned backslashes);
    void putHexadecimal(const char* format, Unicode c);

    TextStream& stream;
    const TextStreamModes& modes;
    const BreakAttribute attribute;
    const bool isUnicode; // control characters go by their names
    const bool isTwoByte; // every byte follows a zero
    const PlainCharacters* plain;

    // Linear syntax between \( and \), outside strings.
    int fragmentDepth = 0;
    bool isInFragmentString = false;
};

template <class Char>
void CharacterWriter::write(std::basic_string_view<Char> text)
{
    bool isEscaped = false; // an odd number of backslashes stands before the character
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (stream.copiesPlainText) {
            const std::size_t copied = modes.stringDepth > 0
                                           ? writeStringContent(text.substr(i))
                                           : stream.copyPlainText(text.substr(i), *plain, attribute);
            if (copied > 0) {
                isEscaped = false;
                i += copied - 1;
                continue;
            }
        }
        const char32_t c = std::make_unsigned_t<Char>(text[i]);
        if (stream.encodingKind == CharacterSetKind::UTF8 && IsHighSurrogate(c) && i + 1 < text.size() &&
            IsLowSurrogate(text[i + 1])) {
            char bytes[4];
            put({bytes, PutUTF8(bytes, JoinSurrogates(c, text[++i]))});
            continue;
        }
        writeCharacter(Unicode(c), isEscaped);
        isEscaped = c == '\\' && !isEscaped;
    }
}

template <class Char>
std::size_t CharacterWriter::writeStringContent(std::basic_string_view<Char> text)
{
    constexpr std::size_t mostAtOnce = 512;
    constexpr std::size_t longestEscape = 16;
    const std::size_t outermost = std::size_t(1) << (modes.stringDepth - 1);
    if (2 * outermost > longestEscape)
        return stream.copyPlainText(text, *plain, attribute);

    const std::size_t n = std::min(text.size(), mostAtOnce);
    char* const start = stream.pending.makeRoom(n * longestEscape);
    char* to = start;
    const bool keepsLineEnds = modes.rawNewlines;
    const std::size_t written = plain->copyEscaped(text.data(), n, to, [=](Char c, char*& end) {
        const bool isQuoted = c == '"' || c == '\\';
        if (!isQuoted && (c != '\n' || keepsLineEnds))
            return false;
        std::memset(end, '\\', longestEscape);
        end += isQuoted ? 2 * outermost - 1 : outermost;
        *end++ = isQuoted ? char(c) : 'n';
        return true;
    });
    stream.addedText(std::size_t(to - start), attribute);
    return written;
}

void CharacterWriter::writeCharacter(Unicode c, bool isEscaped)
{
    const bool isOnlyASCII = stream.copiesPlainText && c < 128;
    if (!isOnlyASCII && writeInEncoding(c))
        return;
    // A string may hold data, in which a carriage return is no line end.
    const bool isLineEnd = c == '\n' || (c == '\r' && modes.stringDepth != 1);
    const bool isText = IsASCIIPrintable(c) || c == '\t' || isLineEnd;
    if (!isText)
        writeByName(c);
    else if (modes.stringDepth == 0)
        writeOutsideStrings(char(c), isEscaped);
    else if (plain->includes(c))
        put(char(c));
    else
        writeInString(char(c));
}

bool CharacterWriter::writeInEncoding(Unicode c)
{
    if (!stream.encoding || (c < ' ' && c != '\t'))
        return false;
    if (c < 128 && !plain->includes(c))
        return false;
    switch (stream.encodingKind) {
    case CharacterSetKind::Unicode: {
        const char bytes[] = {char(c >> 8), char(c)};
        stream.pending.append({bytes, 2}, attribute);
        return true;
    }
    case CharacterSetKind::UTF8: {
        if (IsHighSurrogate(c) || IsLowSurrogate(c))
            return false;
        char bytes[4];
        put({bytes, PutUTF8(bytes, c)});
        return true;
    }
    default:
        break;
    }
    const int code = stream.encoding->codeOf(c);
    if (code < 0)
        return false;
    if (code > 255 && stream.encodingKind != CharacterSetKind::SingleByte)
        put(char(code >> 8));
    put(char(code));
    return true;
}

void CharacterWriter::writeInString(char c)
{
    const unsigned outermost = 1u << (modes.stringDepth - 1);
    if (c == '"' || c == '\\')
        putEscaped(c, 2 * outermost - 1);
    else if (c == '\t')
        putEscaped('t', outermost);
    else if (c == '*')
        put("\\[RawStar]");
    else if (modes.rawNewlines)
        writeLineEnd();
    else
        putEscaped('n', outermost);
}

void CharacterWriter::writeOutsideStrings(char c, bool isEscaped)
{
    if (c == '\n' || c == '\r') {
        writeLineEnd();
        if (modes.indentsAfterNewline && !modes.rawNewlines)
            put(indentation.substr(0, std::size_t(modes.indentLevel)));
        return;
    }
    if (fragmentDepth > 0) {
        // Readers drop bare blanks between the parts of a fragment.
        if (c == ' ' && !isInFragmentString)
            put('\\');
        isInFragmentString ^= c == '"' && !isEscaped;
    }
    put(c);
}

void CharacterWriter::writeLineEnd()
{
    put("\n", BreakAttribute::lineEnd());
}

void CharacterWriter::writeByName(Unicode c)
{
    if (const char spelling = LinearSyntaxSpellingOf(c)) {
        put('\\');
        put(spelling);
        enterFragment(int(c == RawOpen) - int(c == RawClose));
        return;
    }
    const std::string_view name = CharacterNames()[c].name;
    if ((isUnicode || c > 127) && !name.empty()) {
        put("\\[");
        put(name);
        put(']');
    } else if (c == RawBlank && fragmentDepth > 0) {
        put(' ');
    } else {
        putHexadecimal(c <= 255 ? "\\.%02x" : "\\:%04x", c);
    }
}

void CharacterWriter::enterFragment(int step)
{
    fragmentDepth = std::max(fragmentDepth + step, 0);
    if (modes.stringDepth == 0)
        plain = fragmentDepth > 0 ? &PlainInFragments : &PlainOutsideStrings;
}

void CharacterWriter::put(std::string_view text, BreakAttribute textAttribute)
{
    if (isTwoByte) {
        for (const char c : text) {
            const char bytes[] = {'\0', c};
            stream.pending.append({bytes, 2}, textAttribute);
        }
        stream.flushIfFull();
        return;
    }
    std::memcpy(stream.pending.makeRoom(text.size()), text.data(), text.size());
    stream.addedText(text.size(), textAttribute);
}

void CharacterWriter::putEscaped(char c, unsigned backslashes)
{
    constexpr unsigned mostAtOnce = 1024;
    for (; backslashes > mostAtOnce; backslashes -= mostAtOnce)
        put(std::string(mostAtOnce, '\\'));
    char text[mostAtOnce + 1];
    std::fill_n(text, backslashes, '\\');
    text[backslashes] = c;
    put({text, backslashes + 1});
}

void CharacterWriter::putHexadecimal(const char* format, Unicode c)
{
    char text[8];
    put({text, std::size_t(std::snprintf(text, sizeof text, format, unsigned(c)))});
}

}

void TextStream::write(std::string_view text, TextStreamModes const& textModes)
{
    CharacterWriter(*this, textModes, false).write(text);
}

void TextStream::write(std::u16string_view text, TextStreamModes const& textModes)
{
    CharacterWriter(*this, textModes, true).write(text);
}
