// Turns characters into the bytes of a text stream.
#include "Foundation/Streams/NoteStreamRecord.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/UTF8.h"

#include <array>
#include <cstdio>

namespace {

// What may need more than copying. Everything from 128 on does, too.
enum SpecialKind : std::uint8_t
{
    Control = 1,
    LineEnd = 2,
    Tab = 4,
    QuoteOrBackslash = 8,
    Star = 16,
    Blank = 32
};

constexpr std::array<std::uint8_t, 128> makeSpecialKinds()
{
    std::array<std::uint8_t, 128> kinds{};
    for (int c = 0; c < ' '; ++c)
        kinds[std::size_t(c)] = Control;
    kinds[127] = Control;
    kinds['\n'] = kinds['\r'] = LineEnd;
    kinds['\t'] = Tab;
    kinds['"'] = kinds['\\'] = QuoteOrBackslash;
    kinds['*'] = Star;
    kinds[' '] = Blank;
    return kinds;
}
constexpr std::array<std::uint8_t, 128> specialKindOf = makeSpecialKinds();

// The private characters U+F7C0 to U+F7CD of linear syntax, and what stands for them behind a backslash.
constexpr Unicode FirstBoxCharacter = 0xF7C0;
constexpr std::string_view boxCharacters(")!@#\0%^&*(_+/`", 14);
constexpr Unicode FragmentEnd = 0xF7C0;
constexpr Unicode FragmentStart = 0xF7C9;
constexpr Unicode RawBlank = 1;

constexpr std::string_view indentation = "                    ";
static_assert(indentation.size() == LineBreaker::DeepestIndentation);

BreakAttribute attributeOf(sNoteStream const& stream)
{
    if (stream.modes.rawNewlines)
        return {0, stream.modes.isUnit};
    return stream.modes.isBreakable ? BreakAttribute(stream.indentLevel, stream.modes.isUnit)
                                    : BreakAttribute::unbreakable();
}

bool isTwoByteEncoding(const StreamEncoding* encoding)
{
    return encoding && encoding->kind() == CharacterSetKind::Unicode;
}

template <class Char>
unsigned codeOf(Char c)
{
    return std::make_unsigned_t<Char>(c);
}

// One piece of text on its way into a stream, under the stream's present modes.
class CharacterWriter
{
public:
    explicit CharacterWriter(sNoteStream& stream);

    void write(std::string_view text) { writeText(text); }
    void write(std::u16string_view text) { writeText(text); }

private:
    template <class Char>
    void writeText(std::basic_string_view<Char> text);
    // Copies what needs nothing else, and gives its length.
    template <class Char>
    std::size_t copyPlainText(std::basic_string_view<Char> text);
    void writeCharacter(Unicode c, bool isEscaped);

    bool isInString() const { return modes.stringDepth > 0; }
    bool writeReplacement(Unicode c);
    bool prefersName(Unicode c) const;
    bool writeInEncoding(Unicode c);
    void writeInString(char c);
    void writeOutsideStrings(char c, bool isEscaped);
    void writeLineEnd(char c);
    void writeByName(Unicode c);

    void put(std::string_view text);
    void put(char c) { put(std::string_view(&c, 1)); }
    void putBackslashes(unsigned count);
    void putHexadecimal(const char* format, Unicode c);

    sNoteStream& stream;
    const NoteStreamModes modes;
    const BreakAttribute attribute;
    const bool isTwoByte; // every byte follows a zero
    const bool copiesASCII;
    unsigned specialKinds; // the ASCII characters that cannot just be copied

    void enterFragment(int step);

    // Linear syntax between \( and \), outside strings.
    int fragmentDepth = 0;
    bool isInFragmentString = false;
};

CharacterWriter::CharacterWriter(sNoteStream& stream)
    : stream(stream), modes(stream.modes), attribute(attributeOf(stream)),
      isTwoByte(isTwoByteEncoding(stream.encoding)),
      copiesASCII(stream.replacements.empty() &&
                  (!stream.encoding || (!isTwoByte && stream.encoding->keepsASCII()))),
      specialKinds(Control | LineEnd | (isInString() ? Tab | QuoteOrBackslash : 0) |
                   (isInString() && modes.rawStar ? Star : 0))
{}

void CharacterWriter::enterFragment(int step)
{
    fragmentDepth = std::max(fragmentDepth + step, 0);
    if (isInString())
        return;
    constexpr unsigned kinds = Blank | QuoteOrBackslash;
    specialKinds = fragmentDepth > 0 ? specialKinds | kinds : specialKinds & ~kinds;
}

template <class Char>
void CharacterWriter::writeText(std::basic_string_view<Char> text)
{
    bool isEscaped = false; // an odd number of backslashes stands before the character
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (copiesASCII) {
            const std::size_t copied = copyPlainText(text.substr(i));
            isEscaped &= copied == 0;
            i += copied;
            if (i == text.size())
                break;
        }
        const char32_t c = codeOf(text[i]);
        const bool isPair = IsHighSurrogate(c) && i + 1 < text.size() && IsLowSurrogate(codeOf(text[i + 1]));
        if (isPair && stream.encoding && stream.encoding->kind() == CharacterSetKind::UTF8) {
            char bytes[4];
            put(std::string_view(bytes, PutUTF8(bytes, JoinSurrogates(c, codeOf(text[++i])))));
            continue;
        }
        writeCharacter(Unicode(c), isEscaped);
        isEscaped = c == '\\' && !isEscaped;
    }
}

template <class Char>
std::size_t CharacterWriter::copyPlainText(std::basic_string_view<Char> text)
{
    const auto isPlain = [this](Char c) {
        return codeOf(c) < 128 && !(specialKindOf[codeOf(c)] & specialKinds);
    };
    std::size_t length = 0;
    if constexpr (sizeof(Char) == 1) {
        while (length < text.size() && isPlain(text[length]))
            ++length;
        put(text.substr(0, length));
    } else {
        while (length < text.size() && isPlain(text[length])) {
            char bytes[256];
            const std::size_t start = length, end = std::min(text.size(), start + sizeof bytes);
            for (; length < end && isPlain(text[length]); ++length)
                bytes[length - start] = char(text[length]);
            put({bytes, length - start});
        }
    }
    return length;
}

void CharacterWriter::writeCharacter(Unicode c, bool isEscaped)
{
    if (writeReplacement(c) || writeInEncoding(c))
        return;
    const bool isText = IsASCIIPrintable(c) || c == '\t' || c == '\n' || c == '\r';
    if (!isText)
        writeByName(c);
    else if (isInString())
        writeInString(char(c));
    else
        writeOutsideStrings(char(c), isEscaped);
}

bool CharacterWriter::writeReplacement(Unicode c)
{
    for (CharacterReplacement const& replacement : stream.replacements) {
        if (replacement.character != c)
            continue;
        put(replacement.bytes);
        return true;
    }
    return false;
}

// Whether the character has a name that people know it by.
bool CharacterWriter::prefersName(Unicode c) const
{
    if (!modes.namedCharacters || c < 128)
        return false;
    const auto isBetween = [c](Unicode first, Unicode last) { return c >= first && c <= last; };
    const bool isGreek = isBetween(0x391, 0x3A9) || isBetween(0x3B1, 0x3C9);
    CharacterFacts const& facts = CharacterNames()[c];
    return isBetween(0xE000, 0xF8FF) || isBetween(0x3D0, 0x3FF) || facts.kind < 8 ||
           (isBetween(0x2000, 0x2FFF) && !facts.name.empty()) ||
           (isGreek && !GetStreamFonts().hasGreekEncoding());
}

bool CharacterWriter::writeInEncoding(Unicode c)
{
    if (!stream.encoding || prefersName(c) || (c < ' ' && c != '\t'))
        return false;
    if (c < 128 && specialKindOf[c] & specialKinds)
        return false;
    switch (stream.encoding->kind()) {
    case CharacterSetKind::Unicode: {
        const char bytes[] = {char(c >> 8), char(c)};
        stream.addPending({bytes, 2}, attribute);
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
    if (code > 255 && stream.encoding->kind() != CharacterSetKind::SingleByte)
        put(char(code >> 8));
    put(char(code));
    return true;
}

void CharacterWriter::writeInString(char c)
{
    // So many backslashes that one is left when the strings around the text have been read.
    const unsigned outermost = 1u << (modes.stringDepth - 1);
    switch (c) {
    case '"':
    case '\\':
        putBackslashes(2 * outermost - 1);
        break;
    case '\t':
        putBackslashes(outermost);
        c = 't';
        break;
    case '\n':
    case '\r':
        if (modes.rawNewlines) {
            writeLineEnd(c);
            return;
        }
        putBackslashes(outermost);
        c = 'n';
        break;
    case '*':
        if (modes.rawStar) {
            put("\\[RawStar]");
            return;
        }
        break;
    default:
        break;
    }
    put(c);
}

void CharacterWriter::writeOutsideStrings(char c, bool isEscaped)
{
    if (c == '\n' || c == '\r') {
        writeLineEnd(c);
        if (modes.indentsAfterNewline && !modes.rawNewlines)
            put(indentation.substr(0, std::size_t(stream.indentLevel)));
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

void CharacterWriter::writeLineEnd(char c)
{
    if (!modes.translatesNewlines)
        put(c);
    else
        put(stream.crlf ? "\r\n" : "\n");
    if (stream.linePrefix)
        put(stream.linePrefix);
    ++stream.lineCount;
}

void CharacterWriter::writeByName(Unicode c)
{
    const bool isRawLatin = modes.wideInput && !modes.unicodeCharacters && c <= 255;
    if (isRawLatin) {
        put(char(c));
        return;
    }
    const std::size_t boxCharacter = std::size_t(c - FirstBoxCharacter);
    if (c >= FirstBoxCharacter && boxCharacter < boxCharacters.size() && boxCharacters[boxCharacter] != 0) {
        put('\\');
        put(boxCharacters[boxCharacter]);
        enterFragment(int(c == FragmentStart) - int(c == FragmentEnd));
        return;
    }
    const std::string_view name = CharacterNames()[c].name;
    if ((modes.unicodeCharacters || c > 127) && !name.empty()) {
        put("\\[");
        put(name);
        put(']');
    } else if (c == RawBlank && fragmentDepth > 0) {
        put(' ');
    } else {
        putHexadecimal(c <= 255 ? "\\.%02x" : "\\:%04x", c);
    }
}

void CharacterWriter::put(std::string_view text)
{
    if (!isTwoByte) {
        stream.addPending(text, attribute);
        return;
    }
    for (const char c : text) {
        const char bytes[] = {'\0', c};
        stream.addPending({bytes, 2}, attribute);
    }
}

void CharacterWriter::putBackslashes(unsigned count)
{
    const std::string piece(std::min(count, 1024u), '\\');
    for (; count > 0; count -= std::min(count, 1024u))
        put(std::string_view(piece).substr(0, count));
}

void CharacterWriter::putHexadecimal(const char* format, Unicode c)
{
    char text[8];
    put({text, std::size_t(std::snprintf(text, sizeof text, format, unsigned(c)))});
}

}

void sNoteStream::write(std::string_view text)
{
    CharacterWriter(*this).write(text);
}

void sNoteStream::write(std::u16string_view text)
{
    CharacterWriter(*this).write(text);
}
