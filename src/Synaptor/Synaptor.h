// The link library: expressions travel as streams of tokens, inside the program (loopback links), to other
// processes, and into files.
//
// Unless its comment says otherwise an operation answers whether it did its work. A get that fails leaves
// the reading position where it was and sets the link's error. A null text counts as empty. Text and arrays
// that a get lends belong to the library until the matching SYDisown… gives them back (Synaptor/Handles.h
// does that by itself). One thread uses a link at a time; the library starts none.
//
// Programs that use it are linked with libsynaptor.a and libmd.
#pragma once

#include <cstdint>
#include <string_view>

class SYEnvironment;
class SYLink;
class SYMark;

// The kinds of tokens; each is also the character it stands for.
enum SYTokenType : int
{
    SYTypeError = 0, // nothing can be read: the link's error says why
    SYTypeFunction = 'F',
    SYTypeString = '"',
    SYTypeSymbol = '#',
    SYTypeReal = '*',
    SYTypeInteger = '+',
};

enum SYErrorCode : int
{
    SYErrorNone = 0,
    SYErrorDead = 1,
    SYErrorDamaged = 2,
    SYErrorUnexpected = 3,
    SYErrorPutOrder = 4,
    SYErrorRange = 5,
    SYErrorTooLarge = 6,
    SYErrorTooDeep = 7,
    SYErrorLaunch = 8,
    SYErrorArguments = 9,
    SYErrorConnecting = 10,
    SYErrorClosed = 11,
    SYErrorName = 12,
    SYErrorRefused = 13,
    SYErrorVersion = 14,
    SYErrorNameInUse = 15,
    SYErrorAborted = 25,
    SYErrorFirstOfCallers = 1000, // codes from here on belong to the callers of SYSetError
    SYErrorStackSpace = 1001,     // nested deeper than the reader can follow
    SYErrorInterrupted = 1002,    // the user interrupted a long read
};

enum SYMessageCode : int
{
    SYMessageTerminate = 1,
    SYMessageInterrupt = 2,
    SYMessageAbort = 3
};

// The elements of packed arrays.
enum SYElementKind : char
{
    SYInt32 = '4',
    SYInt64 = '8',
    SYReal64 = 'd'
};

struct SYPackedArray
{
    SYElementKind kind;
    int depth;
    const int* dimensions;
    const void* data; // aligned for its elements, the last dimension running fastest
    std::int64_t count;
};

// What SYReadToken gives. Its views stay valid until the next operation that reads from, seeks on or closes
// the link.
struct SYToken
{
    int type = SYTypeError;
    int argumentCount = 0; // of a function; its head and its arguments follow
    bool machine = false;  // the number fits `integer` or `real` exactly; otherwise `text` has its digits
    std::int64_t integer = 0;
    double real = 0;
    std::string_view text;        // a symbol's name, digits, or a string whose characters are all below 256
    std::u16string_view wideText; // any other string; empty for all else
    const SYPackedArray* array = nullptr; // a function that is a packed array, taken whole
};

// Link text: an 8-bit text in which "\:" and four hexadecimal digits stand for a 16-bit character, "\[" name
// "]" for the named one, and every other byte for itself. A text has exactly one written form.

// Writes a character at the cursor and moves on: one byte or six, no closing 0.
void SYConvertCharacter(int character, char** cursor);
void SYStringFirstPosFun(const char* text, const char** cursor);
// The character's code, -1 at the end; the end may be null for a 0-terminated text.
int SYStringCharacter(const char* cursor, const char* end);
void SYNextCharacter(const char** cursor, const char* end);
// Writes the link text of bytes as far as whole characters fit before the end. The answer is the length that
// the whole text needs, without its closing 0; a null cursor only measures.
long SYConvertByteString(const unsigned char* bytes, long length, char** cursor, char* end);
// Sets the function that gives a named character's code, or -1; until then "\[" is plain text.
void SYSetCharacterNames(int (*codeOfName)(std::string_view name));

// Environments and links.

SYEnvironment* SYInitialize();
// Closes every link still open and ends the launched programs that still run.
void SYDeinitialize(SYEnvironment* environment);
// A link in memory that gives back what is put on it.
SYLink* SYLoopbackOpen(SYEnvironment* environment, int* error = nullptr);
// Opens a link as its words say (-linkmode, -linkname, -linkprotocol, -linkhost, -linkkey); null and the
// error code on failure. Does not wait for the peer.
SYLink* SYOpenInEnv(SYEnvironment* environment, int wordCount, const char* const* words, int* error);
SYLink* SYOpenArgcArgv(SYEnvironment* environment, int wordCount, const char* const* words, int* error);
// Splits a text at blanks into the buffer, which must hold the text and one byte more. Answers the count.
int SYStringToArgv(const char* text, char* buffer, char** words, int mostWords);
// Waits for the peer and its handshake, at most 30 seconds.
bool SYConnect(SYLink* link);
// The name under which a peer can connect, or what was connected to or launched; null for other links.
const char* SYLinkName(SYLink* link);
void SYClose(SYLink* link);

// A link whose bytes go through the caller's device procedure.
using SYDeviceProcedure = int (*)(void* data, unsigned long message, void* first, void* second);
SYLink* SYCreate0(SYEnvironment* environment, void* deviceData, SYDeviceProcedure procedure, int flags);
// Begins the data of such a link; the text must be "Synaptor 3".
bool SYEstablishString(SYLink* link, const char* text);

// Putting. A token out of order drops the expression it stands in (SYErrorPutOrder).

bool SYPutFunction(SYLink* link, const char* head, int argumentCount);
// Announces a token whose body follows.
bool SYPutNext(SYLink* link, int type);
bool SYPutType(SYLink* link, int type);
bool SYPutArgCount(SYLink* link, int count);
bool SYPutSize(SYLink* link, int byteCount);
bool SYPutData(SYLink* link, const char* bytes, int count);
// A piece of an announced string; `remaining` characters follow after it.
bool SYPut8BitCharacters(SYLink* link, int remaining, const unsigned char* characters, int count);
bool SYPut16BitCharacters(SYLink* link, int remaining, const char16_t* characters, int count);
bool SYPutString(SYLink* link, const char* linkText);
bool SYPutUnicodeString(SYLink* link, const char16_t* characters, int count);
bool SYPutByteString(SYLink* link, const unsigned char* bytes, int count);
bool SYPutSymbol(SYLink* link, const char* linkText);
bool SYPutInteger(SYLink* link, int value);
bool SYPutLongInteger(SYLink* link, long value);
bool SYPutDouble(SYLink* link, double value);
// A packed array reads as nested Lists. Beyond 64 dimensions the outer ones are ordinary lists.
bool SYPutArray(SYLink* link, SYElementKind kind, const void* data, const int* dimensions, int depth);
bool SYPutIntegerArray(SYLink* link, const int* data, const int* dimensions, int depth);
// From now on a symbol that is this name, or begins with it and a backquote, is written with the text in
// its place.
bool SYSetSymbolReplacement(SYLink* link, const char* name, int nameLength, const char* text, int textLength);
bool SYClearAllSymbolReplacements(SYLink* link);

// Getting.

// The type of the next token, which stays where it is.
int SYGetType(SYLink* link);
// Moves on to a token and gives its type. One that was moved on to and not read is stepped over first.
int SYGetNext(SYLink* link);
// The next token whole, and the fastest way to read: nothing is copied, nothing has to be given back.
[[nodiscard]] bool SYReadToken(SYLink* link, SYToken* token);
// The same for the opening of a function with the symbol that is its head; false, with nothing read, for
// anything else.
[[nodiscard]] bool SYReadFunction(SYLink* link, std::string_view* head, int* argumentCount);
// And for a short string whose characters are all below 256, as most are. Anything else is no error.
[[nodiscard]] bool SYReadShortString(SYLink* link, std::string_view* text);
[[nodiscard]] bool SYGetArgCount(SYLink* link, int* count);
[[nodiscard]] bool SYGetFunction(SYLink* link, const char** head, int* argumentCount);
// Reads the head when the next expression is a function with this head; otherwise reads nothing.
bool SYTestHead(SYLink* link, const char* head, int* argumentCount);
[[nodiscard]] bool SYGetSymbol(SYLink* link, const char** linkText);
// The link text of any token that is no function.
[[nodiscard]] bool SYGetString(SYLink* link, const char** linkText);
[[nodiscard]] bool SYGetString0(SYLink* link, const char** linkText);
// A string as bytes; `substitute` stands for every character above 255.
[[nodiscard]] bool SYGetByteString(SYLink* link, const unsigned char** bytes, int* length, int substitute);
// The text of any token that is no function, in pieces. Without a buffer they only tell the length.
[[nodiscard]] bool SYGet8BitCharacters(SYLink* link, int* remaining, unsigned char* buffer, int capacity,
                                       int* count);
[[nodiscard]] bool SYGet16BitCharacters(SYLink* link, int* remaining, char16_t* buffer, int capacity,
                                        int* count);
bool SYBytesToGet(SYLink* link, int* count);
[[nodiscard]] bool SYGetData(SYLink* link, char* buffer, int capacity, int* count);
// An integer, or a real cut towards 0.
[[nodiscard]] bool SYGetInteger(SYLink* link, int* value);
[[nodiscard]] bool SYGetLongInteger(SYLink* link, long* value);
[[nodiscard]] bool SYGetDouble(SYLink* link, double* value);
// A packed array, or nested Lists of integers of one shape.
[[nodiscard]] bool SYGetIntegerArray(SYLink* link, int** data, int** dimensions, int* depth);
void SYDisownString(SYLink* link, const char* text);
void SYDisownSymbol(SYLink* link, const char* text);
void SYDisownByteString(SYLink* link, const unsigned char* bytes, int length);
void SYDisownIntegerArray(SYLink* link, int* data, int* dimensions, int depth);

// Marks and transfers.

// Marks the reading position; what follows it is kept until the mark is destroyed.
SYMark* SYCreateMark(SYLink* link);
// Back to the mark, then past `count` expressions.
bool SYSeekToMark(SYLink* link, SYMark* mark, int count = 0);
bool SYSeekMark(SYLink* link, SYMark* mark, int count = 0);
void SYDestroyMark(SYLink* link, SYMark* mark);
// Moves the source's next expression to the destination; null discards it.
bool SYTransferExpression(SYLink* destination, SYLink* source);
// Moves every complete expression that the source still holds.
bool SYTransferToEndOfLoopbackLink(SYLink* destination, SYLink* source);

// What surrounds the data. A packet is one complete expression that stands on the link by itself.

// Whether a read will not wait. Never waits itself.
bool SYReady(SYLink* link);
// Waits until one of the links is ready: its index, -1 when the time is over, -2 when none ever can be.
int SYReadyParallel(SYEnvironment* environment, SYLink* const* links, int count, int seconds,
                    int microseconds);
bool SYFlush(SYLink* link);
bool SYEndPacket(SYLink* link);
// Clears a read error and skips the rest of the packet that reading has begun.
bool SYNewPacket(SYLink* link);
// Sends a message ahead of all data that is not yet on its way.
bool SYPutMessage(SYLink* link, int code);
using SYMessageHandler = void (*)(SYLink* link, int code, int argument);
void SYSetMessageHandler(SYLink* link, SYMessageHandler handler);
// Called about every 10 ms while an operation waits on the link; true gives up.
using SYYieldFunction = bool (*)(SYLink* link);
void SYSetYieldFunction(SYLink* link, SYYieldFunction function);
int SYError(SYLink* link);
const char* SYErrorMessage(SYLink* link);
bool SYClearError(SYLink* link);
bool SYSetError(SYLink* link, int code);

// The selectors of SYDeviceInformation, whose answers are 4-byte integers: what kind of device carries the
// link, and, for a pipe or a socket, the descriptor that an event loop can watch.
inline constexpr unsigned long SYDeviceType = 0x80000000;
inline constexpr unsigned long SYPipeDescriptor = SYDeviceType + 0x100;
inline constexpr unsigned long SYSocketDescriptor = SYDeviceType + 0x200;
bool SYDeviceInformation(SYLink* link, unsigned long selector, void* buffer, int* size);
