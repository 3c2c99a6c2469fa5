#include "Text/Editing/TextUndo.h"

#include "Options/CellStyle.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <optional>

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

// One stretch of a text that holds all its changes, as it was before them.
class ReplacedText final : public TextWatcher
{
public:
    void textChanges(VXRec const& text, int start, int end, int) override
    {
        const int length = text.length();
        if (!before) {
            before = text.copy(start, end);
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

    std::optional<VXRec> before; // none without a change
    int ahead = 0, behind = 0;   // how much of the text lies around it
};

class TextUndoStep final : public UndoStep, StyleHolder
{
public:
    explicit TextUndoStep(TextFinder find)
        : find(std::move(find)), selection(this->find()->undoableSelection())
    {
        this->find()->undoableText().setWatcher(replaced);
    }

    void exchange() override
    {
        UndoableText& place = *find();
        VXRec& text = place.undoableText();
        text.setWatcher({});
        const TextSelection now = place.undoableSelection();
        if (replaced->before && replaced->ahead + replaced->behind <= text.length())
            place.exchangeText(replaced->ahead, text.length() - replaced->behind, *replaced->before,
                               selection);
        selection = now;
    }
    bool hasChange() const override
    {
        UndoableText* const place = replaced->before ? find() : nullptr;
        if (!place)
            return false;
        VXRec const& text = place->undoableText();
        const int end = text.length() - replaced->behind;
        return end < replaced->ahead || !areSame(*replaced->before, text.copy(replaced->ahead, end));
    }
    bool isPossible() const override { return find() != nullptr; }
    std::size_t bytes() const override { return replaced->before ? replaced->before->bytes() : 0; }

private:
    void markStylesInUse() override
    {
        if (replaced->before)
            replaced->before->markStylesInUse();
        if (selection.typing)
            MarkCellStyleInUse(selection.typing->style);
    }

    TextFinder const find;
    std::shared_ptr<ReplacedText> const replaced = std::make_shared<ReplacedText>();
    TextSelection selection;
};

}

std::unique_ptr<UndoStep> RecordText(TextFinder find)
{
    return std::make_unique<TextUndoStep>(std::move(find));
}
