#include "Graphics3D/Primitives/Primitive3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/Ranges/PlotRange.h"
#include "Graphics/ShapeVisitor.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/Primitives/GeometricTransformation3DBox.h"
#include "Graphics3D/Primitives/GraphicsComplex3DBox.h"

#include <algorithm>
#include <array>

static bool isPointOf(GraphicsComplex3DBox const* complex, int number)
{
    return complex && number >= 0 && number < complex->pointCount();
}

BoxSlot Primitive3DBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef coordinates = arguments.readExpr(), second;
    if (arguments.count() > 0 && !arguments.isAtRule())
        second = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {}, arguments.readOptions());
    static_cast<Primitive3DBox&>(*box).setArguments(std::move(coordinates), std::move(second));
    return box;
}

void Primitive3DBox::setArguments(ExprRef coordinates, ExprRef newSecond)
{
    plain.setWritten(std::move(coordinates));
    second.setWritten(std::move(newSecond));
    recomputeMarks();
    set(BoxMark::NeedsFormat);
}

std::vector<ExprRef> Primitive3DBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = {plain.written()};
    if (second.written())
        arguments.emplace_back(second.written());
    return arguments;
}

void Primitive3DBox::update(FormatFrame& frame)
{
    readNumbers();
    if (listEnds.empty())
        plain.update(*this, frame.info());
    else
        reportMissingPoints();
    if (!second.written() || isSecondArgument(*second.written()))
        return;
    second.update(*this, frame.info());
    if (second.value() && !isSecondArgument(*second.value()))
        ReportAboutExpression(TextResource::GEBadCoordinateArray, second.value());
}

bool Primitive3DBox::isSecondArgument(ExprObject const& value) const
{
    return value.fitsMachineNumber();
}

// Within a complex whole numbers are points of that: a list of them, or a list of such lists.
void Primitive3DBox::readNumbers()
{
    pointNumbers.clear();
    listEnds.clear();
    ExprObject const* const written = plain.written();
    if (!complexAround() || !written)
        return;
    const auto addList = [this](std::span<int const> numbers) {
        for (const int number : numbers)
            pointNumbers.push_back(number - 1);
        listEnds.push_back(pointNumbers.size());
    };
    if (written->isMachineInteger())
        return addList(std::array{written->integerValue()});
    if (const std::span packed = written->packedIntegers(); !packed.empty() && written->rank() <= 2) {
        const std::size_t length = std::size_t(written->dimensions().back());
        for (std::size_t start = 0; start < packed.size(); start += length)
            addList(packed.subspan(start, length));
        return;
    }
    std::vector<int> numbers;
    const auto readList = [&numbers](ExprObject const* list) {
        numbers.clear();
        for (int i = 1; list->isList() && i <= list->length(); ++i) {
            if (!list->part(i)->isMachineInteger())
                return false;
            numbers.push_back(list->partInteger(i));
        }
        return list->isList();
    };
    if (readList(written))
        return addList(numbers);
    for (int i = 1; written->isList() && i <= written->length(); ++i) {
        if (!readList(written->part(i))) {
            pointNumbers.clear();
            listEnds.clear();
            return;
        }
        addList(numbers);
    }
}

int Primitive3DBox::coordinateCharacters() const
{
    return std::max((listEnds.empty() ? plain.characterCount() : 2 * int(pointNumbers.size())) - 1, 0);
}

GraphicsComplex3DBox const* Primitive3DBox::complexAround() const
{
    for (Box const* box = parent; box && !box->isGraphicsRoot(); box = box->parent)
        if (box->is(BoxTypeNumber::GraphicsComplex3DBox))
            return static_cast<GraphicsComplex3DBox const*>(box);
    return nullptr;
}

Vector3 Primitive3DBox::placeOf(GraphicCoordinate const& point, PlotBox const& box)
{
    Vector3 place;
    for (int axis = 0; axis < 3; ++axis) {
        place[axis] = HasPlainPlace(point) ? point.plain[axis] : box.least[axis];
        if (point.has(CoordinatePart::Scaled))
            place[axis] += point.scaled[axis] * (box.most[axis] - box.least[axis]);
    }
    return place;
}

int Primitive3DBox::listCount() const
{
    return listEnds.empty() ? plain.listCount() : int(listEnds.size());
}

std::span<int const> Primitive3DBox::numbers(int list) const
{
    if (listEnds.empty())
        return {};
    const std::size_t start = list > 0 ? listEnds[std::size_t(list) - 1] : 0;
    return std::span(pointNumbers).subspan(start, listEnds[std::size_t(list)] - start);
}

// While a kernel works them out there are none.
void Primitive3DBox::reportMissingPoints() const
{
    GraphicsComplex3DBox const* const complex = complexAround();
    const auto isMissing = [complex](int number) { return !isPointOf(complex, number); };
    if (complex && complex->pointCount() > 0 && std::ranges::any_of(pointNumbers, isMissing))
        ReportAboutExpression(TextResource::GEVertexIndexOutOfRange, plain.written());
}

Primitive3DBox::Points Primitive3DBox::points(int list, PlotBox const& box) const
{
    Points found;
    if (listEnds.empty()) {
        plain.forEachPointOf(list,
                             [&](GraphicCoordinate const& point) { found.push_back(placeOf(point, box)); });
        return found;
    }
    GraphicsComplex3DBox const* const complex = complexAround();
    for (const int number : numbers(list))
        if (isPointOf(complex, number))
            found.push_back(complex->place(number, box));
    return found;
}

double Primitive3DBox::radius() const
{
    ExprObject const* const given = secondArgument();
    return given && given->fitsMachineNumber() ? given->realValue() : 1;
}

Matrix4 Primitive3DBox::transformationAround(Box const& box)
{
    Matrix4 all;
    for (Box const* around = box.parent; around && !around->isGraphicsRoot(); around = around->parent)
        if (around->is(BoxTypeNumber::GeometricTransformation3DBox))
            all.preMultiply(static_cast<GeometricTransformation3DBox const*>(around)->transformation());
    return all;
}

Primitive3DBox::Points Primitive3DBox::mappedPlaces(CoordinateArray const& points, Matrix4 const& mapping)
{
    Points found;
    points.forEachPoint([&](GraphicCoordinate const& point, int) {
        if (HasPlainPlace(point))
            found.push_back(mapping.mapPoint({point.plain[0], point.plain[1], point.plain[2]}));
    });
    return found;
}

Primitive3DBox::Points Primitive3DBox::outermostPoints(Matrix4 const& mapping) const
{
    if (listEnds.empty())
        return mappedPlaces(plain, mapping);
    Points found;
    GraphicsComplex3DBox const* const complex = complexAround();
    for (const int number : pointNumbers)
        if (isPointOf(complex, number))
            found.push_back(mapping.mapPoint(complex->place(number, {})));
    return found;
}

void Primitive3DBox::findPlotRange(PlotRangeProbe& probe) const
{
    for (Vector3 const& place : outermostPoints(transformationAround(*this)))
        probe.addPoint(place.x, place.y, place.z);
}

void Primitive3DBox::addMarks(ImageRangeProbe& probe, LengthValue const& thickness) const
{
    Graphics3DBox const* const graphic = Graphics3DBox::around(*this);
    if (!graphic || !graphic->camera().followsBox())
        return;
    Camera const& camera = graphic->camera();
    PlotBox const& box = camera.plotBox();
    const LengthValue half = {thickness.points / 2, thickness.scaled / 2, thickness.user / 2};
    for (Vector3 const& place : outermostPoints(transformationAround(*this))) {
        const Vector3 inBox = box.toBoxUnits(place), inPlane = camera.fullMatrix().mapPoint(inBox);
        const auto isWithin = [&](int axis) { return std::abs(inBox[axis]) <= 0.5001 * box.ratios[axis]; };
        if (isWithin(0) && isWithin(1) && isWithin(2))
            probe.addPlace({inPlane.x, inPlane.y}, {}, half);
    }
}

bool Primitive3DBox::draw(int x, int y, int position, DrawingWalk& data)
{
    for (Box const* box = parent; box && !box->isGraphicsRoot(); box = box->parent)
        if (box->is(BoxFlag::GraphicsOption))
            return PrimitiveBox::draw(x, y, position, data);
    return false;
}

void Primitive3DBox::addTo(SceneBuilder& builder) const
{
    builder.beginNextBox();
    addElements(builder);
}

// The box around it; none when nothing of it has a place.
std::vector<Primitive3DBox::Points> Primitive3DBox::edgesAround() const
{
    const Points all = outermostPoints({});
    if (all.empty())
        return {};
    Vector3 least = all.front(), most = least;
    for (Vector3 const& point : all)
        for (int axis = 0; axis < 3; ++axis) {
            least[axis] = std::min(least[axis], point[axis]);
            most[axis] = std::max(most[axis], point[axis]);
        }
    const auto corner = [&](int bits) {
        return Vector3{bits & 1 ? most.x : least.x, bits & 2 ? most.y : least.y, bits & 4 ? most.z : least.z};
    };
    std::vector<Points> edges;
    for (int i = 0; i < 8; ++i)
        for (const int next : {i | 1, i | 2, i | 4})
            if (next != i)
                edges.push_back({corner(i), corner(next)});
    return edges;
}

std::vector<Primitive3DBox::Points> Primitive3DBox::outlines(PlotBox const& box) const
{
    constexpr std::size_t mostPoints = 2000;
    std::vector<Points> lines;
    std::size_t count = 0;
    for (int list = 0; list < listCount(); ++list) {
        lines.push_back(points(list, box));
        count += lines.back().size();
        if (count > mostPoints)
            return edgesAround();
    }
    return lines;
}

// As it is seen from where the graphic is seen.
void Primitive3DBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    Graphics3DBox const* const graphic = Graphics3DBox::around(*this);
    if (!graphic)
        return;
    const Matrix4 placed = transformationAround(*this);
    Camera const& camera = graphic->camera();
    PlotBox const& box = camera.plotBox();
    for (Points const& outline : outlines(box)) {
        std::vector<FloatPoint> seen;
        for (Vector3 const& point : outline) {
            const Vector3 inBox = box.toBoxUnits(placed.mapPoint(point));
            const Vector3 inPlane = camera.fullMatrix().mapPoint(inBox);
            FloatPoint inPicture;
            frames.frame().kind(CoordinateKind::Plain).mapXY(inPlane.x, inPlane.y, inPicture.x, inPicture.y);
            if (camera.isInView(inBox) && std::isfinite(inPicture.x) && std::isfinite(inPicture.y))
                seen.push_back(inPicture);
        }
        if (!seen.empty())
            visitor.line(seen, false, ShapePart::Line);
    }
}
