#include "Synaptor/Tokens/TokenRuns.h"

void SYPutTokenRun(SYLink* link, std::shared_ptr<char> bytes, std::size_t size)
{
    link->store.appendRun(std::move(bytes), size);
}

void SYEndTokenRuns(SYLink* link)
{
    link->store.completeExpression();
}
