#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStreamRecord.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int DeepestString = 31;
constexpr int DeepestLevel = 126;

}

void SetNoteStreamLineWidth(sNoteStream* stream, int width)
{
    width = width < 1 ? -1 : width;
    if (width == stream->lineWidth)
        return;
    stream->flush();
    stream->lineWidth = width;
}

int GetNoteStreamLineWidth(const sNoteStream* stream)
{
    return stream->lineWidth;
}

bool SetNoteStreamEscapeMode(sNoteStream* stream, bool on)
{
    return std::exchange(stream->modes.isUnit, on);
}

bool SetNoteStreamLineBreakMode(sNoteStream* stream, bool on)
{
    return std::exchange(stream->modes.isBreakable, on);
}

bool GetNoteStreamLineBreakMode(const sNoteStream* stream)
{
    return stream->modes.isBreakable;
}

void SetNoteStreamIndentAfterNewline(sNoteStream* stream, bool on)
{
    stream->modes.indentsAfterNewline = on;
}

bool GetNoteStreamIndentAfterNewline(const sNoteStream* stream)
{
    return stream->modes.indentsAfterNewline;
}

void SetNoteStreamIndent(sNoteStream* stream, bool relative, int depth)
{
    const int present = relative ? stream->modes.stringDepth : 0;
    stream->modes.stringDepth = std::clamp(present + depth, 0, DeepestString);
}

int GetNoteStreamStringDepth(const sNoteStream* stream)
{
    return stream->modes.stringDepth;
}

void SetNoteStreamPosition(sNoteStream* stream, int level)
{
    stream->modes.indentLevel = std::clamp(level, 0, DeepestLevel);
}

void AdvanceNoteStreamPosition(sNoteStream* stream, int step)
{
    SetNoteStreamPosition(stream, stream->modes.indentLevel + step);
}

int GetNoteStreamIndentLevel(const sNoteStream* stream)
{
    return stream->modes.indentLevel;
}

void SetNoteStreamRawStar(sNoteStream* stream, bool on)
{
    stream->modes.rawStar = on;
}

void SetNoteStreamCharWidths(sNoteStream* stream, bool unicodeCharacters, bool wideInput)
{
    stream->modes.unicodeCharacters = unicodeCharacters;
    stream->modes.wideInput = wideInput;
}

void GetNoteStreamCharWidths(const sNoteStream* stream, bool* unicodeCharacters, bool* wideInput)
{
    *unicodeCharacters = stream->modes.unicodeCharacters;
    *wideInput = stream->modes.wideInput;
}

void SetNoteStreamClientFlag(sNoteStream* stream, bool on)
{
    stream->clientFlag = on;
}

bool GetNoteStreamClientFlag(const sNoteStream* stream)
{
    return stream->clientFlag;
}

void SetNoteStreamLongTexts(sNoteStream* stream, std::vector<LongText>* longTexts)
{
    stream->longTexts = longTexts;
}

void SetNoteStreamErrorMessage(sNoteStream* stream, int messageNumber)
{
    stream->sink.setErrorMessage(messageNumber);
}

sNoteFont* GetNoteStreamFont(const sNoteStream* stream)
{
    return stream->targetFont;
}

void SetNoteStreamContexts(sNoteStream* stream, const ExprObject* contexts)
{
    stream->contexts = contexts;
}

const ExprObject* GetNoteStreamContexts(const sNoteStream* stream)
{
    return stream->contexts;
}

int GetNoteStreamError(const sNoteStream* stream)
{
    return stream->sink.error();
}
