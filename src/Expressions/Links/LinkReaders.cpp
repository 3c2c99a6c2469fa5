#include "Expressions/Links/LinkReaders.h"

#include "Foundation/InternedStrings.h"
#include "Synaptor/Handles.h"

char const* ReadInternedCString(SYLink* link)
{
    SYLentText text;
    return SYGetString(link, text.receive(link)) ? InternCString(text.get()) : nullptr;
}

char const* ReadInternedSymbolName(SYLink* link)
{
    SYLentText text;
    if (!SYGetString(link, text.receive(link)))
        return nullptr;
    const std::string_view name = text;
    const std::size_t mark = name.rfind('`');
    const bool hasContext = mark != std::string_view::npos && mark + 1 < name.size();
    return InternCString(hasContext ? name.substr(mark + 1) : name);
}

bool GetFunctionIfHead(SYLink* link, char const* head, int* argumentCount)
{
    if (SYTestHead(link, head, argumentCount))
        return true;
    SYClearError(link);
    SYTransferExpression(nullptr, link);
    return false;
}

bool GetFunctionWithHeadAndCount(SYLink* link, char const* head, int argumentCount)
{
    const SYScopedMark mark(link);
    int count = 0;
    if (SYTestHead(link, head, &count) && count == argumentCount)
        return true;
    SYClearError(link);
    mark.seek();
    SYTransferExpression(nullptr, link);
    return false;
}

bool GetFunctionWithHead(SYLink* link, char const* first, char const* second, int* argumentCount,
                         bool* isSecond)
{
    SYLentText head;
    if (!SYGetFunction(link, head.receive(link), argumentCount))
        return false;
    const bool matchesSecond = second && head == second;
    if (isSecond)
        *isSecond = matchesSecond;
    return matchesSecond || head == first;
}

bool ReadRuleLHSString(SYLink* link, std::string* name)
{
    const SYScopedMark mark(link);
    int count = 0;
    const bool isRule =
        (SYTestHead(link, "Rule", &count) || (SYClearError(link), SYTestHead(link, "RuleDelayed", &count))) &&
        count == 2;
    const int type = isRule ? SYGetType(link) : SYTypeError;
    SYLentText text;
    const bool isNamed =
        (type == SYTypeString || type == SYTypeSymbol) && SYGetString(link, text.receive(link));
    if (isNamed && name) {
        *name = text.get();
        return true;
    }
    SYClearError(link);
    mark.seek();
    return isNamed;
}
