// Boxes as text: expressions, fragments of linear syntax in strings and plain text, and what plain text shows
// in the place of a box.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Options/EvaluationContext.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

// name[child, …, argument, …, option -> value, …]
void writeExpression(Box const& box, TextStream* stream, BoxTextWriting const& childInfo,
                     BoxTextWriting const& info)
{
    WriteStringToTextStream(stream, box.type().name);
    WriteMarkToTextStream(stream, "[");
    box.writeArgumentsToTextStream(stream, childInfo);
    WriteBoxOptions(box, stream, childInfo);
    WriteClosingText(stream, info, "]");
}

// The record for what stands in the expression: its texts are strings.
BoxTextWriting expressionInfo(BoxTextWriting info)
{
    info.mode = BoxTextMode::Expression;
    info.precedence = 0;
    info.isArgument = false;
    info.followsOperand = info.followsTimes = false;
    return info;
}

void writeInLinearSyntax(Box const& box, TextStream* stream, BoxTextWriting const& info)
{
    const bool isFull = BoxNeedsFullForm(box);
    BoxTextWriting inner = isFull ? expressionInfo(info) : info;
    inner.keepsStructure = true;
    if (!isFull) {
        inner.precedence = NeedsGroup;
        inner.isArgument = true;
    }
    inner.followsOperand = false;
    if (info.isArgument) {
        writeExpression(box, stream, inner, info);
        return;
    }
    const LinearGroup group(stream, info, info.precedence > RawBoxLexicalClass->precedence);
    WriteEscapedCharacter(stream, RawBox);
    writeExpression(box, stream, inner, info);
}

// In plain text a box that text cannot show is a fragment.
void writeFragment(Box const& box, TextStream* stream, BoxTextWriting const& info)
{
    BoxTextWriting inner = expressionInfo(info);
    inner.keepsStructure = true;
    const bool hasParentheses = NeedsRowParentheses(info);
    if (hasParentheses)
        WriteMarkToTextStream(stream, "(");
    WriteEscapedCharacter(stream, RawInterpret);
    {
        const LinearGroup group(stream, info, true);
        WriteEscapedCharacter(stream, RawBox);
        writeExpression(box, stream, inner, info);
    }
    if (hasParentheses)
        WriteMarkToTextStream(stream, ")");
}

// Input text: what the kernel makes of the box, when it knows. Anything but a held expression is no answer.
bool writeMeaning(Box const& box, TextStream* stream)
{
    const ExprRef call = MakeFunctionExpr("MakeExpression", ExpressionFromBox(box), Symbol::StandardForm);
    EvaluationContext context(box);
    const ExprRef meaning = EvaluateForOption(context, call.get());
    if (!meaning || !meaning->isCallOf("HoldComplete", 1))
        return false;
    meaning->part(1)->writeText(stream);
    return true;
}

// A control shows its content where it has any.
bool writeControl(Box const& box, TextStream* stream, BoxTextWriting const& info)
{
    if (info.mode == BoxTextMode::InputText)
        return writeMeaning(box, stream);
    Box const* const content = box.is(BoxFlag::ControlWithoutText) ? nullptr : box.child(0);
    if (info.mode != BoxTextMode::PlainText || !content)
        return false;
    content->writeToTextStream(stream, info);
    return true;
}

// What stands for a box that only adds to its content. What a template shows is no input.
Box const* textOf(Box const& box, BoxTextWriting const& info)
{
    const bool isMadeUp = box.is(BoxTypeNumber::TemplateBox) && info.mode == BoxTextMode::InputText;
    const bool isTransparent = !isMadeUp && (box.is(BoxFlag::TextOfChild) || box.is(BoxFlag::RestyledChild));
    return info.isReadable() && isTransparent ? box.child(0) : nullptr;
}

// The root of a cell and its line breaks do not belong to the fragment; its form does.
Box const* fragmentContent(Box const* box, char const*& form)
{
    while (box->is(BoxTypeNumber::BoxDataBox) || box->is(BoxTypeNumber::LineWrapBox)) {
        if (box->is(BoxTypeNumber::BoxDataBox))
            form = static_cast<BoxDataBox const*>(box)->formatType();
        if (!box->child(0))
            break;
        box = box->child(0);
    }
    return box;
}

void writeWholeFragment(Box const& box, char const* form, TextStream* stream, BoxTextWriting info)
{
    if (info.mode != BoxTextMode::GroupedLinearSyntax)
        WriteEscapedCharacter(stream, RawInterpret);
    const LinearGroup group(stream, info, true);
    const bool hasForm = form != "StandardForm"sv;
    const ExprRef name = FormNameExpression(form);
    const bool isExpression =
        (info.isExpression() && BoxNeedsFullForm(box)) || (hasForm && !name->isSymbol());
    info.mode = BoxTextMode::LinearSyntax;
    if (isExpression) {
        info = expressionInfo(info);
        info.keepsStructure = true;
        WriteEscapedCharacter(stream, RawBox);
        if (hasForm)
            WriteMarkToTextStream(stream, "FormBox[");
    } else if (hasForm) {
        WriteStringToTextStream(stream, form);
        WriteEscapedCharacter(stream, RawForm);
        info.precedence = std::int16_t(BoxTypePrecedence(BoxTypeNumber::FormBox));
    }
    box.writeToTextStream(stream, info);
    if (isExpression && hasForm) {
        WriteMarkToTextStream(stream, ", ");
        WriteExprToTextStream(name.get(), stream, 0);
        WriteClosingText(stream, info, "]");
    }
}

// Restores the width of a stream's lines.
class UnlimitedLines
{
public:
    UnlimitedLines(TextStream* stream, bool isUnlimited)
        : stream(stream), width(GetTextStreamLineWidth(stream))
    {
        if (isUnlimited)
            SetTextStreamLineWidth(stream, -1);
    }
    ~UnlimitedLines() { SetTextStreamLineWidth(stream, width); }
    UnlimitedLines(UnlimitedLines const&) = delete;
    UnlimitedLines& operator=(UnlimitedLines const&) = delete;

private:
    TextStream* const stream;
    int const width;
};

}

void Box::writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    // Fragments are parts of a text, whose lines may be as long as they like.
    const bool hasLines = !info.keepsStructure || GetTextStreamLineWidth(stream) >= 0;
    bool isFirst = true;
    for (BoxSlot const& child : writtenChildren()) {
        if (!child)
            continue;
        if (!isFirst)
            WriteMarkToTextStream(stream, ", ");
        isFirst = false;
        child->writeToTextStream(stream, info);
    }
    for (ExprRef const& argument : writtenArguments()) {
        if (!isFirst)
            WriteStringToTextStream(stream, hasLines ? ",\n" : ", ");
        isFirst = false;
        WriteExprToTextStream(argument.get(), stream, info.precedence);
    }
}

void WriteKeptExpression(ExprObject const* expression, TextStream* stream, BoxTextWriting const& info)
{
    if (!info.isLinearSyntax() || info.isArgument) {
        WriteExprToTextStream(expression, stream, 0);
        return;
    }
    const LinearGroup group(stream, info, info.precedence > RawBoxLexicalClass->precedence);
    WriteEscapedCharacter(stream, RawBox);
    WriteExprToTextStream(expression, stream, 0);
}

bool WriteBoxExpressionToTextStream(Box const& box, TextStream* stream, BoxTextWriting const& info)
{
    if (info.isPlainText()) {
        if (box.is(BoxFlag::Control) && writeControl(box, stream, info))
            return false;
        if (Box const* const text = textOf(box, info))
            return text->writeToTextStream(stream, info);
        writeFragment(box, stream, info);
        return false;
    }
    if (info.isLinearSyntax()) {
        writeInLinearSyntax(box, stream, info);
        return false;
    }
    if (!info.keepsStructure)
        WriteStringToTextStream(stream, "\n");
    ChangeTextStreamIndentLevel(stream, 1);
    writeExpression(box, stream, expressionInfo(info), info);
    ChangeTextStreamIndentLevel(stream, -1);
    return false;
}

void WriteBoxAsLinearSyntax(Box const* box, BoxTextMode mode, TextStream* stream, bool unlimitedWidth)
{
    if (!box)
        return;
    BoxTextWriting info;
    info.mode = mode;
    info.unlimitedWidth = unlimitedWidth;
    char const* form = "StandardForm";
    box = fragmentContent(box, form);
    if (info.isLinearSyntax() || mode == BoxTextMode::ExpressionOrFragment) {
        const UnlimitedLines lines(stream, unlimitedWidth);
        writeWholeFragment(*box, form, stream, info);
    } else {
        box->writeToTextStream(stream, info);
    }
}
