#include "Editing/Selection.h"

#include "Boxes/AdminBoxStack.h"
#include "Boxes/Box.h"
#include "Boxes/BoxTree.h"

#include <algorithm>

namespace {

constexpr FixCoord HalfCaretWidth = FixCoordsPerPoint / 2;

bool isGraphic(Box const& box)
{
    return box.type().ownContext != BoxContext::Typeset && box.type().ownContext != BoxContext::Any;
}

}

Selection::Selection() = default;
Selection::Selection(Box* root, NotebookEnvStruct const* environment)
{
    reset(root, environment);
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
    styleWrappers = other.styleWrappers ? std::make_unique<AdminBoxStack>(*other.styleWrappers) : nullptr;
    return *this;
}

void Selection::reset(Box* newRoot, NotebookEnvStruct const* newEnvironment)
{
    *this = Selection();
    root = newRoot;
    if (newEnvironment)
        environment = *newEnvironment;
}

void Selection::includeRange(int left, int right)
{
    std::vector<SelectionSegment>& all = segments.segments;
    if (type != GraphicsCursor && type != GraphicsBoxRange) {
        if (all.empty())
            all.push_back({left, right});
        all.front() = {std::min(left, all.front().left), std::max(right, all.front().right)};
        return;
    }
    const auto first =
        std::ranges::find_if(all, [left](SelectionSegment const& each) { return each.right >= left; });
    const auto last =
        std::find_if(first, all.end(), [right](SelectionSegment const& each) { return each.left > right; });
    if (first == last) {
        all.insert(first, {left, right});
        return;
    }
    *first = {std::min(left, first->left), std::max(right, first->right)};
    all.erase(first + 1, last);
}

Box* Selection::computeSelectedBox()
{
    box = root ? root->computeSelectedBox(*this, 0) : nullptr;
    return box;
}

void Selection::setSelectionParametersForCursor(Box const& beside, FixCoord x, FixCoord y, FixCoord ascent,
                                                FixCoord descent)
{
    virtualRect = {x - HalfCaretWidth, y - ascent, x + HalfCaretWidth, y + descent};
    virtualRectValid = true;
    caretPoint = {x, y};
    cstyle = beside.inheritedStyle;
    if (type != Phantom)
        type = isGraphic(*StripWrapperBoxes(&beside)) ? GraphicsCursor : CursorRight;
}

void Selection::addBoundingBoxToVirRect(Box const& added, FixCoord x, FixCoord y)
{
    const NRect bounds = added.boundingRect(x, y);
    if (virtualRectValid) {
        virtualRect.unionWith(bounds);
        return;
    }
    virtualRect = bounds;
    virtualRectValid = true;
    caretPoint = {x, y};
    cstyle = added.inheritedStyle;
    if (type != Phantom)
        type = isGraphic(*StripWrapperBoxes(&added)) ? GraphicsBoxRange : Rectangle;
}

bool Selection::addBoxToVirRectIfSelected(Box const& candidate, int position, FixCoord x, FixCoord y)
{
    const int end = position + candidate.nChars;
    if (segments.contains(position, end)) {
        addBoundingBoxToVirRect(candidate, x, y);
        return true;
    }
    const int first = segments.first(), last = segments.last();
    return first != last && (last == position || first == end);
}
