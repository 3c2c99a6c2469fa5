#include "Text/Editing/TextPress.h"

#include "Text/StyledText.h"

#include <algorithm>

TextPress::TextPress(StyledText const& text, TextSelection& selection, Point point, int clickCount,
                     bool isExtending)
    : text(text), selection(selection), clickCount(isExtending || text.isEmpty() ? 1 : clickCount)
{
    if (isExtending) {
        beginExtending(point);
        return;
    }
    anchor = spanAt(point);
    selection.setRange(anchor.start, anchor.end);
}

// Of words and paragraphs it is the one whose character lies under the point.
TextSpan TextPress::spanAt(Point point) const
{
    const TextHit hit = text.hitTest(point);
    if (clickCount <= 1)
        return {hit.position, hit.position};
    const int character = hit.character >= 0 ? hit.character : hit.position;
    return clickCount == 2 ? WordAround(text, character) : ParagraphAround(text, character);
}

void TextPress::beginExtending(Point point)
{
    const int place = text.hitTest(point).position;
    const bool movesStart = !selection.isCaret() && place <= selection.start + selection.length() / 2;
    const int fixed = movesStart ? selection.end : selection.start;
    anchor = {fixed, fixed};
    selection.setRange(fixed, place);
}

void TextPress::dragTo(Point point)
{
    const TextSpan under = spanAt(point);
    const bool isBackward = under.start < anchor.start;
    const int moving = isBackward ? under.start : std::max(under.end, anchor.end);
    if (IsSelectableAt(text, moving))
        selection.setRange(isBackward ? anchor.end : anchor.start, moving);
}

HotTextPress::HotTextPress(StyledText const& text, TextSelection& selection, HotText const& pressed)
    : text(text), selection(selection), pressed(pressed), former(selection)
{
    selection.setRange(pressed.span.start, pressed.span.end);
}

void HotTextPress::dragTo(Point point)
{
    if (IsOnText(text, pressed.span, point))
        selection.setRange(pressed.span.start, pressed.span.end);
    else
        cancel();
}

std::optional<HotText> HotTextPress::end(Point point)
{
    dragTo(point);
    if (!IsOnText(text, pressed.span, point))
        return {};
    selection.setCaret(pressed.span.end); // or the next key would replace it
    return pressed;
}

void HotTextPress::cancel()
{
    selection = former;
}
