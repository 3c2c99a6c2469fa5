#include "Kernels/Traffic.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/Assertions.h"
#include "Kernels/Kernel.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <string>

namespace {

Toggle printed()
{
    return GetCellStyleKeyword<Toggle>(GetGlobalCellStyle(), StyleOption::PrintKernelDynamicTraffic);
}

char const* nameOf(KernelRef const& kernel, SYLink const* link)
{
    if (!kernel || !link)
        return "OWN";
    return link == kernel->links.main.get()      ? "MAIN"
           : link == kernel->links.service.get() ? "SERVICE"
                                                 : "PREEMPTIVE";
}

}

bool IsTrafficPrinted()
{
    return printed() != Toggle::False;
}

void PrintTraffic(std::string_view text, ExprObject const* expression)
{
    if (!IsTrafficPrinted())
        return;
    std::string line(text);
    if (expression)
        line += ": " + (printed() == Toggle::True ? ExprToString(expression) : "[Expression omitted]");
    DebugPrintf("%s\n", line.c_str());
}

void PrintTrafficOnLink(std::string_view text, KernelRef const& kernel, SYLink const* link,
                        ExprObject const* expression)
{
    if (IsTrafficPrinted())
        PrintTraffic(std::string(text) + " on " + nameOf(kernel, link) + " link", expression);
}
