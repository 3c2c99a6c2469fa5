#include "Expressions/Links/LinkReaders.h"

#include "Foundation/InternedStrings.h"
#include "Synaptor/Handles.h"

char const* ReadInternedText(SYLink* link)
{
    SYLentText text;
    return SYGetString(link, text.receive(link)) ? InternText(text.get()) : nullptr;
}

bool ReadRuleName(SYLink* link, std::string* name)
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
