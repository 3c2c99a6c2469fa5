#include "Editing/Selection.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/PassThroughStack.h"
#include "Editing/SelectionDrawing.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <vector>

Selection::Selection() = default;
Selection::Selection(Box* root, Place const& place)
{
    reset(root, place);
}

Selection::Selection(Selection const& other)
{
    *this = other;
}

Selection::Selection(Selection&& other) noexcept = default;
Selection& Selection::operator=(Selection&& other) noexcept = default;
Selection::~Selection() = default;

Selection& Selection::operator=(Selection const& other)
{
    if (this == &other)
        return *this;
    static_cast<SelectionState&>(*this) = other;
    wrappers = other.wrappers ? std::make_unique<PassThroughStack>(*other.wrappers) : nullptr;
    return *this;
}

void Selection::reset(Box* newRoot, Place const& newPlace)
{
    static_cast<SelectionState&>(*this) = {};
    wrappers.reset();
    root = newRoot;
    place = newPlace;
}

bool Selection::sameAs(Selection const& other) const
{
    return root == other.root && type == other.type && segments == other.segments;
}

void Selection::setCaret(int position, SelectionType cursor)
{
    segments.set(position, position);
    type = cursor;
    isAcceptedAsIs = false;
}

void Selection::setRange(int left, int right)
{
    segments.set(left, right);
    type = Rectangle;
    movingEnd = MovingEnd::None;
    isAcceptedAsIs = false;
}

void Selection::clearSegments()
{
    segments.clear();
    type = GraphicsBoxRange;
}

void Selection::setSegment(int left, int right)
{
    segments.set(left, right);
    type = left == right ? GraphicsCursor : GraphicsBoxRange;
}

void Selection::includeRange(int left, int right)
{
    if (isGraphicsSelection() || segmentCount() == 0)
        segments.include(left, right);
    else
        segments.widenFirst(left, right);
}

void Selection::selectBox(Box const* selected, bool redraws, Box const* ancestor)
{
    if (redraws)
        HideSelection(*this);
    if (!selected) {
        segments.clear();
        return;
    }
    const int start = selected->characterOffsetInAncestor(ancestor);
    segments.set(start, start + selected->characterCount);
    movingEnd = MovingEnd::None;
    type = selected->is(BoxFlag::GraphicElement) ? GraphicsBoxRange : Rectangle;
    restructureAndCompute(RetryEnclose);
    if (redraws)
        SetSelectionShown(*this);
}

namespace {

// From the inside out.
std::vector<Box*> graphicsContainersAround(Box* box)
{
    std::vector<Box*> containers;
    for (; box; box = box->parent)
        if (IsGraphicsContainerType(box->typeNumber()))
            containers.push_back(box);
    return containers;
}

}

void Selection::toggleWith(Selection const& other)
{
    if (other.left() == other.last())
        return;
    // Both select elements of the same container: a selection further inside becomes that of the element
    // around it.
    Selection added = other;
    std::vector<Box*> own = graphicsContainersAround(box), others = graphicsContainersAround(added.box);
    while (!own.empty() && !others.empty() && own.back() == others.back()) {
        own.pop_back();
        others.pop_back();
    }
    if (!own.empty())
        selectBox(own.back(), false);
    if (!others.empty())
        added.selectBox(others.back(), false);
    segments.toggle(added.segments);
}

void Selection::normalizeCaret(SelectionType target, bool isForced)
{
    if (type == Phantom || (!isCaret() && !isForced))
        return;
    if (target != CursorLeft && target != CursorRight) {
        AssertionFailed("Attempting to normalize cursor to a non cursor state.");
        return;
    }
    if (left() != right()) {
        if (!isForced)
            AssertionFailed("Selection segments not in cursor state");
        return;
    }
    if (type == target || type == GraphicsCursor)
        return;
    if (isCaret())
        segments.moveBy(target == CursorLeft ? 1 : -1);
    type = target;
}

void Selection::resolveSideOfLine(LineWrapBox const* lineWrap)
{
    if (!CheckThat(lineWrap != nullptr)) {
        sideOfLine = NoLineSide;
        return;
    }
    if (sideOfLine != WantNextLineStart && sideOfLine != WantPreviousLineEnd)
        return;
    const int place = left() - lineWrap->characterOffsetInAncestor(root);
    if (!isCaret() || !lineWrap->isLineStart(place))
        sideOfLine = NoLineSide;
    else
        sideOfLine = sideOfLine == WantNextLineStart ? NextLineStart : PreviousLineEnd;
}

Box* Selection::computeSelectedBox()
{
    box = root ? root->computeSelectedBox(*this, 0) : nullptr;
    return box;
}

Box* Selection::selectedBox()
{
    computeSelectedBox();
    const bool isWhole = box && isRange() && segmentCount() == 1 && right() - left() == box->characterCount;
    return isWhole ? box : nullptr;
}

Box* Selection::enclosingBox() const
{
    const bool isWhole = box && isRange() && right() - left() == box->characterCount;
    return isWhole ? box->parent : box;
}

Box* Selection::enclosingGraphicsBox()
{
    Box* inner = box ? box : computeSelectedBox();
    while (inner && !inner->is(BoxTypeNumber::InlineGraphicBox) && inner->isWrapper() && inner->child(0))
        inner = inner->child(0);
    return FindEnclosingGraphic(inner);
}

Box* Selection::parentInputField() const
{
    return box && box->parent ? box->parent->findAncestorOfType(BoxTypeNumber::InputFieldBox) : nullptr;
}

namespace {

// The characters behind the last child that stand for the markers of a graphic.
CharacterRange markersOf(Box const& graphic, Box const* root)
{
    const int last = graphic.childCount() - 1;
    const int contentEnd = last < 0
                               ? graphic.type().charactersBefore
                               : graphic.characterOffsetToChild(last) + graphic.child(last)->characterCount;
    const int end = graphic.characterCount - graphic.type().charactersAfter;
    return {graphic.characterOffsetInAncestor(root) + contentEnd, end - contentEnd};
}

}

bool Selection::isGraphicsSelection(bool asksBox)
{
    if (!asksBox)
        return type == GraphicsCursor || type == GraphicsBoxRange;
    for (Box* around = computeSelectedBox(); around; around = around->parent)
        if (around->is(BoxTypeNumber::BoxDataBox) || around->isGraphicsRoot())
            return around->isGraphicsRoot();
    return false;
}

bool Selection::isInsideGraphics()
{
    if (!isGraphicsSelection())
        return false;
    Box const* selected = selectedBox();
    while (selected && selected->type().ownContext == BoxContext::Any && selected->child(0))
        selected = selected->child(0);
    return !selected || !selected->isGraphicsRoot();
}

bool Selection::touchesGraphicsOptions()
{
    if (!box)
        computeSelectedBox();
    if (!box || !box->isGraphicsRoot() || segmentCount() == 0)
        return false;
    const CharacterRange markers = markersOf(*box, root);
    const int start = box->characterOffsetInAncestor(root);
    return !segments.contains(start, start + box->characterCount) &&
           (segments.intersects(markers.start - 1, markers.end() + 1) ||
            segments.isWithin(markers.start, markers.end()));
}

bool Selection::isInsideTextBox()
{
    if (!box)
        computeSelectedBox();
    Box* const around = enclosingBox();
    Box const* const text = around ? around->findAncestorOfType(BoxTypeNumber::TextBox) : nullptr;
    const int start = text ? text->characterOffsetInAncestor(root) : 0;
    if (!text || right() <= start)
        return false;
    const auto isQuote = [](Box const* token) { return token->getLexicalClass() == DoubleQuoteLexicalClass; };
    const int count = text->childCount();
    const bool isClosed = count > 1 && isQuote(text->child(0)) && isQuote(text->child(count - 1));
    return !isCaret() || right() != start + text->characterCount || !isClosed;
}

// Motions.

RetryAction RetryActionForMotion(bool isForward)
{
    return isForward ? RetryCaretForward : RetryCaretBack;
}

RetryAction RetryActionForExtending(bool isForward)
{
    return isForward ? RetryExtendForward : RetryExtendBack;
}

RetryAction RetryActionForCommand(CommandOrOption command)
{
    using enum CommandOrOption;
    switch (command) {
    case MovePrevious:
    case MovePreviousWord:
    case MovePreviousLine:
    case MovePreviousExpression:
    case MovePreviousGraphics:
    case MoveGraphicsBeginning:
    case MovePreviousGraphicsContents:
    case MoveGraphicsContentsBeginning:
    case MovePreviousParagraph:
    case MovePreviousCell:
    case MoveLineBeginning:
    case MoveExpressionBeginning:
    case MoveParagraphBeginning:
    case MoveCellBeginning:
    case MovePreviousPlaceHolder:
        return RetryCaretBack;
    case MoveNext:
    case MoveNextWord:
    case MoveNextLine:
    case MoveNextExpression:
    case MoveNextGraphics:
    case MoveGraphicsEnd:
    case MoveNextGraphicsContents:
    case MoveGraphicsContentsEnd:
    case MoveNextParagraph:
    case MoveNextCell:
    case MoveLineEnd:
    case MoveExpressionEnd:
    case MoveParagraphEnd:
    case MoveCellEnd:
    case MoveNextPlaceHolder:
        return RetryCaretForward;
    case SelectPrevious:
    case SelectPreviousWord:
    case SelectPreviousLine:
    case SelectLineBeginning:
    case SelectPreviousExpression:
    case SelectParagraphBeginning:
    case SelectCellBeginning:
    case SelectPreviousCell:
        return RetryExtendBack;
    case SelectNext:
    case SelectNextWord:
    case SelectNextLine:
    case SelectLineEnd:
    case SelectNextExpression:
    case SelectParagraphEnd:
    case SelectCellEnd:
    case SelectNextCell:
        return RetryExtendForward;
    case ExpandSelection:
    case FirstChildOfSelection:
    case SelectGraphics:
    case SelectGraphicsContents:
    case SelectAll:
        return RetryEnclose;
    default:
        return RetryNearest;
    }
}
