// The types of boxes. Each is a row of resources/boxes.tsv, from which the build makes the numbers and the
// table; whoever needs to know something of a type asks its row.
#pragma once

#include "Foundation/Types.h"
#include "Options/BoxOptions.h"

#include <array>
#include <cstdint>
#include <initializer_list>

// Where a box lives.
enum class BoxContext : std::uint8_t
{
    Typeset,      // formulas and text
    Graphics2D,   // inside a two-dimensional graphic
    Graphics3D,   // inside a three-dimensional graphic
    GraphicsRoot, // the place of a whole graphic
    Any,          // that of the nearest enclosing box with a true one
    Nowhere       // the dummy primitive
};

enum class BoxFlag : std::uint8_t
{
    StructureUnit,    // a two-dimensional structure of its own, which editing treats as one unit
    TypesetStructure, // pure structure: it can be written in linear syntax
    TextOfChild,      // plain text writes the child in its place
    RestyledChild,    // the same, for those that only restyle or place the child
    StretchCarrier,   // passes stretching on to its child
    PassThrough,      // has no characters of its own and passes everything to its child
    Dynamic,          // its content comes from an evaluation
    Wrapper,          // lexically transparent: its child is the token
    Spreadable,       // can be spread over the children of a row it holds, and gathered again
    Nary,             // any number of children
    Leaf,             // no children
    StringLeaf,       // characters, written as a string
    CellOrValue,
    Value, // counters, values and option values
    Row,
    SubSuperscript,
    UnderOverscript,
    Scripts,
    Tag,           // tags and interpretations
    SelectedWhole, // a range that crosses its edge takes in the whole box
    InputField,
    TracksPointer, // pointing records the rectangle of the outermost one that is a control too
    Control,
    ControlWithoutText, // has no child whose text could stand for it
    ClickableWhole,     // a click selects it whole, wherever it lands inside
    Span,               // stretched characters and lines
    AlmostBasic,        // a token, or a wrapper that may hold one
    NeedsFullForm,      // a tree that holds one is written in full, never in linear syntax
    GraphicBoundary,    // the search for an enclosing graphics complex ends here
    GraphicElement,     // graphics primitives, groups and option boxes
    Graphics2DRoot,
    InGraphics2D,
    GraphicsOption, // axes, frames, labels and the like
    Graphics3DRoot,
    InGraphics3D,
    Inset,
    OwnBackground, // draws the Background option of its own
    KeepsChildren, // new options replace its option holder only
    GraphicsHead,  // stands for a graphics head of the language
};

class BoxFlags
{
public:
    constexpr BoxFlags(std::initializer_list<BoxFlag> flags)
    {
        for (const BoxFlag flag : flags)
            bits |= std::uint64_t(1) << int(flag);
    }
    constexpr bool has(BoxFlag flag) const { return bits >> int(flag) & 1; }

private:
    std::uint64_t bits = 0;
};

// Child counts below zero.
enum ChildCountCode : std::int8_t
{
    AnyNumber = -1,
    RowsOfChildren = -2,
    ListOfChildren = -3
};

struct BoxType
{
    BoxTypeNumber number;
    char const* name; // heads its expressions
    std::int8_t childCount;
    // Its own characters in the tree's sequence of characters: before, between and behind its children.
    std::uint8_t charactersBefore, charactersBetween, charactersAfter;
    BoxContext ownContext, childContext;
    // The inclusive range of its options, and the option that keeps an argument of the expression.
    CommandOrOption firstOption, lastOption, argumentOption;
    Unicode linearCharacter; // writes it in linear syntax; 0 for none
    BoxFlags flags;

    constexpr bool has(BoxFlag flag) const { return flags.has(flag); }
};

// In the order of their numbers.
extern std::array<BoxType, BoxTypeCount> const BoxTypes;

inline BoxType const& BoxTypeOf(BoxTypeNumber number)
{
    return BoxTypes[std::size_t(number)];
}
