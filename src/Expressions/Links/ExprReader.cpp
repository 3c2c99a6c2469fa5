#include "Expressions/Links/ExprReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Expressions/Text/PlainExprReader.h"
#include "Synaptor/Handles.h"

#include <algorithm>

namespace {

// Rows of integers that do not all fit 32 bits.
ExprRef listOfLongIntegers(std::int64_t const*& values, std::span<int const> dimensions)
{
    std::vector<ExprRef> elements;
    for (int i = 0; i < dimensions[0]; ++i)
        elements.push_back(dimensions.size() > 1 ? listOfLongIntegers(values, dimensions.subspan(1))
                                                 : MakeIntegerExpr(*values++));
    return MakeListExpr(std::span(elements));
}

}

ExprReader::ExprReader(SYLink* link, SubExpressionConstructor* constructor, PlainExprReader* plainParts)
    : link(link), constructor(constructor), plainParts(plainParts), frames(16), frame(frames.data()),
      parts(64)
{
    frame->missing = 1;
    frame->elements = Elements::Mixed;
}

ExprReader::~ExprReader()
{
    // Those without any reference go.
    const std::span unheld(parts.data() + firstUnheld, partCount - firstUnheld);
    std::ranges::for_each(unheld, RetainExpr);
    std::ranges::for_each(unheld, ReleaseExpr);
}

// Before anything runs that may release expressions.
void ExprReader::holdParts()
{
    for (; firstUnheld < partCount; ++firstUnheld)
        if (!parts[firstUnheld]->isAtom())
            atoms.hold(parts[firstUnheld]);
}

// Leaves the function that was just opened to the constructor, if it takes it.
bool ExprReader::constructFunction(char const* head)
{
    if (std::string_view(constructor->headName()) != head)
        return false;
    const SYScopedMark behindHead(link);
    ExprRef constructed = constructor->construct(link, frame->missing - 1);
    if (!constructed) {
        behindHead.seek();
        return false;
    }
    frame = &frames[--depth];
    add(std::move(constructed));
    return true;
}

inline bool ExprReader::openFunction(int argumentCount)
{
    if (depth >= MaxExpressionDepth) [[unlikely]]
        return false;
    if (++depth == frames.size()) [[unlikely]]
        frames.resize(2 * depth);
    frame = &frames[depth];
    frame->firstPart = partCount;
    frame->missing = argumentCount + 1;
    frame->isAtHead = true;
    frame->elements = Elements::Mixed;
    return true;
}

[[gnu::flatten, gnu::always_inline]] inline void ExprReader::takeText(TokenKind kind, std::string_view text)
{
    ExprObject const* part =
        kind == TokenKind::ByteString && text.size() == 1 ? atoms.knownCharacter(text.front()) : nullptr;
    if (!part)
        part = atoms.find(kind, text);
    if (kind == TokenKind::Symbol && frame->isAtHead)
        addSymbol(part);
    else
        add(part);
}

inline void ExprReader::addSymbol(ExprObject const* symbol)
{
    // A list may become an array as long as it holds nothing but numbers.
    const bool beginsList = frame->isAtHead && symbol == BuiltinSymbol(Symbol::List);
    place(symbol);
    if (beginsList && frame->missing > 0) {
        frame->elements = Elements::None;
        frame->count = 0;
        frame->firstDimension = shapes.size();
        return;
    }
    finishFunctions();
}

inline void ExprReader::add(ExprObject const* part)
{
    place(part);
    finishFunctions();
}

inline void ExprReader::push(ExprObject const* part)
{
    if (partCount == parts.size()) [[unlikely]]
        parts.resize(2 * partCount);
    parts[partCount++] = part;
}

inline void ExprReader::place(ExprObject const* part)
{
    if (frame->elements != Elements::Mixed) [[unlikely]]
        unpack();
    frame->isAtHead = false;
    --frame->missing;
    push(part);
}

// The last part has come, and with it perhaps the last one of functions further out.
inline void ExprReader::finishFunctions()
{
    while (frame->missing == 0 && depth > 0) {
        Frame const& finished = *frame;
        frame = &frames[--depth];
        if (finished.elements == Elements::Numbers) [[unlikely]]
            finishArray(finished);
        else
            finishFunction(finished);
    }
}

inline void ExprReader::finishFunction(Frame const& finished)
{
    const std::span ownParts(&parts[finished.firstPart], partCount - finished.firstPart);
    ExprObject const* const function = MayBeArray(ownParts)
                                           ? makeNormalForm(ownParts)
                                           : ExprTable::borrowFunction(ExprKind::Function, ownParts);
    if (function->isAtom()) [[unlikely]] // too deep: nobody has taken the parts
        holdParts();
    partCount = finished.firstPart;
    firstUnheld = std::min(firstUnheld, partCount);
    place(function);
}

[[gnu::noinline]] ExprObject const* ExprReader::makeNormalForm(std::span<ExprObject const* const> ownParts)
{
    holdParts();
    std::ranges::for_each(ownParts, RetainExpr);
    return atoms.hold(MakeNormalExpr(ownParts));
}

[[gnu::noinline]] void ExprReader::finishArray(Frame const& finished)
{
    firstUnheld = std::min(firstUnheld, --partCount); // the head List
    shapes.push_back(finished.count);
    if (joinOuterList(finished))
        return;
    const std::span shape = std::span(shapes).subspan(finished.firstDimension);
    ExprRef array = arrayAt(finished.type, finished.firstNumber, shape);
    dropNumbers(finished);
    place(atoms.hold(std::move(array)));
}

// An inner list of numbers becomes a row of the list around it when the rows have one shape.
bool ExprReader::joinOuterList(Frame const& inner)
{
    if (frame->elements == Elements::Mixed)
        return false;
    if (frame->elements == Elements::None) {
        frame->elements = Elements::Numbers;
        frame->type = inner.type;
        frame->firstNumber = inner.firstNumber;
    } else {
        const std::span rowShape = std::span(shapes).subspan(frame->firstDimension);
        const std::size_t outerLength = inner.firstDimension - frame->firstDimension;
        if (frame->type != inner.type ||
            !std::ranges::equal(rowShape.first(outerLength), rowShape.subspan(outerLength)))
            return false;
        shapes.resize(inner.firstDimension);
    }
    ++frame->count;
    --frame->missing;
    return true;
}

// Whether the number can stand beside the others of its list.
inline bool ExprReader::takesNumber(PackedElement type)
{
    if (frame->elements == Elements::Mixed)
        return false;
    if (frame->elements == Elements::None) {
        frame->elements = Elements::Numbers;
        frame->type = type;
        frame->firstNumber = type == PackedElement::Real ? reals.size() : integers.size();
    } else if (frame->type != type || shapes.size() != frame->firstDimension) {
        return false;
    }
    ++frame->count;
    --frame->missing;
    return true;
}

inline void ExprReader::takeInteger(std::int64_t value)
{
    if (value != int(value) || !takesNumber(PackedElement::Integer)) {
        add(MakeIntegerExpr(value));
        return;
    }
    integers.push_back(int(value));
    finishFunctions();
}

bool ExprReader::takePlainPart(double number)
{
    ExprObject const* const part = plainParts->take(number);
    if (!part)
        return false;
    if (frame->isAtHead)
        addSymbol(part);
    else
        add(part);
    return true;
}

inline void ExprReader::takeReal(double value)
{
    if (plainParts && takePlainPart(value))
        return;
    if (!takesNumber(PackedElement::Real)) {
        add(MakeRealExpr(value));
        return;
    }
    reals.push_back(value);
    finishFunctions();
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
void ExprReader::dropNumbers(Frame const& list)
{
    if (list.type == PackedElement::Real)
        reals.resize(list.firstNumber);
    else
        integers.resize(list.firstNumber);
    shapes.resize(list.firstDimension);
}

// Another kind of element has come: those gathered so far become expressions.
[[gnu::noinline]] void ExprReader::unpack()
{
    if (frame->elements == Elements::Numbers) {
        const std::span shape = std::span(shapes).subspan(frame->firstDimension);
        std::size_t size = 1;
        for (const int dimension : shape)
            size *= std::size_t(dimension);
        for (int i = 0; i < frame->count; ++i)
            push(atoms.hold(arrayAt(frame->type, frame->firstNumber + std::size_t(i) * size, shape)));
        dropNumbers(*frame);
    }
    frame->elements = Elements::Mixed;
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

ExprRef ExprReader::read()
{
    while (!isDone()) {
        if (!constructor)
            SYReadShortTokens(link, *this);
        holdParts();
        if (!isDone() && !readToken())
            return nullptr;
    }
    return parts[0];
}

bool ExprReader::readToken()
{
    SYToken token;
    if (!SYReadToken(link, &token))
        return false;
    switch (token.type) {
    case SYTypeFunction:
        if (token.array)
            addArray(*token.array);
        else if (!openFunction(token.argumentCount))
            return !SYSetError(link, SYErrorStackSpace);
        return true;
    case SYTypeSymbol:
        if (!constructor || !frame->isAtHead || !constructFunction(std::string(token.text).c_str()))
            addSymbol(atoms.make(TokenKind::Symbol, token.text));
        return true;
    case SYTypeString:
        if (token.wideText.empty())
            add(atoms.make(TokenKind::ByteString, token.text));
        else
            add(MakeStringExprFromUnicode(token.wideText));
        return true;
    case SYTypeInteger:
        if (token.machine)
            takeInteger(token.integer);
        else
            add(MakeNumberExpr(token.text));
        return true;
    default:
        if (token.machine)
            takeReal(token.real);
        else
            add(MakeNumberExpr(token.text));
        return true;
    }
}
