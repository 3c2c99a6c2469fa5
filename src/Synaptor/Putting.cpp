// The operations that put tokens on a link.
#include "Synaptor/Link.h"

#include <cstring>

namespace {

const char* Text(const char* text)
{
    return text ? text : "";
}

// A negative length is a caller's mistake, and fails there.
template <class Character>
std::basic_string_view<Character> Piece(const Character* characters, int count)
{
    return {characters, characters && count > 0 ? std::size_t(count) : 0};
}

std::string_view Piece(const unsigned char* bytes, int count)
{
    return Piece(reinterpret_cast<const char*>(bytes), count);
}

}

bool SYPutFunction(SYLink* link, const char* head, int argumentCount)
{
    return link->writer.putFunction(argumentCount) && link->writer.putSymbol(Text(head));
}

bool SYPutNext(SYLink* link, int type)
{
    return link->writer.announce(type);
}

bool SYPutType(SYLink* link, int type)
{
    return SYPutNext(link, type);
}

bool SYPutArgCount(SYLink* link, int count)
{
    return link->writer.putAnnouncedCount(count);
}

bool SYPutSize(SYLink* link, int byteCount)
{
    return link->writer.putAnnouncedSize(byteCount);
}

bool SYPutData(SYLink* link, const char* bytes, int count)
{
    return link->writer.putAnnouncedBytes(Piece(bytes, count));
}

bool SYPut8BitCharacters(SYLink* link, int remaining, const unsigned char* characters, int count)
{
    return link->writer.putPiece(remaining, Piece(characters, count));
}

bool SYPut16BitCharacters(SYLink* link, int remaining, const char16_t* characters, int count)
{
    return link->writer.putPiece(remaining, Piece(characters, count));
}

bool SYPutString(SYLink* link, const char* linkText)
{
    return link->writer.putLinkText(Text(linkText));
}

bool SYPutUnicodeString(SYLink* link, const char16_t* characters, int count)
{
    return link->writer.putCharacters(Piece(characters, count));
}

bool SYPutByteString(SYLink* link, const unsigned char* bytes, int count)
{
    return link->writer.putBytes(Piece(bytes, count));
}

bool SYPutSymbol(SYLink* link, const char* linkText)
{
    return link->writer.putSymbol(Text(linkText));
}

bool SYPutInteger(SYLink* link, int value)
{
    return link->writer.putInteger(value);
}

bool SYPutLongInteger(SYLink* link, long value)
{
    return link->writer.putInteger(value);
}

bool SYPutDouble(SYLink* link, double value)
{
    return link->writer.putReal(value);
}

bool SYPutArray(SYLink* link, SYElementKind kind, const void* data, const int* dimensions, int depth)
{
    return link->writer.putArray(kind, data, dimensions, depth);
}

bool SYPutIntegerArray(SYLink* link, const int* data, const int* dimensions, int depth)
{
    return SYPutArray(link, SYInt32, data, dimensions, depth);
}

bool SYSetSymbolReplacement(SYLink* link, const char* name, int nameLength, const char* text, int textLength)
{
    const std::string_view replaced = Piece(name, nameLength);
    if (replaced.empty())
        return false;
    link->writer.replacements.set(replaced, Piece(text, textLength));
    return true;
}

bool SYClearAllSymbolReplacements(SYLink* link)
{
    link->writer.replacements.clear();
    return true;
}
