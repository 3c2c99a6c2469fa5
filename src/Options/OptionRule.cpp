#include "Options/OptionRule.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Text/OperatorForms.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Synaptor/Synaptor.h"

#include <cstring>

int CompareOptionNames(CommandOrOption a, CommandOrOption b)
{
    char const* const nameOfA = CommandName(a);
    char const* const nameOfB = CommandName(b);
    return nameOfA == nameOfB ? 0 : std::strcmp(nameOfA, nameOfB);
}

namespace {

bool isQuoted(CommandOrOption command, RuleName name)
{
    return name == RuleName::InsideGroup || (name == RuleName::AsInTable && IsCommandNameQuoted(command));
}

void writeComma(TextStream* stream, bool& needComma)
{
    if (needComma)
        WriteStringToTextStream(stream, ",\n");
    needComma = true;
}

void writeToStream(OptionRule const& rule, TextStream* stream, bool& needComma, RuleName name)
{
    writeComma(stream, needComma);
    if (name == RuleName::None) {
        WriteExprToTextStream(rule.value.get(), stream);
        return;
    }
    char const* const text =
        name == RuleName::AsInTable ? CommandName(rule.command) : CommandOwnName(rule.command);
    if (isQuoted(rule.command, name))
        WriteQuotedStringToTextStream(stream, text);
    else
        WriteStringToTextStream(stream, text);
    WriteStringToTextStream(stream, rule.isDelayed ? ":>" : "->");
    static const int precedence = FindOperatorForm(BuiltinSymbol(Symbol::Rule), 2).precedence;
    WriteExprToTextStream(rule.value.get(), stream, precedence);
}

void putOnLink(OptionRule const& rule, SYLink* link, RuleName name)
{
    if (name != RuleName::None) {
        char const* const text =
            name == RuleName::AsInTable ? CommandName(rule.command) : CommandOwnName(rule.command);
        SYPutFunction(link, rule.isDelayed ? "RuleDelayed" : "Rule", 2);
        if (isQuoted(rule.command, name))
            SYPutString(link, text);
        else
            SYPutSymbol(link, text);
    }
    rule.value->putToLink(link);
}

}

void WriteOptionRule(OptionRule const& rule, RuleWriter const& writer, bool& needComma, RuleName name)
{
    if (!rule.value)
        return;
    if (writer.stream)
        writeToStream(rule, writer.stream, needComma, name);
    if (writer.link)
        putOnLink(rule, writer.link, name);
    needComma = true;
}

void WriteRuleExpr(ExprObject const* rule, RuleWriter const& writer, bool& needComma)
{
    if (writer.stream) {
        writeComma(writer.stream, needComma);
        WriteExprToTextStream(rule, writer.stream);
    }
    if (writer.link)
        rule->putToLink(writer.link);
    needComma = true;
}
