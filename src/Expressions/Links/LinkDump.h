// Expressions on a link, for whoever looks for faults in what is sent.
#pragma once

class SYLink;

// Drops the next expression, false; or reads it and writes it to standard error, true when all of it came.
bool SkipLinkExpr(SYLink* link, bool print);
void SkipLinkExprs(SYLink* link, int count, bool print);
