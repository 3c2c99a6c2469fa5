// A field to type a value in. It shows the value as boxes, and what is typed there stays with the field until
// somebody takes it, makes a value of it and sets that:
//
//     const ExprRef typed = field.takeTyped();
//     const ExprRef value = ValueOfTypedBoxes(typed, field.kind(), …); // may ask a kernel: outside of a walk
//     field.setTypedValue(typed, value);
#pragma once

#include "Controls/ControlWithContent.h"
#include "Controls/TypedValue.h"

class BoxArguments;
class Graphics;

class InputFieldBox final : public ConcreteBox<InputFieldBox, ControlWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    // The content comes with the value.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    TypedValueKind kind() const { return valueKind; }
    // With each change, and not when the user is done.
    bool takesEachChange() const;
    // Something was typed and not taken yet.
    bool isEdited() const { return edited; }
    // Null when nothing was typed, or nothing else than what the value shows anyhow.
    ExprRef takeTyped();
    ExprRef typedBoxes() const;
    void setTypedValue(ExprRef const& typed, ExprRef const& newValue);
    // The value shows again.
    void forgetTyped();
    // The same for what was taken and is no value.
    void refuseTyped(ExprRef const& typed);
    // It was taken, but is to be taken again when the user has corrected it.
    void awaitCorrection() { edited = true; }

    // Undo. What stands in it, and which typing has left that; 0 for what nobody has typed.
    struct Content
    {
        ExprRef boxes;
        unsigned typing = 0;
    };
    Content content() const;
    // Whether that typing is the last one, and nobody else has set the value since.
    bool isLeftBy(unsigned lastTyping) const;
    // It counts as typed, unless the value shows so anyhow. What it replaces may still be selected.
    [[nodiscard]] BoxSlot putBack(Content const& former);
    // For the fields in what a Dynamic shows next: they know what was typed in those for the same variables.
    // Where there are fewer, the variables may stand for other things now.
    static void passTypingOn(Box& shown, Box& next);

    void valueRefused() override;
    ControlForReaders forReaders() const override { return toldAs(ReadableControl::Role::Field); }
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    void refreshValues(EvaluationContext& context) override;
    ButtonKind frameKind() const override;
    bool standsOnBaseline() const override { return true; }

private:
    bool isUnset() const;
    bool isCleared(ExprObject const* boxes) const;
    ExprRef shownBoxes() const;
    void showValue(FormatPass& info);
    ExprRef standingBoxes() const;

    ExprRef writtenKind; // null when the expression has none
    bool isPlainText() const
    {
        return valueKind == TypedValueKind::String || valueKind == TypedValueKind::Number;
    }

    TypedValueKind valueKind = TypedValueKind::Expression;
    ExprRef question; // for the boxes of the value
    ExprRef shown;
    bool edited = false;
    unsigned typing = 0; // the last one that has changed the content
    ExprRef given;       // the last value that was typed
};
