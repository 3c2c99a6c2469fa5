// A cell's content as statements, one for each line that the kernel evaluates by itself.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalInfo.h"
#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Assertions.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

using namespace std::string_view_literals;
using Statements = std::vector<Box const*>;

bool isNewline(Box const& box)
{
    LexicalInfo const* const lexInfo = box.getLexInfo();
    return lexInfo == NewlineLexInfo || lexInfo == InvisibleStatementLexInfo;
}

// Through styles, adjustments and items.
Box const* withoutSpreadableWrappers(Box const* box)
{
    while (box->is(BoxFlag::Spreadable) && box->child(0))
        box = box->child(0);
    return box;
}

// What is stored: every line, and the newlines between them.
Statements storedStatements(Box const* content)
{
    if (!content)
        return {};
    if (content->is(BoxTypeNumber::RowBox)) {
        Statements all;
        for (BoxSlot const& child : content->children())
            if (child)
                all.push_back(child.get());
        if (std::ranges::any_of(all, [](Box const* each) { return isNewline(*each); }))
            return all;
        return {content};
    }
    Box const* const inner = StripAdminBoxes(withoutSpreadableWrappers(content));
    if (inner->is(BoxTypeNumber::BasicBox) && inner->nChars == 1 && inner->getLexInfo()->implicit)
        return {};
    return {content};
}

// What is evaluated: the lines without newlines, comments and space.
Statements inputStatements(Box const* content)
{
    if (!content)
        return {};
    content = withoutSpreadableWrappers(content);
    if (BoxIsLexicalOperand(content))
        return {};
    if (!content->is(BoxTypeNumber::RowBox))
        return {content};
    Statements lines;
    bool hasNewline = false;
    for (BoxSlot const& child : content->children()) {
        if (!child)
            continue;
        const bool isBreak = isNewline(*child);
        hasNewline = hasNewline || isBreak;
        if (!isBreak && !BoxIsLexicalOperand(child.get()))
            lines.push_back(child.get());
    }
    if (!hasNewline)
        return {content};
    return lines;
}

Statements statementsOf(BoxDataBox const& box, bool isInput)
{
    return isInput ? inputStatements(box.content()) : storedStatements(box.content());
}

void putStatement(Box const& statement, char const* form, SYLink* link, BoxToSynaptorInfo const& info)
{
    const bool isWrapped = form != "StandardForm"sv && !isNewline(statement);
    if (isWrapped)
        SYPutFunction(link, "FormBox", 2);
    statement.writeToSynaptor(link, info);
    if (isWrapped)
        SYPutSymbol(link, form);
}

}

int BoxDataCountStatements(BoxDataBox const& box, bool isInput)
{
    return int(std::ranges::count_if(statementsOf(box, isInput), [](Box const* each) {
        return !isNewline(*each) && each->getLexInfo()->type() != eWhitespace;
    }));
}

void BoxDataBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    const Statements statements = statementsOf(*this, info.isInput);
    const int options = info.isInput ? 0 : CountOptionsToWrite(*this);
    SYPutFunction(link, type().name, 1 + options);
    if (statements.empty())
        SYPutString(link, "");
    else if (statements.size() > 1)
        SYPutFunction(link, "List", int(statements.size()));
    for (Box const* const statement : statements)
        putStatement(*statement, formatType(), link, info);
    if (options > 0)
        PutBoxOptions(*this, link);
}

void BoxDataBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int, int, BoxToSynaptorInfo const& info) const
{
    const Statements statements = storedStatements(content());
    SYPutFunction(link, type().name, 1);
    if (statements.size() != 1)
        SYPutFunction(link, "List", int(statements.size()));
    for (Box const* const statement : statements) {
        const bool isWrapped = formatType() != "StandardForm"sv && !isNewline(*statement);
        if (isWrapped)
            SYPutFunction(link, "FormBox", 2);
        statement->writeMarkedUpFragmentToSynaptor(link, 0, statement->nChars, info);
        if (isWrapped)
            SYPutSymbol(link, formatType());
    }
}

bool BoxDataBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const Statements statements = storedStatements(content());
    WriteStringToNoteStream(stream, "BoxData[");
    if (statements.empty())
        WriteStringToNoteStream(stream, "\"\"");
    if (statements.size() > 1)
        WriteStringToNoteStream(stream, "{");
    AdvanceNoteStreamPosition(stream, 1);
    for (Box const* const statement : statements) {
        if (statement != statements.front())
            WriteStringToNoteStream(stream, ", ");
        const bool isWrapped = formatType() != "StandardForm"sv && !isNewline(*statement);
        if (isWrapped)
            WriteStringToNoteStream(stream, "\nFormBox[");
        statement->writeToNoteStream(stream, info);
        if (isWrapped) {
            WriteStringToNoteStream(stream, ", ");
            WriteStringToNoteStream(stream, formatType());
            WriteStringToNoteStream(stream, "]");
        }
    }
    AdvanceNoteStreamPosition(stream, -1);
    if (statements.size() > 1)
        WriteStringToNoteStream(stream, "}");
    WriteBoxOptions(*this, stream, info);
    WriteStringToNoteStream(stream, "]");
    return false;
}

void PutLineBreakInfoToSynaptor(Box const& box, LineBreakAmount amount, BoxContext context, SYLink* link)
{
    if (!FEAssert(box.is(BoxTypeNumber::BoxDataBox)) || !FEAssert(context == BoxContext::Typeset)) {
        SYPutSymbol(link, "$Failed");
        return;
    }
    if (amount == LineBreakAmount::Content) {
        box.writeMarkedUpFragmentToSynaptor(link, 0, box.nChars, {});
        return;
    }
    NoteFontMetrics const& metrics = GetNoteFontMetrics(box.cstyle ? box.cstyle->font : GetDefaultNoteFont());
    const double ems = metrics.emWidth, exes = metrics.xHeight;
    SYPutFunction(link, "List", 2);
    SYPutRealPair(link, 0, box.width / ems);
    SYPutRealPair(link, -box.descent / exes, box.ascent / exes);
}
