#include "Text/Editing/TextMotion.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Text/StyledText.h"
#include "Text/TextCharacters.h"

#include <algorithm>

namespace {

// Reads a text in one direction from a place on.
class Walk
{
public:
    Walk(StyledText const& text, int position, bool isForward)
        : text(text), characters(text.text()), isForward(isForward), place(position)
    {}

    int position() const { return place; }
    bool isAtEnd() const { return isForward ? place >= int(characters.size()) : place <= 0; }

    bool isAtTab() const { return !isAtEnd() && next() == '\t'; }
    bool isAtWord() const { return !isAtEnd() && !IsBlankCharacter(next()); }
    bool isAtBlank() const { return !isAtEnd() && IsBlankCharacter(next()) && next() != '\t'; }
    bool isAtParagraphBreak() const
    {
        return !isAtEnd() && text.roleAt(isForward ? place : place - 1) == CharacterRole::ParagraphBreak;
    }

    void step()
    {
        const Unicode* const start = characters.data();
        place += isForward ? CharacterUnits(start + place, int(characters.size()) - place)
                           : -CharacterUnitsBefore(start, place);
    }
    void passWord()
    {
        while (isAtWord())
            step();
    }
    void passBlanks()
    {
        while (isAtBlank())
            step();
    }

private:
    Unicode next() const { return characters[std::size_t(isForward ? place : place - 1)]; }

    StyledText const& text;
    std::u16string_view const characters;
    bool const isForward;
    int place;
};

// Without the marks and brackets around it, unless they belong to it: "(see", "f(x),".
TextSpan withoutMarks(std::u16string_view characters, TextSpan word)
{
    constexpr std::u16string_view marks = u".,;:!?\"'\u2026\u3001\u3002";
    const auto isMark = [&](int place) { return marks.find(characters[std::size_t(place)]) != marks.npos; };
    // Also true of what is no bracket.
    const auto hasPartner = [&](int place, int step) {
        for (int depth = 0; word.start <= place && place < word.end; place += step) {
            const Unicode c = characters[std::size_t(place)];
            depth += int(IsOpeningBracket(c)) - int(IsClosingBracket(c));
            if (depth == 0)
                return true;
        }
        return false;
    };
    while (word.start < word.end && isMark(word.end - 1))
        --word.end;
    while (word.start < word.end && isMark(word.start))
        ++word.start;
    const std::u16string_view all =
        characters.substr(std::size_t(word.start), std::size_t(word.end - word.start));
    const auto firstClosing = std::ranges::find_if(all, IsClosingBracket);
    if (!all.empty() && IsOpeningBracket(all.front()) && all.end() - firstClosing <= 1)
        ++word.start;
    while (word.start < word.end && !hasPartner(word.start, 1))
        ++word.start;
    while (word.start < word.end && !hasPartner(word.end - 1, -1))
        --word.end;
    return word;
}

// Whether a comma between digits divides two numbers there: not in 2,5 and 1,234,567, but in 10,20,30 and in
// brackets of lists.
bool isListOfNumbers(std::u16string_view characters, TextSpan word)
{
    const auto end = std::size_t(word.end);
    const std::size_t first = characters.find(u',', std::size_t(word.start));
    const std::size_t second = first < end ? characters.find(u',', first + 1) : end;
    const bool isInBrackets =
        word.start > 0 &&
        std::u16string_view(u"[{").find(characters[std::size_t(word.start) - 1]) != characters.npos;
    return isInBrackets || (second < end && second - first != 4);
}

// Of a list without blanks the value that stands there.
TextSpan valueAt(std::u16string_view characters, TextSpan word, int place)
{
    const bool isList = isListOfNumbers(characters, word);
    const auto isDigit = [&](int at) {
        return word.start <= at && at < word.end && IsASCIIDigit(characters[std::size_t(at)]);
    };
    TextSpan value = word;
    int depth = 0;
    for (int i = word.start; i < value.end; ++i) {
        const Unicode c = characters[std::size_t(i)];
        depth += int(IsOpeningBracket(c)) - int(IsClosingBracket(c));
        if (c == ',' && depth == 0 && (isList || !(isDigit(i - 1) && isDigit(i + 1))))
            (i < place ? value.start : value.end) = i < place ? i + 1 : i;
    }
    return value;
}

int characterStep(StyledText const& text, int position, bool isForward)
{
    Walk walk(text, position, isForward);
    if (walk.isAtEnd())
        return -1;
    do
        walk.step();
    while (text.isWithinCharacter(walk.position()));
    return walk.position();
}

// A tab is a word of its own.
int wordStep(StyledText const& text, int position, bool isForward, bool skipsBlanks, bool isShrinking)
{
    Walk walk(text, position, isForward);
    if (isShrinking) {
        walk.passWord();
        if (walk.isAtTab())
            walk.step();
        else
            walk.passBlanks();
        return walk.position();
    }
    if (walk.isAtTab())
        walk.step();
    else if (skipsBlanks)
        walk.passBlanks();
    walk.passWord();
    return walk.position();
}

// Columns are counted in characters.
int lineStep(StyledText const& text, int position, bool isForward)
{
    const int line = text.lineAt(position);
    const int other = isForward ? line + 1 : line - 1;
    if (other < 0 || other >= int(text.lines().size()))
        return -1;
    const int column = position - text.lines()[std::size_t(line)].start;
    int place = std::min(text.lines()[std::size_t(other)].start + column, text.lastPlaceInLine(other));
    while (text.isWithinCharacter(place))
        --place;
    return place;
}

int lineEdge(StyledText const& text, int position, bool isForward)
{
    const int line = text.lineAt(position);
    return isForward ? text.lastPlaceInLine(line) : text.lines()[std::size_t(line)].start;
}

int paragraphEdge(StyledText const& text, int position, bool isForward)
{
    Walk walk(text, position, isForward);
    while (!walk.isAtEnd() && !walk.isAtParagraphBreak())
        walk.step();
    return walk.position();
}

}

int StepFrom(StyledText const& text, int position, TextStep step, bool isShrinking)
{
    switch (step.unit) {
    case TextUnit::Character:
        return characterStep(text, position, step.isForward);
    case TextUnit::Word:
    case TextUnit::Expression:
        return wordStep(text, position, step.isForward, step.unit == TextUnit::Word, isShrinking);
    case TextUnit::Line:
        return lineStep(text, position, step.isForward);
    case TextUnit::LineEdge:
        return lineEdge(text, position, step.isForward);
    case TextUnit::ParagraphEdge:
        return paragraphEdge(text, position, step.isForward);
    case TextUnit::TextEdge:
        return step.isForward ? text.length() : 0;
    }
    return -1;
}

TextSpan WordAround(StyledText const& text, int character)
{
    if (text.isEmpty())
        return {};
    const int place = std::clamp(character, 0, text.length() - 1);
    Walk back(text, place, false), forward(text, place, true);
    if (forward.isAtTab())
        return {place, place + 1};
    if (forward.isAtWord()) {
        back.passWord();
        forward.passWord();
        const TextSpan word =
            valueAt(text.text(), withoutMarks(text.text(), {back.position(), forward.position()}), place);
        if (word.start <= place && place < word.end)
            return word;
    } else {
        back.passBlanks();
        forward.passBlanks();
    }
    return {back.position(), forward.position()};
}

TextSpan ParagraphAround(StyledText const& text, int position)
{
    const TextSpan paragraph = {paragraphEdge(text, position, false), paragraphEdge(text, position, true)};
    const bool isEmpty = paragraph.start == paragraph.end && paragraph.end < text.length();
    return {paragraph.start, isEmpty ? paragraph.end + 1 : paragraph.end};
}
