#include "Expressions/Links/LinkDump.h"

#include "Expressions/Links/LinkProbes.h"
#include "Synaptor/Handles.h"

#include <cstdio>

namespace {

// The level at which a damaged peer's expressions are cut.
constexpr int DeepestLevel = 4096;

bool printAtom(SYLink* link, bool isString)
{
    SYLentText text;
    if (!SYGetString(link, text.receive(link)))
        return false;
    std::fprintf(stderr, isString ? "\"%s\" " : "%s ", text.get());
    return true;
}

bool printExpression(SYLink* link, int level)
{
    const int type = SYGetType(link);
    if (type != SYTypeFunction)
        return printAtom(link, type == SYTypeString);
    int count = 0;
    if (level > DeepestLevel || !SYGetArgCount(link, &count))
        return false;
    std::fprintf(stderr, "\n%*s", level * 3, "");
    if (!printExpression(link, level + 1))
        return false;
    std::fputs("[", stderr);
    for (int i = 0; i < count; ++i) {
        std::fputs(i > 0 ? ", " : "", stderr);
        if (!printExpression(link, level + 1))
            return false;
    }
    std::fputs("]", stderr);
    return true;
}

}

bool SkipLinkExpr(SYLink* link, bool print)
{
    if (print)
        return printExpression(link, 1);
    SYTransferExpressionChecked(nullptr, link);
    return false;
}

void SkipLinkExprs(SYLink* link, int count, bool print)
{
    for (int i = 0; i < count; ++i)
        SkipLinkExpr(link, print);
}
