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
    explicit TextUndoStep(UndoableText& place)
        : place(place), text(place.undoableText()), selection(place.undoableSelection())
    {}

    void takeBack() override
    {
        const TextSelection now = place.undoableSelection();
        place.exchangeText(text, selection);
        selection = now;
    }
    bool hasChange() const override { return !areSame(text, place.undoableText()); }

private:
    void markStylesInUse() override
    {
        text.markStylesInUse();
        if (selection.typing)
            MarkCellStyleInUse(selection.typing->style);
    }

    UndoableText& place;
    VXRec text;
    TextSelection selection;
};

}

UndoableText::~UndoableText()
{
    ForgetUndo(this);
}

std::unique_ptr<UndoStep> RecordTextUndo(UndoableText& place)
{
    return std::make_unique<TextUndoStep>(place);
}

TextUndoScope::TextUndoScope(UndoableText& place, UndoType type)
    : UndoScope(type, &place, [&] { return RecordTextUndo(place); })
{}
