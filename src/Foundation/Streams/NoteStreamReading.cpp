#include "Foundation/Streams/NoteStreamRecord.h"

namespace {

// Callers count one for each line end.
long extraBytes(const sNoteStream* stream, int lines)
{
    return stream->crlf ? lines : 0;
}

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

int ReadNoteStreamChar(sNoteStream* stream)
{
    return flushed(stream).getByte();
}

void UnreadNoteStreamChar(int byte, sNoteStream* stream)
{
    flushed(stream).putBack(byte);
}

int PeekNoteStreamChar(sNoteStream* stream)
{
    StreamSink& sink = flushed(stream);
    const int byte = sink.getByte();
    sink.putBack(byte);
    return byte;
}

char* ReadNoteStreamLine(char* buffer, int size, sNoteStream* stream)
{
    StreamSink& sink = flushed(stream);
    int length = 0;
    for (int byte = 0; byte != '\n' && length < size - 1; ++length) {
        byte = sink.getByte();
        if (byte < 0 && length == 0)
            return nullptr;
        if (byte < 0 || (byte == '\n' && sink.isInMemory()))
            break;
        buffer[length] = char(byte);
    }
    if (size > 0)
        buffer[length] = '\0';
    return buffer;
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

bool IsNoteStreamAtEnd(sNoteStream* stream)
{
    return flushed(stream).atEnd();
}

int GetNoteStreamLastByte(sNoteStream* stream)
{
    return flushed(stream).lastByte();
}

void RemoveNoteStreamLastByte(sNoteStream* stream)
{
    flushed(stream).removeLastByte();
}

void GetNoteStreamRange(sNoteStream* stream, long* length, int* lines)
{
    stream->flush();
    *length = GetNoteStreamLength(stream);
    if (lines)
        *lines = stream->lineCount;
}

long GetNoteStreamLength(const sNoteStream* stream)
{
    return stream->sink.length() - extraBytes(stream, stream->lineCount);
}

int SetNoteStreamLinePosition(sNoteStream* stream, long position, int lines)
{
    const int result = flushed(stream).seek(position + extraBytes(stream, lines), SEEK_SET);
    stream->lineCount = lines;
    return result;
}
