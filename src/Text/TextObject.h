// What can stand in a text instead of a character: a cell, or a value that is shown there. The text breaks
// lines around it, draws and copies it through these calls and knows nothing else of it.
#pragma once

#include "Foundation/Geometry.h"
#include "Text/TextLine.h"

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class EmbeddedCell;
class Graphics;
class StyledText;
struct TextRun;
struct CellStyle;

// A style for what is selected; null leaves things as they are.
struct TextStyleChange
{
    char const* name = nullptr;  // interned
    CellStyle* style = nullptr;  // laid over that of each run
    CellStyle* values = nullptr; // and then these values of it
    CellStyle* around =
        nullptr;              // what holds around the text: values that it has too are no settings of a run
    bool removesName = false; // what is selected looks like the text around it again
};

// The run that stands for the object, and the text that it is in; the text's owner tells the cell around it.
struct TextObjectPlace
{
    StyledText const& text;
    TextRun const& run;
};

// Two lines share an object: where its baseline begins on either.
struct ObjectDivision
{
    ObjectBreak at;
    Point start, rest;
};

struct TextObjectMetrics
{
    FixCoord width = 0, ascent = 0, descent = 0;
    // Of its lines above the last one, behind which the text goes on.
    FixCoord widthAbove = 0, heightAbove = 0;

    bool hasLines() const { return heightAbove > 0; }
};

class TextObject
{
public:
    virtual ~TextObject() = default;

    virtual std::unique_ptr<TextObject> clone() const = 0;
    // Whether both are written alike.
    virtual bool equals(TextObject const& other) const = 0;

    // Asked whenever its line is broken, so it should know the answer. The text's lines and places are not
    // known meanwhile.
    virtual TextObjectMetrics metrics(TextObjectPlace const& place) const = 0;
    // In their order; asked for when it has no room in its line.
    virtual std::vector<ObjectBreak> breaks() const { return {}; }
    // The lines of the text are known now.
    virtual void divide(std::optional<ObjectDivision> const&) {}
    // At the left end of its baseline, also what stands on the next line. With `fillsBackground` the band
    // from `above` to `below` the baseline gets the background of the run first.
    virtual void draw(Graphics& graphics, TextObjectPlace const& place, Point baseline, bool fillsBackground,
                      FixCoord above, FixCoord below) const = 0;

    // The cell, which takes clicks and lets the caret in; null for a value.
    virtual EmbeddedCell* cell() const { return nullptr; }
    // Whether it goes with a selection that is deleted.
    virtual bool isDeletable() const { return true; }

    // What someone who works with the styles of a text sees at its place.
    struct Style
    {
        char const* name = nullptr; // interned
        CellStyle* style = nullptr;
    };
    virtual Style shownStyle(TextRun const& run) const = 0;
    // The style of text that is typed behind it.
    virtual CellStyle* plainTextStyle(TextRun const& run) const = 0;
    // What the object's own kind puts between the style around it and the run's.
    virtual CellStyle* styleLayer(TextObjectPlace const& place) const = 0;
    // The run's style was worked out anew; true when the object takes another room now.
    virtual bool restyle(TextObjectPlace const& place) = 0;
    // It lies in a selection that gets a style.
    virtual void applyStyle(TextStyleChange const&) {}
    virtual void markStylesInUse() const {}

    // The room of its content, as a cell reports it.
    struct Size
    {
        std::size_t bytes = 0;
        int characters = 0;
    };
    virtual Size size() const { return {}; }
};
