#include "Graphics2D/InsetBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/CompoundValues.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// A width alone leaves the height open; what is open is 0 in the coordinate.
ExprRef withoutOpenParts(ExprRef const& size, std::array<bool, 2>& isGiven)
{
    isGiven = {true, true};
    if (size->isNumber()) {
        isGiven[1] = false;
        return MakeListExpr(size, MakeIntegerExpr(0));
    }
    if (!size->isListOf(2)) {
        const bool isKind =
            !size->isAtom() && size->length() > 0 &&
            (size->part(1)->isListOf(2) || (size->length() == 1 && size->part(1)->isNumber()));
        return isKind ? ExprReplacePart(size, 1, withoutOpenParts(size->part(1), isGiven)) : size;
    }
    ExprRef known = size;
    for (int i = 1; i <= 2; ++i)
        if (size->part(i)->isSymbol()) {
            isGiven[std::size_t(i - 1)] = false;
            known = ExprReplacePart(known, i, MakeIntegerExpr(0));
        }
    return known;
}

// The other way round: as a pair, whatever was written.
ExprRef withOpenNames(ExprRef const& size)
{
    if (size->isNumber())
        return MakeListExpr(size, ExprRef(Symbol::Automatic));
    const bool isKind = !size->isAtom() && size->length() > 0 && !size->isListOf(2);
    return isKind ? ExprReplacePart(size, 1, withOpenNames(size->part(1))) : size;
}

// Letters whose size is a part of the plot's width.
bool isScaled(CellStyle const* style)
{
    return style && FontHasOption(style->font, CommandOrOption::FontSize) &&
           GetFontOption(style->font, CommandOrOption::FontSize)->written()->isCallOf(Symbol::Scaled, 1);
}
bool hasScaledLetters(Box const& box)
{
    return isScaled(box.ownOptions()) || std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return child && hasScaledLetters(*child);
           });
}

GraphicRoot const* graphicAround(Box const& box)
{
    return static_cast<GraphicRoot const*>(FindEnclosingGraphic(box.parent));
}

// One for the x axis of the content, or one for each.
bool areDirections(ExprObject const& given)
{
    const auto isDirection = [](ExprObject const& part) { return part.isSymbol() || part.isVector(2); };
    return isDirection(given) ||
           (given.isListOf(2) && isDirection(*given.part(1)) && isDirection(*given.part(2)));
}

// Where text of a graphic keeps its size, whatever scales what it stands in.
Transform2D linearPart(Transform2D const& transform)
{
    return {transform.a, transform.b, transform.c, transform.d, 0, 0};
}

}

BoxSlot InsetBox::read(BoxArguments& given)
{
    BoxSlot content = readContent(given);
    std::array<ExprRef, ArgumentCount> further;
    for (ExprRef& each : further)
        if (given.count() > 0 && !given.isAtRule())
            each = given.readExpr();
    BoxSlot box = CreateBox(given.type().number, {&content, 1}, given.readOptions());
    auto& inset = static_cast<InsetBox&>(*box);
    inset.arguments = std::move(further);
    inset.position.setWritten(inset.arguments[Position]);
    inset.objectPosition.setWritten(inset.arguments[ObjectPosition]);
    if (ExprRef const& wanted = inset.arguments[Size]; wanted && !wanted->isSymbol())
        inset.size.setWritten(withoutOpenParts(wanted, inset.isSizeGiven));
    inset.directions.setWritten(inset.arguments[Directions]);
    return box;
}

std::vector<ExprRef> InsetBox::writtenArguments() const
{
    std::vector<ExprRef> written;
    for (ExprRef const& argument : arguments)
        if (argument)
            written.push_back(argument);
    return written;
}

std::vector<CoordinateArray const*> InsetBox::places() const
{
    std::vector<CoordinateArray const*> places = {position.asPoint()};
    if (!places.front()) {
        // Names of places become coordinates once it is moved.
        CoordinateFrames frames;
        BoxComputeRootOffset(this, frames);
        FloatPoint plain;
        frames.frame().inverseKind(CoordinateKind::Plain).mapPoint(placeIn(frames), plain);
        namedPoint.setWritten(MakeListExpr({plain.x, plain.y}));
        places.front() = &namedPoint;
    }
    // The sides of one that is turned are not those of a frame around it.
    if (!directions.value() || directions.value()->isSymbol())
        places.push_back(&lengths());
    return places;
}

bool InsetBox::isText() const
{
    CellBox const* const cell = AsCellBox(StripWrapperBoxes(child()));
    return !innerGraphic() && !(cell && cell->embedded().isPicture());
}

CoordinateArray const& InsetBox::lengths() const
{
    if (size.written() && (!size.value() || (isSizeGiven[0] && isSizeGiven[1])))
        return size;
    if (size.written()) {
        namedLengths.setWritten(withOpenNames(arguments[Size]), size.value());
        return namedLengths;
    }
    const FloatPoint whole = contentSize();
    const double unit = resolvedStyle ? GetFontMagnificationRatio(resolvedStyle->font) : 1;
    const ExprRef open = Symbol::Automatic;
    namedLengths.setWritten(MakeFunctionExpr("Offset", MakeListExpr(open, open)),
                            MakeFunctionExpr("Offset", MakeListExpr({whole.x / unit, whole.y / unit})));
    return namedLengths;
}

void InsetBox::setPlaces(std::span<ExprRef const> places)
{
    const bool isSizeNew = places.size() > 1 && lengths().written() != places[1].get();
    arguments[Position] = places.front();
    position.setWritten(places.front());
    if (!isSizeNew)
        return;
    if (!arguments[ObjectPosition])
        arguments[ObjectPosition] = Symbol::Automatic;
    arguments[Size] = places[1];
    size.setWritten(withoutOpenParts(places[1], isSizeGiven));
}

void InsetBox::keepSizeInPlot()
{
    if (isText() || size.written())
        return;
    CoordinateFrames frames;
    BoxComputeRootOffset(this, frames);
    const FloatPoint whole = contentSize();
    const auto inPlot = [&](FloatPoint side) {
        frames.frame().device.mapVector(side, side);
        frames.frame().inverseKind(CoordinateKind::Plain).mapVector(side, side);
        return std::hypot(side.x, side.y);
    };
    const double width = inPlot({whole.x, 0}), height = inPlot({0, whole.y});
    if (std::isnormal(width) && std::isnormal(height))
        setPlaces(std::array{ExprRef(places().front()->written()), MakeListExpr({width, height})});
}

// The content.

double InsetBox::contentAscent() const
{
    return FixCoordToPoints(child()->ascent) / GetFontMagnificationRatio(resolvedStyle->font);
}

CellStyle* InsetBox::childStyle(CellStyle* style, int, FormatPass* info) const
{
    style = contentStyle(style);
    if (plotWidth > 0) {
        const ExprRef widths = MakeListExpr({plotWidth, plotWidth, 1., plotWidth, plotWidth});
        EvaluationContext context(info->place.at(*this));
        style = CombineCellStyles(
            &context, SetCellStyleExpr(style, StyleOption::CoordinateScaling1, widths.get(), true), style,
            nullptr, StyleCombination::BothValues, true);
    }
    ExprObject const* const form = optionValues()->indexedOption(InsetBoxOption::FormatType)->display();
    if (form != BuiltinSymbol(Symbol::Automatic))
        style = SetCellStyleValue(style, StyleOption::FormatType, form);
    if (isSizeGiven[0])
        style = SetCellStyleDouble(style, StyleOption::TextAlignment, alignment().x);
    return style;
}

void InsetBox::format(BoxSlot& slot, CellStyle* style, int newOffset, FormatPass* info)
{
    FormatFrame frame(slot, style, newOffset, info);
    if (frame.isDone()) // maybe with another box in the place of this one
        return;
    offset = newOffset;
    if (!frame.needsFormat())
        return;
    takePageColor(*info);
    position.update(*this, *info);
    objectPosition.update(*this, *info);
    directions.update(*this, *info);
    if (size.written())
        size.update(*this, *info);
    if (size.value() && !size.firstPoint())
        ReportAboutExpression(TextResource::GEInsetBadSize, arguments[Size].get());
    if (directions.value() && !areDirections(*directions.value()))
        ReportAboutExpression(TextResource::GEInsetBadDirections, directions.written());
    constexpr double usualWidth = 360;
    if (!isScaled(resolvedStyle) && !hasScaledLetters(*child()))
        plotWidth = 0;
    else if (plotWidth == 0)
        plotWidth = usualWidth;
    formatContent(frame, sizeInPoints().value_or(shownSize));
    recomputeMarks();
}

// What stands in it is none of the graphic.
void InsetBox::formatContent(FormatFrame& frame, GivenSize const& given)
{
    FormatPass& info = frame.info();
    const Temporarily typeset(info.targetContext, BoxContext::Typeset);
    if (GraphicRoot* const graphic = innerGraphic()) {
        graphic->setGivenSize({given[0].value_or(0), given[1].value_or(0)});
        for (Box* around = graphic; graphic->has(BoxMark::NeedsFormat) && around != this;
             around = around->parent)
            around->set(BoxMark::NeedsFormat);
    }
    standOnGround(info);
    FormatLimits room;
    room.breaksLines = given[0].has_value();
    if (given[0])
        room.width = std::max(PointsToFixCoord(*given[0]), FixCoordsPerPoint);
    FormatPart(frame, *this, 0, childStyle(resolvedStyle, 0, &info), room);
    shownSize = given;
}

// Geometry.

FloatPoint InsetBox::anchor() const
{
    GraphicRoot const* const graphic = innerGraphic();
    NamedPlace const* at = &objectPosition;
    NamedPlace ofGraphic;
    const bool isOpen = at->name(0) == PlaceName::Automatic && at->name(1) == PlaceName::Automatic;
    if (graphic && isOpen) {
        ofGraphic.setWritten(graphic->option(GraphicOption::AlignmentPoint).display());
        at = &ofGraphic;
    }
    const std::optional<GraphicCoordinate> given = at->coordinate();
    const FloatPoint whole = contentSize();
    const double descent = FixCoordToPoints(child()->descent);
    FloatPoint part = {0.5, 0.5};
    if (given && graphic) {
        // In the coordinates of the graphic that stands there.
        CoordinateFrames frames;
        graphic->pushTransform(frames, {});
        GraphicCoordinate point = *given;
        const FloatPoint origin = graphic->axesOrigin();
        point.plain[0] = at->name(0) == PlaceName::Axis ? origin.x : point.plain[0];
        point.plain[1] = at->name(1) == PlaceName::Axis ? origin.y : point.plain[1];
        const FloatPoint place = frames.pointToDrawing(point);
        if (whole.x > 0 && whole.y > 0 && std::isfinite(place.x) && std::isfinite(place.y))
            part = {place.x / whole.x, (descent - place.y) / whole.y};
    } else if (given) {
        // Of a text -1 and 1 are its two sides.
        const auto along = [&](int axis, double length) {
            const bool isAlone = given->parts == std::uint8_t(CoordinatePart::Offset);
            const bool isPlain = given->parts == 0 || given->has(CoordinatePart::Plain);
            const double start = isPlain ? (given->plain[axis] + 1) / 2 : isAlone ? 0.5 : 0;
            return start + given->scaled[axis] + (length > 0 ? given->offset[axis] / length : 0);
        };
        part = {along(0, whole.x), along(1, whole.y)};
    }
    const auto named = [&](int axis, double& value) {
        const PlaceName name = at->name(axis);
        if (const std::optional<double> known = PartOfPlace(name))
            value = *known;
        else if (name == PlaceName::Baseline)
            value = whole.y > 0 ? descent / whole.y : 0;
        else if (name == PlaceName::Axis && !graphic)
            value =
                axis == 0 || !(whole.y > 0)
                    ? 0.5
                    : (descent + FixCoordToPoints(GetFontMetrics(resolvedStyle->font).axisOffset)) / whole.y;
    };
    named(0, part.x);
    named(1, part.y);
    return part;
}

FloatPoint InsetBox::alignment() const
{
    return ResolveAlignment(optionValues()->indexedOption(InsetBoxOption::Alignment)->display(), {0, 0});
}

FloatRect InsetBox::frameRect() const
{
    const FloatPoint whole = contentSize(), at = alignment();
    const double descent = FixCoordToPoints(child()->descent);
    const double x = shownSize[0] ? *shownSize[0] - whole.x : 0,
                 y = shownSize[1] ? *shownSize[1] - whole.y : 0;
    return {.left = -(1 + at.x) / 2 * x,
            .right = whole.x + (1 - at.x) / 2 * x,
            .bottom = descent + (1 + at.y) / 2 * y,
            .top = descent - whole.y - (1 - at.y) / 2 * y};
}

// The directions of the content's axes in the graphic. Transformations around turn a text, and do not stretch
// it; with None it stays upright.
Transform2D InsetBox::turn(Transform2D const& around) const
{
    ExprObject const* const given = directions.value();
    const bool isText = !innerGraphic();
    Transform2D back = linearPart(around);
    back.fixSingular();
    if (given == BuiltinSymbol(Symbol::None) && isText)
        return back.inverse();
    const auto vector = [](ExprObject const* way) {
        return way && way->isVector(2) ? std::optional(FloatPoint{way->partReal(1), way->partReal(2)})
                                       : std::nullopt;
    };
    const bool isOne = given && given->isVector(2), areTwo = given && !isOne && given->isListOf(2);
    std::optional<FloatPoint> x = vector(isOne    ? given
                                         : areTwo ? given->part(1)
                                                  : nullptr),
                              y = vector(areTwo ? given->part(2) : nullptr);
    if (!x)
        x = y ? FloatPoint{y->y, -y->x} : FloatPoint{1, 0};
    if (!y)
        y = FloatPoint{-x->y, x->x};
    Transform2D turned(x->x, -x->y, -y->x, y->y, 0, 0);
    turned.normalizeAxes();
    if (isText && around.hasLinearPart()) {
        turned = Transform2D::multiply(back, turned);
        turned.normalizeAxes();
        turned = Transform2D::multiply(back.inverse(), turned);
    }
    return turned;
}

FloatRect InsetBox::reach() const
{
    const FloatRect rect = reachFrom(anchor(), turn({}));
    const std::optional<GraphicCoordinate> place = position.coordinate();
    const FloatPoint start =
        place ? FloatPoint{shift.x + place->offset[0], shift.y + place->offset[1]} : shift;
    return {rect.left + start.x, rect.right + start.x, rect.bottom + start.y, rect.top + start.y};
}

void InsetBox::findPlotRange(PlotRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> at = position.coordinate();
    if (at && !position.hasNames() && HasPlainPlace(*at))
        probe.addPoint(at->plain[0], at->plain[1]);
}

// A size in the plot grows with it; so does a graphic whose other side follows.
void InsetBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> at = position.coordinate();
    FloatPoint plain, offset;
    if (!at || position.hasNames() || !probe.findPlace(*at, plain, offset))
        return;
    const FloatPoint part = anchor(), whole = contentSize();
    const std::optional<GraphicCoordinate> wanted = size.written() ? size.firstPoint() : std::nullopt;
    const bool isGraphic = innerGraphic();
    // The sides along an axis: in units of the plot, and in points.
    struct Side
    {
        double units, points;
    };
    const auto sidesAlong = [&](int axis, double low, double high) {
        const int other = isSizeGiven[std::size_t(axis)] ? axis : 1 - axis;
        if (!wanted || !isSizeGiven[std::size_t(other)] || (other != axis && !isGraphic))
            return std::array{Side{0, low}, Side{0, high}};
        const double lengths[] = {whole.x, whole.y};
        const double form = other != axis && lengths[other] > 0 ? lengths[axis] / lengths[other] : 1;
        const double units = std::abs(wanted->plain[other]) * form,
                     own = std::abs(wanted->offset[other]) * form;
        const double near = axis == 0 ? part.x : part.y,
                     start = (axis == 0 ? shift.x : shift.y) + at->offset[axis];
        return std::array{Side{-near * units, start - near * own},
                          Side{(1 - near) * units, start + (1 - near) * own}};
    };
    const FloatRect points = reach();
    for (Side const& x : sidesAlong(0, points.left, points.right))
        for (Side const& y : sidesAlong(1, points.bottom, points.top))
            probe.addPlace({plain.x + x.units, plain.y + y.units}, {x.points, y.points}, {});
}

// A part that has a name is counted in the picture, and stays in it.
FloatPoint InsetBox::placeIn(CoordinateFrames const& frames) const
{
    const std::optional<GraphicCoordinate> at = position.coordinate();
    if (!at)
        return {NAN, NAN};
    FloatPoint point;
    if (!position.hasNames()) {
        point = frames.pointToDrawing(*at);
    } else {
        GraphicRoot const* const graphic = graphicAround(*this);
        const FloatPoint origin = graphic ? graphic->axesOrigin() : FloatPoint();
        const auto along = [&](int axis) {
            const PlaceName name = position.name(axis);
            if (const std::optional<double> part = PartOfPlace(name))
                return std::pair(*part, CoordinateKind::ImageScaled);
            if (name == PlaceName::Baseline && graphic)
                return std::pair(double(graphic->descent) / std::max(graphic->ascent + graphic->descent, 1),
                                 CoordinateKind::ImageScaled);
            const double own = axis == 0 ? origin.x : origin.y;
            return std::pair(name == PlaceName::Axis ? own : at->plain[axis], CoordinateKind::Plain);
        };
        const auto [x, xKind] = along(0);
        const auto [y, yKind] = along(1);
        point = frames.mixedPointToDrawing(x, xKind, y, yKind);
        FloatPoint inImage;
        frames.frame().inverseKind(CoordinateKind::ImageScaled).mapPoint(point, inImage);
        inImage = {std::clamp(inImage.x, 0.0, 1.0), std::clamp(inImage.y, 0.0, 1.0)};
        frames.frame().kind(CoordinateKind::ImageScaled).mapPoint(inImage, point);
    }
    FloatPoint way;
    frames.frame().kind(CoordinateKind::Offset).mapVector(shift, way);
    return {point.x + way.x, point.y + way.y};
}

InsetBox::GivenSize InsetBox::sizeIn(CoordinateFrames const& frames) const
{
    GivenSize result;
    const std::optional<GraphicCoordinate> wanted = size.written() ? size.firstPoint() : std::nullopt;
    for (int axis = 0; wanted && axis < 2; ++axis) {
        if (!isSizeGiven[std::size_t(axis)])
            continue;
        GraphicCoordinate only = *wanted;
        for (double* const part : {only.plain, only.scaled, only.offset})
            part[1 - axis] = 0;
        const FloatPoint way = frames.frame().device.inverseMapVector(frames.vectorToDrawing(only));
        if (const double length = std::hypot(way.x, way.y); std::isfinite(length))
            result[std::size_t(axis)] = std::min(length, CoordinateLimit);
    }
    return result;
}

// Such a size is known before the graphic has its own.
std::optional<InsetBox::GivenSize> InsetBox::sizeInPoints() const
{
    const std::optional<GraphicCoordinate> wanted = size.written() ? size.firstPoint() : std::nullopt;
    if (!wanted || wanted->parts != std::uint8_t(CoordinatePart::Offset))
        return std::nullopt;
    GivenSize result;
    const double unit = GetFontMagnificationRatio(resolvedStyle->font);
    for (std::size_t axis = 0; axis < result.size(); ++axis)
        if (isSizeGiven[axis] && std::isfinite(wanted->offset[axis]))
            result[axis] = std::min(std::abs(wanted->offset[axis]) * unit, CoordinateLimit);
    return result;
}

void InsetBox::changeSize(FormatPass& info, GivenSize const& wanted)
{
    const int before = characterCount;
    {
        FormatFrame frame(*slot(), inheritedStyle, offset, &info);
        if (!frame.isDone())
            formatContent(frame, wanted);
    }
    recomputeMarks();
    for (Box* around = parent; characterCount != before && around && !around->isGraphicsRoot();
         around = around->parent)
        around->recomputeMarks();
}

void InsetBox::place(FormatPass& info)
{
    CoordinateFrames& frames = info.coordinateFrames();
    const FloatPoint point = placeIn(frames);
    if (!std::isfinite(point.x) || !std::isfinite(point.y))
        return standNowhere();
    FloatPoint across;
    frames.frame().kind(CoordinateKind::Scaled).mapVector({1, 0}, across);
    const double width = std::hypot(across.x, across.y) / GetFontMagnificationRatio(resolvedStyle->font);
    constexpr double smallPart = 1e-3;
    const bool areLettersNew = plotWidth > 0 && std::abs(width - plotWidth) > smallPart * plotWidth;
    if (areLettersNew)
        plotWidth = width;
    if (const GivenSize wanted = sizeIn(frames); (areLettersNew || wanted != shownSize) && slot())
        changeSize(info, wanted);
    standAt(frames.frame().device.inverseMapPoint(point), anchor(), turn(frames.frame().device));
}
