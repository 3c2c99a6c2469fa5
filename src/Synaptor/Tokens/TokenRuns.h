// For readers of text, which write expressions as tokens themselves (TokenFormat.h) and hand them over in
// long runs.
#pragma once

#include "Synaptor/Link.h"

#include <cstddef>
#include <memory>

// Whole tokens, or the contents of the last token, when they need a block of their own. Nothing else may be
// in the middle of being put, and the link's symbol replacements do not apply. The memory is shared.
void SYPutTokenRun(SYLink* link, std::shared_ptr<char> bytes, std::size_t size);
// The runs put so far end with a complete expression: now they can be read.
void SYEndTokenRuns(SYLink* link);

// Reads short tokens as TokenReader does it, and stops where SYReadToken must go on.
template <class Taker>
void SYReadShortTokens(SYLink* link, Taker& taker)
{
    if (link->error() == SYErrorNone)
        link->reader.readShortTokens(taker);
}
