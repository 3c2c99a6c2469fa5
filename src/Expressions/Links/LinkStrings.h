// Small helpers for links: texts between their forms, numbers, points and rectangles as the kernel expects
// them, and tests of the next expression that read nothing.
//
// Link text is the link library's 8-bit form (Synaptor/Synaptor.h); native text is UTF-8, as file names and
// the desktop have it. Interned results live as long as the program. A null source gives an empty text, or
// null where the result is a pointer.
#pragma once

#include "Foundation/NString.h"
#include "Synaptor/Synaptor.h"

#include <span>

struct NPoint;
struct NRect;

// Putting one expression each. Points and rectangles count in whole points.

// An integer; DirectedInfinity[1] or [-1] beyond ±67108861.
bool SYPutClampedInteger(SYLink* link, long value);
bool SYPutPoint(SYLink* link, NPoint const& point);
// {{left, top}, {right, bottom}}
bool SYPutRect(SYLink* link, NRect const& rect);
// The four corners, clockwise from the top left.
bool SYPutRectCorners(SYLink* link, NRect const& rect);
// {{c1, c3}, {c2, c4}}
bool SYPutIntegerRect(SYLink* link, int c1, int c2, int c3, int c4);
// {{d1, d2}, {d4, d3}}
bool SYPutRealRect(SYLink* link, double d1, double d2, double d3, double d4);
bool SYPutRealPair(SYLink* link, double a, double b);
struct SYRealPoint
{
    double x, y;
};
bool SYPutRealPoints(SYLink* link, std::span<SYRealPoint const> points);
bool SYPutIntegerPair(SYLink* link, int a, int b);

// Texts.

std::u16string SYStringToUnicode(char const* linkText);
// Remembers the result for good: for constant texts that are converted again and again.
std::u16string_view SYStringToUnicodeCached(char const* linkText);
std::string UnicodeToSYString(std::u16string_view characters);
char const* UnicodeToSYStringInterned(std::u16string_view characters);

// One byte for each character, its low eight bits.
std::string SYStringToCString(char const* linkText);
char const* SYStringToByteString(char const* linkText);
// Each byte one character.
char const* ByteStringToSYString(char const* bytes);
std::string ByteCountToSYString(char const* bytes, int count = -1);
std::u16string WidenCString(char const* bytes);

std::string NativeStringToSYString(char const* nativeText);
char const* NativeStringToSYStringInterned(char const* nativeText);
std::u16string NativeStringToUnicode(char const* nativeText);
std::string SYStringToNativeString(char const* linkText);
char const* SYStringToNativeStringInterned(char const* linkText);
char const* UnicodeToNativeStringInterned(std::u16string_view characters);

// Bytes as characters; with resolveEscapes "\[Name]", "\:hhhh" and "\.hh" in them become characters too.
std::u16string CStringToUnicodeString(char const* bytes, bool resolveEscapes);
std::u16string NDataToUnicodeString(NData const* data, bool resolveEscapes);
std::string CStringToSYString(char const* bytes, bool resolveEscapes);
std::string NDataToSYString(NData const* data, bool resolveEscapes);
char const* NDataToSYStringInterned(NData const* data);
std::string EscapedTextToNativeString(char const* bytes, bool resolveEscapes);
char const* EscapedTextToNativeStringInterned(char const* bytes, bool resolveEscapes);

// Tests of the next expression. They read nothing, and on a link that reports an error they answer false and
// leave the error alone.

bool SYPeekHead(SYLink* link, char const* head, int* argumentCount);
// The caller gives the head back with SYDisownSymbol.
bool SYPeekFunction(SYLink* link, char const** head, int* argumentCount);
bool SYPeekStringEquals(SYLink* link, char const* text);
bool SYPeekSymbolEquals(SYLink* link, char const* text);
// These read the next string or symbol, whatever it is, and nothing else.
bool SYReadAtomEquals(SYLink* link, char const* text);
bool SYReadStringEquals(SYLink* link, char const* text);
bool SYReadSymbolEquals(SYLink* link, char const* text);

// Drops the next expressions: true when all were dropped and the link is healthy.
bool SYDiscardArgs(SYLink* link, int count);
// Also forgets that the source has nothing more to read.
bool SYTransferExpressionChecked(SYLink* destination, SYLink* source);

// Writes a text as a notebook of one input cell, or as the notebook, cells or boxes that it spells.
void TextToInputNotebook(char const* linkText, SYLink* link);
