// Tests of the next expression on a link. On one that reports an error they answer false and leave the error
// alone.
#pragma once

class SYLink;

// These read nothing.
bool PeekHead(SYLink* link, char const* head, int* argumentCount);
// The caller gives the head back with SYDisownSymbol.
bool PeekFunction(SYLink* link, char const** head, int* argumentCount);

// Drops the next expressions: true when all were dropped and the link is healthy.
bool SkipExpressions(SYLink* link, int count);
