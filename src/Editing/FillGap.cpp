// Putting new content into the gap of a line.
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/Tokenize.h"
#include "Foundation/Assertions.h"
#include "Layout/Formulas/ScriptsBox.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

bool isImplicitToken(Box const& box)
{
    return box.is(BoxTypeNumber::BasicBox) && LexicalClassOf(box)->implicit;
}

RowBox const* plainRowIn(Box const* box)
{
    Box const* const content = box ? StripPassThroughBoxes(box) : nullptr;
    return content && IsParsedRow(*content) ? static_cast<RowBox const*>(content) : nullptr;
}

// How many brackets more are opened than closed in the rows.
int openBrackets(Box const& box)
{
    RowBox const* const row = plainRowIn(&box);
    if (!row) {
        LexicalClass const* const info = LexicalClassOf(box);
        return int(info->opens()) - int(info->type() == ClosingToken);
    }
    int count = 0;
    for (BoxSlot const& child : row->children())
        count += openBrackets(*child);
    return count;
}

// What the scripts behind it belong to, until something is typed in between: an operand, ∂ or ∇. A bar ends
// an operand where another is open, also one that has stood between two meanwhile.
bool endsWithBase(SplitLine const& line)
{
    const auto barAt = [&line](int i) {
        LexicalClass const* const info = LexicalClassOf(*line.leftBox(i));
        return info->type() != MatchfixToken && info->next ? info->next : info;
    };
    if (!line.leftBox())
        return false;
    LexicalClass const* const last = barAt(0);
    int level = 0, bars = 0;
    for (int i = 1; last->type() == MatchfixToken && level >= 0 && line.leftBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(*line.leftBox(i));
        level += int(info->type() == ClosingToken) - int(info->opens());
        bars += int(level == 0 && barAt(i) == last);
    }
    const std::u16string_view sign = line.leftBox()->characters();
    return StandSideBySide(LexicalClassOf(*line.leftBox())->type(), OperandToken) || bars % 2 == 1 ||
           sign == u"\u2202" || sign == u"\u2207";
}

class Splicing
{
public:
    Splicing(SplitLine& line, CellStyle* style, SplicedRegion& region)
        : line(line), style(style), region(region)
    {}

    void openLeftSeam();
    void openRightSeam(bool isFilled);
    void openEmptyBase();
    void openStatements();
    void putIn(BoxSlot content, bool autoReplaces);
    // The parser begins with the token before.
    void widenToLeft();

private:
    void openBeforeExponent();
    void openLastLeft() { SplitBoxLeft(nullptr, 0, line, nullptr, SplitOptions()); }
    void openFirstRight(SplitLine& queue)
    {
        SplitBoxRight(nullptr, 0, queue, nullptr, TextSplit::Unquoted, SplitOptions());
    }
    void rescan(SplitLine& right, bool goesOn, bool autoReplaces, int& length);
    void rescan(bool autoReplaces) { rescan(line, false, autoReplaces, region.length); }
    void pushParts(BoxSlot row);
    void rescanEnd();
    void takeIn(int leftBefore);
    void putInStructure(BoxSlot content, bool autoReplaces);

    SplitLine& line;
    CellStyle* const style;
    SplicedRegion& region;
};

void Splicing::openLeftSeam()
{
    if (line.leftCount() == 0)
        return;
    if (line.leftCount() > 1 && isImplicitToken(*line.leftBox()))
        region.start -= line.popLeft()->characterCount;
    openLastLeft();
    BoxSlot nearest = line.popLeft();
    if (!nearest)
        return;
    RowBox const* const row = plainRowIn(nearest.get());
    const bool standsAlone =
        nearest->is(BoxFlag::StructureUnit) || (row && row->rowKind() == RowKind::Comment);
    if (!standsAlone && line.leftCount() > 0)
        openLastLeft();
    if (LexicalClassOf(*nearest)->type() == InfixToken)
        openBeforeExponent();
    line.pushLeft(std::move(nearest));
}

// The 2.5 of x/2.5e- lies in a row of its own until digits follow.
void Splicing::openBeforeExponent()
{
    Box const* const mark = line.leftBox();
    if (line.leftCount() < 3 || !IsOtherLanguage(style) ||
        (mark->characters() != u"e" && mark->characters() != u"E") || !isImplicitToken(*line.leftBox(1)))
        return;
    BoxSlot letter = line.popLeft(), times = line.popLeft();
    openLastLeft();
    line.pushLeft(std::move(times));
    line.pushLeft(std::move(letter));
}

void Splicing::openRightSeam(bool isFilled)
{
    if (line.rightCount() == 0)
        return;
    openFirstRight(line);
    if (isFilled || endsWithBase(line))
        openEmptyBase();
    std::vector<BoxSlot> passed;
    const auto pass = [&] {
        if (line.rightCount() > 0)
            passed.push_back(line.popRight());
        if (line.rightCount() > 0)
            openFirstRight(line);
    };
    pass();
    if (Box const* const next = line.rightBox(1)) {
        const LexicalType type = LexicalClassOf(*next)->type();
        if (type == InfixToken || type == ScriptBaseToken) {
            passed.push_back(line.popRight());
            pass();
        }
    }
    line.pushRight(passed);
}

// What is put in right before scripts without a base becomes it, and so does an operand that now stands
// there.
void Splicing::openEmptyBase()
{
    int next = 0;
    while (line.rightBox(next) && isImplicitToken(*line.rightBox(next)))
        ++next;
    if (Box* const scripts = line.rightBox(next); scripts && ScriptsBoxHasEmptyBase(*scripts))
        ScriptsBoxOpenEmptyBase(*scripts);
}

// A line break between statements may become one within a statement, and the other way round.
void Splicing::openStatements()
{
    std::vector<int> opened;
    int operand = -1; // the nearest one before
    bool opensNext = false;
    for (int i = 0; Box const* const box = line.rightBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(*box);
        if (info == InvisibleStatementLexicalClass) {
            if (operand >= 0)
                opened.push_back(operand);
            operand = -1;
            opensNext = true;
        } else if (info->type() <= OperandToken) {
            operand = i;
            if (std::exchange(opensNext, false))
                opened.push_back(i);
        }
    }
    if (opened.empty())
        return;
    std::ranges::sort(opened);
    std::vector<BoxSlot> boxes;
    while (int(boxes.size()) <= opened.back())
        boxes.push_back(line.popRight());
    for (std::size_t i = boxes.size(); i-- > 0;) {
        line.pushRight(std::move(boxes[i]));
        if (std::ranges::binary_search(opened, int(i)))
            OpenFirstRow(line);
    }
}

void Splicing::rescan(SplitLine& right, bool goesOn, bool autoReplaces, int& length)
{
    Retokenizing work = {.style = style,
                         .goesOn = goesOn,
                         .autoReplaces = autoReplaces,
                         .leftCount = region.start,
                         .cursor = length,
                         .selected = region.selected};
    Tokenize(line, right, work);
    region.start = work.leftCount;
    length = work.cursor;
    region.selected = work.selected;
}

// Rows in it are opened, and what a parser put in goes.
void Splicing::pushParts(BoxSlot row)
{
    std::vector<BoxSlot> parts;
    AppendOpened(std::move(row), parts, IsParsedRow);
    std::erase_if(parts, [](BoxSlot const& part) { return isImplicitToken(*part); });
    for (BoxSlot const& part : parts)
        region.length += part->characterCount;
    line.pushRight(parts);
}

void Splicing::putIn(BoxSlot content, bool autoReplaces)
{
    const bool isToken = content && content->is(BoxFlag::Leaf) && !content->is(BoxTypeNumber::CellBox) &&
                         !content->is(BoxTypeNumber::ErrorBox);
    if (content && content->is(BoxTypeNumber::RowBox)) {
        pushParts(std::move(content));
        rescan(false);
        rescanEnd();
    } else if (isToken) {
        const bool isImplicit = isImplicitToken(*content);
        const bool isAlone = line.leftCount() == 0 && line.rightCount() == 0;
        region.length += isImplicit ? 0 : content->characterCount;
        line.pushRight(std::move(content));
        if (!isImplicit || !isAlone)
            rescan(autoReplaces);
    } else {
        const bool isTyped = content != nullptr;
        putInStructure(std::move(content), autoReplaces && isTyped);
    }
}

// Where the new content ends another token may begin now, however far that is from the scanner.
void Splicing::rescanEnd()
{
    const int leftBefore = line.leftCount();
    while (line.rightCount() > 0 && line.rightBox()->characterCount <= region.length) {
        const int characters = line.rightBox()->characterCount;
        region.start += characters;
        region.length -= characters;
        line.moveToLeft();
    }
    const bool isSeam = region.length == 0 && line.leftCount() > leftBefore && line.rightCount() > 0;
    if (isSeam) {
        openLastLeft(); // a string without its end
        rescan(false);
    }
    takeIn(leftBefore);
}

// What has come to the left part since belongs to the new content.
void Splicing::takeIn(int leftBefore)
{
    while (line.leftCount() > leftBefore) {
        const int characters = line.leftBox()->characterCount;
        region.start -= characters;
        region.length += characters;
        line.moveToRight();
    }
}

// What is no token is scanned with its own first and last tokens, then with what follows.
void Splicing::putInStructure(BoxSlot content, bool autoReplaces)
{
    SplitLine added;
    if (content) {
        added.pushRight(std::move(content));
        openFirstRight(added);
    }
    // Scripts that are taken off their base stand at an empty one, which counts too.
    int length = 0;
    for (int i = 0; i < added.rightCount(); ++i)
        length += added.rightBox(i)->characterCount;
    rescan(added, true, autoReplaces, length);
    const int leftBefore = line.leftCount();
    while (added.rightCount() > 0)
        line.pushLeft(added.popRight());
    region.start += length;
    if (line.leftCount() > 0)
        openLastLeft();
    rescan(false);

    takeIn(leftBefore);
}

void Splicing::widenToLeft()
{
    do {
        if (line.leftCount() == 0)
            return;
        const int length = line.leftBox()->characterCount;
        region.start -= length;
        region.length += length;
        line.moveToRight();
    } while (line.leftCount() > 0 && IsTransparentToken(*line.leftBox()));
}

}

void FillGap(SplitLine& line, BoxSlot content, CellStyle* style, bool autoReplaces, SplicedRegion& region)
{
    Splicing splicing(line, style, region);
    splicing.openLeftSeam();
    splicing.openRightSeam(content != nullptr);
    splicing.openStatements();
    FlattenOperatorRows(line);
    splicing.putIn(std::move(content), autoReplaces);
    splicing.widenToLeft();
}

void OpenAllRows(SplitLine& line)
{
    while (line.leftCount() > 0)
        line.moveToRight();
    std::vector<BoxSlot> parts;
    while (BoxSlot box = line.popRight()) {
        // A styled row stays whole, unless a bracket in it has its partner outside.
        if (box->is(BoxFlag::Spreadable) && plainRowIn(box.get()) && openBrackets(*box) != 0)
            SpreadWrapper(box);
        if (IsParsedRow(*box))
            line.pushRight(box->children());
        else
            parts.push_back(std::move(box));
    }
    line.pushRight(parts);
}
