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

BoxSlot Box::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                  int& shift, SplitInfo const& info)
{
    return BoxSplitLeftAndRightFinalizer(std::move(self), left, right, line, std::move(replacement), shift,
                                         info);
}
