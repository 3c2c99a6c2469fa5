#include "Foundation/Streams/TextStreamState.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int DeepestString = 31;
constexpr int DeepestLevel = 126;

}

void SetTextStreamLineWidth(TextStream* stream, int width)
{
    width = width < 1 ? -1 : width;
    if (width == stream->lineWidth)
        return;
    stream->flush();
    stream->lineWidth = width;
}

int GetTextStreamLineWidth(const TextStream* stream)
{
    return stream->lineWidth;
}

bool SetTextStreamUnitMode(TextStream* stream, bool on)
{
    return std::exchange(stream->modes.isUnit, on);
}

bool SetTextStreamLineBreakMode(TextStream* stream, bool on)
{
    return std::exchange(stream->modes.isBreakable, on);
}

bool GetTextStreamLineBreakMode(const TextStream* stream)
{
    return stream->modes.isBreakable;
}

void SetTextStreamIndentAfterNewline(TextStream* stream, bool on)
{
    stream->modes.indentsAfterNewline = on;
}

bool GetTextStreamIndentAfterNewline(const TextStream* stream)
{
    return stream->modes.indentsAfterNewline;
}

void SetTextStreamStringDepth(TextStream* stream, bool relative, int depth)
{
    const int present = relative ? stream->modes.stringDepth : 0;
    stream->modes.stringDepth = std::clamp(present + depth, 0, DeepestString);
}

int GetTextStreamStringDepth(const TextStream* stream)
{
    return stream->modes.stringDepth;
}

void SetTextStreamIndentLevel(TextStream* stream, int level)
{
    stream->modes.indentLevel = std::clamp(level, 0, DeepestLevel);
}

void ChangeTextStreamIndentLevel(TextStream* stream, int step)
{
    SetTextStreamIndentLevel(stream, stream->modes.indentLevel + step);
}

int GetTextStreamIndentLevel(const TextStream* stream)
{
    return stream->modes.indentLevel;
}

void SetTextStreamRawStar(TextStream* stream, bool on)
{
    stream->modes.rawStar = on;
}

void SetTextStreamWritesFileOutlineCache(TextStream* stream, bool on)
{
    stream->writesFileCache = on;
}

bool GetTextStreamWritesFileOutlineCache(const TextStream* stream)
{
    return stream->writesFileCache;
}

void SetTextStreamLongTexts(TextStream* stream, std::vector<LongText>* longTexts)
{
    stream->longTexts = longTexts;
}

void SetTextStreamErrorMessage(TextStream* stream, int messageNumber)
{
    stream->sink.setErrorMessage(messageNumber);
}

Font* GetTextStreamFont(const TextStream* stream)
{
    return stream->targetFont;
}

void SetTextStreamContexts(TextStream* stream, const ExprObject* contexts)
{
    stream->contexts = contexts;
}

const ExprObject* GetTextStreamContexts(const TextStream* stream)
{
    return stream->contexts;
}

int GetTextStreamError(const TextStream* stream)
{
    return stream->sink.error();
}
