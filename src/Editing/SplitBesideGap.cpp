// Taking apart the boxes beside a gap in a line, so that the scanner sees the tokens there.
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/PassThroughStack.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/Parse.h"
#include "Foundation/Assertions.h"
#include "Layout/Formulas/ScriptsBox.h"

#include <algorithm>

namespace {

bool isQuoted(RowBox const& text)
{
    const int count = text.childCount();
    return count > 1 && text.child(0)->getLexicalClass() == DoubleQuoteLexicalClass &&
           text.child(count - 1)->getLexicalClass() == DoubleQuoteLexicalClass;
}

bool isClosedString(RowBox const& text)
{
    if (!isQuoted(text) || text.child(0)->characters().substr(0, 1) !=
                               text.child(text.childCount() - 1)->characters().substr(0, 1))
        return false;
    return std::ranges::none_of(text.children(), [](BoxSlot const& child) {
        return child->getLexicalClass() == AliasDelimiterLexicalClass;
    });
}

// What is written in them would be taken for text of the string, and their quotes for its end.
bool holdsFormulas(RowBox const& text)
{
    return !std::ranges::all_of(text.children(), [](BoxSlot const& child) { return IsStringText(*child); });
}

bool isSpreadable(Box const& box)
{
    return box.is(BoxTypeNumber::StyleBox) || box.is(BoxTypeNumber::AdjustmentBox);
}

// An edit never takes an item apart.
Box* itemIn(Box* box)
{
    while (box->is(BoxFlag::PassThrough) && !box->is(BoxTypeNumber::ItemBox) && box->child(0))
        box = box->child(0);
    return box->is(BoxTypeNumber::ItemBox) ? box : nullptr;
}

// Both pieces get the wrappers of the box.
ScriptsBoxPieces splitScripts(BoxSlot box)
{
    if (!box->is(BoxFlag::PassThrough))
        return ScriptsBoxSplit(std::move(box));
    PassThroughStack wrappers;
    wrappers.setFromBox(box.get());
    while (box->is(BoxFlag::PassThrough))
        box = TakeOnlyChild(std::move(box));
    ScriptsBoxPieces pieces = ScriptsBoxSplit(std::move(box));
    for (BoxSlot* const piece : {&pieces.base, &pieces.scripts})
        if (*piece)
            wrappers.rewrap(*piece);
    return pieces;
}

// Both sides of the gap are treated alike; `kept` is how many characters of a box stay on the line, those
// that are farther from the gap.
class EdgeSplit
{
public:
    EdgeSplit(SplitLine& line, bool isLeft, SplitOptions const& info, TextSplit texts)
        : line(line), isLeft(isLeft), info(info), texts(texts)
    {}

    void split(BoxSlot box, int kept, BoxSlot& replacement)
    {
        bool isAtGap = !box;
        isDeletion = !isAtGap && !replacement;
        if (isAtGap)
            box = pop();
        while (box) {
            const int length = box->characterCount;
            if (isAtGap)
                kept = length;
            if (kept <= 0)
                break;
            if (kept == length && IsTransparentToken(*box)) {
                pushBeyondGap(std::move(box));
                ++passed;
                box = pop();
                isAtGap = true;
                continue;
            }
            isAtGap = false;
            if (!open(box, kept)) {
                keep(std::move(box), kept, replacement);
                break;
            }
        }
        for (; passed > 0; --passed)
            if (isLeft)
                line.moveToLeft();
            else
                line.moveToRight();
    }

private:
    BoxSlot pop() { return isLeft ? line.popLeft() : line.popRight(); }
    void push(BoxSlot box)
    {
        if (isLeft)
            line.pushLeft(std::move(box));
        else
            line.pushRight(std::move(box));
    }
    void pushBeyondGap(BoxSlot box)
    {
        if (isLeft)
            line.pushRight(std::move(box));
        else
            line.pushLeft(std::move(box));
    }

    // Goes on with the part that holds the end; false when the box is to be kept or cut as it is.
    bool open(BoxSlot& box, int& kept)
    {
        if (Box* const item = itemIn(box.get())) {
            cutContent(*item, kept);
            kept = box->characterCount;
            return false;
        }
        if (kept < box->characterCount)
            openNumber(box);
        if (StripPassThroughBoxes(box.get())->is(BoxFlag::Scripts))
            return openScripts(box, kept);
        if (isSpreadable(*box)) {
            Box const* const content = StripPassThroughBoxes(box.get());
            if (!content->is(BoxFlag::Row) || staysInWrapper(static_cast<RowBox const&>(*content), kept))
                return false;
            SpreadWrapper(box);
        }
        if (box->is(BoxTypeNumber::LineWrapBox)) {
            box = TakeOnlyChild(std::move(box));
            return true;
        }
        return box->is(BoxFlag::Row) && openRow(box, kept);
    }

    // What is not kept goes.
    void cutContent(Box& item, int kept) const
    {
        const int length = item.characterCount;
        if (kept == length)
            return;
        SplitLine content;
        BoxSlot& slot = item.children()[0];
        if (isLeft)
            SplitBoxLeft(std::move(slot), kept, content, nullptr, SplitOptions());
        else
            SplitBoxRight(std::move(slot), length - kept, content, nullptr, TextSplit::Always,
                          SplitOptions());
        OpenAllRows(content);
        ParseSettings settings(item.resolvedStyle);
        settings.linearSyntax = LinearSyntax::Inert;
        slot = Parse(content, settings);
        BoxChildrenChanged(&item);
    }

    // Of a number that is cut what it shows is left.
    static void openNumber(BoxSlot& box)
    {
        Box* const number = StripPassThroughBoxes(box.get());
        if (!number->is(BoxTypeNumber::NumberBox))
            return;
        BoxSlot shown = std::move(number->children()[0]);
        ReplaceInTree(box, *number, std::move(shown));
    }

    bool staysInWrapper(RowBox const& row, int kept) const
    {
        if (!row.is(BoxTypeNumber::TextBox) || kept < row.characterCount)
            return false;
        return row.childCount() == 0 || (isQuoted(row) && (isLeft || texts != TextSplit::Always));
    }

    bool staysWhole(RowBox const& row) const
    {
        switch (row.rowKind()) {
        case RowKind::OneToken:
        case RowKind::Comment:
            return true;
        case RowKind::Text:
            return isLeft ? isClosedString(row)
                          : texts == TextSplit::Never ||
                                (texts == TextSplit::Unquoted && isClosedString(row) && holdsFormulas(row));
        default:
            return false;
        }
    }

    bool openRow(BoxSlot& box, int& kept)
    {
        auto& row = static_cast<RowBox&>(*box);
        const std::span<BoxSlot> children = row.children();
        if (children.empty() || (kept == row.characterCount && staysWhole(row)))
            return false;
        // The child at the end of what is kept, and how much of it.
        int rest = kept;
        std::size_t index = isLeft ? 0 : children.size() - 1;
        const std::size_t last = isLeft ? children.size() - 1 : 0;
        const auto inward = [&](std::size_t i) { return isLeft ? i + 1 : i - 1; };
        while (index != last && rest >= children[index]->characterCount + int(!isLeft)) {
            rest -= children[index]->characterCount;
            index = inward(index);
        }
        if (isLeft)
            line.pushLeft(children.first(index));
        else
            line.pushRight(children.subspan(index + 1));
        BoxSlot child = std::move(children[index]);
        child->parent = nullptr;
        box = std::move(child);
        kept = std::min(rest, box->characterCount);
        return true;
    }

    // The base is taken apart further, the scripts are not.
    bool openScripts(BoxSlot& box, int& kept)
    {
        Box const& scripts = *StripPassThroughBoxes(box.get());
        const bool staysWhole = isLeft ? kept == box->characterCount
                                       : scripts.getLexicalClass() == ScriptBaseLexicalClass ||
                                             (kept == box->characterCount && ScriptsBoxHasEmptyBase(scripts));
        if (staysWhole || !scripts.is(BoxFlag::SubSuperscript))
            return false;
        const int length = box->characterCount;
        ScriptsBoxPieces pieces = splitScripts(std::move(box));
        if (!isLeft) {
            kept -= length - (pieces.base ? pieces.base->characterCount : 0);
            if (isDeletion && kept <= 0)
                ScriptsBoxKeepEmptyBase(*pieces.scripts);
            line.pushRight(std::move(pieces.scripts));
        }
        box = std::move(pieces.base);
        if (!box)
            return true;
        kept = std::clamp(kept, 0, box->characterCount);
        return true;
    }

    void keep(BoxSlot box, int kept, BoxSlot& replacement)
    {
        const int length = box->characterCount;
        // Rows that are not open by now stand in wrappers that keep their content together.
        const bool isCut = kept < length && StripPassThroughBoxes(box.get())->is(BoxFlag::Leaf);
        if (!isCut) {
            push(std::move(box));
            return;
        }
        const std::u16string_view text = box->characters();
        if (!CheckThat(int(text.size()) == length)) {
            push(std::move(box));
            return;
        }
        BoxSlot piece = BasicBox::create(isLeft ? text.substr(0, std::size_t(kept))
                                                : text.substr(std::size_t(length - kept)),
                                         DefaultLexicalClass);
        if (isSpreadable(*box)) {
            piece = RewrapInStyleBox(std::move(piece), box.get());
            // With OnlyCutWrappers it has brought the wrapper of its own part along.
            if (replacement && info.keepBare == 0)
                replacement = RewrapInStyleBox(std::move(replacement), box.get());
        }
        push(std::move(piece));
    }

    SplitLine& line;
    bool const isLeft;
    SplitOptions const& info;
    TextSplit const texts;
    bool isDeletion = false;
    int passed = 0; // transparent tokens, which stand beyond the gap meanwhile
};

}

bool IsTransparentToken(Box const& box)
{
    Box const* const content = StripPassThroughBoxes(&box);
    if (!content->is(BoxTypeNumber::BasicBox) && !content->is(BoxTypeNumber::RowBox))
        return false;
    LexicalClass const* const info = LexicalClassOf(box);
    return info->type() == WhitespaceToken || info->implicit || IsInvisibleProduct(info) ||
           info == InvisibleStatementLexicalClass;
}

int SkipTransparentBefore(Box const& root, int place)
{
    Box const* before = BoxBeforePosition(root, place);
    for (; before && IsTransparentToken(*before); before = BoxBeforePosition(root, place))
        place -= before->characterCount;
    return place;
}

BoxSlot SplitBoxLeft(BoxSlot box, int character, SplitLine& line, BoxSlot replacement,
                     SplitOptions const& info)
{
    EdgeSplit(line, true, info, TextSplit::Always).split(std::move(box), character, replacement);
    return replacement;
}

BoxSlot SplitBoxRight(BoxSlot box, int character, SplitLine& line, BoxSlot replacement, TextSplit texts,
                      SplitOptions const& info)
{
    const int kept = box ? box->characterCount - character : 0;
    EdgeSplit(line, false, info, texts).split(std::move(box), kept, replacement);
    return replacement;
}
