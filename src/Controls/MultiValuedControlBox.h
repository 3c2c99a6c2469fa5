// Controls whose value is one of a list, each with a box of its own or without: {1, 2 -> "two", 3 :>
// "three"}. The box of the present value shows; the others wait in their entries.
#pragma once

#include "Controls/ControlWithContent.h"

class BoxArguments;
class Graphics;

class MultiValuedControlBox : public ControlWithContent
{
public:
    MultiValuedControlBox(BoxTypeNumber number, BoxOptionsRef optionValues)
        : ControlWithContent(number, std::move(optionValues))
    {}

    struct Entry
    {
        enum Form : std::uint8_t
        {
            Plain,
            Rule,
            RuleDelayed
        };
        Form form = Plain;
        ExprRef value;
        BoxSlot box; // null for a plain value, and while it shows
    };
    std::span<Entry const> entries() const { return list; }
    // Also while it shows; null for one without.
    Box const* boxOfEntry(int index) const;
    // All that do not show at present.
    std::vector<BoxSlot*> hiddenBoxes();
    // -1 when the value is none of the list.
    int currentIndex() const;
    // The one that follows the present value, around the end; the first after a value that is not in the
    // list.
    int nextIndex(int step) const;

    ExprRef shownValue() const override;
    bool takesAnswers() const override { return true; }
    bool equal(Box const& other, BoxComparison how) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void markStylesInUse() const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    MultiValuedControlBox(MultiValuedControlBox const& other);

    // What follows the value in the expression of the control.
    struct Arguments
    {
        int leastValues = 0;           // 0: there may be no list at all
        bool takesSingleValue = false; // in the place of a list
        bool takesBoxes = true;        // a glyph shows every value
        bool takesLabel = true;
        bool takesDisplay = false; // behind the label, a box that shows whatever the value is
    };
    // Completes a new control by them.
    static BoxSlot readInto(std::unique_ptr<MultiValuedControlBox> made, BoxArguments& arguments,
                            Arguments const& taken);
    void readValues(BoxArguments& arguments, Arguments const& taken);
    void addEntry(ExprObject const* element);
    void setLabel(ExprObject const* box);
    bool hasDisplay() const { return display || shown == Display; }
    // As they are written; null without a label.
    ExprRef entryExpression(int index) const;
    ExprRef labelExpression() const;
    ExprRef displayExpression() const;

    ImageSize resolveSize(FormatLimits const& available) const override;
    void measureContent(ControlFrame& frame) override;
    bool standsOnBaseline() const override { return true; }
    // Whether the label stands for a value without a box too, and not only for one outside of the list.
    virtual bool labelsPlainValues() const { return false; }
    // Whether all of them are shown at times, whatever the control's size depends on.
    virtual bool listsEntries() const { return false; }
    // Plain values may have a look of their own.
    virtual BoxSlot boxOfPlainValue(ExprObject const*) const { return nullptr; }

    virtual void showEntry(int index);
    std::vector<Entry> list;

private:
    BoxSlot& placeOfShown();
    Rect boundsOfAll(ControlFrame& frame);
    static constexpr int Label = -1, Nothing = -2, Display = -3;

    BoxSlot label, display; // null while they show
    bool hasLabel = false;
    int shown = Nothing; // whose box is the child
};

// Nothing in it can be edited: any cut takes all of it away.
class UndividedControlBox : public MultiValuedControlBox
{
public:
    using MultiValuedControlBox::MultiValuedControlBox;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
};

// Drawn as a sign of the desktop, which stands in the middle of the line.
class GlyphControlBox : public UndividedControlBox
{
public:
    using UndividedControlBox::UndividedControlBox;

    std::span<BoxSlot> children() override { return {}; }
    using Box::children;
    ControlForReaders forReaders() const override;

protected:
    void measureContent(ControlFrame& frame) override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    FloatPoint linePosition() const override;
    virtual Point glyphSize() const;
    virtual bool isRadio() const { return false; }
    // 0 off, 1 on, anything else neither.
    virtual int state() const = 0;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
};
