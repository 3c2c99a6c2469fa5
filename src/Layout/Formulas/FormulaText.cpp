// Formulas as text that people read, and type: a/b, x^2, Subscript[x, i], Sqrt[x]. Boxes that stand in
// strings, or have no such form, are written as expressions.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Streams/NoteStream.h"
#include "Layout/Formulas/FractionBox.h"
#include "Layout/Formulas/RadicalBox.h"
#include "Layout/Formulas/ScriptsBox.h"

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
           content->child(0)->getLexInfo() == PrefixPlusMinusLexInfo && content->child(1)->is(BoxFlag::Leaf);
}

void writePart(Box const* part, sNoteStream* stream, BoxToNoteStreamInfo info, bool needsParentheses)
{
    info.precedence = 0;
    info.followsOperand = info.followsTimes = false;
    WriteStringToNoteStream(stream, needsParentheses ? "(" : "");
    part->writeToNoteStream(stream, info);
    WriteStringToNoteStream(stream, needsParentheses ? ")" : "");
}

// It begins as what is typed behind "^" does, and is no prime.
bool isOperandScript(Box const* script)
{
    while (!script->is(BoxFlag::Leaf) && !script->is(BoxTypeNumber::TagBox))
        script = script->child(0);
    LexicalInfo const* const lexInfo = script->getLexInfo();
    const bool isOperand =
        lexInfo->type() >= eOperand || lexInfo == OpenParenLexInfo || lexInfo == PrefixPlusMinusLexInfo;
    constexpr std::u16string_view primes = u"\u2032\u2033\u2034";
    const std::u16string_view text = script->characters();
    return isOperand && !script->is(BoxTypeNumber::TagBox) &&
           (text.empty() || primes.find(text[0]) == primes.npos);
}

}

bool FractionBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    if (!info.isReadable())
        return QuorEditBox::writeToNoteStream(stream, info);
    const int precedence = DivideLexInfo->precedence;
    const bool isOperand = info.precedence > precedence;
    WriteStringToNoteStream(stream, isOperand ? "(" : "");
    writePart(numerator(), stream, info, precedenceOf(numerator()) < precedence);
    WriteMarkToNoteStream(stream, "/");
    writePart(denominator(), stream, info, precedenceOf(denominator()) <= precedence);
    WriteStringToNoteStream(stream, isOperand ? ")" : "");
    return true;
}

bool RadicalBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    if (!info.isReadable())
        return QuorEditBox::writeToNoteStream(stream, info);
    WriteStringToNoteStream(stream, exponent() ? "Power[" : "Sqrt[");
    writePart(body(), stream, info, false);
    if (exponent()) {
        WriteMarkToNoteStream(stream, ", (");
        writePart(exponent(), stream, info, false);
        WriteMarkToNoteStream(stream, ")^-1");
    }
    WriteMarkToNoteStream(stream, "]");
    return true;
}

// Of the six types a plain power and a plain index have a form that people write; others stay as they are.
bool ScriptsBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const bool isPower = is(BoxTypeNumber::SuperscriptBox);
    const bool hasTextForm = isPower || is(BoxTypeNumber::SubscriptBox);
    const bool isTyped = info.mode == BoxTextMode::SpacedText || info.mode == BoxTextMode::InputText;
    if (!hasTextForm || !info.isReadable() || (isTyped && !isOperandScript(child(1))))
        return QuorEditBox::writeToNoteStream(stream, info);

    if (info.mode == BoxTextMode::RichText && !info.isInScript)
        writeAsRun(stream, info, isPower ? SuperscriptRun : SubscriptRun);
    else if (isPower)
        writePower(stream, info);
    else
        writeIndex(stream, info);
    return true;
}

void ScriptsBox::writeAsRun(sNoteStream* stream, BoxToNoteStreamInfo info, Unicode start) const
{
    info.isInScript = true;
    writePart(base(), stream, info, false);
    WriteEscapedChar(stream, start);
    writePart(child(1), stream, info, false);
    WriteEscapedChar(stream, EndOfScriptRun);
}

void ScriptsBox::writePower(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const int precedence = PowerLexInfo->precedence;
    const bool isOperand = info.precedence > precedence;
    Box const* const script = child(1);
    WriteStringToNoteStream(stream, isOperand ? "(" : "");
    writePart(base(), stream, info, precedenceOf(base()) <= precedence);
    WriteMarkToNoteStream(stream, "^");
    writePart(script, stream, info, precedenceOf(script) <= precedence && !isTokenWithSign(script));
    WriteStringToNoteStream(stream, isOperand ? ")" : "");
}

void ScriptsBox::writeIndex(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    WriteStringToNoteStream(stream, "Subscript[");
    writePart(base(), stream, info, false);
    WriteMarkToNoteStream(stream, ", ");
    writePart(child(1), stream, info, false);
    WriteMarkToNoteStream(stream, "]");
}
