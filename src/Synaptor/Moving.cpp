// Marks, and whole expressions moved from link to link.
#include "Synaptor/Link.h"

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
    if (count <= 0 || link->reader.skip(std::uint64_t(count)))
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
    while (source->reader.hasMore())
        if (!SYTransferExpression(destination, source))
            return false;
    return true;
}
