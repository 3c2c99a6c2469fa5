#include "Text/LineBreaker.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Fonts/TextPen.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Hyphenation.h"
#include "Text/LineHeight.h"
#include "Text/NestedObjects.h"
#include "Text/Spelling/Letters.h"
#include "Text/StyledText.h"
#include "Text/TabStops.h"
#include "Text/TextFont.h"
#include "Text/TextPieces.h"

#include <algorithm>
#include <array>

namespace {

// Longer words are cut wherever the line ends.
constexpr int LongestWord = 250;
constexpr int LongestName = 40;
// A shorter one at the end of the text is still being written.
constexpr int ShortestLastWord = 17;

bool breaksWithin(TextRun const& run)
{
    return GetCellStyleBool(run.style, StyleOption::LineBreakWithin);
}

}

LineBreaker::LineBreaker(StyledText const& text) : text(text), characters(text.text())
{
    constexpr double most = 0.08; // of the letters' size: a third of a blank
    TextSettings const& settings = text.settings();
    if (settings.wraps && settings.justification > 0)
        shrinkOfBlank = FixCoord(most * GetFontSize(settings.style->font) *
                                 GetFontMagnificationRatio(settings.style->font));
}

TextLine LineBreaker::lineFrom(int start)
{
    TextLine line;
    line.start = lineStart = start;
    placeIndent(line);
    const int full = fill(line);
    if (full == text.length() || IsBreak(text.roleAt(full)))
        endAtBreak(line, full);
    else
        endFull(line, full);
    MeasureLineHeight(text, line);
    line.isAboveObject = !line.endsHard() && beginsWithHighObject(line.end(), line.ascent + line.descent);
    return line;
}

bool LineBreaker::beginsWithHighObject(int place, FixCoord lineHeight) const
{
    constexpr int leastLines = 3; // others stand in the midst of a sentence
    TextRun const& run = runAt(place);
    if (!run.object)
        return false;
    const TextObjectMetrics object = MeasureObject({text, run});
    return object.ascent + object.descent > leastLines * lineHeight;
}

void LineBreaker::placeIndent(TextLine& line) const
{
    TextSettings const& settings = text.settings();
    line.startsParagraph = line.start == 0 || text.roleAt(line.start - 1) == CharacterRole::ParagraphBreak;
    const FixCoord indent = FixCoord(GetCellStyleInt(settings.style, StyleOption::ParagraphIndent) *
                                     GetFontMagnificationRatio(settings.style->font));
    line.indent = std::max(line.startsParagraph ? indent : -indent, 0);
    line.available = std::max(settings.width - line.indent, 0);
}

// Every line takes one character, however narrow it is.
int LineBreaker::fill(TextLine const& line)
{
    places.assign(1, 0);
    const FixCoord limit = text.settings().wraps ? line.available : UnboundedWidth;
    FormatRuns const& runs = text.runs();
    int at = line.start;
    runAt(at);
    for (int i = lastRun; at < text.length(); ++i) {
        const int end = runs.endOf(i);
        while (at < end) {
            const CharacterRole role = text.roleAt(at);
            const bool hasRoom = runs[i].object               ? takeObject(at, runs[i], limit)
                                 : role == CharacterRole::Tab ? takeTab(at, runs[i], limit)
                                 : IsBreak(role)              ? false
                                                              : takeGlyphs(at, end, runs[i], limit);
            if (!hasRoom)
                return at;
        }
    }
    return at;
}

void LineBreaker::put(FixCoord advance, int units)
{
    places.insert(places.end(), std::size_t(units), places.back() + advance);
}

// False at a character that has no room; otherwise up to the end, or to one that is no glyph.
bool LineBreaker::takeGlyphs(int& at, int end, TextRun const& run, FixCoord limit)
{
    TextPen pen(TextFont(run.style), places.back());
    const bool hasSoftSeparators = text.hasSoftSeparators();
    while (at < end) {
        at += takeLetters(pen, characters.substr(std::size_t(at), std::size_t(end - at)), limit);
        if (at == end)
            return true;
        const Unicode* const character = characters.data() + at;
        const CharacterRole role = RoleOfCharacter(*character, hasSoftSeparators);
        if (role != CharacterRole::Glyph && role != CharacterRole::Invisible)
            return true;
        const int units = CharacterUnits(character, end - at);
        if (role == CharacterRole::Glyph)
            pen.put(units == 2 ? JoinSurrogates(character[0], character[1]) : char32_t(*character));
        else
            pen.lift();
        const FixCoord x = pen.end();
        if (x > limit && at > lineStart && x > limit + shrinkBetween(lineStart, at))
            return false;
        places.insert(places.end(), std::size_t(units), x);
        at += units;
    }
    return true;
}

// Characters of one unit that have room: nearly all text. Answers how many it takes.
int LineBreaker::takeLetters(TextPen& pen, std::u16string_view letters, FixCoord limit)
{
    std::array<FixCoord, 64> ends;
    std::size_t count = 0;
    TextPen ownPen = pen;
    for (const Unicode letter : letters.substr(0, ends.size())) {
        if (RoleOfCharacter(letter, true) != CharacterRole::Glyph || IsHighSurrogate(letter))
            break;
        const FixCoord end = ownPen.endWith(letter);
        if (end > limit)
            break;
        ownPen.put(letter, end);
        ends[count++] = end;
    }
    pen = ownPen;
    places.insert(places.end(), ends.begin(), ends.begin() + count);
    return int(count);
}

bool LineBreaker::takeTab(int& at, TextRun const& run, FixCoord limit)
{
    const FixCoord x = places.back();
    const FixCoord width = TabWidth(text, run, x);
    if (x + width > limit && at > lineStart)
        return false;
    put(std::min(width, limit - x));
    ++at;
    return true;
}

bool LineBreaker::takeObject(int& at, TextRun const& run, FixCoord limit)
{
    const TextObjectMetrics object = MeasureObject({text, run});
    const FixCoord beyond = places.back() + object.width - limit;
    if (at > lineStart && (object.hasLines() || (beyond > 0 && beyond > shrinkBetween(lineStart, at))))
        return false;
    put(object.width);
    ++at;
    return true;
}

void LineBreaker::endAtBreak(TextLine& line, int end) const
{
    line.isLast = end == text.length();
    line.endsParagraph = line.isLast || text.roleAt(end) == CharacterRole::ParagraphBreak;
    line.endsInLineBreak = !line.endsParagraph;
    endAt(line, end, line.isLast ? end : end + 1);
}

void LineBreaker::endAt(TextLine& line, int contentEnd, int end, FixCoord hyphen) const
{
    line.length = end - line.start;
    line.trailing = end - contentEnd;
    line.shrink = std::clamp(widthBefore(contentEnd) + hyphen - line.available, 0,
                             shrinkBetween(line.start, contentEnd));
    line.width = widthBefore(contentEnd) - line.shrink;
    line.hasTab =
        characters.substr(std::size_t(line.start), std::size_t(contentEnd - line.start)).find('\t') !=
        characters.npos;
}

void LineBreaker::endFull(TextLine& line, int full) const
{
    if (text.roleAt(full) == CharacterRole::Tab)
        return endAt(line, full, full);
    int next = full;
    while (next < text.length() && IsBlankCharacter(characters[std::size_t(next)]))
        ++next;
    if (next > full && !isMarkBehindBlank(next))
        return endBefore(line, full);
    int wordStart = full;
    while (wordStart > line.start && !(isBreakAllowed(wordStart) && fits(line, wordStart)))
        --wordStart;
    // A picture too wide to follow the word in the next line either has one for itself.
    TextRun const& following = runAt(full);
    const FixCoord word = widthBefore(full) - widthBefore(wordStart);
    if (following.object && word + MeasureObject({text, following}).width > text.settings().width)
        return endBefore(line, full);
    CellStyle const* const style = following.style;
    const FixCoord freeZone =
        FixCoord(GetCellStyleInt(style, StyleOption::HyphenationOptionsHyphenationFreeZone) *
                 GetFontMagnificationRatio(style->font));
    const int contentEnd = withoutBlanks(line.start, wordStart);
    const FixCoord free = line.available - widthBefore(contentEnd);
    // Else a justified line gets wide gaps.
    const bool isFilled =
        text.settings().justification * free <= StretchOfGaps(text, line.start, contentEnd, GoodStretch);
    const bool isTight = wordStart > line.start && free <= freeZone && isFilled;
    if (isTight || !endAtHyphen(line, full))
        endBefore(line, wordStart > line.start ? wordStart : placeInWord(line, full));
}

// Formulas without blanks are long words, in which no name and no number is cut.
int LineBreaker::placeInWord(TextLine const& line, int full) const
{
    const auto isInName = [&](int place) {
        const auto belongs = [](Unicode c) { return IsLetter(c) || IsASCIIDigit(c) || c == '.'; };
        return belongs(characters[std::size_t(place - 1)]) && belongs(characters[std::size_t(place)]);
    };
    int place = full;
    while (place > line.start && full - place < LongestName && isInName(place))
        --place;
    return place > line.start && full - place < LongestName ? place : full;
}

// The blanks on both sides of the place hang over, up to a break.
void LineBreaker::endBefore(TextLine& line, int place) const
{
    int end = place;
    while (end < text.length() && !line.endsHard()) {
        const CharacterRole role = text.roleAt(end);
        if (!IsBreak(role) && !IsBlankCharacter(characters[std::size_t(end)]))
            break;
        line.endsParagraph = role == CharacterRole::ParagraphBreak;
        line.endsInLineBreak = role == CharacterRole::LineBreak;
        ++end;
    }
    endAt(line, withoutBlanks(line.start, place), end);
}

bool LineBreaker::endAtHyphen(TextLine& line, int full) const
{
    constexpr int leastBeforeHyphen = 2;
    CellStyle* const style = runAt(full).style;
    if (!GetCellStyleBool(style, StyleOption::Hyphenation) || full - line.start < leastBeforeHyphen)
        return false;
    int start = full, end = full + 1;
    while (start > 0 && full - start < LongestWord && !isBreakAllowed(start))
        --start;
    while (end < text.length() && end - start < LongestWord && !isBreakAllowed(end))
        ++end;
    if (end == text.length() && end - start <= ShortestLastWord)
        return false;
    const std::vector<HyphenPoint> points = FindHyphenPoints(style, text.text(start, end));
    for (auto point = points.rbegin(); point != points.rend(); ++point) {
        const int place = start + point->position;
        if (place <= line.start || place > full)
            continue;
        const FixCoord hyphen = point->needsHyphen ? GetHyphenWidth(style) : 0;
        if (!fits(line, place, hyphen))
            continue;
        line.endsInHyphen = point->needsHyphen;
        endAt(line, place, place, hyphen);
        return true;
    }
    return false;
}

FixCoord LineBreaker::shrinkBetween(int start, int end) const
{
    const std::u16string_view between = text.text(start, end);
    // What stands behind a tab keeps to its stop.
    return shrinkOfBlank > 0 && between.find(u'\t') == between.npos ? shrinkOfBlank * CountSpaces(between)
                                                                    : 0;
}

bool LineBreaker::fits(TextLine const& line, int end, FixCoord hyphen) const
{
    const int contentEnd = withoutBlanks(line.start, end);
    const FixCoord beyond = widthBefore(contentEnd) + hyphen - line.available;
    return beyond <= 0 || beyond <= shrinkBetween(line.start, contentEnd);
}

Unicode LineBreaker::at(int position) const
{
    return position >= 0 && position < text.length() ? characters[std::size_t(position)] : Unicode(0);
}

// French has a blank before its marks, and within its quotes.
bool LineBreaker::isMarkBehindBlank(int position) const
{
    constexpr std::u16string_view marks = u";:!?%\u00BB\u203A", openingQuotes = u"\u00AB\u2039";
    const auto isPartOfWord = [](Unicode c) {
        return IsLetter(c) || IsASCIIDigit(c) || c == ObjectCharacter;
    };
    const auto isBlank = [](Unicode c) { return c == 0 || IsBlankCharacter(c); };
    if (!isBlank(at(position - 1)))
        return false;
    return (marks.find(at(position)) != marks.npos && !isPartOfWord(at(position + 1))) ||
           (openingQuotes.find(at(position - 2)) != openingQuotes.npos && !isPartOfWord(at(position - 3)));
}

bool LineBreaker::isBreakAllowed(int position) const
{
    if (text.isWithinCharacter(position) || isMarkBehindBlank(position))
        return false;
    if (!IsLineBreakAllowed(at(position - 1), at(position - 2), at(position)))
        return false;
    return breaksWithin(runAt(position - 1)) || breaksWithin(runAt(position));
}

TextRun const& LineBreaker::runAt(int position) const
{
    FormatRuns const& runs = text.runs();
    while (lastRun > 0 && runs[lastRun].start > position)
        --lastRun;
    while (lastRun + 1 < runs.count() && runs[lastRun + 1].start <= position)
        ++lastRun;
    return runs[lastRun];
}

int LineBreaker::withoutBlanks(int start, int end) const
{
    while (end > start && IsBlankCharacter(characters[std::size_t(end - 1)]))
        --end;
    return end;
}
