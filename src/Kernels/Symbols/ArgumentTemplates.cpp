#include "Kernels/Symbols/ArgumentTemplates.h"

#include "Foundation/InternedStrings.h"
#include "Kernels/Packets/PacketCall.h"

#include <string_view>

namespace {

std::string_view shortName(ExprObject const* symbol)
{
    const std::string_view name = symbol && symbol->text() ? symbol->text() : "";
    return name.substr(name.rfind('`') + 1);
}

ArgumentPattern named(std::string_view name)
{
    ArgumentPattern pattern;
    pattern.name = InternText(name);
    return pattern;
}

ArgumentPattern blank(std::string_view head)
{
    ArgumentPattern pattern = named("Null");
    pattern.isSequence = head == "BlankSequence" || head == "BlankNullSequence" || head == "OptionsPattern";
    pattern.isOptional = head == "BlankNullSequence" || head == "OptionsPattern";
    return pattern;
}

ArgumentPattern read(ExprObject const* expression, std::string const& function)
{
    if (!expression)
        throw PacketError{""};
    if (expression->isAtom())
        return named(shortName(expression));
    const std::string_view head = shortName(expression->head());
    if (head == "Blank" || head == "BlankSequence" || head == "BlankNullSequence" || head == "OptionsPattern")
        return blank(head);
    if (head == "Pattern") {
        ExprObject const* const what = expression->part(2);
        ArgumentPattern pattern = blank(what ? shortName(what->head()) : "");
        pattern.name = InternText(shortName(expression->part(1)));
        return pattern;
    }
    if (head == "List") {
        ArgumentPattern list = named("List");
        list.isList = true;
        list.elements = ReadArgumentTemplate(*expression, function);
        return list;
    }
    const bool isOptional = head == "Optional" || head == "RepeatedNull";
    const bool isSequence = head == "Repeated" || head == "RepeatedNull";
    if (!isOptional && !isSequence)
        throw PacketError{"Bad head " + std::string(head) +
                          " in function template argument list for function " + function + "."};
    ArgumentPattern pattern = read(expression->part(1), function);
    pattern.isOptional |= isOptional;
    pattern.isSequence |= isSequence;
    return pattern;
}

}

ArgumentTemplate ReadArgumentTemplate(ExprObject const& patterns, std::string const& function)
{
    ArgumentTemplate result;
    result.minimum = result.maximum = patterns.length();
    for (int i = 1; i <= patterns.length(); ++i) {
        ArgumentPattern const& pattern = result.patterns.emplace_back(read(patterns.part(i), function));
        result.minimum -= pattern.isOptional;
        if (pattern.isSequence)
            result.maximum = ArgumentTemplate::Unlimited;
    }
    return result;
}
