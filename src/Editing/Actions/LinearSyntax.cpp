// Linear syntax that stands in the formula as text becomes the boxes that it spells, but for such as act or
// hide what they hold: the words may come from anywhere.
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/HarmlessContent.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Streams/TextStream.h"

#include <string>

namespace {

constexpr std::u16string_view FragmentMark = u"\\!";

// Null when the text spells no boxes.
BoxSlot boxesSpelledIn(Box const& text)
{
    const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    WriteBoxAsLinearSyntax(&text, BoxTextMode::InputText, stream.get(), true);
    BoxSlot boxes = CreateBoxFromLinearSyntax(String(GetTextStreamText(stream.get())), text.inheritedStyle);
    const bool isStillText = FlattenTree(boxes.get()).find(FragmentMark) != std::u16string::npos;
    const ExprRef written = isStillText ? nullptr : ExpressionFromBox(*boxes);
    return written && IsPlainToSee(*written) ? std::move(boxes) : nullptr;
}

}

int Make2D(Selection& selection, int count)
{
    if (selection.segmentCount() == 0)
        return 0;
    bool isChanged = false;
    for (std::size_t from = 0;;) {
        Box const& root = *selection.root;
        const std::size_t mark = FlattenTree(&root).find(FragmentMark, from);
        if (mark == std::u16string::npos)
            return isChanged ? count : 0;
        from = mark + FragmentMark.size();
        const FoundBox text = FindEnclosingBox(root, int(mark), int(from));
        BoxSlot boxes = text ? boxesSpelledIn(*text.box) : nullptr;
        if (!boxes)
            continue;
        HideForMotion(selection);
        selection.setRange(text.left, text.right);
        selection.restructureAndCompute(RetryNearest);
        CommitEdit(selection, std::move(boxes));
        isChanged = true;
        from = std::size_t(selection.last());
    }
}
