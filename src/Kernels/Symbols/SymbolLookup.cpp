#include "Kernels/Symbols/SymbolLookup.h"

#include "Kernels/Kernel.h"
#include "Kernels/Queue/CellContexts.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"

namespace {

SymbolTable const* symbolsAt(EvaluationContext const& context)
{
    Kernel const* const kernel = KernelForPlace({context.notebook(), context.cell()}, Launch::Never);
    return kernel ? kernel->symbols.get() : nullptr;
}

std::string contextNameAt(EvaluationContext const& context)
{
    return CellContextName({context.notebook(), context.cell()});
}

}

bool IsAnySymbolKnown(EvaluationContext const& context)
{
    return symbolsAt(context) != nullptr;
}

FunctionInfo const* FindSymbolInfo(EvaluationContext const& context, std::string_view name, bool* isShadowed)
{
    SymbolTable const* const symbols = symbolsAt(context);
    return symbols ? symbols->find(name, contextNameAt(context), isShadowed) : nullptr;
}
