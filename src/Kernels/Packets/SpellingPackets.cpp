// Spelling and kernels: they know the words of code, and may ask which words of a notebook are wrong.
#include "Boxes/EvaluationServices.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CheckSpelling.h"
#include "Notebook/NotebookWindows.h"
#include "Options/PacketNumbers.h"
#include "Synaptor/LinkText.h"

#include <utility>

namespace {

using Words = std::vector<std::u16string>;

// What the kernel has suggested; there only while somebody waits for it.
std::optional<Words>& awaitedWords()
{
    static Everlasting<std::optional<Words>> only;
    return *only;
}

class CodeSpelling final : public WordSuggester
{
    std::vector<std::u16string> suggest(std::u16string_view word) const override
    {
        Notebook* const notebook = WindowNotebook(GetFrontDocumentWindow());
        Cell* const cell = notebook ? notebook->selection.anchorCell : nullptr;
        if (!cell)
            return {};
        EvaluationServices const& kernels = GetEvaluationServices();
        if (kernels.hasRunningEvaluation(*notebook)) {
            ReportError(TextResource::kernelIsBusy);
            return {};
        }
        awaitedWords().emplace();
        const EvaluationContext context({notebook, cell});
        const ExprRef call = MakeFunctionExpr("FE`CheckSpelling", MakeStringExprFromUnicode(word));
        if (!kernels.evaluateAndWait(context, call.get(), CodeAuthor::Program))
            ReportError(TextResource::noKernelForRequest);
        return std::exchange(awaitedWords(), std::nullopt).value_or(Words());
    }
};

void takeSuggestions(PacketCall& call)
{
    const ExprRef given = call.argument();
    if (!awaitedWords())
        return;
    awaitedWords()->clear();
    for (int i = 1; given->isList() && i <= given->length(); ++i)
        if (given->part(i)->isString())
            awaitedWords()->push_back(DecodeLinkText(given->text(i)));
}

void tellMisspellings(PacketCall& call)
{
    std::vector<ExprRef> words;
    for (std::u16string const& word : ListMisspellings(call.notebook()))
        words.push_back(MakeStringExprFromUnicode(word));
    call.reply(MakeListExpr(std::span(words)));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SpellingSuggestionsPacket, takeSuggestions, 1},
    {PacketCommand::NotebookGetMisspellingsPacket, tellMisspellings, 1, true},
};

}

void InitSpellingPackets()
{
    static Everlasting<CodeSpelling> codeSpelling;
    SetCodeSuggester(&*codeSpelling);
    AddPacketHandlers(Handlers);
}
