// Text that can be read on a dark desktop, whatever a document brings. Its colours were chosen for white
// paper, and its light grounds stay, so each text is drawn as light or as dark as the ground behind it asks
// for.
#pragma once

#include "Options/TypedColor.h"

#include <utility>

struct sNoteFont;

// For the length of a block.
class LegibleTextScope
{
public:
    explicit LegibleTextScope(bool isOn);
    ~LegibleTextScope();
    LegibleTextScope(LegibleTextScope const&) = delete;
    LegibleTextScope& operator=(LegibleTextScope const&) = delete;

private:
    bool const outer;
};

// What would stand on one ground stands on another one, for the length of a block.
class TextGroundScope
{
public:
    TextGroundScope(TypedColor const& usual, TypedColor const& real);
    ~TextGroundScope();
    TextGroundScope(TextGroundScope const&) = delete;
    TextGroundScope& operator=(TextGroundScope const&) = delete;

private:
    std::pair<TypedColor, TypedColor> const outer;
};

// The font's colour as it is drawn now.
RGBColor ShownFontColor(sNoteFont const* font);
// Lines of a graphic beside text in that font. They keep their colour, but on a light ground: there the ones
// that cannot be seen are those of the dark sheet.
TypedColor ShownLineColor(TypedColor const& color, sNoteFont const* font);

// The same hue, as light or dark as it takes to be read there.
RGBColor LegibleColor(RGBColor const& color, RGBColor const& ground);
// Whether white can be read there rather than black.
bool IsDarkGround(RGBColor const& ground);
