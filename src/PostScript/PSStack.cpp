#include "PostScript/PSStack.h"

#include <algorithm>
#include <cmath>

std::span<PSObject> MatrixToArray(Transform2D const& matrix, std::span<PSObject> array)
{
    const double values[] = {matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty};
    std::copy(std::begin(values), std::end(values), array.begin());
    return array;
}

void PSStack::pushMatrix(Transform2D const& matrix)
{
    push(PSObject(PSKind::Array, MatrixToArray(matrix, memory.take<PSObject>(6))));
}

PSName const* PSStack::popName()
{
    const PSObject top = pop();
    if (!top.isName())
        pserror("popname", PSError::WrongKind);
    return top.name;
}

Transform2D PSStack::popMatrix(std::span<PSObject>* array)
{
    const std::span<PSObject> values = popArray();
    if (values.size() != 6)
        pserror("popmatrix", PSError::OutOfRange);
    if (!std::ranges::all_of(values, &PSObject::isNumber))
        pserror("popmatrix", PSError::WrongKind);
    if (array)
        *array = values;
    return {values[0].number, values[1].number, values[2].number,
            values[3].number, values[4].number, values[5].number};
}

std::size_t PSStack::popCount(std::string_view operation)
{
    constexpr double most = 65535;
    const double count = std::round(popNumber());
    if (!(count >= 0 && count <= most))
        pserror(operation, PSError::OutOfRange);
    return std::size_t(count);
}

PSObject const& PSStack::index(std::size_t depth) const
{
    if (depth >= objects.size())
        pserror("stackindex", PSError::TooFewOperands);
    return objects[objects.size() - 1 - depth];
}

void PSStack::roll(std::size_t count, long places)
{
    if (count > objects.size())
        pserror("stackroll", PSError::TooFewOperands);
    if (count == 0)
        return;
    const long up = (places % long(count) + long(count)) % long(count);
    std::rotate(objects.end() - long(count), objects.end() - up, objects.end());
}

void PSStack::copy(std::size_t count)
{
    if (count > objects.size())
        pserror("stackdup", PSError::NoMark);
    memory.makeRoom(objects, count);
    for (std::size_t i = 0; i < count; ++i)
        objects.push_back(objects[objects.size() - count]);
}

std::size_t PSStack::countToMark(PSKind mark) const
{
    const auto found = std::ranges::find(objects.rbegin(), objects.rend(), mark, &PSObject::kind);
    if (found == objects.rend())
        pserror("counttomark", PSError::NoMark);
    return std::size_t(found - objects.rbegin());
}

std::span<PSObject> PSStack::popToMark(PSKind mark)
{
    const std::size_t count = countToMark(mark);
    const std::span<PSObject> values = memory.take<PSObject>(count);
    std::copy(objects.end() - long(count), objects.end(), values.begin());
    drop(count + 1);
    return values;
}
