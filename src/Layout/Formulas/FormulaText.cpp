// Formulas as text that people read, and type: a/b, x^2, Subscript[x, i], Sqrt[x]. Boxes that stand in
// strings, or have no such form, are written as expressions.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Streams/TextStream.h"
#include "Layout/Formulas/FractionBox.h"
#include "Layout/Formulas/RadicalBox.h"
#include "Layout/Formulas/ScriptsBox.h"

#include <algorithm>

namespace {

// Marks in rich text, which its writer turns into raised and lowered runs.
enum ScriptRun : Unicode
{
    SubscriptRun = 0xF353,
    SuperscriptRun = 0xF354,
    EndOfScriptRun = 0xF3B6
};

int precedenceOf(Box const* part)
{
    Box const* const content = StripWrapperBoxes(part);
    return content->is(BoxTypeNumber::RowBox) ? RowPrecedence(content, true) : BoxPrecedence(content);
}

// As in x^-1, which everybody reads as it is meant.
bool isTokenWithSign(Box const* part)
{
    Box const* const content = StripWrapperBoxes(part);
    return content->is(BoxTypeNumber::RowBox) && content->childCount() == 2 &&
           content->child(0)->getLexicalClass() == PrefixPlusMinusLexicalClass &&
           content->child(1)->is(BoxFlag::Leaf);
}

void writePart(Box const* part, TextStream* stream, BoxTextWriting info, bool needsParentheses)
{
    info.precedence = 0;
    info.followsOperand = info.followsTimes = false;
    WriteStringToTextStream(stream, needsParentheses ? "(" : "");
    part->writeToTextStream(stream, info);
    WriteStringToTextStream(stream, needsParentheses ? ")" : "");
}

// False once a bracket closes what was opened before.
bool hasOpenings(Box const& part, int& depth)
{
    LexicalClass const* const lexicalClass = part.getLexicalClass();
    if (part.is(BoxFlag::Leaf))
        depth += int(lexicalClass->opens()) - int(lexicalClass->type() == ClosingToken);
    return depth >= 0 && std::ranges::all_of(part.children(), [&depth](BoxSlot const& child) {
               return !child || hasOpenings(*child, depth);
           });
}

// A bracket in a part that has its partner outside, as in (1 + 2^{2) 3}, would enclose something else in text
// that is read again.
bool isTypedAsShown(Box const& structure, BoxTextWriting const& info)
{
    const bool isTyped = info.mode == BoxTextMode::SpacedText || info.mode == BoxTextMode::InputText;
    return !isTyped || std::ranges::all_of(structure.children(), [](BoxSlot const& part) {
        int depth = 0;
        return !part || (hasOpenings(*part, depth) && depth == 0);
    });
}

// It begins as what is typed behind "^" does, and is no prime. A string has children only once it is shown.
bool isOperandScript(Box const* script)
{
    while (!script->is(BoxTypeNumber::TagBox) && !script->is(BoxTypeNumber::TextBox) &&
           script->childCount() > 0 && script->child(0))
        script = script->child(0);
    LexicalClass const* const lexicalClass = script->getLexicalClass();
    const bool isOperand = lexicalClass->type() >= OperandToken || lexicalClass == OpenParenLexicalClass ||
                           lexicalClass == PrefixPlusMinusLexicalClass;
    constexpr std::u16string_view primes = u"\u2032\u2033\u2034";
    const std::u16string_view text = script->characters();
    return isOperand && !script->is(BoxTypeNumber::TagBox) &&
           (text.empty() || primes.find(text[0]) == primes.npos);
}

}

bool FractionBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (!info.isReadable() || !isTypedAsShown(*this, info))
        return TypesetBox::writeToTextStream(stream, info);
    const int precedence = DivideLexicalClass->precedence;
    const bool isOperand = info.precedence > precedence;
    WriteStringToTextStream(stream, isOperand ? "(" : "");
    writePart(numerator(), stream, info, precedenceOf(numerator()) < precedence);
    WriteMarkToTextStream(stream, "/");
    writePart(denominator(), stream, info, precedenceOf(denominator()) <= precedence);
    WriteStringToTextStream(stream, isOperand ? ")" : "");
    return true;
}

bool RadicalBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (!info.isReadable())
        return TypesetBox::writeToTextStream(stream, info);
    WriteStringToTextStream(stream, rootIndex() ? "Power[" : "Sqrt[");
    writePart(body(), stream, info, false);
    if (rootIndex()) {
        WriteMarkToTextStream(stream, ", (");
        writePart(rootIndex(), stream, info, false);
        WriteMarkToTextStream(stream, ")^-1");
    }
    WriteMarkToTextStream(stream, "]");
    return true;
}

// Of the six types a plain power and a plain index have a form that people write; others stay as they are.
bool ScriptsBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    const bool isPower = is(BoxTypeNumber::SuperscriptBox);
    const bool hasTextForm = isPower || is(BoxTypeNumber::SubscriptBox);
    const bool isTyped = info.mode == BoxTextMode::SpacedText || info.mode == BoxTextMode::InputText;
    if (!hasTextForm || !info.isReadable() || (isTyped && !isOperandScript(child(1))) ||
        !isTypedAsShown(*this, info))
        return TypesetBox::writeToTextStream(stream, info);

    if (info.mode == BoxTextMode::RichText && !info.isInScript)
        writeAsRun(stream, info, isPower ? SuperscriptRun : SubscriptRun);
    else if (isPower)
        writePower(stream, info);
    else
        writeIndex(stream, info);
    return true;
}

void ScriptsBox::writeAsRun(TextStream* stream, BoxTextWriting info, Unicode start) const
{
    info.isInScript = true;
    writePart(base(), stream, info, false);
    WriteEscapedCharacter(stream, start);
    writePart(child(1), stream, info, false);
    WriteEscapedCharacter(stream, EndOfScriptRun);
}

void ScriptsBox::writePower(TextStream* stream, BoxTextWriting const& info) const
{
    const int precedence = PowerLexicalClass->precedence;
    const bool isOperand = info.precedence > precedence;
    Box const* const script = child(1);
    WriteStringToTextStream(stream, isOperand ? "(" : "");
    writePart(base(), stream, info, precedenceOf(base()) <= precedence);
    WriteMarkToTextStream(stream, "^");
    writePart(script, stream, info, precedenceOf(script) <= precedence && !isTokenWithSign(script));
    WriteStringToTextStream(stream, isOperand ? ")" : "");
}

void ScriptsBox::writeIndex(TextStream* stream, BoxTextWriting const& info) const
{
    WriteStringToTextStream(stream, "Subscript[");
    writePart(base(), stream, info, false);
    WriteMarkToTextStream(stream, ", ");
    writePart(child(1), stream, info, false);
    WriteMarkToTextStream(stream, "]");
}
