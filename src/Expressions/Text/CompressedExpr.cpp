// Expressions as compressed text.
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/Text/CompressedData.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Link.h"
#include "Synaptor/Tokens/StoreOutlet.h"
#include "Synaptor/Tokens/TokenArrival.h"

#include <algorithm>

namespace {

// How the bytes of reals and of the elements of arrays lie.
constexpr std::string_view LowestFirst = "Zep!", HighestFirst = "!peZ";

// Turns round the bytes of every number in the tokens that follow the place.
void reverseNumbers(BlockRef block, std::size_t place)
{
    while (block) {
        if (place == block->readable) {
            block = block->next;
            place = 0;
            continue;
        }
        char* const token = block->bytes.get() + place;
        TokenHead head;
        ReadStoredTokenHead(token, head);
        place += head.length;
        if (head.kind == TokenKind::Real)
            std::reverse(token + 1, token + 1 + sizeof(double));
        if (head.hasOwnBlock()) {
            block = block->next;
            place = 0;
        }
        if (head.kind == TokenKind::Array) {
            const std::size_t size = head.contents / head.number;
            char* const elements = block->bytes.get() + place;
            for (std::size_t i = 0; i < head.contents; i += size)
                std::reverse(elements + i, elements + i + size);
        }
        place += head.contents;
    }
}

// Whether the stream held exactly one whole expression, which the link then has.
bool readTokens(CompressedDataStream& stream, SYLink* link)
{
    char mark[4];
    if (stream.read(mark, 1, sizeof mark) != sizeof mark)
        return false;
    const std::string_view order(mark, sizeof mark);
    if (order != LowestFirst && order != HighestFirst)
        return false;

    const BlockRef firstBlock = link->store.lastBlock();
    const std::size_t firstPlace = firstBlock->readable;
    const std::uint64_t start = link->store.completeSize();
    TokenArrival arrival(link->store);
    std::uint64_t size = 0;
    char bytes[16 * 1024];
    while (const int count = stream.read(bytes, 1, sizeof bytes)) {
        size += std::uint64_t(count);
        if (size > TokenArrival::LargestExpression || arrival.add({bytes, std::size_t(count)}))
            return false;
    }
    if (stream.isDamaged() || link->store.completeSize() - start != size)
        return false;
    if (order == HighestFirst)
        reverseNumbers(firstBlock, firstPlace);
    return true;
}

}

std::unique_ptr<NData> CompressExpr(ExprObject const* expression)
{
    if (!expression)
        return nullptr;
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    StoreOutlet tokens(link->store);
    if (!expression->putToLink(link.get()))
        return nullptr;
    sNoteStream* const text = OpenNoteStream(true, nullptr, false, "w");
    CompressedDataStream stream(text);
    stream.write(LowestFirst.data(), 1, int(LowestFirst.size()));
    for (std::string_view bytes = tokens.next(); !bytes.empty(); bytes = tokens.next()) {
        stream.write(bytes.data(), 1, int(bytes.size()));
        tokens.take(bytes.size());
    }
    stream.close();
    return CloseNoteStream(text);
}

ExprRef UncompressExpr(std::string_view text)
{
    NData data(text);
    const NoteStreamHandle source(OpenNoteStreamOnData(&data, "r"));
    CompressedDataStream stream(source.get());
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    if (!readTokens(stream, link.get()))
        return nullptr;
    ExprRef expression = ReadExprFromLink(link.get());
    return link->reader.hasMore() ? nullptr : expression;
}
