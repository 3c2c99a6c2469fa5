#include "Synaptor/TokenReader.h"

namespace {

bool IsAligned(const char* at, std::size_t size)
{
    return reinterpret_cast<std::uintptr_t>(at) % size == 0;
}

std::size_t ElementSize(SYElementKind kind)
{
    return kind == SYInt32 ? sizeof(std::int32_t) : sizeof(std::int64_t);
}

void SetInteger(SYToken& token, std::int64_t value)
{
    token.type = SYTypeInteger;
    token.machine = true;
    token.integer = value;
}

void SetReal(SYToken& token, double value)
{
    token.type = SYTypeReal;
    token.machine = true;
    token.real = value;
}

void SetText(SYToken& token, SYTokenType type, const char* text, std::uint64_t size)
{
    token.type = type;
    token.text = {text, size};
}

}

TokenReader::TokenReader(BlockRef first)
{
    position.at = first->begin();
    position.block = std::move(first);
    end = position.at;
}

bool TokenReader::enterNextBlock()
{
    end = position.block->begin() + position.block->readable;
    if (position.at != end)
        return true;
    for (BlockRef next = position.block->next; next; next = next->next) {
        if (next->readable > 0) {
            position.block = std::move(next);
            position.at = position.block->begin();
            end = position.at + position.block->readable;
            return true;
        }
        if (next->used > 0)
            return false;
    }
    return false;
}

// Stays at the end of the contents, so that views of them live on until the next operation.
void TokenReader::enterContents()
{
    position.block = position.block->next;
    position.at = end = position.block->begin() + position.block->readable;
}

bool TokenReader::hasMore()
{
    return position.array || position.at != end || enterNextBlock();
}

void TokenReader::seek(ReadPosition const& to)
{
    position = to;
    end = position.block->begin() + position.block->readable;
    hasLooked = false;
}

void TokenReader::countAsRead(std::uint64_t expressions)
{
    hasLooked = false;
    position.isMovedOn = false;
    position.textOffset = 0;
    position.parts -= std::min(position.parts, expressions);
}

void TokenReader::take()
{
    countAsRead(1);
    if (position.array) {
        if (position.array->headIsNext)
            position.array->headIsNext = false;
        else
            stepInArray(token.array ? token.array->count : 1);
        return;
    }
    position.parts += head.following();
    position.at += head.length;
    if (head.hasOwnBlock())
        enterContents();
    else
        position.at += head.contents;
}

void TokenReader::open()
{
    if (!token.array)
        return take();
    if (position.array) {
        countAsRead(1);
        ++position.array->level;
        position.array->headIsNext = true;
    } else {
        ArrayPosition array{arrayOwner(), packed.kind, dimensions, packed.count};
        take();
        position.array = std::move(array);
    }
    position.parts += std::uint64_t(token.argumentCount) + 1;
}

std::shared_ptr<char> TokenReader::arrayOwner() const
{
    if (position.array)
        return position.array->data;
    return head.hasOwnBlock() ? position.block->next->bytes : alignedElements;
}

bool TokenReader::skip(std::uint64_t expressions)
{
    for (; expressions > 0 && position.array; --expressions) {
        look();
        take();
    }
    countAsRead(expressions);
    while (expressions > 0) {
        if (!hasMore())
            return false;
        takeRun(expressions, [](TokenHead const&, std::uint64_t) {});
    }
    return true;
}

SYToken const* TokenReader::decodeNext()
{
    if (position.array)
        return decodeInArray();
    if (position.at == end && !enterNextBlock())
        return nullptr;

    ReadTokenHead(position.at, end, head);
    const char* const contents =
        head.hasOwnBlock() ? position.block->next->begin() : position.at + head.length;
    token = {};
    switch (head.kind) {
    case TokenKind::Function:
        token.type = SYTypeFunction;
        token.argumentCount = int(head.number);
        break;
    case TokenKind::Symbol:
        SetText(token, SYTypeSymbol, contents, head.contents);
        break;
    case TokenKind::ByteString:
        SetText(token, SYTypeString, contents, head.contents);
        break;
    case TokenKind::LongInteger:
        SetText(token, SYTypeInteger, contents, head.contents);
        break;
    case TokenKind::PreciseReal:
        SetText(token, SYTypeReal, contents, head.contents);
        break;
    case TokenKind::Integer:
        SetInteger(token, DecodeSigned(head.number));
        break;
    case TokenKind::Real:
        SetReal(token, ReadUnaligned<double>(&head.number));
        break;
    case TokenKind::Array:
        decodeArray(position.at + 1, contents);
        break;
    case TokenKind::WideString:
        token.type = SYTypeString;
        if (IsAligned(contents, sizeof(char16_t))) {
            token.wideText = {reinterpret_cast<const char16_t*>(contents), head.number};
        } else {
            alignedText.resize(head.number);
            std::memcpy(alignedText.data(), contents, head.contents);
            token.wideText = alignedText;
        }
        break;
    }
    hasLooked = true;
    return &token;
}

void TokenReader::decodeArray(const char* at, const char* contents)
{
    packed.kind = SYElementKind(at[0]);
    packed.depth = at[1];
    packed.count = std::int64_t(head.number);
    at += 2;
    dimensions.clear();
    for (int i = 0; i < packed.depth; ++i) {
        std::uint64_t dimension;
        ReadVarint(at, end, dimension);
        dimensions.push_back(int(dimension));
    }
    packed.dimensions = dimensions.data();
    if (!head.hasOwnBlock()) {
        alignedElements = AllocateTokenBytes(head.contents);
        std::memcpy(alignedElements.get(), contents, head.contents);
        contents = alignedElements.get();
    }
    packed.data = contents;
    token.type = SYTypeFunction;
    token.argumentCount = dimensions[0];
    token.array = &packed;
}

SYToken const* TokenReader::decodeInArray()
{
    ArrayPosition const& array = *position.array;
    token = {};
    const char* const at = array.data.get() + std::size_t(array.index) * ElementSize(array.kind);
    if (array.headIsNext) {
        SetText(token, SYTypeSymbol, "List", 4);
    } else if (array.level < array.dimensions.size()) {
        dimensions.assign(array.dimensions.begin() + long(array.level), array.dimensions.end());
        packed = {array.kind, int(dimensions.size()), dimensions.data(), at, 1};
        for (int dimension : dimensions)
            packed.count *= dimension;
        token.type = SYTypeFunction;
        token.argumentCount = dimensions[0];
        token.array = &packed;
    } else if (array.kind == SYReal64) {
        SetReal(token, ReadUnaligned<double>(at));
    } else {
        SetInteger(token,
                   array.kind == SYInt32 ? ReadUnaligned<std::int32_t>(at) : ReadUnaligned<std::int64_t>(at));
    }
    hasLooked = true;
    return &token;
}

void TokenReader::stepInArray(std::int64_t elements)
{
    ArrayPosition& array = *position.array;
    array.index += elements;
    if (array.index == array.count) {
        if (array.data != position.block->bytes)
            alignedElements = std::move(array.data); // the caller may still look at them
        position.array.reset();
        return;
    }
    // Every row that is complete leaves its function, and the next one opens there.
    array.level = array.dimensions.size();
    for (std::int64_t row = 1; array.level > 1; --array.level) {
        row *= array.dimensions[array.level - 1];
        if (array.index % row != 0)
            break;
    }
}
