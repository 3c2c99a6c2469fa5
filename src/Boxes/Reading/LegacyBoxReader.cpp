#include "Boxes/Reading/LegacyBoxReader.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Reading/ContentLines.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Syntax/Parse.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

using Boxes = std::vector<BoxSlot>;

bool isLineBreak(LexicalClass const* lexicalClass)
{
    return lexicalClass == NewlineLexicalClass || lexicalClass == InvisibleNewlineLexicalClass ||
           lexicalClass == InvisibleStatementLexicalClass;
}

bool isSpacing(BoxSlot const& box)
{
    return BoxIsLexicalOperand(box.get());
}

Boxes takeAll(BoxSlot row)
{
    const std::span<BoxSlot> children = row->children();
    return {std::make_move_iterator(children.begin()), std::make_move_iterator(children.end())};
}

// Takes the boxes from the first to before the last place.
Boxes takeRange(Boxes& boxes, std::size_t first, std::size_t last)
{
    const auto begin = boxes.begin() + std::ptrdiff_t(first), end = boxes.begin() + std::ptrdiff_t(last);
    Boxes taken(std::make_move_iterator(begin), std::make_move_iterator(end));
    boxes.erase(begin, end);
    return taken;
}

// A statement that ends in ";" with what stands on the lines behind it.
bool isStatementBeforeBreak(Box const& box)
{
    if (!box.is(BoxTypeNumber::RowBox) || box.childCount() < 2)
        return false;
    Box const* const statement = StripWrapperBoxes(box.child(0));
    Box const* const last =
        statement->is(BoxTypeNumber::RowBox) ? statement->child(statement->childCount() - 1) : nullptr;
    if (!last || last->characters() != u";")
        return false;
    const auto isBlank = [](LexicalClass const* lexicalClass) {
        return lexicalClass->type() == WhitespaceToken && lexicalClass != NewlineLexicalClass;
    };
    int i = 1;
    while (i < box.childCount() && isBlank(box.child(i)->getLexicalClass()))
        ++i;
    if (i == box.childCount() || !isLineBreak(box.child(i)->getLexicalClass()))
        return false;
    for (++i; i < box.childCount(); ++i) {
        LexicalClass const* const lexicalClass = box.child(i)->getLexicalClass();
        if (lexicalClass->type() != WhitespaceToken && !isLineBreak(lexicalClass))
            return lexicalClass->type() >= OperandToken;
    }
    return true;
}

class LegacyLines
{
public:
    void add(BoxSlot line, bool isFirst, bool isLast);
    BoxDataContent finish();

private:
    void retagTrailingSeparator();
    void addRow(Boxes row, bool isFirst, bool isLast);
    void addConverting(Boxes boxes);

    Boxes lines;
    Boxes spaceBefore, spaceBehind; // of the first and the last line; it stands outside the row of lines
    ContentForm form;
    bool insertsNewlines = true;
};

void LegacyLines::add(BoxSlot line, bool isFirst, bool isLast)
{
    TokenizeOpaqueToken(line, form.style());
    const bool isNewline = line->characterCount == 1 && line->getLexicalClass() == NewlineLexicalClass;
    if (!isFirst) {
        if (StripWrapperBoxes(line.get())->is(BoxTypeNumber::BasicBox) && line->getLexicalClass()->implicit)
            return;
        if (isNewline) {
            retagTrailingSeparator();
            SetLexicalClass(line, InvisibleStatementLexicalClass);
            insertsNewlines = false;
        } else if (insertsNewlines) {
            retagTrailingSeparator();
            lines.push_back(MakeLineSeparator());
        }
    }
    if (!isNewline)
        form.unwrap(line);
    if (line->is(BoxTypeNumber::RowBox))
        addRow(takeAll(std::move(line)), isFirst, isLast);
    else
        lines.push_back(std::move(line));
}

// Only one break divides two statements; those before it are space.
void LegacyLines::retagTrailingSeparator()
{
    auto last = lines.rbegin();
    while (last != lines.rend() && std::next(last) != lines.rend() &&
           (*last)->getLexicalClass()->type() == WhitespaceToken)
        ++last;
    if (last != lines.rend() && (*last)->getLexicalClass() == InvisibleStatementLexicalClass)
        SetLexicalClass(*last, NewlineLexicalClass);
}

void LegacyLines::addRow(Boxes row, bool isFirst, bool isLast)
{
    for (BoxSlot& child : row)
        TokenizeOpaqueToken(child, form.style());
    const auto isSignificant = [](BoxSlot const& box) { return !isSpacing(box); };
    const std::size_t leading = std::size_t(std::ranges::find_if(row, isSignificant) - row.begin());
    if (isFirst && leading > 0) {
        spaceBefore = takeRange(row, 0, std::min(leading, row.size() - 1));
    } else if (isLast && row.size() > 1 && isSpacing(row.back())) {
        const auto behind = std::ranges::find_if(row.rbegin(), row.rend() - 1, isSignificant).base();
        spaceBehind = takeRange(row, std::size_t(behind - row.begin()), row.size());
    }
    if (row.size() == 1 && row[0]->is(BoxTypeNumber::RowBox))
        row = takeAll(std::move(row[0]));

    // Space around what stands on the line belongs to no row of its own.
    const std::size_t first = std::size_t(std::ranges::find_if(row, isSignificant) - row.begin());
    const std::size_t last =
        std::size_t(std::find_if(row.rbegin(), row.rend(), isSignificant).base() - row.begin());
    Boxes behind = takeRange(row, std::max(first, last), row.size());
    Boxes content = takeRange(row, std::min(first, row.size()), row.size());
    std::ranges::move(row, std::back_inserter(lines));
    if (content.size() == 1 && isStatementBeforeBreak(*content[0])) {
        std::ranges::move(takeAll(std::move(content[0])), std::back_inserter(lines));
        addConverting(std::move(behind));
        return;
    }
    if (!content.empty())
        lines.push_back(CreateBox(BoxTypeNumber::RowBox, content));
    std::ranges::move(behind, std::back_inserter(lines));
}

// The break before an operand divides statements.
void LegacyLines::addConverting(Boxes boxes)
{
    std::size_t lineBreak = lines.size();
    bool hasBreak = false;
    for (BoxSlot& box : boxes) {
        LexicalClass const* const lexicalClass = box->getLexicalClass();
        if (isLineBreak(lexicalClass)) {
            lineBreak = lines.size();
            hasBreak = lexicalClass != InvisibleStatementLexicalClass;
        } else if (lexicalClass->type() == OperandToken && hasBreak) {
            SetLexicalClass(lines[lineBreak], InvisibleStatementLexicalClass);
            hasBreak = false;
        }
        lines.push_back(std::move(box));
    }
}

BoxDataContent LegacyLines::finish()
{
    BoxSlot content = CreateBox(BoxTypeNumber::RowBox, lines);
    if (spaceBefore.empty() && spaceBehind.empty())
        return {std::move(content), form.name()};
    spaceBefore.push_back(std::move(content));
    std::ranges::move(spaceBehind, std::back_inserter(spaceBefore));
    return {CreateBox(BoxTypeNumber::RowBox, spaceBefore), form.name()};
}

}

BoxDataContent ReadLegacyBoxDataFromLink(SYLink* link)
{
    int count = 0;
    if (!SYTestHead(link, "List", &count)) {
        BoxSlot box = ReadBoxFromLink(link);
        if (box)
            TokenizeOpaqueToken(box, nullptr);
        return {std::move(box)};
    }
    if (count == 0)
        return {MakeEmptyOperand()};
    LegacyLines lines;
    for (int i = 0; i < count; ++i) {
        BoxSlot line = ReadBoxFromLink(link);
        if (!line)
            return {};
        lines.add(std::move(line), i == 0, i + 1 == count);
    }
    return lines.finish();
}
