#include "Synaptor/Tokens/TokenWriter.h"

#include "Synaptor/LinkText.h"
#include "Synaptor/NumberText.h"
#include "Synaptor/Tokens/TokenReader.h"

#include <charconv>
#include <functional>
#include <numeric>
#include <utility>

namespace {

bool IsEachBelow256(std::u16string_view characters)
{
    char16_t all = 0;
    for (char16_t character : characters)
        all |= character;
    return all < 256;
}

bool ReadInteger(std::string_view digits, std::int64_t& value)
{
    const char* const end = digits.data() + digits.size();
    const auto result = std::from_chars(digits.data(), end, value);
    return result.ec == std::errc() && result.ptr == end;
}

}

// An announced token may also be put whole, as long as none of its body was.
bool TokenWriter::isReadyFor(int type)
{
    if (isShut())
        return false;
    if (!announced.type)
        return true;
    if (announced.type != type || announced.hasBegun())
        return fail();
    announced.type = 0;
    return true;
}

template <class WriteHead, class WriteContents>
bool TokenWriter::putContents(int type, std::size_t size, WriteHead writeHead, WriteContents writeContents,
                              std::shared_ptr<char> contents)
{
    const bool hasOwnBlock = size >= OwnBlockSize;
    if (hasOwnBlock && !isShut() && !grow(size))
        return false;
    char* const at = beginToken(type, LongestTokenHead + (hasOwnBlock ? 0 : size));
    if (!at)
        return false;
    char* end = writeHead(at);
    if (hasOwnBlock) {
        store.advance(end);
        if (!contents) {
            contents = AllocateTokenBytes(size);
            writeContents(contents.get());
        }
        store.appendContents(std::move(contents), size);
        end = store.room(0);
    } else {
        writeContents(end);
        end += size;
    }
    return finishToken(end);
}

bool TokenWriter::putText(int type, TokenKind kind, std::string_view bytes)
{
    const auto writeHead = [&](char* at) {
        *at = char(kind);
        return WriteVarint(at + 1, bytes.size());
    };
    return putContents(type, bytes.size(), writeHead,
                       [&](char* at) { std::copy(bytes.begin(), bytes.end(), at); });
}

bool TokenWriter::putInteger(std::int64_t value)
{
    char* const at = beginToken(SYTypeInteger, 1 + LongestVarint);
    if (!at)
        return false;
    *at = char(TokenKind::Integer);
    return finishToken(WriteVarint(at + 1, EncodeSigned(value)));
}

bool TokenWriter::putReal(double value)
{
    char* const at = beginToken(SYTypeReal, 1 + sizeof value);
    if (!at)
        return false;
    *at = char(TokenKind::Real);
    std::memcpy(at + 1, &value, sizeof value);
    return finishToken(at + 1 + sizeof value);
}

bool TokenWriter::putFunction(std::int64_t argumentCount)
{
    char* const at = beginToken(SYTypeFunction, 1 + LongestVarint);
    if (!at)
        return false;
    if (argumentCount < 0 || !open.begin(argumentCount + 1))
        return fail();
    *at = char(TokenKind::Function);
    store.advance(WriteVarint(at + 1, std::uint64_t(argumentCount)));
    return true;
}

bool TokenWriter::putSymbol(std::string_view linkText)
{
    if (linkText.find('\\') != std::string_view::npos)
        return putReplacedSymbol(CanonicalLinkText(linkText));
    return replacements.empty() ? putPlainSymbol(linkText) : putReplacedSymbol(linkText);
}

bool TokenWriter::putReplacedSymbol(std::string_view linkText)
{
    std::string buffer;
    return putPlainSymbol(replacements.apply(linkText, buffer));
}

bool TokenWriter::putPlainSymbol(std::string_view linkText)
{
    if (linkText.empty() || linkText.size() > LongestSymbol)
        return fail();
    return putText(SYTypeSymbol, TokenKind::Symbol, linkText);
}

bool TokenWriter::putLinkText(std::string_view linkText)
{
    if (linkText.find('\\') == std::string_view::npos)
        return putBytes(linkText);
    return putCharacters(DecodeLinkText(linkText));
}

bool TokenWriter::putBytes(std::string_view bytes)
{
    return bytes.size() <= std::size_t(MostElements) ? putText(SYTypeString, TokenKind::ByteString, bytes)
                                                     : fail();
}

bool TokenWriter::putCharacters(std::u16string_view characters)
{
    if (characters.size() > std::size_t(MostElements))
        return fail();
    const bool isNarrow = IsEachBelow256(characters);
    const auto writeHead = [&](char* at) {
        *at = char(isNarrow ? TokenKind::ByteString : TokenKind::WideString);
        return WriteVarint(at + 1, characters.size());
    };
    if (isNarrow)
        return putContents(SYTypeString, characters.size(), writeHead,
                           [&](char* at) { std::copy(characters.begin(), characters.end(), at); });
    const std::size_t size = characters.size() * sizeof(char16_t);
    return putContents(SYTypeString, size, writeHead,
                       [&](char* at) { std::memcpy(at, characters.data(), size); });
}

// Takes the first form that holds the number.
bool TokenWriter::putNumberText(int type, std::string_view text)
{
    NumberSyntax number;
    if (!ParseNumberSyntax(text, number) || number.base != 10 ||
        (type == SYTypeInteger && !number.isInteger()))
        return fail();
    if (text.front() == '+')
        text.remove_prefix(1);

    if (type == SYTypeInteger) {
        std::int64_t value;
        if (ReadInteger(text, value))
            return putInteger(value);
        const std::string digits = DecimalInteger(number.digits, 10);
        return putText(type, TokenKind::LongInteger, number.negative ? "-" + digits : digits);
    }
    double value;
    const RealReading reading = ReadRealText(text, value);
    if (reading == RealReading::Read || reading == RealReading::Subnormal)
        return putReal(value);
    return putText(type, TokenKind::PreciseReal, text);
}

bool TokenWriter::putArray(SYElementKind kind, const void* data, const int* dimensions, int depth,
                           const std::shared_ptr<char>& owner)
{
    if (depth < 1)
        return fail();
    std::int64_t count = 1;
    for (int i = 0; i < depth; ++i) {
        if (dimensions[i] < 0 || (dimensions[i] > 0 && count > MostElements / dimensions[i]))
            return fail();
        if (dimensions[i] == 0)
            return putLists(dimensions, i + 1, [] { return true; });
        count *= dimensions[i];
    }
    const std::size_t elementSize = kind == SYInt32 ? 4 : 8;
    if (const int outer = depth - DeepestArray; outer > 0) {
        const char* at = static_cast<const char*>(data);
        const std::int64_t rowCount =
            std::accumulate(dimensions, dimensions + outer, std::int64_t(1), std::multiplies());
        return putLists(dimensions, outer, [&] {
            const bool isPut = putArray(kind, at, dimensions + outer, DeepestArray, owner);
            at += std::size_t(count / rowCount) * elementSize;
            return isPut;
        });
    }

    const auto writeHead = [&](char* at) {
        *at++ = char(TokenKind::Array);
        *at++ = char(kind);
        *at++ = char(depth);
        for (int i = 0; i < depth; ++i)
            at = WriteVarint(at, std::uint64_t(dimensions[i]));
        return at;
    };
    const std::size_t size = std::size_t(count) * elementSize;
    char* const elements = static_cast<char*>(const_cast<void*>(data));
    return putContents(
        SYTypeFunction, size, writeHead, [&](char* at) { std::memcpy(at, data, size); },
        owner ? std::shared_ptr<char>(owner, elements) : nullptr);
}

// Ordinary lists, with what `putElement` puts inside the innermost ones.
template <class PutElement>
bool TokenWriter::putLists(const int* dimensions, int depth, PutElement putElement)
{
    const int around = int(open.depth());
    int level = 0;
    do {
        const bool isPut = level == depth ? putElement()
                                          : putFunction(dimensions[level]) &&
                                                putText(SYTypeSymbol, TokenKind::Symbol, "List");
        if (!isPut)
            return false;
        level = int(open.depth()) - around;
    } while (level > 0);
    return true;
}

bool TokenWriter::announce(int type)
{
    if (!isReadyFor(0))
        return false;
    switch (type) {
    case SYTypeFunction:
    case SYTypeString:
    case SYTypeSymbol:
    case SYTypeReal:
    case SYTypeInteger:
        announced = {type, -1, {}, {}};
        return true;
    default:
        return fail();
    }
}

bool TokenWriter::putAnnouncedCount(int argumentCount)
{
    return announced.type == SYTypeFunction ? putFunction(argumentCount) : fail();
}

bool TokenWriter::putAnnouncedSize(int byteCount)
{
    if (isShut())
        return false;
    if (!announced.type || announced.type == SYTypeFunction || announced.missingBytes >= 0 || byteCount < 0)
        return fail();
    announced.missingBytes = byteCount;
    return byteCount > 0 || putAnnouncedBody();
}

bool TokenWriter::putAnnouncedBytes(std::string_view bytes)
{
    if (isShut())
        return false;
    if (bytes.empty())
        return true;
    if (std::int64_t(bytes.size()) > announced.missingBytes)
        return fail();
    announced.bytes.append(bytes);
    announced.missingBytes -= std::int64_t(bytes.size());
    return announced.missingBytes > 0 || putAnnouncedBody();
}

bool TokenWriter::putAnnouncedBody()
{
    const Announcement body = std::exchange(announced, {});
    switch (body.type) {
    case SYTypeString:
        return putBytes(body.bytes);
    case SYTypeSymbol:
        return putSymbol(body.bytes);
    default:
        return putNumberText(body.type, body.bytes);
    }
}

bool TokenWriter::putPiece(int remaining, std::string_view bytes)
{
    if (isShut())
        return false;
    if (announced.type != SYTypeString || announced.missingBytes >= 0)
        return fail();
    if (!announced.characters.empty())
        return putPiece(remaining, std::u16string(bytes.begin(), bytes.end()));
    announced.bytes.append(bytes);
    return remaining > 0 || putAnnouncedBody();
}

bool TokenWriter::putPiece(int remaining, std::u16string_view characters)
{
    if (isShut())
        return false;
    if (announced.type != SYTypeString || announced.missingBytes >= 0)
        return fail();
    for (unsigned char byte : announced.bytes)
        announced.characters += char16_t(byte);
    announced.bytes.clear();
    announced.characters.append(characters);
    if (remaining > 0)
        return true;
    return putCharacters(std::exchange(announced, {}).characters);
}

bool TokenWriter::fail()
{
    if (closed)
        return false;
    dropUnfinished();
    failed = dropping = true;
    return false;
}

void TokenWriter::dropUnfinished()
{
    store.dropUnfinished();
    open.reset();
    announced = {};
    if (carrier)
        carrier->expressionDropped();
}

bool TokenWriter::endPacket()
{
    if (std::exchange(dropping, false)) {
        failed = false;
        return false;
    }
    failed = false;
    if (open.depth() == 0 && !announced.type)
        return true;
    fail();
    dropping = false;
    return false;
}

void TokenWriter::close()
{
    if (closed)
        return;
    dropUnfinished();
    closed = true;
}

bool TokenWriter::putToken(SYToken const& token)
{
    switch (token.type) {
    case SYTypeFunction:
        return token.array ? putArray(token.array->kind, token.array->data, token.array->dimensions,
                                      token.array->depth)
                           : putFunction(token.argumentCount);
    case SYTypeSymbol:
        return putSymbol(token.text);
    case SYTypeString:
        return token.wideText.empty() ? putBytes(token.text) : putCharacters(token.wideText);
    case SYTypeInteger:
        return token.machine ? putInteger(token.integer) : putNumberText(token.type, token.text);
    default:
        return token.machine ? putReal(token.real) : putNumberText(token.type, token.text);
    }
}

bool TokenWriter::transfer(TokenReader& source)
{
    if (!isReadyFor(source.look()->type)) {
        source.skip(1);
        return false;
    }
    return replacements.empty() && !source.position.array ? transferRuns(source) : transferTokens(source);
}

bool TokenWriter::transferTokens(TokenReader& source)
{
    bool isPut = true;
    for (std::uint64_t missing = 1; missing > 0; --missing) {
        SYToken const& token = *source.look();
        if (token.type == SYTypeFunction && !token.array)
            missing += std::uint64_t(token.argumentCount) + 1;
        isPut = isPut && putToken(token);
        source.take();
    }
    return isPut;
}

bool TokenWriter::transferRuns(TokenReader& source)
{
    bool fits = true;
    source.countAsRead(1);
    for (std::uint64_t missing = 1; missing > 0 && source.hasMore();) {
        const BlockRef block = source.position.block;
        const TokenRun run = source.takeRun(missing, [&](TokenHead const& head, std::uint64_t stillMissing) {
            if (head.kind == TokenKind::Function)
                fits = fits && open.begin(std::int64_t(head.number) + 1);
            else if (fits && stillMissing > 0)
                open.finishPart();
        });
        const std::size_t contentsSize = run.contents ? run.contents->used : 0;
        fits = fits && ((store.hasRoom(run.size) && !run.contents) || grow(run.size + contentsSize));
        if (!fits)
            continue;
        // Readers of text hand over runs of any length; such a one is shared, not copied.
        if (run.size > TokenStore::BlockSize)
            store.appendRun({block->bytes, const_cast<char*>(run.begin)}, run.size);
        else
            store.append(run.begin, run.size);
        if (run.contents)
            store.appendContents(run.contents->bytes, run.contents->used);
    }
    return fits ? finishToken(store.room(0)) : fail();
}
