#include "Boxes/Reading/BoxDataReader.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Reading/ContentLines.h"
#include "Boxes/Reading/LegacyBoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Syntax/Parse.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Synaptor/Handles.h"

#include <vector>

namespace {

void tokenizeEdges(Box& row, CellStyle* style)
{
    const std::span<BoxSlot> children = row.children();
    TokenizeOpaqueToken(children.front(), style);
    if (children.size() > 1)
        TokenizeOpaqueToken(children[1], style);
    if (children.size() > 2)
        TokenizeOpaqueToken(children.back(), style);
    row.recomputeMarks();
}

// Lines become one row with newlines between them. Content that brings its own newlines gets no others.
class LineJoiner
{
public:
    void add(BoxSlot line);
    BoxDataContent finish() { return {CreateBox(BoxTypeNumber::RowBox, row), form.name()}; }

private:
    std::vector<BoxSlot> row;
    ContentForm form;
    bool hasOwnNewlines = false;
};

void LineJoiner::add(BoxSlot line)
{
    const bool isNewline = line->characterCount == 1 && line->getLexicalClass() == NewlineLexicalClass;
    if (isNewline) {
        SetLexicalClass(line, InvisibleStatementLexicalClass);
        hasOwnNewlines = true;
    } else {
        form.unwrap(line);
        if (line->is(BoxTypeNumber::RowBox))
            tokenizeEdges(*line, form.style());
        if (StripWrapperBoxes(line.get())->is(BoxTypeNumber::BasicBox) && line->getLexicalClass()->implicit)
            return;
        if (!row.empty() && !hasOwnNewlines)
            row.push_back(MakeLineSeparator());
    }
    if (IsSpacingLine(line.get()))
        line->set(BoxMark::NeedsReparse);
    row.push_back(std::move(line));
}

BoxDataContent readLines(SYLink* link, int count)
{
    if (count == 0)
        return {MakeEmptyOperand()};
    LineJoiner lines;
    for (int i = 0; i < count; ++i) {
        BoxSlot line = ReadBoxFromLink(link);
        if (!line)
            return {};
        lines.add(std::move(line));
    }
    return lines.finish();
}

BoxSlot readBoxData(BoxArguments& arguments, double version)
{
    arguments.require(1);
    BoxDataContent content = ReadBoxDataContentFromLink(arguments.link(), version);
    arguments.skip(1);
    arguments.checkLink();
    ExprRef form;
    if (arguments.count() > 0 && !arguments.isAtRule())
        form = arguments.readExpr();
    BoxSlot children[] = {std::move(content.box)};
    BoxSlot box = CreateBox(BoxTypeNumber::BoxDataBox, children, arguments.readOptions());
    char const* const name = form ? form->text() : content.form;
    if (name || form)
        static_cast<BoxDataBox&>(*box).setFormatType(name ? name : "StandardForm");
    return box;
}

}

double BoxFormatVersion()
{
    return GetFrontEndVersionNumber();
}

BoxSlot ReadBoxDataFromLink(SYLink* link, double version)
{
    const SYScopedMark start(link);
    SYLentText head;
    int count = 0;
    if (!SYGetFunction(link, head.receive(link), &count))
        return ReadErrorBoxFromLink(link, start,
                                    MakeConsoleMessage(TextResource::MELinkError, SYErrorMessage(link)));
    BoxType const& type = BoxTypeOf(BoxTypeNumber::BoxDataBox);
    if (!(head == type.name))
        return ReadErrorBoxFromLink(link, start, MakeConsoleMessage(TextResource::MENotBoxData));
    const BoxReading reading;
    BoxArguments arguments(link, start, type, count, reading);
    try {
        return readBoxData(arguments, version);
    } catch (ParseError const& error) {
        return ReadErrorBoxFromLink(link, start, error.message);
    }
}

BoxDataContent ReadBoxDataContentFromLink(SYLink* link, double version)
{
    // Older lines were divided in another way.
    if (version >= 2 && version < 5.9999)
        return ReadLegacyBoxDataFromLink(link);
    int count = 0;
    if (SYTestHead(link, "List", &count))
        return readLines(link, count);
    BoxSlot box = ReadBoxFromLink(link, {.context = BoxContext::Any});
    if (box)
        TokenizeOpaqueToken(box, nullptr);
    return {std::move(box)};
}

bool IsSpacingLine(Box const* box)
{
    if (!box)
        return true;
    if (!box->is(BoxTypeNumber::RowBox))
        return BoxIsLexicalOperand(box);
    const std::span<BoxSlot const> children = box->children();
    return children.size() < 2 || BoxIsLexicalOperand(children.front().get()) ||
           BoxIsLexicalOperand(children.back().get()) || IsOpaqueToken(*children.front()) ||
           IsOpaqueToken(*children[1]) || IsOpaqueToken(*children.back());
}
