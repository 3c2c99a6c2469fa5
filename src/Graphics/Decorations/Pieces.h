// What the decorations of a graphic are made of: primitives in the styles that options give them.
#pragma once

#include "Boxes/Box.h"
#include "Expressions/ExprObject.h"
#include "Graphics/GraphicDecoration.h"
#include "Options/OptionValue.h"

#include <functional>

class InsetBox;
class TickedLine;

// The placeholder for null.
BoxSlot PieceFrom(ExprRef const& expression, BoxContext context = BoxContext::Graphics2D);
// The piece behind one directive or a list of them; null for none.
ExprRef WithDirectives(ExprObject const* directives, ExprRef piece);
// In the styles of that axis or side, the own over the default.
BoxSlot Styled(BoxSlot piece, OptionValue const& defaults, OptionValue const& own, int index);
// As all texts of a graphic that no other option concerns.
BoxSlot StyledAsLabel(BoxSlot piece, GraphicRoot const& graphic);
void ForEachInset(Box& box, std::function<void(InsetBox&)> const& function);

// An axis or a side of the frame is a list of these.
enum class AxisPart
{
    Marks,
    Line,
    TickLabels,
    Label
};
constexpr int AxisPartCount = 4;

struct LineStyles
{
    OptionValue const &defaults, &own, &ticksDefaults, &ticksOwn;
    int index;
};
// Null parts stay away.
BoxSlot MakeLine(std::array<ExprRef, AxisPartCount> const& parts, LineStyles const& styles,
                 GraphicRoot const& graphic);
// In a decoration whose content is a list of lines. Null where that line, or the part, is not there.
Box* PartOfLine(Box& content, int line, AxisPart part);

// Not when they only touch.
bool AreOverlapping(Rect const& a, Rect const& b);
// Texts along a line across stand on one baseline.
void AlignBaselines(Box& labels);
// Of automatic labels that run into one another those at rounder values stay.
void ThinOut(Box& labels, int axis);
