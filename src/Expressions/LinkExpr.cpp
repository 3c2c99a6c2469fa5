#include "Expressions/LinkExpr.h"

#include "Expressions/Links/ExprReader.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Synaptor/Link.h"

#include <algorithm>
#include <new>

namespace {

bool putPackedArray(SYLink* link, PackedArrayExpr const* array)
{
    int const* const dimensions = array->dimensions().data();
    const int rank = int(array->dimensions().size());
    switch (array->type()) {
    case PackedElement::Real:
        return link->writer.putArray(SYReal64, array->data(), dimensions, rank, array->shared());
    case PackedElement::Integer:
        return link->writer.putArray(SYInt32, array->data(), dimensions, rank, array->shared());
    default: {
        const auto bytes = array->packedBytes();
        const std::vector<int> widened(bytes.begin(), bytes.end());
        return SYPutArray(link, SYInt32, widened.data(), dimensions, rank);
    }
    }
}

// SparseArray[Automatic, dimensions, default, {position -> value, …}]
bool putSparseArray(SYLink* link, ExprObject const* array)
{
    ExprObject const* const values = array->storedEntries();
    const std::vector<int> positions = array->storedPositions();
    const int rank = array->rank();
    bool isPut = SYPutFunction(link, "SparseArray", 4) && SYPutSymbol(link, "Automatic") &&
                 SYPutIntegerArray(link, array->dimensions().data(), &rank, 1) &&
                 array->defaultValue()->putToLink(link) && SYPutFunction(link, "List", values->length());
    for (int i = 0; isPut && i < values->length(); ++i)
        isPut = SYPutFunction(link, "Rule", 2) &&
                SYPutIntegerArray(link, &positions[std::size_t(i) * std::size_t(rank)], &rank, 1) &&
                OwnedPart(values, i + 1)->putToLink(link);
    return isPut;
}

}

ExprRef ReadExprFromLink(SYLink* link, SubExpressionConstructor* constructor)
{
    try {
        return ExprReader(link, constructor).read();
    } catch (std::bad_alloc const&) {
        SYSetError(link, SYErrorTooLarge);
        return nullptr;
    }
}

bool ExprObject::putToLink(SYLink* link) const
{
    const auto putNumberText = [&](int type) {
        const std::string_view digits = AsText(this)->view();
        return SYPutNext(link, type) && SYPutSize(link, int(digits.size())) &&
               SYPutData(link, digits.data(), int(digits.size()));
    };
    switch (exprKind) {
    case ExprKind::Symbol:
        return SYPutSymbol(link, AsText(this)->text());
    case ExprKind::String:
        return SYPutString(link, AsText(this)->text());
    case ExprKind::MachineInteger:
        return SYPutInteger(link, number);
    case ExprKind::MachineReal:
        return SYPutDouble(link, realValue());
    case ExprKind::BigInteger:
        return putNumberText(SYTypeInteger);
    case ExprKind::BigReal:
        return putNumberText(SYTypeReal);
    case ExprKind::PackedArray:
        return putPackedArray(link, AsPacked(this));
    case ExprKind::SparseArray:
        return putSparseArray(link, this);
    case ExprKind::Function:
        break;
    }
    return SYPutNext(link, SYTypeFunction) && SYPutArgCount(link, number) &&
           std::ranges::all_of(AsFunction(this)->parts(),
                               [=](ExprObject const* part) { return part->putToLink(link); });
}
