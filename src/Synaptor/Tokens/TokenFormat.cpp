#include "Synaptor/Tokens/TokenFormat.h"

#include "Synaptor/Synaptor.h"

#include <bit>

static_assert(std::endian::native == std::endian::little, "tokens are stored as they travel");

namespace {

std::uint64_t ElementSize(char kind)
{
    switch (kind) {
    case SYInt32:
        return 4;
    case SYInt64:
    case SYReal64:
        return 8;
    default:
        return 0;
    }
}

HeadReading ReadArrayHead(const char*& at, const char* end, TokenHead& head)
{
    if (end - at < 2)
        return HeadReading::Cut;
    const std::uint64_t elementSize = ElementSize(at[0]);
    const int depth = static_cast<unsigned char>(at[1]);
    if (!elementSize || depth < 1 || depth > DeepestArray)
        return HeadReading::Damaged;

    at += 2;
    head.number = 1;
    for (int i = 0; i < depth; ++i) {
        std::uint64_t dimension;
        if (const HeadReading reading = ReadVarint(at, end, dimension); reading != HeadReading::Whole)
            return reading;
        if (dimension == 0)
            return HeadReading::Damaged;
        if (dimension > std::uint64_t(MostElements) / head.number)
            return HeadReading::TooLarge;
        head.number *= dimension;
    }
    head.contents = head.number * elementSize;
    return HeadReading::Whole;
}

}

HeadReading ReadLongVarint(const char*& at, const char* end, std::uint64_t& value)
{
    value = 0;
    for (int shift = 0; shift < 64; shift += 7) {
        if (at == end)
            return HeadReading::Cut;
        const std::uint64_t group = static_cast<unsigned char>(*at++);
        if (shift == 63 && group > 1)
            return HeadReading::Damaged;
        value |= (group & 0x7F) << shift;
        if (group < 0x80)
            return HeadReading::Whole;
    }
    return HeadReading::Damaged;
}

HeadReading ReadRareTokenHead(const char* const start, const char* end, TokenHead& head)
{
    const char* at = start + 1;
    head.contents = 0;
    HeadReading reading = HeadReading::Whole;
    switch (head.kind) {
    case TokenKind::Real:
        if (end - at < std::ptrdiff_t(sizeof(double)))
            return HeadReading::Cut;
        head.number = ReadUnaligned<std::uint64_t>(at);
        at += sizeof(double);
        break;
    case TokenKind::Array:
        reading = ReadArrayHead(at, end, head);
        break;
    case TokenKind::WideString:
    case TokenKind::LongInteger:
    case TokenKind::PreciseReal:
        reading = ReadVarint(at, end, head.number);
        if (reading == HeadReading::Whole && head.number > std::uint64_t(MostElements))
            return HeadReading::TooLarge;
        head.contents = head.kind == TokenKind::WideString ? 2 * head.number : head.number;
        break;
    default:
        return HeadReading::Damaged;
    }
    head.length = std::uint32_t(at - start);
    return reading;
}
