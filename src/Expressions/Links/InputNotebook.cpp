#include "Expressions/Links/InputNotebook.h"

#include "Expressions/Links/LinkProbes.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <string_view>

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
