#include "Foundation/Streams/LineBreaker.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <array>

namespace {

enum CharacterKind : std::uint8_t
{
    Letter = 1,
    Digit = 2,
    Space = 4,
    Punctuation = 8, // without the quote
    InToken = 16,    // numbers, names and the operators between them
    InWord = 32
};

constexpr std::array<std::uint8_t, 128> makeKinds()
{
    std::array<std::uint8_t, 128> kinds{};
    for (int c = 0; c < 128; ++c) {
        const bool isLetter = IsASCIILetter(c), isDigit = IsASCIIDigit(c);
        const auto isOneOf = [c](std::string_view characters) {
            return characters.find(char(c)) != characters.npos;
        };
        kinds[std::size_t(c)] =
            std::uint8_t((isLetter ? Letter : 0) | (isDigit ? Digit : 0) | (IsASCIISpace(c) ? Space : 0) |
                         (IsASCIIPunctuation(c) && c != '"' ? Punctuation : 0) |
                         (isLetter || isDigit || isOneOf("#$*+-.^_`") ? InToken : 0) |
                         (isLetter || isDigit || isOneOf("\"#$.\\_`") ? InWord : 0));
    }
    return kinds;
}
constexpr std::array<std::uint8_t, 128> kinds = makeKinds();

constexpr int NotASCII = 0xFFFF;

bool isA(int c, int kind)
{
    return c < 128 && (kinds[std::size_t(c)] & kind);
}

bool isLineEnd(int c)
{
    return c == '\n' || c == '\r';
}

// How characters stand in the text. `lengthAt` never leads past the end, `at` gives ASCII or NotASCII.

struct OneByte
{
    static constexpr int unit = 1;
    static int lengthAt(std::string_view, int) { return 1; }
    static int at(std::string_view text, int position)
    {
        const unsigned char c = (unsigned char)text[std::size_t(position)];
        return c < 128 ? c : NotASCII;
    }
};

struct TwoBytes
{
    static constexpr int unit = 2;
    static int lengthAt(std::string_view, int) { return 2; }
    static int at(std::string_view text, int position)
    {
        return text[std::size_t(position)] == 0 ? OneByte::at(text, position + 1) : NotASCII;
    }
};

struct UTF8Bytes : OneByte
{
    static int lengthAt(std::string_view text, int position)
    {
        const int length = UTF8SequenceLength((unsigned char)text[std::size_t(position)]);
        return std::min(length, int(text.size()) - position);
    }
};

struct LeadBytes
{
    unsigned char first, last, secondFirst = 1, secondLast = 0;
};

LeadBytes leadBytesOf(CharacterSetKind kind)
{
    switch (kind) {
    case CharacterSetKind::ShiftJIS:
        return {0x81, 0x9F, 0xE0, 0xFC};
    case CharacterSetKind::MacintoshKorean:
        return {0xA1, 0xFE};
    case CharacterSetKind::MacintoshChineseSimplified:
    case CharacterSetKind::MacintoshChineseTraditional:
        return {0xA1, 0xFC};
    case CharacterSetKind::WindowsKorean:
    case CharacterSetKind::WindowsChineseSimplified:
    case CharacterSetKind::WindowsChineseTraditional:
        return {0x81, 0xFE};
    default:
        return {1, 0};
    }
}

struct DoubleBytes : OneByte
{
    LeadBytes leads;

    int lengthAt(std::string_view text, int position) const
    {
        const unsigned char c = (unsigned char)text[std::size_t(position)];
        const bool isLead =
            (c >= leads.first && c <= leads.last) || (c >= leads.secondFirst && c <= leads.secondLast);
        return isLead && position + 1 < int(text.size()) ? 2 : 1;
    }
};

// How far from the end a line has to end to be certain: what follows decides, too.
constexpr int LookAhead = 64;

}

// One run over the pending text. Positions count bytes.
template <class Encoding>
class LineBreaker::Run
{
public:
    Run(LineBreaker& breaker, Encoding encoding, std::string_view text, const BreakAttribute* attributes,
        LineSettings const& settings, bool isFinal, std::string& out)
        : breaker(breaker), encoding(encoding), text(text), end(int(text.size())), attributes(attributes),
          settings(settings), isFinal(isFinal), out(out)
    {}

    int breakAll()
    {
        while (lineStart < end) {
            setWindow();
            if (!isFinal && windowEnd + LookAhead * Encoding::unit >= end)
                break;
            const Scan scan = scanLine();
            if (scan == Scan::Undecided)
                break;
            if (scan == Scan::Full)
                endLine();
        }
        out.append(text, std::size_t(written), std::size_t(lineStart - written));
        return lineStart;
    }

private:
    enum class Scan
    {
        Full,      // a place for the line's end has to be chosen
        LineEnded, // the text ends the line itself
        Undecided  // more text may come
    };
    static constexpr int None = -1;

    int at(int position) const { return position < end ? encoding.at(text, position) : ' '; }
    int behind(int position) const
    {
        return position < end ? position + encoding.lengthAt(text, position) : end;
    }
    int advance(int position, int characters) const
    {
        if constexpr (std::is_same_v<Encoding, OneByte> || std::is_same_v<Encoding, TwoBytes>)
            return int(std::min(std::int64_t(end), position + std::int64_t(characters) * Encoding::unit));
        for (; characters > 0 && position < end; --characters)
            position = behind(position);
        return position;
    }
    int countCharacters(int from, int to) const
    {
        if constexpr (std::is_same_v<Encoding, OneByte> || std::is_same_v<Encoding, TwoBytes>)
            return (to - from) / Encoding::unit;
        int count = 0;
        for (; from < to; from = behind(from))
            ++count;
        return count;
    }

    // The characters that still fit on the line; it does not end within the first eighth.
    void setWindow()
    {
        const int used = breaker.column + breaker.indentation;
        const int room = std::max(settings.width - used, 0);
        widthEnd = windowEnd = advance(lineStart, room);
        earliest = advance(lineStart, std::max((room + breaker.column) / 8 - breaker.column, 0));
        cursor = lineStart;
        best = goodSpace = goodPunctuation = goodAny = otherSpace = otherPunctuation = escapeStart = None;
        bestLevel = 128;
        hasText = breaker.column != 0;
    }

    Scan startNextLine()
    {
        cursor = behind(cursor);
        lineStart = cursor;
        breaker.startLine();
        return Scan::LineEnded;
    }

    Scan scanLine()
    {
        while (cursor < windowEnd) {
            if (isLineEnd(at(cursor)))
                return startNextLine();
            if (attributes[cursor].isUnbreakable()) {
                while (cursor < end && attributes[cursor].isUnbreakable()) {
                    if (isLineEnd(at(cursor)))
                        return startNextLine();
                    cursor = behind(cursor);
                }
                if (cursor == end)
                    return isFinal ? Scan::Full : Scan::Undecided;
                windowEnd = std::max(windowEnd, cursor);
                if (isLineEnd(at(cursor)))
                    return startNextLine();
            }
            const int character = cursor;
            int c = at(cursor);
            bool isUnit = attributes[cursor].isUnit();
            if (c == '\\') {
                cursor = behind(cursor);
                if (isLineEnd(at(cursor)))
                    return startNextLine();
                c = skipEscape(character, isUnit);
            }
            weigh(character, c, isUnit);
            cursor = behind(cursor);
        }
        return Scan::Full;
    }

    // Goes from behind the backslash to the escape's last character. Gives the character that the escape
    // counts as: a blank, the operator "+", or a backslash, behind which no line ends well.
    int skipEscape(int start, bool& isUnit)
    {
        const int c = at(cursor);
        int counts = '\\';
        if (c == ' ' || c == 'n' || c == 'r' || c == 't')
            counts = ' ';
        else if (c == '.' || IsASCIIDigit(c))
            cursor = advance(cursor, 2);
        else if (c == ':')
            cursor = advance(cursor, 4);
        else if (c == '[' && skipName() && !isUnit)
            counts = '+';
        if (cursor >= windowEnd) {
            if (start == lineStart) {
                windowEnd = behind(cursor); // wider than a line: it runs over
            } else {
                escapeStart = start;
                cursor = windowEnd;
                counts = '\\';
            }
        }
        isUnit |= counts == '\\';
        return counts;
    }

    // Whether the name is that of an operator.
    bool skipName()
    {
        constexpr int longestName = 255;
        char name[longestName];
        int length = 0;
        for (int position = behind(cursor); position < end && length < longestName;
             position = behind(position)) {
            const int c = at(position);
            if (c == ']') {
                cursor = position;
                const int character = CharacterNames().find({name, std::size_t(length)});
                return character >= 0 && CharacterNames()[Unicode(character)].isOperator;
            }
            if (c == NotASCII)
                break;
            name[length++] = char(c);
        }
        return false;
    }

    // Remembers the place behind the cursor if the line can end there.
    void weigh(int start, int c, bool isUnit)
    {
        const bool isSpace = isA(c, Space);
        if (cursor >= earliest) {
            const bool isGood = !isUnit && endsWellBehind(c);
            const int place = behind(cursor);
            if (isSpace && hasText)
                (isGood ? goodSpace : otherSpace) = place;
            if (isA(c, Punctuation))
                (isGood ? goodPunctuation : otherPunctuation) = place;
            if (isGood) {
                goodAny = place;
                const int level = attributes[start].level();
                const int distance = start - lineStart + breaker.column + breaker.indentation;
                if (start >= earliest && level <= bestLevel && level <= distance) {
                    bestLevel = level;
                    best = place;
                }
            }
        }
        hasText |= !isSpace;
    }

    bool endsWellBehind(int c) const
    {
        const int next = behind(cursor);
        const int c1 = at(next);
        int text = next;
        while (text < end && isA(at(text), Space))
            text = behind(text);
        if (text < end) {
            while (text < end && attributes[text].isUnbreakable())
                text = behind(text);
            if (text < end && attributes[text].level() <= 1)
                return false;
            if (isA(c1, Punctuation))
                return false;
        }
        if ((c < 128 && !isA(c, InToken)) || (c1 < 128 && !isA(c1, InToken)))
            return true;
        if (c >= 128 || c1 >= 128 || isA(c, InWord))
            return false;
        return isA(c1, Letter) || c1 == '\\';
    }

    static int firstOf(std::initializer_list<int> places)
    {
        for (const int place : places)
            if (place != None)
                return place;
        return None;
    }

    void endLine()
    {
        int place = widthEnd == end ? end : firstOf({best, goodSpace, goodPunctuation, goodAny});
        if (place == None && cursor == end)
            place = end; // what cannot be broken runs over the width
        const bool isContinued = place == None;
        if (isContinued)
            place = firstOf({escapeStart, otherSpace, otherPunctuation, cursor});

        out.append(text, std::size_t(written), std::size_t(place - written));
        breaker.column += breaker.indentation + countCharacters(lineStart, place);
        breaker.indentation = 0;
        const int level = place > 0 ? attributes[place - 1].level() : 0;
        lineStart = written = place;
        if (place < end)
            putLineEnd(isContinued, isContinued ? 0 : std::min(level, DeepestIndentation));
    }

    void put(char c)
    {
        out.append(std::size_t(Encoding::unit - 1), '\0');
        out += c;
    }

    void putLineEnd(bool isContinued, int level)
    {
        if (isContinued)
            put('\\');
        if (settings.crlf)
            put('\r');
        put('\n');
        for (int i = 0; i < level; ++i)
            put(' ');
        if (settings.prefix)
            put(settings.prefix);
        breaker.column = 0;
        breaker.indentation = isContinued ? 0 : level + int(settings.prefix != 0);
        ++breaker.lineCount;
    }

    LineBreaker& breaker;
    const Encoding encoding;
    const std::string_view text;
    const int end;
    const BreakAttribute* const attributes;
    LineSettings const& settings;
    const bool isFinal;
    std::string& out;

    int written = 0; // everything before it has gone out
    int lineStart = 0;
    int widthEnd = 0;  // where the line is full
    int windowEnd = 0; // the same, or behind what cannot be broken there
    int earliest = 0;
    int cursor = 0;
    bool hasText = false; // blanks at a line's beginning are no place to end it
    int best = None, bestLevel = 128;
    int goodSpace = None, goodPunctuation = None, goodAny = None;
    int otherSpace = None, otherPunctuation = None, escapeStart = None;
};

int LineBreaker::breakLines(std::string_view text, const BreakAttribute* attributes,
                            LineSettings const& settings, bool isFinal, std::string& out)
{
    if (isFinal && int(text.size()) <= settings.width - column - indentation) {
        out += text;
        startLine();
        return int(text.size());
    }
    const auto run = [&](auto encoding) {
        return Run<decltype(encoding)>(*this, encoding, text, attributes, settings, isFinal, out).breakAll();
    };
    switch (settings.encoding) {
    case CharacterSetKind::SingleByte:
        return run(OneByte());
    case CharacterSetKind::Unicode:
        return run(TwoBytes());
    case CharacterSetKind::UTF8:
        return run(UTF8Bytes());
    default:
        return run(DoubleBytes{{}, leadBytesOf(settings.encoding)});
    }
}
