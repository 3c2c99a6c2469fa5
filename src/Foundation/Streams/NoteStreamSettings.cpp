#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStreamRecord.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int DeepestString = 31;
constexpr int DeepestLevel = 126;

// The replacement as the stream's encoding writes it, without escapes.
std::string encoded(std::u16string_view text, const StreamEncoding* encoding)
{
    const bool isTwoByte = encoding && encoding->kind() == CharacterSetKind::Unicode;
    if (!encoding || encoding->kind() == CharacterSetKind::UTF8)
        return ToUTF8(text);
    std::string bytes;
    for (const Unicode c : text) {
        const int code = encoding->codeOf(c);
        if (code > 255 || isTwoByte)
            bytes += char(code >> 8);
        bytes += char(code < 0 ? '?' : code);
    }
    return bytes;
}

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

bool GetNoteStreamEscapeMode(const sNoteStream* stream)
{
    return stream->modes.isUnit;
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

void SetNoteStreamRawNewlines(sNoteStream* stream, bool on)
{
    stream->modes.rawNewlines = on;
}

void SetNoteStreamCRLF(sNoteStream* stream, bool on)
{
    stream->crlf = on;
}

void SetNoteStreamNewlineTranslation(sNoteStream* stream, bool on)
{
    stream->modes.translatesNewlines = on;
}

void SetNoteStreamLinePrefix(sNoteStream* stream, const char* prefix)
{
    stream->flush();
    stream->linePrefix = prefix ? *prefix : '\0';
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

void SetNoteStreamNamedCharacters(sNoteStream* stream, bool on)
{
    stream->modes.namedCharacters = on;
}

void SetNoteStreamClientFlag(sNoteStream* stream, bool on)
{
    stream->clientFlag = on;
}

bool GetNoteStreamClientFlag(const sNoteStream* stream)
{
    return stream->clientFlag;
}

void SetNoteStreamErrorMessage(sNoteStream* stream, int messageNumber)
{
    stream->sink.setErrorMessage(messageNumber);
}

sNoteFont* GetNoteStreamFont(const sNoteStream* stream)
{
    return stream->targetFont;
}

void SetNoteStreamSourceFont(sNoteStream* stream, sNoteFont* font)
{
    stream->sourceFont = font;
}

void SetNoteStreamContexts(sNoteStream* stream, const ExprObject* contexts)
{
    stream->contexts = contexts;
}

const ExprObject* GetNoteStreamContexts(const sNoteStream* stream)
{
    return stream->contexts;
}

void SetNoteStreamCharacterTable(sNoteStream* stream, std::span<const char* const> pairs)
{
    stream->replacements.clear();
    for (std::size_t i = 0; i + 1 < pairs.size(); i += 2)
        if (const NString character(pairs[i]); !character.isEmpty())
            stream->replacements.push_back({character[0], encoded(NString(pairs[i + 1]), stream->encoding)});
    stream->updateCopying();
}

int GetNoteStreamError(const sNoteStream* stream)
{
    return stream->sink.error();
}
