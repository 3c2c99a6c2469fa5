#include "Expressions/LinkExpr.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <climits>

namespace {

// Whether every byte is the link text of its character.
bool isLinkText(std::string_view bytes)
{
    return std::ranges::none_of(bytes, [](char c) { return c == '\\' || c == 0; });
}

bool putPackedArray(SYLink* link, PackedArrayExpr const* array)
{
    int const* const dimensions = array->dimensions().data();
    const int rank = int(array->dimensions().size());
    switch (array->type()) {
    case PackedElement::Real:
        return SYPutArray(link, SYReal64, array->data(), dimensions, rank);
    case PackedElement::Integer:
        return SYPutArray(link, SYInt32, array->data(), dimensions, rank);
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

// Reads one expression token by token. Functions that wait for parts stand on a stack. The numbers of lists
// are gathered side by side, whatever the depth of the lists, and become one array without an object for
// each.
class ExprReader
{
public:
    ExprReader(SYLink* link, SubExpressionConstructor* constructor) : link(link), constructor(constructor) {}
    ~ExprReader() { std::ranges::for_each(parts, ReleaseExpr); }

    ExprRef read()
    {
        while (!result)
            if (!readToken())
                return nullptr;
        return std::move(result);
    }

private:
    // What a list may still become.
    enum class Elements
    {
        None,
        Numbers,
        Mixed
    };
    struct Frame
    {
        int missing;           // parts to come, the head included
        std::size_t firstPart; // the head, in `parts`
        Elements elements = Elements::Mixed;
        PackedElement type = PackedElement::None;
        int count = 0;                  // of elements that are numbers, or arrays of one shape
        std::size_t firstNumber = 0;    // in `reals` or `integers`
        std::size_t firstDimension = 0; // of an element's shape, the last dimension first
    };

    bool readToken();
    bool openFunction(int argumentCount);
    bool addHead(ExprRef head);
    void add(ExprRef part);
    void place(ExprRef part);
    void finishPart();
    void finishFunction();

    void addInteger(std::int64_t value);
    void addReal(double value);
    bool takesNumber(PackedElement type);
    void addArray(SYPackedArray const& array);
    bool joinOuterList(Frame const& inner);
    void unpack(Frame& frame);
    ExprRef arrayAt(PackedElement type, std::size_t place, std::span<int const> reversedShape) const;
    void dropNumbers(Frame const& frame);

    SYLink* const link;
    SubExpressionConstructor* const constructor;
    std::vector<Frame> frames;
    std::vector<ExprObject const*> parts; // each with a reference
    std::vector<double> reals;
    std::vector<int> integers;
    std::vector<int> shapes;
    ExprRef result;
};

bool ExprReader::readToken()
{
    SYToken token;
    if (!SYReadToken(link, &token))
        return false;
    const bool isHead = !frames.empty() && parts.size() == frames.back().firstPart;
    switch (token.type) {
    case SYTypeFunction:
        if (!token.array)
            return openFunction(token.argumentCount);
        addArray(*token.array);
        return true;
    case SYTypeSymbol:
        if (isHead)
            return addHead(MakeSymbolExpr(token.text));
        add(MakeSymbolExpr(token.text));
        return true;
    case SYTypeString:
        if (!token.wideText.empty())
            add(MakeStringExprFromUnicode(token.wideText));
        else if (isLinkText(token.text))
            add(MakeStringExpr(token.text));
        else
            add(MakeStringExprFromBytes(
                {reinterpret_cast<std::uint8_t const*>(token.text.data()), token.text.size()}));
        return true;
    case SYTypeInteger:
        if (token.machine)
            addInteger(token.integer);
        else
            add(MakeNumberExpr(token.text));
        return true;
    default:
        if (token.machine)
            addReal(token.real);
        else
            add(MakeNumberExpr(token.text));
        return true;
    }
}

bool ExprReader::openFunction(int argumentCount)
{
    if (frames.size() >= MaxExpressionDepth)
        return !SYSetError(link, SYErrorStackSpace);
    frames.push_back({argumentCount + 1, parts.size()});
    return true;
}

bool ExprReader::addHead(ExprRef head)
{
    Frame& frame = frames.back();
    const int argumentCount = frame.missing - 1;
    if (constructor && std::string_view(constructor->headName()) == head->text()) {
        const SYScopedMark behindHead(link);
        if (ExprRef constructed = constructor->construct(link, argumentCount)) {
            frames.pop_back();
            add(std::move(constructed));
            return true;
        }
        if (!behindHead.seek())
            return false;
    }
    if (head == Symbol::List) {
        frame.elements = Elements::None;
        frame.firstDimension = shapes.size();
    }
    parts.push_back(head.detach());
    --frame.missing;
    finishPart();
    return true;
}

void ExprReader::add(ExprRef part)
{
    place(std::move(part));
    finishPart();
}

// The part is there, and with it perhaps the functions around it.
void ExprReader::finishPart()
{
    while (!frames.empty() && frames.back().missing == 0)
        finishFunction();
}

void ExprReader::place(ExprRef part)
{
    if (frames.empty()) {
        result = std::move(part);
        return;
    }
    if (frames.back().elements != Elements::Mixed)
        unpack(frames.back());
    parts.push_back(part.detach());
    --frames.back().missing;
}

void ExprReader::finishFunction()
{
    const Frame frame = frames.back();
    frames.pop_back();
    if (frame.elements != Elements::Numbers) {
        // The references are given away before anything can fail.
        const std::span all = std::span(parts).subspan(frame.firstPart);
        parts.resize(frame.firstPart);
        place(MakeNormalExpr(all));
        return;
    }
    ReleaseExpr(parts.back()); // the head List
    parts.pop_back();
    shapes.push_back(frame.count);
    if (joinOuterList(frame))
        return;
    ExprRef array = arrayAt(frame.type, frame.firstNumber, std::span(shapes).subspan(frame.firstDimension));
    dropNumbers(frame);
    place(std::move(array));
}

// An inner list of numbers becomes a row of the list around it when the rows have one shape.
bool ExprReader::joinOuterList(Frame const& inner)
{
    if (frames.empty() || frames.back().elements == Elements::Mixed)
        return false;
    Frame& outer = frames.back();
    const std::span shape = std::span(shapes).subspan(inner.firstDimension);
    if (outer.elements == Elements::None) {
        outer.elements = Elements::Numbers;
        outer.type = inner.type;
        outer.firstNumber = inner.firstNumber;
        outer.count = 1;
        --outer.missing;
        return true;
    }
    const std::span rowShape =
        std::span(shapes).subspan(outer.firstDimension).first(inner.firstDimension - outer.firstDimension);
    if (outer.type != inner.type || !std::ranges::equal(shape, rowShape))
        return false;
    shapes.resize(inner.firstDimension);
    ++outer.count;
    --outer.missing;
    return true;
}

// Whether the number can stand beside the others of its list.
bool ExprReader::takesNumber(PackedElement type)
{
    if (frames.empty() || frames.back().elements == Elements::Mixed)
        return false;
    Frame& frame = frames.back();
    if (frame.elements == Elements::None) {
        frame.elements = Elements::Numbers;
        frame.type = type;
        frame.firstNumber = type == PackedElement::Real ? reals.size() : integers.size();
    } else if (frame.type != type || shapes.size() != frame.firstDimension) {
        return false;
    }
    ++frame.count;
    --frame.missing;
    return true;
}

void ExprReader::addInteger(std::int64_t value)
{
    if (value != int(value) || !takesNumber(PackedElement::Integer)) {
        add(MakeIntegerExpr(value));
        return;
    }
    integers.push_back(int(value));
    finishPart();
}

void ExprReader::addReal(double value)
{
    if (!takesNumber(PackedElement::Real)) {
        add(MakeRealExpr(value));
        return;
    }
    reals.push_back(value);
    finishPart();
}

// The numbers from a place on, as an array, or as the single number when there is no shape.
ExprRef ExprReader::arrayAt(PackedElement type, std::size_t place, std::span<int const> reversedShape) const
{
    if (reversedShape.empty())
        return type == PackedElement::Real ? MakeRealExpr(reals[place]) : MakeIntegerExpr(integers[place]);
    const std::vector<int> dimensions(reversedShape.rbegin(), reversedShape.rend());
    void const* const data =
        type == PackedElement::Real ? static_cast<void const*>(&reals[place]) : &integers[place];
    return ExprTable::packedArray(type, dimensions, data);
}

// Forgets the list's numbers and the shape of its elements.
void ExprReader::dropNumbers(Frame const& frame)
{
    if (frame.type == PackedElement::Real)
        reals.resize(frame.firstNumber);
    else
        integers.resize(frame.firstNumber);
    shapes.resize(frame.firstDimension);
}

// Another kind of element has come: those gathered so far become expressions.
void ExprReader::unpack(Frame& frame)
{
    if (frame.elements == Elements::Numbers) {
        const std::span shape = std::span(shapes).subspan(frame.firstDimension);
        std::size_t size = 1;
        for (const int dimension : shape)
            size *= std::size_t(dimension);
        for (int i = 0; i < frame.count; ++i)
            parts.push_back(arrayAt(frame.type, frame.firstNumber + std::size_t(i) * size, shape).detach());
        dropNumbers(frame);
    }
    frame.elements = Elements::Mixed;
}

// Rows of integers that do not all fit 32 bits.
ExprRef listOfLongIntegers(std::int64_t const*& values, std::span<int const> dimensions)
{
    std::vector<ExprRef> elements;
    for (int i = 0; i < dimensions[0]; ++i)
        elements.push_back(dimensions.size() > 1 ? listOfLongIntegers(values, dimensions.subspan(1))
                                                 : MakeIntegerExpr(*values++));
    return MakeListExpr(std::span(elements));
}

void ExprReader::addArray(SYPackedArray const& array)
{
    const std::span dimensions(array.dimensions, std::size_t(array.depth));
    if (array.kind != SYInt64) {
        const PackedElement type = array.kind == SYReal64 ? PackedElement::Real : PackedElement::Integer;
        add(ExprTable::packedArray(type, dimensions, array.data));
        return;
    }
    std::int64_t const* values = static_cast<std::int64_t const*>(array.data);
    const std::span all(values, std::size_t(array.count));
    if (std::ranges::all_of(all, [](std::int64_t value) { return value == int(value); })) {
        const std::vector<int> narrow(all.begin(), all.end());
        add(ExprTable::packedArray(PackedElement::Integer, dimensions, narrow.data()));
        return;
    }
    add(listOfLongIntegers(values, dimensions));
}

}

ExprRef ReadExprFromLink(SYLink* link, SubExpressionConstructor* constructor)
{
    return ExprReader(link, constructor).read();
}

bool PutExprArray(std::span<ExprObject const* const> expressions, SYLink* link)
{
    if (expressions.size() != 1 && !SYPutFunction(link, "List", int(expressions.size())))
        return false;
    return std::ranges::all_of(expressions,
                               [=](ExprObject const* expression) { return expression->putToLink(link); });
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
