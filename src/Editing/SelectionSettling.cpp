// Brings a selection into a form that the boxes accept.
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Editing/Selection.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <array>

namespace {

// What the steps have come to, to notice when they go round in circles.
class SettlingSteps
{
public:
    explicit SettlingSteps(int limit) : limit(limit) {}

    void remember(SelectionSegments const& segments)
    {
        recent[std::size_t(count++) % recent.size()] = segments;
    }
    bool goesOn(SelectionSegments const& segments) const
    {
        const auto last = recent.begin() + std::min<std::ptrdiff_t>(count, std::ssize(recent));
        return count < limit && std::find(recent.begin(), last, segments) == last;
    }

private:
    std::array<SelectionSegments, 4> recent;
    int count = 0;
    int const limit;
};

void setInOrder(SelectionSegments& segments)
{
    if (segments.segmentCount() > 0 && segments.all().front().length() < 0)
        segments.set(segments.all().front().right, segments.all().front().left);
}

}

bool Selection::isNowhere() const
{
    return segmentCount() == 0 || (segmentCount() == 1 && left() == -1 && right() == -1);
}

void Selection::clampToRange(int low, int high)
{
    setInOrder(segments);
    if (low <= left() && right() <= high)
        return;
    if (isCaret() && left() == right()) {
        limit = left() >= low ? Limit::End : Limit::Start;
        const int end = left() >= low ? high : low;
        segments.set(end, end);
        return;
    }
    setRange(low, high);
}

void Selection::restructureAndCompute(RetryAction action)
{
    if (isNowhere())
        return;
    if (!CheckThat(root->resolvedStyle != nullptr)) {
        BorrowedRoot borrowed(root);
        FormatBoxInEnvironment(borrowed.slot(), place, BoxContext::Any,
                               GetCellServices().environmentStyle(place), nullptr);
    }
    const bool staysAsItIs = isAcceptedAsIs;
    retryAction = action;
    clearStyleWrappers();
    box = dragBox = nullptr;
    insideInputField = false;
    normalizeCaret(CursorRight, true);
    clampToRange(0, root->characterCount);
    selectsStructures =
        wholeStructures == WholeStructures::On ||
        (wholeStructures == WholeStructures::AsCellSays &&
         GetCellStyleBool(GetCellServices().environmentStyle(place), StyleOption::StructuredSelection));

    SettlingSteps steps(root->characterCount + 20);
    do {
        setInOrder(segments);
        isChanged = false;
        steps.remember(segments);
        root->adjustSelection(*this, 0);
    } while (isChanged && steps.goesOn(segments));

    bool isAccepted = root->selectionAllowed(*this, 0);
    if (staysAsItIs) {
        isAcceptedAsIs = true;
        computeGeometry(); // what is around it may have moved it
        return;
    }
    while (!isAccepted) {
        caret = Caret::Jumped;
        steps.remember(segments);
        retry(action);
        if (left() < 0 || last() > root->characterCount) {
            clampToRange(0, root->characterCount);
            isAccepted = root->selectionAllowed(*this, 0);
            break;
        }
        root->adjustSelection(*this, 0);
        isAccepted = root->selectionAllowed(*this, 0);
        if (!steps.goesOn(segments))
            break;
    }
    highlightSuppressed = !isAccepted;

    computeGeometry();
    if (!isGraphicsSelection() && segmentCount() > 1) {
        segments.set(left(), last());
        computeGeometry();
    }
}

void Selection::retry(RetryAction action)
{
    const int start = left(), end = right();
    switch (action) {
    case RetryCaretBack:
        setCaret(start - 1);
        break;
    case RetryCaretForward:
        setCaret(start + 1);
        break;
    case RetryExtendBack:
        segments.set(start - 1, end);
        break;
    case RetryExtendForward:
        segments.set(start, end + 1);
        break;
    case RetryEnclose: {
        const FoundBox around = FindSelectableBox(
            *root, start, end, [=](Box const& each) { return each.characterCount > end - start; });
        if (around)
            setRange(around.left, around.right);
        break;
    }
    case RetryNearest:
    case RetryNearestAgain:
    case RetryNone:
        break;
    }
}
