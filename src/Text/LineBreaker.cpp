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
// A shorter one at the end of the text is still being written, unless it ends in a full stop or the like.
constexpr int ShortestLastWord = 17;

bool breaksWithin(TextRun const& run)
{
    return GetCellStyleBool(run.style, StyleOption::LineBreakWithin);
}

TextLineEnd endAtRole(CharacterRole role)
{
    return role == CharacterRole::ParagraphBreak ? TextLineEnd::ParagraphBreak
           : role == CharacterRole::LineBreak    ? TextLineEnd::LineBreak
                                                 : TextLineEnd::Wrap;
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

TextLine LineBreaker::lineFrom(int start, TextLine const* before)
{
    lineStart = start;
    rest = before ? before->objectBreak.behind : ObjectPart();
    placeIndent();
    return makeLine(findEnd(fill()));
}

bool LineBreaker::startsParagraph() const
{
    return lineStart == 0 || text.roleAt(lineStart - 1) == CharacterRole::ParagraphBreak;
}

void LineBreaker::placeIndent()
{
    TextSettings const& settings = text.settings();
    const FixCoord ofParagraph = FixCoord(GetCellStyleInt(settings.style, StyleOption::ParagraphIndent) *
                                          GetFontMagnificationRatio(settings.style->font));
    indent = std::max(startsParagraph() ? ofParagraph : -ofParagraph, 0);
    available = std::max(settings.width - indent, 0);
}

int LineBreaker::fill()
{
    places.assign(1, rest.width);
    const FixCoord limit = text.settings().wraps ? available : UnboundedWidth;
    FormatRuns const& runs = text.runs();
    int at = lineStart;
    runAt(at);
    for (int i = lastRun; at < text.length(); ++i) {
        const int end = runs.endOf(i);
        while (at < end)
            if (!take(at, end, runs[i], limit))
                return at;
    }
    return at;
}

// False at a break, and where there is no room; otherwise it moves on.
bool LineBreaker::take(int& at, int end, TextRun const& run, FixCoord limit)
{
    if (run.object)
        return takeObject(at, run, limit);
    const CharacterRole role = text.roleAt(at);
    if (role == CharacterRole::Tab)
        return takeTab(at, run, limit);
    return !IsBreak(role) && takeGlyphs(at, end, run, limit);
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
        if (x > limit && !isEmptyUpTo(at) && x > limit + shrinkBefore(at))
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
    if (x + width > limit && !isEmptyUpTo(at))
        return false;
    put(std::min(width, limit - x));
    ++at;
    return true;
}

bool LineBreaker::takeObject(int& at, TextRun const& run, FixCoord limit)
{
    const TextObjectMetrics object = MeasureObject({text, run});
    const FixCoord beyond = places.back() + object.width - limit;
    const bool fits = !object.hasLines() && (beyond <= 0 || beyond <= shrinkBefore(at));
    // A line that it begins takes all of it, unless two lines can share it.
    if (!fits && (!isEmptyUpTo(at) || (object.hasLines() && endInObject(at, at))))
        return false;
    put(object.width);
    ++at;
    return true;
}

LineBreaker::End LineBreaker::findEnd(int full) const
{
    if (full == text.length())
        return {full, full, TextLineEnd::TextEnd};
    const CharacterRole role = text.roleAt(full);
    if (IsBreak(role))
        return {full, full + 1, endAtRole(role)};
    if (role == CharacterRole::Tab)
        return {full, full, TextLineEnd::Wrap};
    int next = full;
    while (next < text.length() && IsBlankCharacter(characters[std::size_t(next)]))
        ++next;
    return next > full && !isMarkBehindBlank(next) ? endBefore(full) : endAtWord(full);
}

// Before the word that has no room, or within it.
LineBreaker::End LineBreaker::endAtWord(int full) const
{
    int wordStart = full;
    while (wordStart > lineStart && !(isBreakAllowed(wordStart) && fits(wordStart)))
        --wordStart;
    const bool isFirstWord = isEmptyUpTo(wordStart);
    const bool isFilled = !isFirstWord && isFilledUpTo(wordStart, runAt(full).style);
    if (!isFilled)
        if (const std::optional<End> divided = endInObject(wordStart, full))
            return *divided;
    // A picture too wide to follow the word in the next line either has one for itself.
    TextRun const& following = runAt(full);
    const FixCoord word = widthBefore(full) - widthBefore(wordStart);
    if (following.object && word + MeasureObject({text, following}).width > text.settings().width)
        return endBefore(full);
    if (isFilled)
        return endBefore(wordStart);
    if (const std::optional<End> hyphenated = endAtHyphen(full))
        return *hyphenated;
    return endBefore(isFirstWord ? placeInWord(full) : wordStart);
}

std::optional<LineBreaker::End> LineBreaker::endInObject(int wordStart, int full) const
{
    CellStyle const* const style = text.settings().style;
    if (text.settings().justification == 0 && !GetCellStyleBool(style, StyleOption::Hyphenation))
        return {};
    for (int position = std::min(full, text.length() - 1); position >= wordStart; --position)
        if (runAt(position).object)
            if (const ObjectBreak chosen = chooseBreak(position); chosen.place > 0)
                return End{position + 1, position + 1, TextLineEnd::Wrap, 0, chosen};
    return {};
}

// The last one that fits, and rather a welcome one that fills the line.
ObjectBreak LineBreaker::chooseBreak(int position) const
{
    // What stands close behind the object goes with its rest.
    int end = position + 1;
    while (end < text.length() && end - position < LongestWord && !isBreakAllowed(end))
        ++end;
    TextRun const& behind = runAt(position + 1 < text.length() ? position + 1 : position);
    const FixCoord wordBehind =
        GetWidthOfString(TextFont(behind.style), text.text(position + 1, withoutBlanks(end)));

    CellStyle const* const style = text.settings().style;
    ObjectBreak chosen;
    for (ObjectBreak const& each : runAt(position).object->breaks()) {
        const FixCoord width = widthBefore(position) + each.before.width;
        if (width > available + shrinkBefore(position))
            break;
        if (each.behind.width + wordBehind > text.settings().width)
            continue;
        const bool isBetter = each.isWelcome || !chosen.isWelcome ||
                              !isFilled(position, widthBefore(position) + chosen.before.width, style);
        if (isBetter)
            chosen = each;
    }
    return chosen;
}

// Formulas without blanks are long words, in which no name and no number is cut.
int LineBreaker::placeInWord(int full) const
{
    const auto isInName = [&](int place) {
        const auto belongs = [](Unicode c) { return IsLetter(c) || IsASCIIDigit(c) || c == '.'; };
        return belongs(characters[std::size_t(place - 1)]) && belongs(characters[std::size_t(place)]);
    };
    int place = full;
    while (place > lineStart && full - place < LongestName && isInName(place))
        --place;
    return place > lineStart && full - place < LongestName ? place : full;
}

// The blanks on both sides of the place hang over, up to a break.
LineBreaker::End LineBreaker::endBefore(int place) const
{
    End end = {withoutBlanks(place), place, TextLineEnd::Wrap};
    for (; end.next < text.length() && end.kind == TextLineEnd::Wrap; ++end.next) {
        end.kind = endAtRole(text.roleAt(end.next));
        if (end.kind == TextLineEnd::Wrap && !IsBlankCharacter(characters[std::size_t(end.next)]))
            break;
    }
    return end;
}

std::optional<LineBreaker::End> LineBreaker::endAtHyphen(int full) const
{
    constexpr int leastBeforeHyphen = 2;
    CellStyle* const style = runAt(full).style;
    if (!GetCellStyleBool(style, StyleOption::Hyphenation) || full - lineStart < leastBeforeHyphen)
        return {};
    int start = full, end = full + 1;
    while (start > 0 && full - start < LongestWord && !isBreakAllowed(start))
        --start;
    while (end < text.length() && end - start < LongestWord && !isBreakAllowed(end))
        ++end;
    const bool isFinished = !IsLetter(characters[std::size_t(end) - 1]) && !runAt(end - 1).object;
    if (end == text.length() && !isFinished && end - start <= ShortestLastWord)
        return {};
    const std::vector<HyphenPoint> points = FindHyphenPoints(style, text.text(start, end));
    for (auto point = points.rbegin(); point != points.rend(); ++point) {
        const int place = start + point->position;
        const FixCoord hyphenWidth = point->needsHyphen ? GetHyphenWidth(style) : 0;
        if (place > lineStart && place <= full && fits(place, hyphenWidth))
            return End{place, place, point->needsHyphen ? TextLineEnd::Hyphen : TextLineEnd::Wrap,
                       hyphenWidth};
    }
    return {};
}

TextLine LineBreaker::makeLine(End const& end) const
{
    const FixCoord width = end.objectBreak.place > 0
                               ? widthBefore(end.content - 1) + end.objectBreak.before.width
                               : widthBefore(end.content);
    TextLine line;
    line.start = lineStart;
    line.length = end.next - lineStart;
    line.trailing = end.next - end.content;
    line.ending = end.kind;
    line.objectBreak = end.objectBreak;
    line.rest = rest;
    line.startsParagraph = startsParagraph();
    line.hasTab = text.text(lineStart, end.content).find(u'\t') != std::u16string_view::npos;
    line.indent = indent;
    line.available = available;
    line.shrink = std::clamp(width + end.hyphenWidth - available, 0, shrinkBefore(end.content));
    line.width = width - line.shrink;
    MeasureLineHeight(text, line);
    line.isAboveObject = !line.endsHard() && beginsWithHighObject(end.next, line.ascent + line.descent);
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

FixCoord LineBreaker::shrinkBefore(int position) const
{
    const std::u16string_view content = text.text(lineStart, position);
    // What stands behind a tab keeps to its stop.
    return shrinkOfBlank > 0 && content.find(u'\t') == content.npos ? shrinkOfBlank * CountSpaces(content)
                                                                    : 0;
}

bool LineBreaker::fits(int end, FixCoord hyphenWidth) const
{
    const int contentEnd = withoutBlanks(end);
    const FixCoord beyond = widthBefore(contentEnd) + hyphenWidth - available;
    return beyond <= 0 || beyond <= shrinkBefore(contentEnd);
}

bool LineBreaker::isFilledUpTo(int end, CellStyle const* style) const
{
    const int contentEnd = withoutBlanks(end);
    return isFilled(contentEnd, widthBefore(contentEnd), style);
}

bool LineBreaker::isFilled(int contentEnd, FixCoord width, CellStyle const* style) const
{
    const FixCoord freeZone =
        FixCoord(GetCellStyleInt(style, StyleOption::HyphenationOptionsHyphenationFreeZone) *
                 GetFontMagnificationRatio(style->font));
    const FixCoord free = available - width;
    return free <= freeZone &&
           text.settings().justification * free <= StretchOfGaps(text, lineStart, contentEnd, GoodStretch);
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

int LineBreaker::withoutBlanks(int end) const
{
    while (end > lineStart && IsBlankCharacter(characters[std::size_t(end - 1)]))
        --end;
    return end;
}
