// What fractions, roots and scripts have in common: their parts are formulas of their own. A gap is free
// between two parts, or a part and a rule; rise and drop lead from a baseline up and down to that of a part.
#pragma once

#include "Boxes/Box.h"

class FormatFrame;
struct FontMetrics;

// Of the font that the box was last laid out with.
FontMetrics const& FontMetricsOf(Box const& box);

// A sum of parts of lengths, back in whole units. Options may ask for any length: what is added up later
// stays in range.
constexpr FixCoord RoundedLength(double sixteenths)
{
    constexpr double longest = 1 << 18; // points
    return PointsToFixCoord(std::clamp(sixteenths / FixCoordsPerPoint, -longest, longest));
}

// Points at the size of the screen or of paper, whatever the font's.
FixCoord PointsFor(CellStyle const* style, double points);

// Lays out one part; a bracket alone in it has lost its partner.
void FormatPart(FormatFrame& frame, Box& owner, int index, CellStyle* style);
void FormatPart(FormatFrame& frame, Box& owner, int index, CellStyle* style, FormatLimits const& extent);
// On the line that its owner stands along.
void FormatPartAlongLine(FormatFrame& frame, Box& owner, int index);
// Lays out every part in the style that the owner gives it.
void FormatParts(FormatFrame& frame, Box& owner);

// Edits. What is deleted from a part leaves a placeholder behind. Deleting that takes the part away, and with
// it the structure: `replace` answers false, and the box gives what is left when it is split.

bool IsPlaceholder(Box const& part);
// The part that the range is, when it is a placeholder, or that the character before it leads to, when
// nothing shows there; -1 for none.
int PartDeletedWith(Box const& owner, int left, int right);
// Edits one part. The places and what is selected are counted from its start.
void ReplaceInPart(Box& owner, int index, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                   EditReport* update);
// Box::replace for a box with parts.
bool ReplaceInParts(Box& owner, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                    EditReport* update);
// After an edit in one part: what the box has to do about it, and what the update reports of the part, as the
// box sees it.
void TakeOverChange(Box& owner, int index, EditReport* update);
// For a box of two parts that is split: when one of them is deleted the other stands for the box, else null.
BoxSlot TakeRemainingPart(BoxSlot& owner, int left, int right, Box const* replacement, int& shift);
// For a box that becomes another type: the options that both have keep their values.
BoxOptionsRef OptionsForOtherType(BoxOptions const& options, BoxTypeNumber type);
