#include "Text/Editing/TextMotion.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Text/TextCharacters.h"
#include "Text/VXRec.h"

#include <algorithm>

namespace {

// Reads a text in one direction from a place on.
class Walk
{
public:
    Walk(VXRec const& text, int position, bool isForward)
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

    VXRec const& text;
    std::u16string_view const characters;
    bool const isForward;
    int place;
};

// Without the marks and brackets around it, unless they belong to it: "(see", "f(x),".
TextSpan withoutMarks(std::u16string_view characters, TextSpan word)
{
    constexpr std::u16string_view marks = u".,;:!?\"'\u2026\u3001\u3002";
    const auto isMark = [&](int place) { return marks.find(characters[std::size_t(place)]) != marks.npos; };
    const auto firstOf = [&](bool (*isBracket)(Unicode), int start) {
        while (start < word.end && !isBracket(characters[std::size_t(start)]))
            ++start;
        return start;
    };
    while (word.start < word.end && isMark(word.end - 1))
        --word.end;
    while (word.start < word.end && isMark(word.start))
        ++word.start;
    if (word.start < word.end && IsOpeningBracket(characters[std::size_t(word.start)]) &&
        firstOf(IsClosingBracket, word.start) >= word.end - 1)
        ++word.start;
    if (word.start < word.end && IsClosingBracket(characters[std::size_t(word.end - 1)]) &&
        firstOf(IsOpeningBracket, word.start) == word.end)
        --word.end;
    return word;
}

int characterStep(VXRec const& text, int position, bool isForward)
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
int wordStep(VXRec const& text, int position, bool isForward, bool skipsBlanks, bool isShrinking)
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
int lineStep(VXRec const& text, int position, bool isForward)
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

int lineEdge(VXRec const& text, int position, bool isForward)
{
    const int line = text.lineAt(position);
    return isForward ? text.lastPlaceInLine(line) : text.lines()[std::size_t(line)].start;
}

int paragraphEdge(VXRec const& text, int position, bool isForward)
{
    Walk walk(text, position, isForward);
    while (!walk.isAtEnd() && !walk.isAtParagraphBreak())
        walk.step();
    return walk.position();
}

}

int StepFrom(VXRec const& text, int position, TextStep step, bool isShrinking)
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

TextSpan WordAround(VXRec const& text, int character)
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
        const TextSpan word = withoutMarks(text.text(), {back.position(), forward.position()});
        if (word.start <= place && place < word.end)
            return word;
    } else {
        back.passBlanks();
        forward.passBlanks();
    }
    return {back.position(), forward.position()};
}

TextSpan ParagraphAround(VXRec const& text, int position)
{
    const TextSpan paragraph = {paragraphEdge(text, position, false), paragraphEdge(text, position, true)};
    const bool isEmpty = paragraph.start == paragraph.end && paragraph.end < text.length();
    return {paragraph.start, isEmpty ? paragraph.end + 1 : paragraph.end};
}
