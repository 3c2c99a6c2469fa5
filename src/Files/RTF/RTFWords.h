// The words of RTF that mean something to cells. All others are passed over.
#pragma once

#include <cstdint>
#include <string_view>

namespace rtf {

enum class Destination : std::uint8_t
{
    Text,
    Fonts,
    Colors,
    Styles,
    Picture,
    Note, // text that stands behind the paragraph: notes, remarks, boxes
    Field,
    Instruction, // of the field
    ObjectClass,
    Frame, // whose properties are no text
    Skipped
};

enum class Act : std::uint8_t
{
    Destination, // the group holds something else than text; the value says what
    Character,   // the value stands there
    NoteNumber,
    Formula, // a part of one, with signs around it
    Mark,    // a bit of the format, on or off
    NoMark,
    Font,
    Size,
    Color,
    Background,
    Shift, // 1 raises, -1 lowers, 0 ends it
    Plain,
    Heading,   // of that level, from 0
    Alignment, // of the paragraph: 0 at the left, 1 in the middle, 2 at the right
    Paragraph, // without what was said of the last one
    InTable,   // the paragraph belongs to a cell of a table
    Row,       // its cells follow, each with what is said of it before its right edge
    Covered,   // by the cell at the left or above
    CellEdge,
    Language,
    Style, // all words of that style
    BasedOn,
    Unicode,
    SubstituteCount,
    DefaultFont,
    CodePage,
    Charset,
    Red,
    Green,
    Blue,
    PictureFormat,
    PictureWidth, // in twentieths of a point
    PictureHeight,
    PictureScaleX, // in hundredths
    PictureScaleY,
    Bytes
};

enum Mark : std::uint16_t
{
    Bold = 1,
    Italic = 2,
    Underline = 4,
    StrikeThrough = 8,
    Outline = 16,
    Shadow = 32,
    Hidden = 64,
    // Of writings other than the European ones.
    OtherBold = 128,
    OtherItalic = 256
};

struct Word
{
    std::string_view name;
    Act act;
    int value = 0;
};

// By which other cells one is covered.
enum Cover : std::uint8_t
{
    FromLeft = 1,
    FromAbove = 2
};

// Behind the cells and rows of tables; no text has them.
constexpr char16_t CellEnd = 0x1F, RowEnd = 0x1E;

// What stands around a part of a formula, by the value of its word.
struct FormulaSigns
{
    std::u16string_view before, behind;
};
FormulaSigns SignsOfPart(int value);

// Of a font that has signs in the places of letters; 0 for a code that nobody knows.
char16_t SignOfFont(std::string_view font, std::uint8_t code);

// Null for one that nothing here knows.
Word const* FindWord(std::string_view name);

// Before the names of this program's own styles, by which cells come back as they were: those of cells, of
// the labels beside them, of selected words, and of what is no text but code or a formula.
constexpr std::string_view CellStyleMark = "QuorvellineCell", LabelStyleMark = "QuorvellineInlineCell",
                           SelectionStyleMark = "QuorvellineSelection", FormStyleMark = "QuorvellineFormat";

// The encoding of a text that says \ansicpg; null for an unknown one.
char const* EncodingOfCodePage(int page);

}
