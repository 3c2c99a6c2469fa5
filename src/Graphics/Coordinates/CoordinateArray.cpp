#include "Graphics/Coordinates/CoordinateArray.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/ComplexBox.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicsMessages.h"
#include "Options/CommandNumbers.h"
#include "Options/Values/OptionConversion.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

int PartCountOf(GraphicCoordinate const& point)
{
    const unsigned parts = point.parts & ~unsigned(CoordinatePart::ImageScaled);
    return std::max(std::popcount(parts), 1);
}

void CoordinateArray::setWritten(ExprRef expression)
{
    source = std::move(expression);
    isByNumbers = false;
    isDynamic = !source->isPackedArray() && source->containsDynamic();
    isCurrent = !isDynamic && readAll(source);
    if (!isCurrent)
        clear();
}

void CoordinateArray::setWritten(ExprRef expression, ExprRef const& value)
{
    setWritten(value);
    source = std::move(expression);
}

std::span<double const> CoordinateArray::packedReals() const
{
    if (!others.empty() || !resolved)
        return {};
    return numbers.empty() ? resolved->packedReals() : std::span<double const>(numbers);
}

bool CoordinateArray::update(Box& owner, FormatPass const& info, PointNumbers allowed)
{
    CoordinateArray const* const shared = allowed == PointNumbers::None ? nullptr : SharedPointsFor(owner);
    if (shared && readNumbers(*shared, allowed))
        return true;
    // A whole number alone is never a point, and in a complex neither is a list of them.
    const bool isNumber = allowed != PointNumbers::None && source->isMachineInteger();
    const bool isOfNumbers = shared && allowed == PointNumbers::Lists && source->isList() &&
                             source->length() > 0 && source->part(1)->isMachineInteger();
    if (isNumber || isOfNumbers) {
        reportNumber(isNumber ? source->integerValue() : 0,
                     shared && shared->listCount() == 1 ? shared->pointCount(0) : 0);
        clear();
        isCurrent = true;
        return true;
    }
    if (isCurrent && !isDynamic)
        return false;
    const ExprRef answer = EvaluateArgument(source.get(), owner, info);
    // What only a kernel knows comes later; the points stay until then.
    if (!answer || (isCurrent && resolved == answer))
        return false;
    isCurrent = true;
    if (!readAll(answer)) {
        ReportAboutExpression(
            dimension == 3 ? TextResource::GEBad3DCoordinate : TextResource::GEBad2DCoordinate, source.get());
        clear();
    }
    return true;
}

void CoordinateArray::reportNumber(int number, int pointCount) const
{
    if (!source->isMachineInteger())
        ReportAboutExpression(TextResource::GEVertexIndexOutOfRange, source.get());
    else if (pointCount == 0)
        ReportErrorOfObject(TextResource::GEGraphCoordBadCoordinate, number);
    else if (number < 1)
        ReportErrorOfObject(TextResource::GEGraphCoordIndexToSmall, number);
    else
        ReportErrorOfObject(TextResource::GEGraphCoordIndexToLarge, number, pointCount);
}

std::optional<GraphicCoordinate> CoordinateArray::firstPoint() const
{
    std::optional<GraphicCoordinate> found;
    if (listCount() > 0)
        forEachPointOf(0, [&found](GraphicCoordinate const& point) {
            if (!found)
                found = point;
        });
    return found;
}

int CoordinateArray::characterCount() const
{
    if (others.empty())
        return ends.empty() ? 0 : 2 * ends.back();
    int count = 0;
    forEachPoint([&count](GraphicCoordinate const& point, int) { count += PartCountOf(point) + 1; });
    return count;
}

void CoordinateArray::clear()
{
    ends.clear();
    numbers.clear();
    others.clear();
    hasPlainBounds = false;
}

// What is no finite number has no place.
void CoordinateArray::findBounds()
{
    const std::span<double const> plain = packedReals();
    hasPlainBounds = false;
    if (dimension != 2 || plain.empty())
        return;
    constexpr double unset = std::numeric_limits<double>::infinity();
    constexpr double most = std::numeric_limits<double>::max();
    bounds = {unset, -unset, unset, -unset};
    for (std::size_t i = 0; i + 1 < plain.size(); i += 2) {
        const double x = plain[i], y = plain[i + 1];
        if (!(std::abs(x) <= most && std::abs(y) <= most))
            continue;
        bounds = {std::min(bounds.left, x), std::max(bounds.right, x), std::min(bounds.bottom, y),
                  std::max(bounds.top, y)};
    }
    hasPlainBounds = bounds.left <= bounds.right;
}

bool CoordinateArray::readAll(ExprRef const& expression)
{
    resolved = expression;
    clear();
    if (expression->isPackedArray())
        return readPacked(expression.get());
    if (readPoint(expression.get())) {
        ends = {1};
        return true;
    }
    if (!expression->isList())
        return false;
    if (readList(expression.get()))
        return true;
    ends.clear();
    others.clear();
    for (int i = 1; i <= expression->length(); ++i)
        if (!expression->part(i)->isList() || !readList(expression->part(i)))
            return false;
    return true;
}

// The points of a complex by their numbers, from 1. Changes nothing unless all of them are there.
bool CoordinateArray::readNumbers(CoordinateArray const& shared, PointNumbers allowed)
{
    const std::span<double const> plain = shared.packedReals();
    const int count = shared.listCount() == 1 ? shared.pointCount(0) : 0;
    CoordinateArray read(dimension);
    const auto addPoint = [&](ExprObject const* number) {
        const int index = number->isMachineInteger() ? number->integerValue() : 0;
        if (index < 1 || index > count)
            return false;
        if (shared.others.empty())
            read.numbers.insert(read.numbers.end(), plain.begin() + dimension * (index - 1),
                                plain.begin() + dimension * index);
        else
            read.others.push_back(shared.others[std::size_t(index - 1)]);
        return true;
    };
    const auto addList = [&](ExprObject const* list) {
        for (int i = 1; i <= list->length(); ++i)
            if (!addPoint(list->part(i)))
                return false;
        const std::size_t points = read.others.size() + read.numbers.size() / std::size_t(dimension);
        read.ends.push_back(int(points));
        return list->isList();
    };
    const auto addLists = [&](ExprObject const* lists) {
        for (int i = 1; i <= lists->length(); ++i)
            if (!addList(lists->part(i)))
                return false;
        return true;
    };
    bool isRead = false;
    if (source->isMachineInteger())
        isRead = addPoint(source.get());
    else if (allowed == PointNumbers::Lists && source->isList() && source->length() > 0)
        isRead = source->part(1)->isList() ? addLists(source.get()) : addList(source.get());
    if (!isRead)
        return false;
    if (read.ends.empty())
        read.ends = {1};
    ends = std::move(read.ends);
    numbers = std::move(read.numbers);
    others = std::move(read.others);
    resolved = source;
    isCurrent = isByNumbers = true;
    findBounds();
    return true;
}

// A point, a list of points, or a list of lists as long as each other.
bool CoordinateArray::readPacked(ExprObject const* array)
{
    const std::span<int const> sizes = array->dimensions();
    if (sizes.empty() || sizes.size() > 3 || sizes.back() != dimension)
        return false;
    const std::span<int const> integers = array->packedIntegers();
    const std::span<std::uint8_t const> bytes = array->packedBytes();
    numbers.assign(integers.begin(), integers.end());
    numbers.insert(numbers.end(), bytes.begin(), bytes.end());
    const int lists = sizes.size() == 3 ? sizes[0] : 1,
              points = sizes.size() == 1 ? 1 : sizes[sizes.size() - 2];
    for (int i = 1; i <= lists; ++i)
        ends.push_back(i * points);
    findBounds();
    return true;
}

bool CoordinateArray::readList(ExprObject const* list)
{
    const std::size_t before = others.size();
    for (int i = 1; i <= list->length(); ++i) {
        if (!readPoint(list->part(i))) {
            others.resize(before);
            return false;
        }
    }
    ends.push_back(int(others.size()));
    return true;
}

// Where a value is missing among others, kernels send what is no number. Such a point has no place, as in
// packed data.
static std::optional<GraphicCoordinate> readGap(ExprObject const* point, int dimension)
{
    const auto isMissing = [](ExprRef const& value) {
        return value == Symbol::Indeterminate || value == Symbol::Infinity ||
               value->isCallOf(Symbol::DirectedInfinity) ||
               (value->isMachineReal() && !value->fitsMachineNumber());
    };
    const auto mayBe = [&](ExprRef const& value) { return value->fitsMachineNumber() || isMissing(value); };
    if (!point->isListOf(dimension) || !std::ranges::all_of(ArgumentsOf(point), mayBe))
        return std::nullopt;
    GraphicCoordinate gap{std::uint8_t(CoordinatePart::Plain), std::uint8_t(dimension)};
    std::ranges::fill(gap.plain, std::numeric_limits<double>::quiet_NaN());
    return gap;
}

bool CoordinateArray::readPoint(ExprObject const* point)
{
    using Type = OptionValueType;
    ExprRef value = takesNumbers && point->isNumber() ? MakeListExpr(ExprRef(point), ExprRef(point)) : point;
    OptionData data;
    const bool isRead =
        dimension == 3 ? ReadOptionData(CommandOrOption::FEGraphCoord3D, Type::Coordinate3D, value, data)
                       : ReadOptionData(CommandOrOption::FEGraphCoord2D, Type::Coordinate2D, value, data);
    if (isRead) {
        std::memcpy(&others.emplace_back(), data.data(), sizeof(GraphicCoordinate));
        return true;
    }
    const std::optional<GraphicCoordinate> gap = readGap(point, dimension);
    if (gap)
        others.push_back(*gap);
    return bool(gap);
}
