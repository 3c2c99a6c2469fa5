// The content of a cell: BoxData[boxes] or BoxData[{line, ...}], then perhaps the name of its form, then
// options.
#pragma once

#include "Boxes/Box.h"

// That of the program itself; content of some older ones was divided into lines in another way.
double BoxFormatVersion();

// The next expression; an error box when it is no BoxData.
BoxSlot ReadBoxDataFromLink(SYLink* link, double version = BoxFormatVersion());

// The argument of BoxData as one box, lines in a row with newlines between them, and the form that a FormBox
// around the first of them names, or null. The box is null when a line cannot be read.
struct BoxDataContent
{
    BoxSlot box;
    char const* form = nullptr;
};
BoxDataContent ReadBoxDataContentFromLink(SYLink* link, double version);

// Whether a line begins or ends with space, or with a text that is not tokenized yet.
bool IsSpacingLine(Box const* box);
