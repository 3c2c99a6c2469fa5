// A cell's content as statements, one for each line that the kernel evaluates by itself.
#include "Boxes/BoxDataBox.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Boxes/Writing/Statements.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

bool hasForm(BoxDataBox const& root)
{
    return root.formatType() != "StandardForm"sv;
}

// BoxData[…] around the statements, each in the form of the content.
template <class PutStatement>
void putStatements(BoxDataBox const& root, std::span<Statement const> statements, int options, SYLink* link,
                   PutStatement putStatement)
{
    SYPutFunction(link, root.type().name, 1 + options);
    if (statements.empty())
        SYPutString(link, "");
    else if (statements.size() > 1)
        SYPutFunction(link, "List", int(statements.size()));
    for (Statement const& statement : statements) {
        const bool isWrapped = hasForm(root) && !statement.isLineBreak;
        if (isWrapped)
            SYPutFunction(link, "FormBox", 2);
        putStatement(statement);
        if (isWrapped)
            FormNameExpression(root.formatType())->putToLink(link);
    }
}

void putBoxes(Statement const& statement, SYLink* link, BoxLinkWriting const& info)
{
    if (statement.boxes.size() > 1) {
        SYPutFunction(link, "RowBox", 1);
        SYPutFunction(link, "List", int(statement.boxes.size()));
    }
    for (Box const* const box : statement.boxes)
        box->writeToLink(link, info);
}

void putWithin(std::span<Box const* const> wrappers, Statement const& statement, SYLink* link,
               BoxLinkWriting const& info)
{
    if (wrappers.empty()) {
        putBoxes(statement, link, info);
        return;
    }
    Box const& wrapper = *wrappers.front();
    const std::vector<ExprRef> arguments = wrapper.writtenArguments();
    SYPutFunction(link, wrapper.type().name, 1 + int(arguments.size()) + CountOptionsToWrite(wrapper));
    putWithin(wrappers.subspan(1), statement, link, info);
    for (ExprRef const& argument : arguments)
        argument->putToLink(link);
    PutBoxOptions(wrapper, link);
}

void writeBoxes(Statement const& statement, TextStream* stream, BoxTextWriting const& info)
{
    if (statement.boxes.size() == 1) {
        Box const& box = *statement.boxes.front();
        if (info.mode == BoxTextMode::ExpressionOrFragment && !BoxNeedsFullForm(box))
            WriteBoxAsLinearSyntax(&box, BoxTextMode::GroupedLinearSyntax, stream);
        else
            box.writeToTextStream(stream, info);
        return;
    }
    WriteStringToTextStream(stream, "\nRowBox[{");
    ChangeTextStreamIndentLevel(stream, 1);
    for (Box const* const box : statement.boxes) {
        if (box != statement.boxes.front())
            WriteMarkToTextStream(stream, ", ");
        box->writeToTextStream(stream, info);
    }
    ChangeTextStreamIndentLevel(stream, -1);
    WriteMarkToTextStream(stream, "}]");
}

}

void BoxDataBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const Statements statements = info.isInput ? InputStatements(*this) : StoredStatements(*this);
    const int options = info.isInput ? 0 : CountOptionsToWrite(*this);
    putStatements(*this, statements.all, options, link,
                  [&](Statement const& statement) { putWithin(statements.wrappers, statement, link, info); });
    if (options > 0)
        PutBoxOptions(*this, link);
}

// The line-wrap box knows the lines.
void BoxDataBox::writeFragmentToLink(SYLink* link, int, int, BoxLinkWriting const& info) const
{
    std::vector<Statement> statements = StoredStatements(*this).all;
    std::erase_if(statements, &Statement::isLineBreak);
    putStatements(*this, statements, 0, link, [&](Statement const& statement) {
        child()->writeFragmentToLink(link, statement.start, statement.end, info);
    });
}

bool BoxDataBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    const std::vector<Statement> statements = StoredStatements(*this).all;
    WriteMarkToTextStream(stream, "BoxData[");
    if (statements.empty())
        WriteStringToTextStream(stream, "\"\"");
    if (statements.size() > 1)
        WriteMarkToTextStream(stream, "{");
    ChangeTextStreamIndentLevel(stream, 1);
    for (Statement const& statement : statements) {
        if (&statement != &statements.front())
            WriteMarkToTextStream(stream, ", ");
        const bool isWrapped = hasForm(*this) && !statement.isLineBreak;
        if (isWrapped)
            WriteStringToTextStream(stream, "\nFormBox[");
        writeBoxes(statement, stream, info);
        if (isWrapped) {
            WriteMarkToTextStream(stream, ", ");
            WriteExprToTextStream(FormNameExpression(formatType()).get(), stream, 0);
            WriteMarkToTextStream(stream, "]");
        }
    }
    ChangeTextStreamIndentLevel(stream, -1);
    if (statements.size() > 1)
        WriteMarkToTextStream(stream, "}");
    WriteBoxOptions(*this, stream, info);
    WriteMarkToTextStream(stream, "]");
    return false;
}
