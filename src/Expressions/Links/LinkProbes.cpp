#include "Expressions/Links/LinkProbes.h"

#include "Synaptor/Handles.h"

namespace {

// Asks under a mark and goes back. A link that reports an error is left alone.
template <class Test>
bool peek(SYLink* link, Test test)
{
    if (SYError(link) != SYErrorNone)
        return false;
    const SYScopedMark mark(link);
    const bool answer = test();
    SYClearError(link);
    mark.seek();
    return answer;
}

}

bool PeekHead(SYLink* link, char const* head, int* argumentCount)
{
    return peek(link, [=] { return SYTestHead(link, head, argumentCount); });
}

bool PeekFunction(SYLink* link, char const** head, int* argumentCount)
{
    return peek(
        link, [=] { return SYGetType(link) == SYTypeFunction && SYGetFunction(link, head, argumentCount); });
}

bool SkipExpressions(SYLink* link, int count)
{
    for (int i = 0; i < count; ++i)
        if (SYError(link) != SYErrorNone || !SYTransferExpression(nullptr, link))
            return false;
    return SYError(link) == SYErrorNone;
}
