#include "Foundation/Streams/LineCutter.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"

#include <algorithm>
#include <array>
#include <cstring>

#ifdef __SSE2__
#include <bit>
#include <emmintrin.h>
#endif

namespace {

enum CharacterKind : std::uint8_t
{
    Letter = 1,
    Space = 2,
    Punctuation = 4, // without the quote
    InToken = 8,     // of numbers, names and the operators that stand in them
    InWord = 16,
    NotASCII = 32
};

constexpr std::array<std::uint8_t, 256> makeKinds()
{
    std::array<std::uint8_t, 256> kinds{};
    for (int c = 0; c < 128; ++c) {
        const bool isLetter = IsASCIILetter(c), isAlphanumeric = isLetter || IsASCIIDigit(c);
        const auto isOneOf = [c](std::string_view characters) {
            return characters.find(char(c)) != characters.npos;
        };
        kinds[std::size_t(c)] = std::uint8_t((isLetter ? Letter : 0) | (IsASCIISpace(c) ? Space : 0) |
                                             (IsASCIIPunctuation(c) && c != '"' ? Punctuation : 0) |
                                             (isAlphanumeric || isOneOf("#$*+-.^_`") ? InToken : 0) |
                                             (isAlphanumeric || isOneOf("\"#$.\\_`") ? InWord : 0));
    }
    for (int c = 128; c < 256; ++c)
        kinds[std::size_t(c)] = NotASCII;
    return kinds;
}
constexpr std::array<std::uint8_t, 256> kinds = makeKinds();

bool isA(char c, int kind)
{
    return kinds[std::uint8_t(c)] & kind;
}

constexpr int None = -1;

// The place behind a blank that stands close before the end, with nothing but plain characters between.
int findBlankNear([[maybe_unused]] std::string_view text, [[maybe_unused]] int end)
{
#ifdef __SSE2__
    constexpr int blockSize = 16;
    if (end >= blockSize) {
        const char* const block = text.data() + end - blockSize;
        const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block));
        const __m128i stops = _mm_or_si128(_mm_cmplt_epi8(bytes, _mm_set1_epi8(' ' + 1)),
                                           _mm_cmpeq_epi8(bytes, _mm_set1_epi8('\\')));
        const int behind = std::bit_width(unsigned(_mm_movemask_epi8(stops)));
        if (behind > 0 && block[behind - 1] == ' ')
            return end - blockSize + behind;
    }
#endif
    return None;
}

// A line that ends so close to the end of the text may still end elsewhere when more text comes.
constexpr int LookAhead = 64;

// The smallest of the bytes that are not below `first`, or one below it when all are.
std::uint8_t lowestFrom(std::uint8_t first, std::span<const std::uint8_t> bytes)
{
    // Counted from there, those below come behind the others.
    std::uint8_t lowest = 255;
#ifdef __SSE2__
    constexpr std::size_t blockSize = 16;
    if (bytes.size() >= blockSize) {
        const auto load = [&](std::size_t i) {
            const __m128i block = _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes.data() + i));
            return _mm_sub_epi8(block, _mm_set1_epi8(char(first)));
        };
        // The last block may go over some bytes again.
        __m128i lowestOfEach = load(bytes.size() - blockSize);
        for (std::size_t i = 0; i + blockSize <= bytes.size(); i += blockSize)
            lowestOfEach = _mm_min_epu8(lowestOfEach, load(i));
        lowestOfEach = _mm_min_epu8(lowestOfEach, _mm_srli_si128(lowestOfEach, 8));
        lowestOfEach = _mm_min_epu8(lowestOfEach, _mm_srli_si128(lowestOfEach, 4));
        lowestOfEach = _mm_min_epu8(lowestOfEach, _mm_srli_si128(lowestOfEach, 2));
        lowestOfEach = _mm_min_epu8(lowestOfEach, _mm_srli_si128(lowestOfEach, 1));
        return std::uint8_t(first + _mm_cvtsi128_si32(lowestOfEach));
    }
#endif
    for (const std::uint8_t byte : bytes)
        lowest = std::min(lowest, std::uint8_t(byte - first));
    return std::uint8_t(first + lowest);
}

}

// One run over pending text. A place is the position of the character that would begin the next line.
class LineCutter::Pass
{
public:
    Pass(LineCutter& cutter, PendingText const& pending, int width, bool isFinal,
         std::vector<LineCut>& breaks)
        : cutter(cutter), text(pending.text()), end(int(text.size())), attributes(pending.attributes()),
          width(width), isFinal(isFinal), breaks(breaks)
    {}

    int findAll()
    {
        while (lineStart < end) {
            const int room = std::max(width - cutter.column - cutter.indentation, 0);
            full = int(std::min<std::int64_t>(end, std::int64_t(lineStart) + room));
            // No line ends within its first eighth.
            earliest = lineStart + std::max((full - lineStart + cutter.column) / 8 - cutter.column, 0);
            if (!isFinal && full + LookAhead >= end)
                break;
            if (endLineInUnit())
                continue;
            const Window window = findWindow();
            if (window == Window::Undecided)
                break;
            if (window == Window::Full)
                endLine();
        }
        return lineStart;
    }

private:
    enum class Window
    {
        Full,
        LineEnded, // by the text itself
        Undecided  // what cannot be broken may go on with more text
    };

    char at(int position) const { return position < end ? text[std::size_t(position)] : ' '; }
    BreakAttribute attributeAt(int position) const { return attributes[std::size_t(position)]; }
    std::string_view between(int from, int to) const
    {
        return text.substr(std::size_t(from), std::size_t(to - from));
    }

    // A stretch is what has the same attribute.
    int endOfStretch(int position) const
    {
        const BreakAttribute attribute = attributeAt(position);
        while (position < end && attributeAt(position) == attribute)
            ++position;
        return position;
    }
    // Of the one that the character in front belongs to, as far as it stands on the line.
    int startOfStretch(int stretchEnd) const
    {
        const BreakAttribute attribute = attributeAt(stretchEnd - 1);
        int start = stretchEnd - 1;
        while (start > lineStart && attributeAt(start - 1) == attribute)
            --start;
        return start;
    }
    // Whether the characters up to this one, and itself, have the same attribute.
    bool isUniform(int from, int last) const
    {
        const BreakAttribute* const first = attributes.data() + from;
        return last < end && std::memcmp(first, first + 1, std::size_t(last - from)) == 0;
    }

    std::span<const std::uint8_t> ranks(int from, int to) const
    {
        const auto* const all = reinterpret_cast<const std::uint8_t*>(attributes.data());
        return {all + from, std::size_t(std::max(to - from, 0))};
    }

    // What cannot be broken belongs to the line whole.
    Window findWindow()
    {
        windowEnd = full;
        const int last = std::max(full - 1, lineStart);
        const auto line = ranks(lineStart, last + 1);
        if (const void* const found = std::memchr(line.data(), BreakAttribute::lineEnd().rank(), line.size()))
            return endAtLineEnd(lineStart + int(static_cast<const std::uint8_t*>(found) - line.data()));
        if (!attributeAt(last).isUnbreakable())
            return Window::Full;
        const int unbreakableEnd = endOfStretch(last);
        windowEnd = std::min(unbreakableEnd + 1, end);
        if (unbreakableEnd == end)
            return isFinal ? Window::Full : Window::Undecided;
        return attributeAt(unbreakableEnd).isLineEnd() ? endAtLineEnd(unbreakableEnd) : Window::Full;
    }

    Window endAtLineEnd(int position)
    {
        lineStart = endOfStretch(position);
        cutter.startLine();
        return Window::LineEnded;
    }

    // The usual line of a long string: all of it is one unit, so that only a backslash can end it.
    bool endLineInUnit()
    {
        const BreakAttribute attribute = attributeAt(lineStart);
        if (!attribute.isUnit() || attribute.isLineEnd() || !isUniform(lineStart, full))
            return false;
        windowEnd = full;
        const int from = std::max(earliest, firstText());
        int place = findBlankNear(text, full);
        if (place <= std::max(lineStart, from)) {
            const Places places = findPlaces(lineStart, full, from);
            place = places.best == None ? places.punctuation : places.best;
            if (place == None)
                place = full;
            if (!isUniform(lineStart, place))
                return false;
        }
        breaks.push_back({place, 0, true});
        cutter.column = cutter.indentation = 0;
        lineStart = endWholeLinesInUnit(place);
        return true;
    }

    // Ends the lines that follow as long as each has a blank near its end, and gives where the last one ends.
    int endWholeLinesInUnit(int start) const
    {
        const int last = isFinal ? end : end - LookAhead;
        while (last - start > width && isUniform(start, start + width) &&
               !isA(text[std::size_t(start)], Space)) {
            const int place = findBlankNear(text, start + width);
            if (place <= start + width / 8)
                break;
            breaks.push_back({place, 0, true});
            start = place;
        }
        return start;
    }

    void endLine()
    {
        bool isContinued = false;
        int place = full == end ? end : findBestPlace();
        if (place == None && windowEnd == end)
            place = end; // what cannot be broken runs over the width
        if (place == None) {
            place = findContinuation();
            isContinued = true;
        }
        cutter.column += cutter.indentation + place - lineStart;
        cutter.indentation = 0;
        lineStart = place;
        if (place == end)
            return;
        const int level =
            isContinued ? 0 : std::min(attributeAt(std::max(place - 1, 0)).level(), DeepestIndentation);
        breaks.push_back({place, level, isContinued});
        cutter.column = 0;
        cutter.indentation = isContinued ? 0 : level;
    }

    // Whether the rest would begin further left than it stands now.
    bool isBetter(int place, int level) const
    {
        return place != None && level <= place - 1 - lineStart + cutter.column + cutter.indentation;
    }

    // The last good place at the outermost level where there is a better one.
    int findBestPlace() const
    {
        const auto line = ranks(earliest, windowEnd);
        int last = None;
        for (int level = lowestFrom(0, line), next; level <= BreakAttribute::DeepestLevel; level = next) {
            int stretchEnd = windowEnd;
            while ((stretchEnd = endOfLast(level, stretchEnd)) > earliest) {
                const int start = startOfStretch(stretchEnd), place = findGoodPlace(start, stretchEnd);
                if (isBetter(place, level))
                    return place;
                last = std::max(last, place);
                stretchEnd = start;
            }
            next = lowestFrom(std::uint8_t(level + 1), line);
            if (next <= level)
                break;
        }
        return last;
    }

    // The place behind the last character of the level.
    int endOfLast(int level, int before) const
    {
        const auto line = ranks(earliest, before);
        const void* const found = line.empty() ? nullptr : ::memrchr(line.data(), level, line.size());
        return found ? earliest + int(static_cast<const std::uint8_t*>(found) - line.data()) + 1 : None;
    }

    int findGoodPlace(int start, int stretchEnd) const
    {
        if (!hasEscape(start, stretchEnd)) {
            for (int place = stretchEnd; place > std::max(start, earliest); --place)
                if (endsWell(at(place - 1), place))
                    return place;
            return None;
        }
        int found = None;
        for (int position = start; position < stretchEnd;) {
            const Escape escape = readEscape(position);
            if (escape.end > earliest && escape.end <= stretchEnd && escape.countsAs != '\\' &&
                endsWell(escape.countsAs, escape.end))
                found = escape.end;
            position = escape.end;
        }
        return found;
    }

    bool hasEscape(int from, int to) const
    {
        constexpr int fewCharacters = 8; // not worth a call
        if (to - from > fewCharacters)
            return between(from, to).find('\\') != text.npos;
        bool found = false;
        for (int position = from; position < to; ++position)
            found |= text[std::size_t(position)] == '\\';
        return found;
    }

    // Whether a line ends well between the character and the place behind it.
    bool endsWell(char before, int place) const
    {
        const char behind = at(place);
        int next = place;
        while (next < end && isA(text[std::size_t(next)], Space))
            ++next;
        if (next < end) {
            while (next < end && attributeAt(next).level() > BreakAttribute::DeepestLevel)
                ++next;
            if (next < end && attributeAt(next).level() <= 1)
                return false;
            if (isA(behind, Punctuation))
                return false;
        }
        if (!isA(before, InToken | NotASCII) || !isA(behind, InToken | NotASCII))
            return true;
        if (isA(before, InWord | NotASCII) || isA(behind, NotASCII))
            return false;
        return isA(behind, Letter);
    }

    struct Escape
    {
        int end;
        char countsAs; // a blank, the operator "+", or a backslash, behind which no line ends well
    };

    // Of a plain character it gives the character.
    Escape readEscape(int position) const
    {
        const char first = at(position), second = at(position + 1);
        const auto ending = [this, position](int length, char countsAs) {
            return Escape{std::min(position + length, end), countsAs};
        };
        if (first != '\\')
            return ending(1, first);
        switch (second) {
        case ' ':
        case 'n':
        case 'r':
        case 't':
            return ending(2, ' ');
        case '.':
            return ending(4, '\\');
        case ':':
            return ending(6, '\\');
        case '[':
            return readName(position);
        default:
            return ending(IsASCIIDigit(second) ? 4 : 2, '\\');
        }
    }

    Escape readName(int position) const
    {
        constexpr std::size_t longestName = 255;
        const std::string_view rest = text.substr(std::size_t(position) + 2, longestName);
        const std::size_t length = rest.find(']');
        if (length == rest.npos)
            return {position + 2, '\\'};
        const int character = CharacterNames().find(rest.substr(0, length));
        const bool isOperator = character >= 0 && CharacterNames()[Unicode(character)].isOperator;
        return {position + int(length) + 3, isOperator ? '+' : '\\'};
    }

    // Where a backslash can end the line: behind the last blank, so that words stay whole, else in front of
    // an escape that does not fit, else behind punctuation or anywhere.
    int findContinuation() const
    {
        const int from = std::max(earliest, firstText());
        int punctuation = None;
        for (int start = windowEnd; start > lineStart;) {
            const int stretchEnd = start;
            start = startOfStretch(stretchEnd);
            if (attributeAt(start).isUnbreakable())
                continue;
            const Places places = findPlaces(start, stretchEnd, from);
            if (places.best != None)
                return places.best;
            punctuation = std::max(punctuation, places.punctuation);
        }
        return punctuation == None ? windowEnd : punctuation;
    }

    struct Places
    {
        int best = None; // the last blank, or an escape that does not fit
        int punctuation = None;
    };

    Places findPlaces(int start, int to, int earliestBlank) const
    {
        int blank = findLast(Space, std::max(start, earliestBlank), to);
        int punctuation = None;
        // No escape goes over a blank, so that one can begin to read there.
        int position = blank == None ? start : blank;
        while (position < to) {
            if (text[std::size_t(position)] != '\\') {
                ++position;
                continue;
            }
            const Escape escape = readEscape(position);
            if (escape.end > windowEnd) {
                const bool isWiderThanLine = position == lineStart && cutter.column == 0;
                return {blank != None ? blank : isWiderThanLine ? escape.end : position, None};
            }
            position = escape.end;
            if (position > earliest)
                (escape.countsAs == ' ' ? blank : punctuation) = position;
        }
        if (blank == None)
            punctuation =
                std::max(punctuation, findLast(Punctuation, std::max({punctuation, start, earliest}), to));
        return {blank, punctuation};
    }

    // Blanks at the beginning of a line are no place to end it.
    int firstText() const
    {
        if (cutter.column > 0)
            return lineStart;
        int position = lineStart;
        while (position < windowEnd && isA(text[std::size_t(position)], Space))
            ++position;
        return position;
    }

    int findLast(int kind, int from, int to) const
    {
        for (; to > from; --to)
            if (isA(text[std::size_t(to - 1)], kind))
                return to;
        return None;
    }

    LineCutter& cutter;
    const std::string_view text;
    const int end;
    const std::span<const BreakAttribute> attributes;
    const int width;
    const bool isFinal;
    std::vector<LineCut>& breaks;

    int lineStart = 0;
    int full = 0;      // where the width is used up
    int windowEnd = 0; // the same, or behind what cannot be broken there
    int earliest = 0;
};

int LineCutter::findBreaks(PendingText const& text, int width, bool isFinal, std::vector<LineCut>& breaks)
{
    const int size = int(text.text().size());
    if (isFinal && size <= width - column - indentation) {
        startLine();
        return size;
    }
    return Pass(*this, text, width, isFinal, breaks).findAll();
}
