// One line of a text, in the text's coordinates: they begin at its top left corner.
#pragma once

#include "Foundation/Geometry.h"

#include <algorithm>
#include <cstdint>

enum class TextLineEnd : std::uint8_t
{
    Wrap,      // what follows has no room
    Hyphen,    // the same, and a hyphen is drawn there that is no part of the text
    LineBreak, // one within a paragraph
    ParagraphBreak,
    TextEnd
};

// What stands on a line of an object that two lines share.
struct ObjectPart
{
    FixCoord width = 0, ascent = 0, descent = 0;

    friend bool operator==(ObjectPart const&, ObjectPart const&) = default;
};

// Where a line may end within an object, which goes on in the next one.
struct ObjectBreak
{
    int place = 0; // as the object counts; 0 for none
    ObjectPart before, behind;
    bool isWelcome = false; // rather than others

    friend bool operator==(ObjectBreak const&, ObjectBreak const&) = default;
};

struct TextLine
{
    int start = 0;
    int length = 0;   // with all that stands at its end
    int trailing = 0; // the blanks and the break at its end, which take no room

    TextLineEnd ending = TextLineEnd::Wrap;
    bool startsParagraph = false;
    bool hasTab = false;
    bool isAboveObject = false; // a table or a picture, much higher than the line, begins the next one

    ObjectBreak objectBreak; // in the object at its end
    ObjectPart rest;         // of the object before it, with which it begins

    FixCoord top = 0;
    FixCoord spacing = 0; // between paragraphs, above the first line
    FixCoord extra = 0;   // between lines, above the ascent
    FixCoord ascent = 0;
    FixCoord descent = 0;
    // The extra space between lines of plain text, and how far this one reaches beyond its letters' room.
    FixCoord usualExtra = 0, above = 0, below = 0;
    FixCoord indent = 0;
    FixCoord width = 0;     // without what takes no room
    FixCoord shrink = 0;    // that its blanks give up to take one more word
    FixCoord available = 0; // from the indent on

    int end() const { return start + length; }
    // Of what is drawn.
    int contentEnd() const { return end() - trailing; }
    bool endsInHyphen() const { return ending == TextLineEnd::Hyphen; }
    // At a break or the end of the text, and not for want of room.
    bool endsHard() const { return ending >= TextLineEnd::LineBreak; }
    bool endsInObject() const { return objectBreak.place > 0; }
    bool beginsInObject() const { return rest.width > 0; }
    bool isLast() const { return ending == TextLineEnd::TextEnd; }
    FixCoord height() const { return spacing + extra + ascent + descent; }
    FixCoord bottom() const { return SaturatedFixCoord(std::int64_t(top) + height()); }
    FixCoord baseline() const { return bottom() - descent; }

    // What reaches further than letters do uses up the space between the lines first.
    void standBelow(TextLine const& before)
    {
        const FixCoord reach = above + before.below;
        const FixCoord least = std::clamp(usualExtra, 0, FixCoordsPerPoint);
        extra = reach > 0 ? std::max(usualExtra - reach, least) : usualExtra;
    }

    friend bool operator==(TextLine const&, TextLine const&) = default;
};
