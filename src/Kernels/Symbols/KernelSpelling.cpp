#include "Kernels/Symbols/KernelSpelling.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/NotebookWindows.h"
#include "Options/PacketNumbers.h"

namespace {

// For the request that waits; null between requests.
std::vector<std::u16string>* expected = nullptr;

void takeSuggestions(PacketCall& call)
{
    const ExprRef words = call.argument();
    if (!expected || !words->isList())
        return;
    expected->clear();
    for (int i = 1; i <= words->length(); ++i)
        if (words->part(i)->isString())
            expected->emplace_back(NString(words->text(i)).view());
}

Kernel* freeKernel(TaskPlace const& place)
{
    if (Kernel* const running = KernelForPlace(place, Launch::Never)) {
        if (!running->currentTask())
            return running;
        ReportError(TextResource::kernelIsBusy);
        return nullptr;
    }
    Kernel* const started = KernelForPlace(place, Launch::IfNeeded);
    if (!started)
        ReportError(TextResource::noKernelForRequest);
    return started;
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SpellingSuggestionsPacket, takeSuggestions, 1},
};

}

std::vector<std::u16string> KernelSpellingSuggestions(std::u16string_view word)
{
    std::vector<std::u16string> suggestions;
    Notebook* const notebook = WindowNotebook(GetFrontDocumentWindow());
    if (!notebook || !notebook->selection.theCell)
        return suggestions;
    const KernelRef kernel = freeKernel({notebook, notebook->selection.theCell});
    if (!kernel)
        return suggestions;
    auto task = std::make_unique<KernelTask>();
    task->isUsersAct = false;
    task->content = MakeFunctionExpr("FE`CheckSpelling", MakeStringExprFromUnicode(word));
    expected = &suggestions;
    EvaluateAndWait(kernel, std::move(task));
    expected = nullptr;
    return suggestions;
}

void InitKernelSpelling()
{
    AddPacketHandlers(Handlers);
}
