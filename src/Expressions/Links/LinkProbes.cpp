#include "Expressions/Links/LinkStrings.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cstring>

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

bool SYPeekHead(SYLink* link, char const* head, int* argumentCount)
{
    return peek(link, [=] { return SYTestHead(link, head, argumentCount); });
}

bool SYPeekFunction(SYLink* link, char const** head, int* argumentCount)
{
    return peek(
        link, [=] { return SYGetType(link) == SYTypeFunction && SYGetFunction(link, head, argumentCount); });
}

bool SYPeekStringEquals(SYLink* link, char const* text)
{
    return peek(link, [=] { return SYReadStringEquals(link, text); });
}

bool SYPeekSymbolEquals(SYLink* link, char const* text)
{
    return peek(link, [=] { return SYReadSymbolEquals(link, text); });
}

bool SYReadAtomEquals(SYLink* link, char const* text)
{
    const int type = SYGetType(link);
    SYLentText atom;
    return (type == SYTypeString || type == SYTypeSymbol) && SYGetString0(link, atom.receive(link)) &&
           atom == text;
}

bool SYReadStringEquals(SYLink* link, char const* text)
{
    return SYGetType(link) == SYTypeString && SYReadAtomEquals(link, text);
}

bool SYReadSymbolEquals(SYLink* link, char const* text)
{
    return SYGetType(link) == SYTypeSymbol && SYReadAtomEquals(link, text);
}

bool SYDiscardArgs(SYLink* link, int count)
{
    for (int i = 0; i < count; ++i)
        if (SYError(link) != SYErrorNone || !SYTransferExpression(nullptr, link))
            return false;
    return SYError(link) == SYErrorNone;
}

bool SYTransferExpressionChecked(SYLink* destination, SYLink* source)
{
    const bool isTransferred = SYTransferExpression(destination, source);
    if (SYError(source) == SYErrorAborted)
        SYClearError(source);
    return isTransferred;
}

void TextToInputNotebook(char const* linkText, SYLink* link)
{
    SYPutFunction(link, "Notebook", 1);
    SYPutFunction(link, "List", 1);

    SYLink* opened = nullptr;
    ParseTextToLink(ToUTF8(WidenCString(linkText)), ParseMode::All, nullptr, &opened);
    const SYLinkHandle parsed(opened);
    SYLentText head;
    int argumentCount = 0;
    if (!parsed || !SYPeekFunction(parsed.get(), head.receive(parsed.get()), &argumentCount)) {
        SYPutFunction(link, "Cell", 2);
        SYPutString(link, linkText);
        SYPutString(link, "Input");
        return;
    }
    const auto isOneOf = [&](std::initializer_list<std::string_view> names) {
        return std::ranges::find(names, std::string_view(head)) != names.end();
    };
    if (isOneOf({"Notebook", "List", "Cell"})) {
        SYTransferExpressionChecked(link, parsed.get());
        return;
    }
    SYPutFunction(link, "Cell", 2);
    if (isOneOf({"DynamicBox", "CounterBox", "ValueBox", "OptionValueBox", "ButtonBox"})) {
        SYPutFunction(link, "TextData", 1);
        SYPutFunction(link, "List", 1);
    } else {
        SYPutFunction(link, "BoxData", 1);
    }
    SYTransferExpressionChecked(link, parsed.get());
    SYPutString(link, "Input");
}
