#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Synaptor/Synaptor.h"

ExprRef BoxToExpr(Box const& box, BoxToSynaptorInfo const& info)
{
    SYLink* const link = SYLoopbackOpen(ExprLinkEnvironment());
    if (!link)
        return nullptr;
    box.writeToSynaptor(link, info);
    ExprRef expression = ReadExprFromLink(link);
    SYClose(link);
    return expression;
}
