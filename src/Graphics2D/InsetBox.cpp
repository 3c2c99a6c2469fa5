#include "Graphics2D/InsetBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/PointToSelectionInfo.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/NGraphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"

#include <cmath>
#include <utility>

namespace {

// Names of places, from left or below to the other side.
struct PlaceName
{
    std::string_view name;
    double part;
};
constexpr PlaceName PlaceNames[] = {{"Left", 0},   {"Bottom", 0}, {"Center", 0.5}, {"Automatic", 0.5},
                                    {"Axis", 0.5}, {"Right", 1},  {"Top", 1}};

std::optional<double> partNamed(ExprObject const& name)
{
    if (name.isSymbol())
        for (PlaceName const& row : PlaceNames)
            if (row.name == name.text())
                return row.part;
    return std::nullopt;
}

// A place with names is one of the picture.
ExprRef withoutNames(ExprRef const& place)
{
    if (!place || place->isSymbol())
        return MakeFunctionExpr("ImageScaled", MakeListExpr({0.5, 0.5}));
    if (!place->isListOf(2))
        return place;
    const std::optional<double> x = partNamed(*place->part(1)), y = partNamed(*place->part(2));
    return x && y ? MakeFunctionExpr("ImageScaled", MakeListExpr({*x, *y})) : place;
}

}

BoxSlot InsetBox::read(BoxArguments& given)
{
    given.require(1);
    BoxReading reading = given.reading().ofContent();
    reading.context = BoxContext::Typeset;
    BoxSlot content = given.readBox(reading);
    std::array<ExprRef, ArgumentCount> further;
    for (ExprRef& each : further)
        if (given.count() > 0 && !given.isAtRule())
            each = given.readExpr();
    BoxSlot box = CreateBox(given.type().number, {&content, 1}, given.readOptions());
    auto& inset = static_cast<InsetBox&>(*box);
    inset.arguments = std::move(further);
    inset.position.setWritten(withoutNames(inset.arguments[Position]));
    if (ExprRef const& wanted = inset.arguments[Size]; wanted && !wanted->isSymbol())
        inset.size.setWritten(wanted->isNumber() ? MakeListExpr(wanted, wanted) : wanted);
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

void InsetBox::setPlaces(std::span<ExprRef const> places)
{
    arguments[Position] = places.front();
    position.setWritten(places.front());
}

void InsetBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    position.update(*this, *info, PointNumbers::Single);
    if (size.written())
        size.update(*this, *info);
    // What stands in it is none of the graphic.
    const BoxContext outer = std::exchange(info->targetContext, BoxContext::Typeset);
    frame.formatChildren();
    info->targetContext = outer;
}

bool InsetBox::holdsGraphic() const
{
    Box const* content = child();
    while (content && !content->isGraphicsRoot() && content->childCount() == 1)
        content = content->child(0);
    return content && content->isGraphicsRoot();
}

FloatPoint InsetBox::anchor() const
{
    Box const& content = *child();
    const double height = std::max(content.ascent + content.descent, 1);
    ExprRef const& given = arguments[ObjectPosition];
    const bool isScaled =
        given && (given->hasHead("Scaled") || given->hasHead("ImageScaled")) && given->length() == 1;
    ExprObject const* const place = isScaled ? given->part(1) : given.get();
    if (!place || !place->isListOf(2))
        return {0.5, 0.5};
    const auto along = [&](int axis) {
        ExprObject const& part = *place->part(axis);
        if (part.isSymbol() && std::string_view(part.text()) == "Baseline")
            return content.descent / height;
        // Of a text -1 and 1 are its two sides.
        return partNamed(part).value_or(isScaled ? part.realValue() : (part.realValue() + 1) / 2);
    };
    return {along(1), along(2)};
}

double InsetBox::turn() const
{
    ExprRef const& way = arguments[Directions];
    ExprObject const* const across =
        way && way->isListOf(2) && way->part(1)->isList() ? way->part(1) : way.get();
    return across && across->isVector(2) ? std::atan2(across->partReal(2), across->partReal(1)) : 0;
}

Transform2D InsetBox::fromContent(DrawingWorld const& world) const
{
    Box const& content = *child();
    const double width = FixCoordToPoints(content.width), ascent = FixCoordToPoints(content.ascent);
    const double height = ascent + FixCoordToPoints(content.descent);
    const FloatPoint at = anchor();
    Transform2D transform;
    transform.rotate(-turn());
    // Graphics fill the size that they are given; the letters of a text stay as large as they are.
    if (const std::optional<GraphCoordinate> wanted = size.written() ? size.firstPoint() : std::nullopt;
        wanted && holdsGraphic() && width > 0 && height > 0) {
        const FloatPoint way = world.VectorToScreen(*wanted);
        const double scale = std::min(std::abs(way.x) / width, std::abs(way.y) / height);
        if (std::isfinite(scale) && scale > 0)
            transform.scale(scale, scale);
    }
    transform.translate(-at.x * width, ascent - (1 - at.y) * height);
    return transform;
}

void InsetBox::findPlotRange(PlotRangeProbe& probe) const
{
    probe.addPoints(position);
}

void InsetBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<GraphCoordinate> at = position.firstPoint();
    if (!at || !HasPlainPlace(*at) || !probe.takesPart({at->plain[0], at->plain[1]}))
        return;
    const double unit = GetNoteFontMagnificationRatio(cstyle->font);
    const Transform2D transform = fromContent(DrawingWorld());
    Box const& content = *child();
    for (const FixCoord x : {0, content.width})
        for (const FixCoord y : {-content.ascent, content.descent}) {
            FloatPoint corner = {FixCoordToPoints(x), FixCoordToPoints(y)};
            transform.mapPoint(corner, corner);
            probe.addPlace({at->plain[0], at->plain[1]},
                           {at->offset[0] + corner.x / unit, at->offset[1] - corner.y / unit}, {});
        }
}

void InsetBox::place(FormatInfo& info)
{
    DrawingWorld& world = info.drawingWorld();
    const std::optional<GraphCoordinate> at = position.firstPoint();
    setExtent(EmptyRect);
    FloatPoint point = at ? world.PointToScreen(*at) : FloatPoint{NAN, NAN};
    isShown = std::isfinite(point.x) && std::isfinite(point.y);
    if (!isShown)
        return;
    world.frame().device.inverse().mapPoint(point, point);
    toGraphic = Transform2D();
    toGraphic.translate(point.x, point.y);
    toGraphic.multiply(fromContent(world));
    Box const& content = *child();
    NRect extent;
    Transform2D::mapRect(extent, toGraphic, {0, -content.ascent, content.width, content.descent});
    setExtent(extent);
}

void InsetBox::pushTransform(DrawingWorld& world, NPoint origin) const
{
    Transform2D placed;
    placed.translate(FixCoordToPoints(origin.x), FixCoordToPoints(origin.y));
    placed.multiply(toGraphic);
    world.pushTransform(placed);
}

Box const* InsetBox::pointToSelection(NPoint point, int position, Selection& selection,
                                      PointToSelectionInfo& info) const
{
    info.boxPath.push_back(this);
    return child()->pointToSelection(toGraphic.inverseMapFixPoint(point), position + type().charactersBefore,
                                     selection, info);
}

bool InsetBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                       UpdateInfo* update)
{
    const int start = type().charactersBefore;
    return start <= left && right <= start + child()->nChars &&
           ReplaceInParts(*this, left, right, replacement, selected, update);
}

bool InsetBox::traverseChildren(int x, int y, int position, TraverseData& data)
{
    const int start = position + type().charactersBefore;
    if (!isShown || !data.concerns(start, start + child()->nChars))
        return false;
    pushTransform(*data.world, {x, y});
    const bool isStopped = data.visit(*child(), 0, 0, start);
    data.world->popFrame();
    return isStopped;
}

bool InsetBox::drawFunc(int x, int y, int position, DrawData& data)
{
    data.world->pushFrameTransform();
    traverseChildren(x, y, position, data);
    data.world->popFrameTransform();
    return false;
}
