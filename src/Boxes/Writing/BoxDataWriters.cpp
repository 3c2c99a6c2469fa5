// A cell's content as statements, one for each line that the kernel evaluates by itself.
#include "Boxes/BoxDataBox.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Boxes/Writing/Statements.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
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

void putBoxes(Statement const& statement, SYLink* link, BoxToSynaptorInfo const& info)
{
    if (statement.boxes.size() > 1) {
        SYPutFunction(link, "RowBox", 1);
        SYPutFunction(link, "List", int(statement.boxes.size()));
    }
    for (Box const* const box : statement.boxes)
        box->writeToSynaptor(link, info);
}

void putWithin(std::span<Box const* const> wrappers, Statement const& statement, SYLink* link,
               BoxToSynaptorInfo const& info)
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

void writeBoxes(Statement const& statement, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    if (statement.boxes.size() == 1) {
        Box const& box = *statement.boxes.front();
        if (info.mode == BoxTextMode::ExpressionOrFragment && !BoxNeedsFullForm(box))
            WriteBoxAsLinearSyntax(&box, BoxTextMode::GroupedLinearSyntax, stream);
        else
            box.writeToNoteStream(stream, info);
        return;
    }
    WriteStringToNoteStream(stream, "\nRowBox[{");
    AdvanceNoteStreamPosition(stream, 1);
    for (Box const* const box : statement.boxes) {
        if (box != statement.boxes.front())
            WriteMarkToNoteStream(stream, ", ");
        box->writeToNoteStream(stream, info);
    }
    AdvanceNoteStreamPosition(stream, -1);
    WriteMarkToNoteStream(stream, "}]");
}

}

void BoxDataBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    const Statements statements = info.isInput ? InputStatements(*this) : StoredStatements(*this);
    const int options = info.isInput ? 0 : CountOptionsToWrite(*this);
    putStatements(*this, statements.all, options, link,
                  [&](Statement const& statement) { putWithin(statements.wrappers, statement, link, info); });
    if (options > 0)
        PutBoxOptions(*this, link);
}

// The line-wrap box knows the lines.
void BoxDataBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int, int, BoxToSynaptorInfo const& info) const
{
    std::vector<Statement> statements = StoredStatements(*this).all;
    std::erase_if(statements, &Statement::isLineBreak);
    putStatements(*this, statements, 0, link, [&](Statement const& statement) {
        child()->writeMarkedUpFragmentToSynaptor(link, statement.start, statement.end, info);
    });
}

bool BoxDataBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const std::vector<Statement> statements = StoredStatements(*this).all;
    WriteMarkToNoteStream(stream, "BoxData[");
    if (statements.empty())
        WriteStringToNoteStream(stream, "\"\"");
    if (statements.size() > 1)
        WriteMarkToNoteStream(stream, "{");
    AdvanceNoteStreamPosition(stream, 1);
    for (Statement const& statement : statements) {
        if (&statement != &statements.front())
            WriteMarkToNoteStream(stream, ", ");
        const bool isWrapped = hasForm(*this) && !statement.isLineBreak;
        if (isWrapped)
            WriteStringToNoteStream(stream, "\nFormBox[");
        writeBoxes(statement, stream, info);
        if (isWrapped) {
            WriteMarkToNoteStream(stream, ", ");
            FullFormToNoteStream(FormNameExpression(formatType()).get(), stream, 0);
            WriteMarkToNoteStream(stream, "]");
        }
    }
    AdvanceNoteStreamPosition(stream, -1);
    if (statements.size() > 1)
        WriteMarkToNoteStream(stream, "}");
    WriteBoxOptions(*this, stream, info);
    WriteMarkToNoteStream(stream, "]");
    return false;
}
