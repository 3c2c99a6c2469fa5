// Steps through a text: from a place to the next one, by characters, words, lines and paragraphs.
#pragma once

class StyledText;

enum class TextUnit
{
    Character,
    Word,
    Expression, // a word, without the blanks between it and the caret
    Line,       // to the same column of another line
    LineEdge,
    ParagraphEdge,
    TextEdge
};

struct TextStep
{
    TextUnit unit = TextUnit::Character;
    bool isForward = true;
};

// -1 where there is none. A range that shrinks by words keeps the words that are left.
int StepFrom(StyledText const& text, int position, TextStep step, bool isShrinking = false);

struct TextSpan
{
    int start = 0, end = 0;

    friend bool operator==(TextSpan const&, TextSpan const&) = default;
};
// The word that a character belongs to, or the blanks that it is one of.
TextSpan WordAround(StyledText const& text, int character);
// Without its break; an empty one is its break.
TextSpan ParagraphAround(StyledText const& text, int position);
