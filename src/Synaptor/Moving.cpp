// Marks, and whole expressions moved from link to link.
#include "Synaptor/Link.h"

namespace {

// Whether another expression is there or can be had without waiting.
bool HasNext(SYLink* link)
{
    return link->reader.hasMore() || (link->device && link->device->fetchArrived());
}

bool Skip(SYLink* link, int count)
{
    for (; count > 0 && HasNext(link); --count)
        link->reader.skip(1);
    return count <= 0;
}

}

SYMark* SYCreateMark(SYLink* link)
{
    return link->createMark();
}

bool SYSeekToMark(SYLink* link, SYMark* mark, int count)
{
    if (!mark)
        return false;
    const ReadPosition before = link->reader.position;
    link->reader.seek(mark->position);
    if (Skip(link, count))
        return true;
    link->reader.seek(before);
    return false;
}

bool SYSeekMark(SYLink* link, SYMark* mark, int count)
{
    return SYSeekToMark(link, mark, count);
}

void SYDestroyMark(SYLink* link, SYMark* mark)
{
    if (mark)
        link->takeBackMark(mark);
}

bool SYTransferExpression(SYLink* destination, SYLink* source)
{
    if (!source->look())
        return false;
    return destination ? destination->writer.transfer(source->reader) : source->reader.skip(1);
}

bool SYTransferToEndOfLoopbackLink(SYLink* destination, SYLink* source)
{
    if (destination == source)
        return true;
    while (HasNext(source))
        if (!SYTransferExpression(destination, source))
            return false;
    const int end = source->device ? source->device->error() : 0;
    return end == SYErrorNone || end == SYErrorClosed;
}
