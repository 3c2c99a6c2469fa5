#include "Layout/Frames/RotationBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxReader.h"
#include "Editing/Selection.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CommandNumbers.h"

#include <cmath>

void RotationBoxOptions::computeLocalValues()
{
    angle = option(CommandOrOption::RotationBoxOptionsBoxRotation)->doubleValue();
    constexpr double farthest = 1000;
    const FloatPoint point = option(CommandOrOption::RotationBoxOptionsBoxBaseline)->doublePairValue();
    baselinePoint = {std::clamp(point.x, -farthest, farthest), std::clamp(point.y, -farthest, farthest)};
}

BoxSlot RotationBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    const ExprRef angle = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    BoxSlot box = CreateBox(BoxTypeNumber::RotationBox, {&content, 1}, arguments.readOptions());
    static_cast<RotationBox&>(*box).angleArgument = angle;
    return box;
}

Transform2D RotationBox::contentTransform(Point origin) const
{
    const double cosine = std::cos(options().angle), sine = std::sin(options().angle);
    const double length = FixCoordToPoints(child()->width), above = FixCoordToPoints(child()->ascent),
                 below = FixCoordToPoints(child()->descent);
    FloatPoint const& point = options().baselinePoint;
    // To the right, so that the turned content begins at the origin, and down, so that its point meets the
    // baseline.
    const double right = std::max(-length * cosine, 0.0) + std::max(-below * sine, above * sine);
    const double down =
        sine * length * (1 + point.x) / 2 + cosine * ((above + below) * (1 + point.y) / 2 - below);
    Transform2D transform;
    transform.translate(right, down);
    transform.rotateAbout(-options().angle, FixCoordToPoints(origin.x), FixCoordToPoints(origin.y));
    return transform;
}

void RotationBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    pushTransform(info->coordinateFrames(), {});
    FormatPart(frame, *this, 0, frame.style());
    info->coordinateFrames().popFrame();
    recomputeMarks();

    Rect turned;
    Transform2D::mapRect(turned, contentTransform({}), child()->boundingRect());
    setMetrics(RoundedLength(turned.right), RoundedLength(-turned.top), RoundedLength(turned.bottom));
}

void RotationBox::pushTransform(CoordinateFrames& frames, Point origin) const
{
    frames.pushTransform(contentTransform(origin));
}

bool RotationBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    pushTransform(*data.frames, {x, y});
    const bool isStopped = IsolationBox::traverseChildren(x, y, position, data);
    data.frames->popFrame();
    return isStopped;
}

Box const* RotationBox::boxAtPoint(Point point) const
{
    const Point inside = contentTransform({}).inverseMapFixPoint(point);
    return child()->containsPoint(inside) ? child()->boxAtPoint(inside) : this;
}

Box const* RotationBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    const Point inside = contentTransform({}).inverseMapFixPoint(point);
    info.boxPath.push_back(this);
    if (inside.x >= 0 && inside.x < child()->width) {
        selection.type = SelectNone;
        Box const* const answer =
            child()->selectAtPoint(inside, position + type().charactersBefore, selection, info);
        if (selection.type != SelectNone)
            return answer;
    }
    const bool isBehind = point.x >= child()->width / 2;
    selection.setCaret(position +
                       (isBehind ? characterCount - type().charactersAfter : type().charactersBefore));
    selection.motionSide = isBehind ? Selection::BehindBox : Selection::BeforeBox;
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    return this;
}

std::vector<ExprRef> RotationBox::writtenArguments() const
{
    return {angleArgument ? angleArgument : MakeRealExpr(0)};
}
