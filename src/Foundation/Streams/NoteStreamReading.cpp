#include "Foundation/Streams/NoteStreamRecord.h"

namespace {

StreamSink& flushed(sNoteStream* stream)
{
    stream->flush();
    return stream->sink;
}

}

std::string_view GetNoteStreamText(sNoteStream* stream, int zeros)
{
    return flushed(stream).text(zeros);
}

int ReadNoteStream(void* buffer, int size, int count, sNoteStream* stream)
{
    return flushed(stream).readItems(buffer, size, count);
}

int SeekNoteStream(sNoteStream* stream, long offset, int whence)
{
    return flushed(stream).seek(offset, whence);
}

int RewindNoteStream(sNoteStream* stream)
{
    return flushed(stream).seek(0, SEEK_SET);
}

long TellNoteStream(sNoteStream* stream)
{
    return flushed(stream).tell();
}

long GetNoteStreamLength(const sNoteStream* stream)
{
    return stream->sink.length();
}
