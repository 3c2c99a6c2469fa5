#include "Foundation/Streams/TextStreamState.h"

namespace {

StreamSink& flushed(TextStream* stream)
{
    stream->flush();
    return stream->sink;
}

}

std::string_view GetTextStreamText(TextStream* stream, int zeros)
{
    return flushed(stream).text(zeros);
}

int ReadTextStream(void* buffer, int size, int count, TextStream* stream)
{
    return flushed(stream).readItems(buffer, size, count);
}

int SeekTextStream(TextStream* stream, long offset, int whence)
{
    return flushed(stream).seek(offset, whence);
}

int RewindTextStream(TextStream* stream)
{
    return flushed(stream).seek(0, SEEK_SET);
}

long TellTextStream(TextStream* stream)
{
    return flushed(stream).tell();
}

long GetTextStreamLength(const TextStream* stream)
{
    return stream->sink.length();
}
