#include "Text/Editing/TextUndo.h"

#include "Options/CellStyle.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

bool areSame(TextObject const* a, TextObject const* b)
{
    return a && b ? a->equals(*b) : a == b;
}

bool areSame(StyledText const& a, StyledText const& b)
{
    return a.text() == b.text() &&
           std::ranges::equal(a.runs().all(), b.runs().all(), [](TextRun const& x, TextRun const& y) {
               return TextFormat(x) == TextFormat(y) && x.start == y.start &&
                      areSame(x.object.get(), y.object.get());
           });
}

class TextUndoStep final : public UndoStep, StyleHolder
{
public:
    explicit TextUndoStep(TextFinder find)
        : find(std::move(find)), selection(this->find()->undoableSelection())
    {
        this->find()->undoableText().past().add(mark);
    }

    void exchange() override
    {
        UndoableText& place = *find();
        StyledText& text = place.undoableText();
        if (isTakenBack)
            text.past().add(mark);
        else
            text.past().end(*mark, text);
        isTakenBack = !isTakenBack;
        const TextSelection then = selectionThen.value_or(place.undoableSelection());
        if (mark->before && mark->ahead + mark->behind <= text.length())
            place.exchangeText(mark->ahead, text.length() - mark->behind, *mark->before, selection);
        selectionThen = std::exchange(selection, then);
    }
    void endChange() override
    {
        if (UndoableText const* const place = find())
            selectionThen = place->undoableSelection();
    }
    bool hasChange() const override
    {
        UndoableText* const place = mark->before ? find() : nullptr;
        if (!place)
            return false;
        StyledText& text = place->undoableText();
        const int end = text.length() - mark->behind;
        return !text.past().isNewest(*mark) || end < mark->ahead ||
               !areSame(*mark->before, text.copy(mark->ahead, end));
    }
    bool isPossible() const override { return find() != nullptr; }
    std::size_t bytes() const override { return mark->before ? mark->before->bytes() : 0; }

private:
    void markStylesInUse() override
    {
        if (mark->before)
            mark->before->markStylesInUse();
        for (TextSelection const& each : {selection, selectionThen.value_or(selection)})
            if (each.typing)
                MarkCellStyleInUse(each.typing->style);
    }

    TextFinder const find;
    std::shared_ptr<TextMark> const mark = std::make_shared<TextMark>();
    TextSelection selection;                    // with the text that is kept
    std::optional<TextSelection> selectionThen; // with the one that took its place
    bool isTakenBack = false;
};

}

std::unique_ptr<UndoStep> RecordText(TextFinder find)
{
    return std::make_unique<TextUndoStep>(std::move(find));
}
