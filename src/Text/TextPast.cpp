#include "Text/TextPast.h"

#include "Text/StyledText.h"

#include <algorithm>
#include <utility>

TextMark::TextMark() = default;
TextMark::~TextMark() = default;

void TextMark::textChanges(StyledText const& text, int start, int end)
{
    const int length = text.length();
    if (!before) {
        before = std::make_unique<StyledText>(text.copy(start, end));
        ahead = start;
        behind = length - end;
        return;
    }
    // What lies between it and the new change has not changed yet.
    if (start < ahead) {
        before->insert(0, text.copy(start, ahead));
        ahead = start;
    }
    if (length - end < behind) {
        before->insert(before->length(), text.copy(length - behind, end));
        behind = length - end;
    }
}

void TextMark::join(TextMark& later, StyledText const& text)
{
    if (!later.before)
        return;
    if (before) {
        later.textChanges(text, std::min(ahead, later.ahead), text.length() - std::min(behind, later.behind));
        later.before->replace(ahead - later.ahead, later.before->length() - (behind - later.behind), *before);
    }
    before = std::move(later.before);
    ahead = later.ahead;
    behind = later.behind;
}

void TextPast::endNewest(StyledText const& text)
{
    const std::shared_ptr<TextMark> newest = std::move(marks.back());
    marks.pop_back();
    if (!marks.empty())
        marks.back()->join(*newest, text);
}

void TextPast::end(TextMark& mark, StyledText const& text)
{
    if (std::ranges::find(marks, &mark, &std::shared_ptr<TextMark>::get) == marks.end())
        return;
    while (!isNewest(mark))
        endNewest(text);
    marks.pop_back();
}

void TextPast::dropUnheld(StyledText const& text)
{
    const auto isHeld = [](std::shared_ptr<TextMark> const& mark) { return mark.use_count() > 1; };
    while (!marks.empty() && !isHeld(marks.back()))
        endNewest(text);
    // Nobody goes back beyond the oldest that is held.
    marks.erase(marks.begin(), std::ranges::find_if(marks, isHeld));
}

void TextPast::textChanges(StyledText const& text, int start, int end)
{
    dropUnheld(text);
    if (!marks.empty())
        marks.back()->textChanges(text, start, end);
}
