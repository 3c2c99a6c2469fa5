#include "Synaptor/Tokens/TokenReader.h"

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

void TokenReader::takeInArray()
{
    countAsRead(1);
    if (position.array->headIsNext)
        position.array->headIsNext = false;
    else
        stepInArray(packed.count);
}

void TokenReader::open()
{
    if (!looked.array)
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
    position.parts += std::uint64_t(looked.argumentCount) + 1;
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

bool TokenReader::lookAhead()
{
    hasLooked = decode(looked, head);
    return hasLooked;
}

TokenHead TokenReader::decodeLongToken(SYToken& token)
{
    TokenHead next;
    ReadStoredTokenHead(position.at, next);
    const char* const contents =
        next.hasOwnBlock() ? position.block->next->begin() : position.at + next.length;
    switch (next.kind) {
    case TokenKind::Function:
        token.type = SYTypeFunction;
        token.argumentCount = int(next.number);
        break;
    case TokenKind::Integer:
        SetInteger(token, DecodeSigned(next.number));
        break;
    case TokenKind::Symbol:
        SetText(token, SYTypeSymbol, contents, next.contents);
        break;
    case TokenKind::ByteString:
        SetText(token, SYTypeString, contents, next.contents);
        break;
    case TokenKind::LongInteger:
        SetText(token, SYTypeInteger, contents, next.contents);
        break;
    case TokenKind::PreciseReal:
        SetText(token, SYTypeReal, contents, next.contents);
        break;
    case TokenKind::Real:
        SetReal(token, ReadUnaligned<double>(&next.number));
        break;
    case TokenKind::Array:
        decodeArray(token, next, contents);
        break;
    case TokenKind::WideString:
        token.type = SYTypeString;
        if (IsAligned(contents, sizeof(char16_t))) {
            token.wideText = {reinterpret_cast<const char16_t*>(contents), next.number};
        } else {
            alignedText.resize(next.number);
            std::memcpy(alignedText.data(), contents, next.contents);
            token.wideText = alignedText;
        }
        break;
    }
    return next;
}

void TokenReader::decodeArray(SYToken& token, TokenHead const& next, const char* contents)
{
    const char* at = position.at + 1;
    packed.kind = SYElementKind(at[0]);
    packed.depth = at[1];
    packed.count = std::int64_t(next.number);
    at += 2;
    dimensions.clear();
    for (int i = 0; i < packed.depth; ++i) {
        std::uint64_t dimension;
        ReadVarint(at, position.at + next.length, dimension);
        dimensions.push_back(int(dimension));
    }
    packed.dimensions = dimensions.data();
    if (!next.hasOwnBlock()) {
        alignedElements = AllocateTokenBytes(next.contents);
        std::memcpy(alignedElements.get(), contents, next.contents);
        contents = alignedElements.get();
    }
    packed.data = contents;
    token.type = SYTypeFunction;
    token.argumentCount = dimensions[0];
    token.array = &packed;
}

void TokenReader::decodeInArray(SYToken& token)
{
    ArrayPosition const& array = *position.array;
    packed.count = 1;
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
