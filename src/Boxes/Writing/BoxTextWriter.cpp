// Boxes as text: expressions, fragments of linear syntax in strings and plain text, and what plain text shows
// in the place of a box.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalInfo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/EvaluationContext.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

// name[child, …, argument, …, option -> value, …]
void writeExpression(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& childInfo,
                     BoxToNoteStreamInfo const& info)
{
    WriteStringToNoteStream(stream, box.type().name);
    WriteMarkToNoteStream(stream, "[");
    box.writeArgumentsToNoteStream(stream, childInfo);
    WriteBoxOptions(box, stream, childInfo);
    WriteClosingText(stream, info, "]");
}

// The record for what stands in the expression: its texts are strings.
BoxToNoteStreamInfo expressionInfo(BoxToNoteStreamInfo info)
{
    info.mode = BoxTextMode::Expression;
    info.precedence = 0;
    info.isArgument = false;
    info.followsOperand = info.followsTimes = false;
    return info;
}

void writeInLinearSyntax(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    const bool isFull = BoxNeedsFullForm(box);
    BoxToNoteStreamInfo inner = isFull ? expressionInfo(info) : info;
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
    const LinearGroup group(stream, info, info.precedence > RawBoxLexInfo->precedence);
    WriteEscapedChar(stream, RawBox);
    writeExpression(box, stream, inner, info);
}

// In plain text a box that text cannot show is a fragment.
void writeFragment(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    BoxToNoteStreamInfo inner = expressionInfo(info);
    inner.keepsStructure = true;
    const bool hasParentheses = NeedsRowParentheses(info);
    if (hasParentheses)
        WriteMarkToNoteStream(stream, "(");
    WriteEscapedChar(stream, RawInterpret);
    {
        const LinearGroup group(stream, info, true);
        WriteEscapedChar(stream, RawBox);
        writeExpression(box, stream, inner, info);
    }
    if (hasParentheses)
        WriteMarkToNoteStream(stream, ")");
}

// Input text: what the kernel makes of the box, when it knows. Anything but a held expression is no answer.
bool writeMeaning(Box const& box, sNoteStream* stream)
{
    const ExprRef call =
        MakeFunctionExpr("MakeExpression", ReadExprThroughLoopback(box), Symbol::StandardForm);
    EvaluationContext context(box);
    const ExprRef meaning = EvaluateFullFormForOption(context, call.get());
    if (!meaning || !meaning->isCallOf("HoldComplete", 1))
        return false;
    meaning->part(1)->writeText(stream);
    return true;
}

// A control shows its content where it has any.
bool writeControl(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    if (info.mode == BoxTextMode::InputText)
        return writeMeaning(box, stream);
    Box const* const content = box.is(BoxFlag::ControlWithoutText) ? nullptr : box.child(0);
    if (info.mode != BoxTextMode::PlainText || !content)
        return false;
    content->writeToNoteStream(stream, info);
    return true;
}

// What stands for a box that only adds to its content. What a template shows is no input.
Box const* textOf(Box const& box, BoxToNoteStreamInfo const& info)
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

void writeWholeFragment(Box const& box, char const* form, sNoteStream* stream, BoxToNoteStreamInfo info)
{
    if (info.mode != BoxTextMode::GroupedLinearSyntax)
        WriteEscapedChar(stream, RawInterpret);
    const LinearGroup group(stream, info, true);
    const bool hasForm = form != "StandardForm"sv;
    const ExprRef name = FormNameExpression(form);
    const bool isExpression =
        (info.isExpression() && BoxNeedsFullForm(box)) || (hasForm && !name->isSymbol());
    info.mode = BoxTextMode::LinearSyntax;
    if (isExpression) {
        info = expressionInfo(info);
        info.keepsStructure = true;
        WriteEscapedChar(stream, RawBox);
        if (hasForm)
            WriteMarkToNoteStream(stream, "FormBox[");
    } else if (hasForm) {
        WriteStringToNoteStream(stream, form);
        WriteEscapedChar(stream, RawForm);
        info.precedence = std::int16_t(BoxTypePrecedence(BoxTypeNumber::FormBox));
    }
    box.writeToNoteStream(stream, info);
    if (isExpression && hasForm) {
        WriteMarkToNoteStream(stream, ", ");
        FullFormToNoteStream(name.get(), stream, 0);
        WriteClosingText(stream, info, "]");
    }
}

// Restores the width of a stream's lines.
class UnlimitedLines
{
public:
    UnlimitedLines(sNoteStream* stream, bool isUnlimited)
        : stream(stream), width(GetNoteStreamLineWidth(stream))
    {
        if (isUnlimited)
            SetNoteStreamLineWidth(stream, -1);
    }
    ~UnlimitedLines() { SetNoteStreamLineWidth(stream, width); }
    UnlimitedLines(UnlimitedLines const&) = delete;
    UnlimitedLines& operator=(UnlimitedLines const&) = delete;

private:
    sNoteStream* const stream;
    int const width;
};

}

void Box::writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    // Fragments are parts of a text, whose lines may be as long as they like.
    const bool hasLines = !info.keepsStructure || GetNoteStreamLineWidth(stream) >= 0;
    bool isFirst = true;
    for (BoxSlot const& child : writtenChildren()) {
        if (!child)
            continue;
        if (!isFirst)
            WriteMarkToNoteStream(stream, ", ");
        isFirst = false;
        child->writeToNoteStream(stream, info);
    }
    for (ExprRef const& argument : writtenArguments()) {
        if (!isFirst)
            WriteStringToNoteStream(stream, hasLines ? ",\n" : ", ");
        isFirst = false;
        FullFormToNoteStream(argument.get(), stream, info.precedence);
    }
}

void WriteKeptExpression(ExprObject const* expression, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    if (!info.isLinearSyntax() || info.isArgument) {
        FullFormToNoteStream(expression, stream, 0);
        return;
    }
    const LinearGroup group(stream, info, info.precedence > RawBoxLexInfo->precedence);
    WriteEscapedChar(stream, RawBox);
    FullFormToNoteStream(expression, stream, 0);
}

bool WriteBoxExpressionToNoteStream(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    if (info.isPlainText()) {
        if (box.is(BoxFlag::Control) && writeControl(box, stream, info))
            return false;
        if (Box const* const text = textOf(box, info))
            return text->writeToNoteStream(stream, info);
        writeFragment(box, stream, info);
        return false;
    }
    if (info.isLinearSyntax()) {
        writeInLinearSyntax(box, stream, info);
        return false;
    }
    if (!info.keepsStructure)
        WriteStringToNoteStream(stream, "\n");
    AdvanceNoteStreamPosition(stream, 1);
    writeExpression(box, stream, expressionInfo(info), info);
    AdvanceNoteStreamPosition(stream, -1);
    return false;
}

void WriteBoxAsLinearSyntax(Box const* box, BoxTextMode mode, sNoteStream* stream, bool unlimitedWidth)
{
    if (!box)
        return;
    BoxToNoteStreamInfo info;
    info.mode = mode;
    info.unlimitedWidth = unlimitedWidth;
    char const* form = "StandardForm";
    box = fragmentContent(box, form);
    if (info.isLinearSyntax() || mode == BoxTextMode::ExpressionOrFragment) {
        const UnlimitedLines lines(stream, unlimitedWidth);
        writeWholeFragment(*box, form, stream, info);
    } else {
        box->writeToNoteStream(stream, info);
    }
}
