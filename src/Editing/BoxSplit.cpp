#include "Editing/BoxSplit.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Syntax/Tokenize.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"

#include <algorithm>

namespace {

bool isRawText(Box const* box)
{
    return box && box->is(BoxTypeNumber::BasicBox) && box->getLexInfo() == DefaultLexInfo;
}

// The new content is styled as what it replaces was, but for wrappers that say they go with their content.
void rewrapLike(BoxSlot& content, Box const& model)
{
    if (!model.is(BoxFlag::Admin))
        return;
    if (model.child(0))
        rewrapLike(content, *model.child(0));
    const bool isStyling = model.is(BoxTypeNumber::StyleBox) || model.is(BoxTypeNumber::AdjustmentBox);
    sCellStyle const* const own = model.ownOptions();
    const bool goesToo = own && CellStyleSetsOption(own, CellStyleCommand::StyleBoxAutoDelete) &&
                         GetCellStyleBool(own, CellStyleCommand::StyleBoxAutoDelete);
    if (isStyling && !goesToo)
        content = RewrapInStyleBox(std::move(content), &model);
}

BoxSlot pieceOf(Box const& box, std::u16string_view text)
{
    BoxSlot piece = TokenizeAndCreate(text, box.cstyle, {.resolvesEscapes = true});
    return box.is(BoxTypeNumber::BasicBox) ? std::move(piece) : RewrapInStyleBox(std::move(piece), &box);
}

// A comment that was cut: what is left of it is no comment.
void reflatten(LineDEQueue& line, int mark)
{
    int passed = 0;
    for (; line.rightCount() > mark; ++passed)
        line.moveToLeft();
    if (BoxSlot row = line.popRight()) {
        const int before = line.leftCount(), length = row->nChars;
        BoxSplitLeft(std::move(row), length, line, nullptr, SplitInfo());
        passed += line.leftCount() - before;
    }
    for (; passed > 0; --passed)
        line.moveToRight();
}

}

BoxSlot BoxSplitLeftAndRightFinalizer(BoxSlot box, int left, int right, LineDEQueue& line,
                                      BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const int length = box ? box->nChars : 0;
    if (!box) {
        // The parts of a row have been dealt with.
    } else if (right == 0) {
        line.pushRight(std::move(box));
    } else if (left == length) {
        line.pushLeft(std::move(box));
    } else if (left == 0 && right == length) {
        if (replacement && info.keepBare == 0)
            rewrapLike(replacement, *box);
    } else {
        if (!FEAssert(StripAdminBoxes(box.get())->is(BoxFlag::AlmostBasic))) {
            line.pushLeft(std::move(box));
            return replacement;
        }
        const std::u16string_view text = box->characters();
        if (left > 0) {
            BoxSlot piece = pieceOf(*box, text.substr(0, std::size_t(left)));
            shift += piece->nChars - left;
            line.pushLeft(std::move(piece));
        }
        if (right < length)
            line.pushRight(pieceOf(*box, text.substr(std::size_t(right))));
        if (replacement && left != right && info.keepBare == 0)
            rewrapLike(replacement, *box);
    }
    if (info.reflattenMark >= 0)
        reflatten(line, info.reflattenMark);
    return replacement;
}

BoxSlot Box::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                  int& shift, SplitInfo const& info)
{
    return BoxSplitLeftAndRightFinalizer(std::move(self), left, right, line, std::move(replacement), shift,
                                         info);
}

namespace {

// One edit from beginning to end.
class Split
{
public:
    Split(CharacterRange& selected, UpdateInfo* update, sCellStyle* style)
        : selected(selected), update(update), style(style), info(update)
    {}

    void replace(BoxSlot& slot, int left, int right, BoxSlot replacement);

private:
    BoxSlot prepare(BoxSlot replacement) const;
    void takeApart(BoxSlot box, int left, int right, BoxSlot& replacement);
    void layOut(BoxSlot& slot, int left, FixCoord width);

    CharacterRange& selected;
    UpdateInfo* const update;
    sCellStyle* const style;
    SplitInfo const info;
    LineDEQueue line;
    int shift = 0;
};

BoxSlot Split::prepare(BoxSlot replacement) const
{
    if (isRawText(replacement.get())) {
        const std::u16string text(replacement->characters());
        replacement = TokenizeAndCreate(text, style, {.resolvesEscapes = true});
    }
    if (replacement && update && style)
        FormatBoxInContext(replacement, style, BoxContext::Any, update);
    return replacement;
}

void Split::takeApart(BoxSlot box, int left, int right, BoxSlot& replacement)
{
    const int length = box->nChars;
    if (left == 0 && right == length) {
        if (replacement && info.keepBare == 0)
            rewrapLike(replacement, *box);
    } else if (right == 0) {
        line.pushRight(std::move(box));
    } else if (left == length) {
        line.pushLeft(std::move(box));
    } else {
        Box& whole = *box;
        replacement = whole.boxSplitLeftAndRight(std::move(box), left, right, line, std::move(replacement),
                                                 shift, info);
    }
}

void Split::replace(BoxSlot& slot, int left, int right, BoxSlot replacement)
{
    if (!FEAssert(left <= slot->nChars && right <= slot->nChars)) {
        left = std::min(left, slot->nChars);
        right = std::min(right, slot->nChars);
    }
    const FixCoord width = slot->formatWidth;
    Box* const parent = slot->parent;
    replacement = prepare(std::move(replacement));
    slot->parent = nullptr;
    takeApart(std::move(slot), left, right, replacement);

    SplicedRegion region = {.start = left + shift};
    SplitEdges(line, std::move(replacement), style, !update || update->autoReplace, region);
    ParseSettings settings(style);
    settings.linearSyntax = LinearSyntax::Inert;
    int cursor = std::max(region.start + region.length, 0);
    slot = Parse(line, settings, &cursor);
    slot->parent = parent;
    selected = {cursor, region.addedBehind};
    if (update)
        update->setChange(std::max(region.start, 0), cursor);
    layOut(slot, left, width);
}

void Split::layOut(BoxSlot& slot, int left, FixCoord width)
{
    if (!style)
        return;
    FormatInfo format(update);
    format.setFormatWidth(width);
    format.handed.code.inSyntaxError = BoxIsSingleOperatorChar(slot.get());
    Selection* const selection = update ? update->selection : nullptr;
    const int offset = update ? update->segmentStart - left : 0;
    if (selection)
        selection->segments.set(offset + selected.start, offset + selected.end());
    slot->format(slot, style, offset, &format);
    if (!update)
        return;
    if (selection)
        selected = selection->nSegments() == 0
                       ? CharacterRange{-1, 0}
                       : CharacterRange{selection->left() - offset, selection->right() - selection->left()};
    if (format.changedStart < format.changedEnd)
        update->addChange(format.changedStart - offset, format.changedEnd - offset);
}

}

void BoxSplit(BoxSlot& slot, int left, int right, BoxSlot replacement, CharacterRange& selected,
              UpdateInfo* update, sCellStyle* style)
{
    Split(selected, update, style).replace(slot, left, right, std::move(replacement));
}
