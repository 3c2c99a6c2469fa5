#include "Expressions/Text/OperatorForms.h"

#include "Containers/Map.h"
#include "Expressions/BuiltinSymbols.h"

#include <algorithm>

namespace {

enum Spaces
{
    Tight,
    Behind,
    Around
};

struct WrittenOperator
{
    Symbol head;
    std::string_view text;
    Spaces spaces = Around;
    OperatorPlace place = OperatorPlace::Infix;
};

// Every other symbol is written as a head, which all readers understand.
constexpr WrittenOperator writtenOperators[] = {
    {Symbol::Rule, "->", Tight},
    {Symbol::RuleDelayed, ":>", Tight},
    {Symbol::Function, "&", Tight, OperatorPlace::Postfix},
    {Symbol::CompoundExpression, ";", Behind},
    {Symbol::Set, "="},
    {Symbol::Equal, "=="},
    {Symbol::Unequal, "!="},
    {Symbol::Greater, ">"},
    {Symbol::GreaterEqual, ">="},
    {Symbol::Less, "<"},
    {Symbol::LessEqual, "<="},
    {Symbol::SameQ, "==="},
    {Symbol::UnsameQ, "=!="},
    {Symbol::And, "&&"},
    {Symbol::Or, "||"},
    {Symbol::Not, "!", Tight, OperatorPlace::Prefix},
    {Symbol::Plus, "+"},
    {Symbol::Times, "*", Tight},
    {Symbol::Power, "^", Tight},
};

OperatorForm formOf(OperatorPlace place, std::string_view text, Spaces spaces, LexicalClass const* info)
{
    return {place, text, spaces == Around, spaces != Tight, info->precedence, info->group};
}

Map<ExprObject const*, OperatorForm> const& symbolForms()
{
    static const Map<ExprObject const*, OperatorForm> forms = [] {
        Map<ExprObject const*, OperatorForm> byHead;
        for (WrittenOperator const& written : writtenOperators) {
            OperatorToken const* const token = FindOperatorToken(written.text);
            LexicalClass const* const info =
                written.place == OperatorPlace::Prefix ? token->before : token->after;
            byHead.put(BuiltinSymbol(written.head), formOf(written.place, written.text, written.spaces, info),
                       false);
        }
        return byHead;
    }();
    return forms;
}

// Heads that the reader makes of operators without a symbol: "/." in a /. b, "_++" in a++, "++_" in ++a.
OperatorForm stringForm(std::string_view head)
{
    const bool isPostfix = head.starts_with('_'), isPrefix = !isPostfix && head.ends_with('_');
    const std::string_view text = head.substr(isPostfix, head.size() - (isPostfix || isPrefix));
    const bool isRunOfQuotes = isPostfix && !text.empty() && text.find_first_not_of('\'') == text.npos;
    OperatorToken const* const token = FindOperatorToken(text);
    if (!token || (token->text != text && !isRunOfQuotes) || text[0] == '\\')
        return {};

    LexicalClass const* const info = isPrefix ? token->before : token->after;
    const bool hasSymbol = (isPrefix ? token->headBefore : token->headAfter) != NoHead;
    if (!info || hasSymbol || info->scanMode != LexicalScan::Token)
        return {};
    if (isPostfix)
        return info->type() == PostfixToken ? formOf(OperatorPlace::Postfix, text, Tight, info)
                                            : OperatorForm();
    // A plus sign in front of an operand makes nothing.
    if (isPrefix)
        return info->type() == PrefixToken && text != "+" ? formOf(OperatorPlace::Prefix, text, Tight, info)
                                                          : OperatorForm();
    const bool isCall = text == "@" || text == "//" || text == ",";
    return info->type() == InfixToken && !isCall ? formOf(OperatorPlace::Infix, text, Around, info)
                                                 : OperatorForm();
}

bool takes(OperatorForm const& form, int argumentCount)
{
    if (form.place != OperatorPlace::Infix)
        return argumentCount == 1;
    return form.group == LexicalGroup::None ? argumentCount >= 2 : argumentCount == 2;
}

}

OperatorForm FindOperatorForm(ExprObject const* head, int argumentCount)
{
    if (!head->isSymbolOrString() || argumentCount == 0)
        return {};
    const OperatorForm form = head->isSymbol() ? symbolForms().get(head) : stringForm(head->text());
    return takes(form, argumentCount) ? form : OperatorForm();
}

bool HasOperatorForm(ExprObject const* symbol)
{
    return symbolForms().containsKey(symbol);
}
