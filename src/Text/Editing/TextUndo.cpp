#include "Text/Editing/TextUndo.h"

#include "Options/CellStyle.h"
#include "Text/VXRec.h"

#include <algorithm>

namespace {

// Objects change by themselves, and are recorded there.
bool areSame(VXRec const& a, VXRec const& b)
{
    return a.text() == b.text() &&
           std::ranges::equal(a.runs().all(), b.runs().all(), [](FormatRec const& x, FormatRec const& y) {
               return TextFormat(x) == TextFormat(y) && x.start == y.start &&
                      bool(x.object) == bool(y.object);
           });
}

class TextUndoStep final : public UndoStep, StyleHolder
{
public:
    explicit TextUndoStep(TextFinder find)
        : find(std::move(find)), text(this->find()->undoableText()),
          selection(this->find()->undoableSelection())
    {}

    void exchange() override
    {
        UndoableText& place = *find();
        const TextSelection now = place.undoableSelection();
        place.exchangeText(text, selection);
        selection = now;
    }
    bool hasChange() const override
    {
        UndoableText const* const place = find();
        return place && !areSame(text, place->undoableText());
    }
    bool isPossible() const override { return find() != nullptr; }
    std::size_t bytes() const override { return text.bytes(); }

private:
    void markStylesInUse() override
    {
        text.markStylesInUse();
        if (selection.typing)
            MarkCellStyleInUse(selection.typing->style);
    }

    TextFinder const find;
    VXRec text;
    TextSelection selection;
};

}

std::unique_ptr<UndoStep> RecordText(TextFinder find)
{
    return std::make_unique<TextUndoStep>(std::move(find));
}
