// The stream through which the program writes and reads all its texts: notebooks, expressions, the clipboard,
// PostScript and SVG, preferences. It ends in a buffer in memory, a file, or the input of a shell command.
//
// Characters that are written are turned into the program's text conventions on their way: escapes inside
// quoted strings, nested to any depth; names for characters that ASCII or the target font's encoding cannot
// show; line ends with indentation; and line breaks where a line width is set. The settings say which of
// these apply; callers set them around the text they write and set them back.
#pragma once

#include "Foundation/Types.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>

class ExprObject;
class NData;
class SYLink;
struct sNoteFont;
struct sNoteStream;

// Opening and closing.

// Opens a stream in memory (useMemory), on a file, or, with isCommand, on the input of a shell command. The
// mode is that of FEOpenFile. Null when the file or command cannot be opened. A target font makes the stream
// write that font's encoding.
sNoteStream* OpenNoteStream(bool useMemory, const char* path, bool isCommand, const char* mode,
                            sNoteFont* targetFont = nullptr);
// Reads or writes a buffer that stays the caller's.
sNoteStream* OpenNoteStreamOnData(NData* data, const char* mode);
// Writes what is pending and closes. A buffer that the stream made itself comes back; a writable file is cut
// at its present position when `truncate` is set. What could not be written has been reported by then.
std::unique_ptr<NData> CloseNoteStream(sNoteStream* stream, bool truncate = false);

struct NoteStreamCloser
{
    void operator()(sNoteStream* stream) const;
};
// Closes the stream when it goes; take the text out with CloseNoteStream(handle.release()).
using NoteStreamHandle = std::unique_ptr<sNoteStream, NoteStreamCloser>;

bool IsNoteStreamInMemory(const sNoteStream* stream);

// Settings. A setter that returns a value returns the previous one.

// In characters; -1 turns line breaking off.
void SetNoteStreamLineWidth(sNoteStream* stream, int width);
int GetNoteStreamLineWidth(const sNoteStream* stream);
// The text written now is one unit: a line break inside it needs a backslash.
bool SetNoteStreamEscapeMode(sNoteStream* stream, bool on);
// Off: no line break at all inside the text written now.
bool SetNoteStreamLineBreakMode(sNoteStream* stream, bool on);
bool GetNoteStreamLineBreakMode(const sNoteStream* stream);
void SetNoteStreamIndentAfterNewline(sNoteStream* stream, bool on);
bool GetNoteStreamIndentAfterNewline(const sNoteStream* stream);
// How many quoted strings the text stands in; `relative` adds to the present depth.
void SetNoteStreamIndent(sNoteStream* stream, bool relative, int depth);
int GetNoteStreamStringDepth(const sNoteStream* stream);
// The nesting level, 0 to 126: how far lines are indented, and where they are broken first.
void SetNoteStreamPosition(sNoteStream* stream, int level);
void AdvanceNoteStreamPosition(sNoteStream* stream, int step);
int GetNoteStreamIndentLevel(const sNoteStream* stream);
// Inside strings "*" is written by name, so that the text can stand in a comment.
void SetNoteStreamRawStar(sNoteStream* stream, bool on);
// What the data handed to WriteDataToNoteStream are: Unicode characters, and in 16-bit units.
void SetNoteStreamCharWidths(sNoteStream* stream, bool unicodeCharacters, bool wideInput);
void GetNoteStreamCharWidths(const sNoteStream* stream, bool* unicodeCharacters, bool* wideInput);
// A flag that the stream only keeps for its callers.
void SetNoteStreamClientFlag(sNoteStream* stream, bool on);
bool GetNoteStreamClientFlag(const sNoteStream* stream);
// The message that reports, once, that something written was lost; -1 for none.
void SetNoteStreamErrorMessage(sNoteStream* stream, int messageNumber);
sNoteFont* GetNoteStreamFont(const sNoteStream* stream);
// The contexts that expression writers leave out of symbol names. The expression stays the caller's.
void SetNoteStreamContexts(sNoteStream* stream, const ExprObject* contexts);
const ExprObject* GetNoteStreamContexts(const sNoteStream* stream);
// The largest error code recorded so far, 0 for none.
int GetNoteStreamError(const sNoteStream* stream);

// Up to eight characters that are known when the program is compiled and need no escape anywhere, so that
// nobody has to look at them again.
class NoteStreamMark
{
public:
    template <std::size_t Size>
    consteval NoteStreamMark(const char (&text)[Size]) : length(Size - 1)
    {
        static_assert(Size - 1 <= sizeof characters);
        for (std::size_t i = 0; i < length; ++i) {
            if (text[i] < ' ' || text[i] > '~' || text[i] == '"' || text[i] == '\\' || text[i] == '*')
                throw "needs an escape";
            characters[i] = text[i];
        }
    }

    std::size_t length;
    char characters[8] = {};
};

// Writing. Null data are ignored.

// Whether printable ASCII arrives as it stands, whatever pieces it comes in: then it can be gathered first.
bool KeepsPlainText(const sNoteStream* stream);
// The one writer that all others use; the data are what SetNoteStreamCharWidths says.
void WriteDataToNoteStream(sNoteStream* stream, const void* data, int byteLength);
// 8-bit text.
void WriteStringToNoteStream(sNoteStream* stream, std::string_view text);
inline void WriteStringToNoteStream(sNoteStream* stream, const char* text)
{
    if (text)
        WriteStringToNoteStream(stream, std::string_view(text));
}
// The brackets and commas between what is written.
void WriteMarkToNoteStream(sNoteStream* stream, NoteStreamMark mark);
void WriteBytesToNoteStream(sNoteStream* stream, const char* bytes, int n);
// 16-bit text.
void WriteUnicodeToNoteStream(sNoteStream* stream, const Unicode* characters, int n);
void WriteUnicodeToNoteStream(sNoteStream* stream, std::u16string_view text);
// Link text, decoded first.
void WriteLinkStringToNoteStream(sNoteStream* stream, const char* linkText);
// One unit that no line break may divide.
void WriteEscapedBytesToNoteStream(sNoteStream* stream, const char* bytes, int n);
// A quoted string literal. With boxString it is "\<…\>" and keeps its real line ends; with wrap its content
// stands on lines of its own.
void WriteQuotedDataToNoteStream(sNoteStream* stream, const void* data, int byteLength,
                                 bool boxString = false, bool wrap = false, bool linkEncoded = false);
void WriteQuotedStringToNoteStream(sNoteStream* stream, const char* text, bool boxString = false,
                                   bool wrap = false, bool linkEncoded = false);
void WriteQuotedUnicodeToNoteStream(sNoteStream* stream, std::u16string_view text);
// Bytes that nothing changes.
void WriteBytesToNoteStreamRaw(sNoteStream* stream, const void* bytes, int n);

// Reading and positions. All of them write pending text first.

// All that stands in memory, good until the next write; empty for a file. So many zeros follow it.
std::string_view GetNoteStreamText(sNoteStream* stream, int zeros = 0);

// As fread: bytes from memory, whole items from a file.
int ReadNoteStream(void* buffer, int size, int count, sNoteStream* stream);
// As fseek; a result other than 0 is a failure, and the position stays.
int SeekNoteStream(sNoteStream* stream, long offset, int whence);
int RewindNoteStream(sNoteStream* stream);
long TellNoteStream(sNoteStream* stream);

// Counts one for each line end.
long GetNoteStreamLength(const sNoteStream* stream);

// Where a cell is written to: a stream, or a link when there is none.
struct sNoteStreamOrSYLink
{
    sNoteStream* theStream = nullptr;
    SYLink* theLink = nullptr;
};
