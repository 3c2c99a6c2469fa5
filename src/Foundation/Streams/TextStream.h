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
class ByteArray;
class SYLink;
struct Font;
struct TextStream;

// Opening and closing.

// Opens a stream in memory (useMemory), on a file, or, with isCommand, on the input of a shell command. The
// mode is that of OpenFileStream. Null when the file or command cannot be opened. A target font makes the
// stream write that font's encoding.
TextStream* OpenTextStream(bool useMemory, const char* path, bool isCommand, const char* mode,
                           Font* targetFont = nullptr);
// Reads or writes a buffer that stays the caller's.
TextStream* OpenTextStreamOnData(ByteArray* data, const char* mode);
// Writes what is pending and closes. A buffer that the stream made itself comes back; a writable file is cut
// at its present position when `truncate` is set. What could not be written has been reported by then.
std::unique_ptr<ByteArray> CloseTextStream(TextStream* stream, bool truncate = false);

struct TextStreamCloser
{
    void operator()(TextStream* stream) const;
};
// Closes the stream when it goes; take the text out with CloseTextStream(handle.release()).
using TextStreamHandle = std::unique_ptr<TextStream, TextStreamCloser>;

bool IsTextStreamInMemory(const TextStream* stream);

// Settings. A setter that returns a value returns the previous one.

// In characters; -1 turns line breaking off.
void SetTextStreamLineWidth(TextStream* stream, int width);
int GetTextStreamLineWidth(const TextStream* stream);
// The text written now is one unit: a line break inside it needs a backslash.
bool SetTextStreamUnitMode(TextStream* stream, bool on);
// Off: no line break at all inside the text written now.
bool SetTextStreamLineBreakMode(TextStream* stream, bool on);
bool GetTextStreamLineBreakMode(const TextStream* stream);
void SetTextStreamIndentAfterNewline(TextStream* stream, bool on);
bool GetTextStreamIndentAfterNewline(const TextStream* stream);
// How many quoted strings the text stands in; `relative` adds to the present depth.
void SetTextStreamStringDepth(TextStream* stream, bool relative, int depth);
int GetTextStreamStringDepth(const TextStream* stream);
// The nesting level, 0 to 126: how far lines are indented, and where they are broken first.
void SetTextStreamIndentLevel(TextStream* stream, int level);
void ChangeTextStreamIndentLevel(TextStream* stream, int step);
int GetTextStreamIndentLevel(const TextStream* stream);
// Inside strings "*" is written by name, so that the text can stand in a comment.
void SetTextStreamRawStar(TextStream* stream, bool on);
// A flag that the stream only keeps for its callers.
void SetTextStreamWritesFileOutlineCache(TextStream* stream, bool on);
bool GetTextStreamWritesFileOutlineCache(const TextStream* stream);
// The message that reports, once, that something written was lost; -1 for none.
void SetTextStreamErrorMessage(TextStream* stream, int messageNumber);
Font* GetTextStreamFont(const TextStream* stream);
// The contexts that expression writers leave out of symbol names. The expression stays the caller's.
void SetTextStreamContexts(TextStream* stream, const ExprObject* contexts);
const ExprObject* GetTextStreamContexts(const TextStream* stream);
// The largest error code recorded so far, 0 for none.
int GetTextStreamError(const TextStream* stream);

// Up to eight characters that are known when the program is compiled and need no escape anywhere, so that
// nobody has to look at them again.
class TextStreamMark
{
public:
    template <std::size_t Size>
    consteval TextStreamMark(const char (&text)[Size]) : length(Size - 1)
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
bool KeepsPlainText(const TextStream* stream);
// 8-bit text.
void WriteStringToTextStream(TextStream* stream, std::string_view text);
inline void WriteStringToTextStream(TextStream* stream, const char* text)
{
    if (text)
        WriteStringToTextStream(stream, std::string_view(text));
}
// The brackets and commas between what is written.
void WriteMarkToTextStream(TextStream* stream, TextStreamMark mark);
void WriteBytesToTextStream(TextStream* stream, const char* bytes, int n);
// 16-bit text.
void WriteUnicodeToTextStream(TextStream* stream, const Unicode* characters, int n);
void WriteUnicodeToTextStream(TextStream* stream, std::u16string_view text);
// Link text, decoded first.
void WriteLinkTextToTextStream(TextStream* stream, const char* linkText);
// One unit that no line break may divide.
void WriteEscapedBytesToTextStream(TextStream* stream, const char* bytes, int n);
// The same texts as quoted string literals.
void WriteQuotedStringToTextStream(TextStream* stream, std::string_view text);
void WriteQuotedUnicodeToTextStream(TextStream* stream, std::u16string_view text);
void WriteQuotedLinkTextToTextStream(TextStream* stream, const char* linkText);
// A literal "\<…\>", whose content stands on lines of its own and keeps its real line ends.
void WriteQuotedLinesToTextStream(TextStream* stream, std::u16string_view text);
// Bytes that nothing changes.
void WriteRawBytesToTextStream(TextStream* stream, const void* bytes, int n);

// Reading and positions. All of them write pending text first.

// All that stands in memory, good until the next write; empty for a file. So many zeros follow it.
std::string_view GetTextStreamText(TextStream* stream, int zeros = 0);

// As fread: bytes from memory, whole items from a file.
int ReadTextStream(void* buffer, int size, int count, TextStream* stream);
// As fseek; a result other than 0 is a failure, and the position stays.
int SeekTextStream(TextStream* stream, long offset, int whence);
int RewindTextStream(TextStream* stream);
long TellTextStream(TextStream* stream);

// Counts one for each line end.
long GetTextStreamLength(const TextStream* stream);

// Where a cell is written to: a stream, or a link when there is none.
struct StreamOrLink
{
    TextStream* theStream = nullptr;
    SYLink* theLink = nullptr;
};
