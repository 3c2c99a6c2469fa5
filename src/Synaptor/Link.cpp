#include "Synaptor/Link.h"

#include "Synaptor/Environment.h"

#include <algorithm>

namespace {

bool IsRecoverable(int error)
{
    switch (error) {
    case SYErrorNone:
    case SYErrorUnexpected:
    case SYErrorPutOrder:
    case SYErrorRange:
    case SYErrorConnecting:
    case SYErrorAborted:
        return true;
    default:
        return error >= SYErrorFirstOfCallers;
    }
}

// What was handed out last mostly comes back first, or else what was handed out first.
template <class Item, class Test>
void EraseFromEnds(std::list<Item>& items, Test isWanted)
{
    if (!items.empty() && isWanted(items.front())) {
        items.pop_front();
        return;
    }
    const auto found = std::find_if(items.rbegin(), items.rend(), isWanted);
    if (found != items.rend())
        items.erase(std::next(found).base());
}

}

SYToken const* SYLink::refuseRead()
{
    if (!readError)
        writer.fail();
    return nullptr;
}

SYToken const* SYLink::waitForToken()
{
    if (device && device->fetch())
        return reader.look();
    if (!device || !device->error())
        failRead(SYErrorAborted);
    return nullptr;
}

SYToken const* SYLink::lookQuietly()
{
    const int errorBefore = readError;
    SYToken const* const token = look();
    readError = errorBefore;
    return token;
}

bool SYLink::failRead(int code)
{
    if (readError)
        return false;
    readError = code;
    if (reader.isBetweenPackets() && reader.offset() == packetStart && reader.hasMore())
        unreadablePacket = packetStart;
    return false;
}

// What the peer sent completely is read first, then its end shows.
int SYLink::error() const
{
    const int end = device ? device->error() : 0;
    if (end && !IsRecoverable(end))
        return end;
    if (readError)
        return readError;
    return writer.hasFailed() ? int(SYErrorPutOrder) : end;
}

bool SYLink::clearError()
{
    readError = SYErrorNone;
    writer.clearFailure();
    return IsRecoverable(error());
}

// Unlike a failed read it takes the place of an error that is already there.
bool SYLink::setError(int code)
{
    readError = SYErrorNone;
    if (code)
        failRead(code);
    return true;
}

bool SYLink::skipPacket()
{
    readError = SYErrorNone;
    if (!reader.isBetweenPackets())
        reader.skip(reader.position.parts);
    else if (reader.position.isMovedOn || reader.offset() == unreadablePacket)
        reader.skip(1);
    packetStart = reader.offset();
    unreadablePacket = ~std::uint64_t(0);
    return IsRecoverable(error());
}

void SYLink::makeMarks()
{
    constexpr std::size_t count = 16;
    SYMark* const made = markBlocks.emplace_back(std::make_unique<SYMark[]>(count)).get();
    marks.reserve(marks.size() + count);
    for (std::size_t i = 0; i < count; ++i)
        marks.push_back(made + i);
}

SYMark* SYLink::createMark()
{
    if (usedMarks == marks.size())
        makeMarks();
    SYMark* const mark = marks[usedMarks++];
    mark->position = reader.position;
    return mark;
}

void SYLink::lendArray(std::shared_ptr<void> owner, std::vector<int> dimensions, int** lentDimensions)
{
    arrays.push_back({std::move(owner), std::move(dimensions)});
    *lentDimensions = arrays.back().dimensions.data();
}

void SYLink::takeBackMark(SYMark* mark)
{
    if (isGoneWithLink())
        return;
    std::size_t place = usedMarks;
    while (place > 0 && marks[place - 1] != mark)
        --place;
    if (place == 0)
        return;
    std::swap(marks[place - 1], marks[--usedMarks]);
    mark->position.block = nullptr;
    mark->position.array.reset();
}

void SYLink::takeBackText(const void* text)
{
    if (!isGoneWithLink())
        texts.takeBack(text);
}

void SYLink::takeBackArray(int* dimensions)
{
    if (!isGoneWithLink())
        EraseFromEnds(arrays,
                      [dimensions](LentArray const& lent) { return lent.dimensions.data() == dimensions; });
}

void SYLink::close()
{
    messageHandler = nullptr;
    yieldFunction = nullptr;
    if (device)
        device->close();
    writer.carrier = nullptr;
    device = nullptr;
    handlesOut = int(usedMarks + arrays.size()) + texts.count();
    marks.clear();
    markBlocks.clear();
    usedMarks = 0;
    arrays.clear();
    texts = {};
    writer.close();
    store.clear();
    reader = TokenReader(store.lastBlock());
    readError = SYErrorClosed;
    closed = true;
}

bool SYLink::isGoneWithLink()
{
    if (!closed)
        return false;
    if (--handlesOut == 0)
        environment.forget(this);
    return true;
}
