#include "Editing/BoxSplit.h"

#include "Foundation/Assertions.h"

BoxSlot BoxSplitLeftAndRightFinalizer(BoxSlot box, int left, int right, LineDEQueue& line,
                                      BoxSlot replacement, int&, SplitInfo const&)
{
    if (!box || (left == 0 && right == box->nChars && right > 0))
        return replacement;
    if (right == 0) {
        line.pushRight(std::move(box));
        return replacement;
    }
    FEAssert(left >= box->nChars);
    line.pushLeft(std::move(box));
    return replacement;
}
