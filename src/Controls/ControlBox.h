// Boxes that the user operates. A control shows a value, often that of Dynamic[x]; whoever drags, clicks or
// types hands a new one to setValue, and everything that shows x follows.
//
// A new control says how large its content is, draws itself, and makes a press:
//
//     void SliderBox::measureContent(ControlFrame& frame) { … setMetrics(width, 0, height); }
//     void SliderBox::drawControl(Graphics& graphics, Rect const& frame) const { … }
//     std::unique_ptr<ControlPress> SliderBox::press(ControlPoint const& at) { … }
//
// Frame, margins, place on the line, values, options and their writing are the same for all. One that is no
// button says in `forReaders` what it is to screen readers.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Controls/ControlPress.h"
#include "Drawing/ControlInfo.h"
#include "Foundation/LiveRef.h"
#include "Layout/Frames/BoxSizes.h"
#include "Options/EvaluationContext.h"
#include "Platform/ReadableControls.h"

#include <array>
#include <vector>

class ControlFrame;

// What keys do to the control that is selected.
enum class KeyAction
{
    Press,
    Left,
    Right,
    Up,
    Down
};
constexpr bool IsSideways(KeyAction key)
{
    return key == KeyAction::Left || key == KeyAction::Right;
}

// The first options of every control, by their places in its range.
enum class ControlOption
{
    BaseStyle,
    DefaultBaseStyle,
    Enabled,
    Appearance,
    Background,
    ImageSize,
    ImageMargins,
    FrameMargins,
    BaselinePosition,
    Alignment,
    AutoAction,
    ContinuousAction,
    FirstOwn
};

// What a control is to screen readers, which tell boxes in words.
struct ControlForReaders
{
    ReadableControl state;             // with the value as it is written
    std::vector<Box const*> name = {}; // empty where that stands beside the control
    Box const* value = nullptr;        // null where the value has no boxes
    bool holdsControls = false;        // its content is told, too
};

class ControlBox;
class Graphics;
// For who keeps a control over a change of its document: reads as null once the control has gone.
struct ControlHandle final : LiveObject
{
    explicit ControlHandle(ControlBox& control) : control(control) {}
    ControlBox& control;
};
using ControlRef = LiveRef<ControlHandle>;

ButtonKind KindOfFrame(ButtonFrame frame);

class ControlBox : public IsolationBox
{
public:
    ControlBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    ~ControlBox() override;

    ControlRef handle();

    // Values. The first is the control's own; some have another, such as a range.
    enum ValueNumber
    {
        OwnValue,
        SecondValue,
        ValueCount
    };
    // Null for one that the type does not have.
    OptionValue const* value(ValueNumber which = OwnValue) const { return values[which].get(); }
    // Whether it is a part of the document, and not of what a Dynamic stands for.
    bool hasValueOfItsOwn() const;
    // As the expression of the control has it, and is written again. False for one that can't be: then the
    // former one stays.
    bool giveValue(ValueNumber which, CommandOrOption kind, ExprObject const* written);
    // Where the expression has none.
    bool assumeValue(ValueNumber which, CommandOrOption kind, ExprObject const* assumed);
    bool isGiven(ValueNumber which) const { return given[which]; }
    // What would follow it, but may not run in this document; null where all follows.
    ExprObject const* refusedCode(EvaluationContext& context) const;
    // The only way to another value: it goes through the Dynamic, to whatever that stands for. Where that may
    // not be, the user is asked, and it stays as it was.
    void setValue(ExprRef newValue, ChangePhase phase = ChangePhase::AllAtOnce);
    // The number of the kernel that knows them; 0 before there was one.
    int kernelOfValues() const { return evaluatedIn; }
    // The next layout asks for it again. AllObjectValues means all of them.
    virtual void markStale(ObjectValueNumber valueNumber);
    // A kernel has answered. A settled value is not asked for again.
    virtual void takeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled);
    // The target did not take the value that was set: the next layout shows what it has.
    virtual void valueRefused() { markStale(AllObjectValues); }
    // Whether people answer with it, and do not only look at something in another way: an answer that a
    // module keeps is a change of the document. What is typed is one anyhow.
    virtual bool takesAnswers() const { return false; }
    // What the control shows, for a variable that has no value yet; null to leave it alone.
    virtual ExprRef shownValue() const { return nullptr; }
    // The value is {x, y}, each of which may be a variable.
    virtual bool hasPairs() const { return false; }

    OptionValue const& option(ControlOption which) const
    {
        return *optionValues()->indexedOption(int(which));
    }
    bool isEnabled() const;

    // Whether the user can operate it. What only shows or holds something says no.
    virtual bool isOperable() const { return true; }
    // What only holds its content is no control to screen readers.
    virtual bool isToldToReaders() const { return isOperable(); }
    virtual ControlForReaders forReaders() const { return toldAs(ReadableControl::Role::Button); }

    // Mouse. What it does not take is left to what is around the control or inside.
    virtual bool takesClickAt(Point) const { return isOperable(); }
    virtual std::unique_ptr<ControlPress> press(ControlPoint const&) { return nullptr; }
    bool isPressed() const { return pressed; }
    void setPressed(bool isPressed);
    // The pointer rests on it.
    bool isHovered() const;
    static void setHoveredControl(ControlBox* control);
    // For one with parts that show the pointer.
    virtual void hoverAt(Point) {}
    // Keys, while the control alone is selected. False for one that means nothing here.
    virtual bool doKeyAction(KeyAction) { return false; }
    // Space is a click on it.
    virtual bool isButton() const { return false; }
    // Its content is a label, which is pressed and not typed.
    virtual bool isLabelled() const { return false; }
    // Draws it again as it is.
    void redraw() const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;
    void shiftBaseline(FixCoord amount) override;
    void drawUnderlay(int x, int y, int position, DrawingWalk& data) const override;
    void drawSigns(int x, int y, DrawingWalk& data) const override;

    std::span<BoxSlot> children() override { return {}; }
    using Box::children;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    LexicalClass const* getLexicalClass() const override { return TypesetBox::getLexicalClass(); }
    bool equal(Box const& other, BoxComparison how) const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;
    bool isStrippedOnInput() const override { return false; }

protected:
    friend class ControlFrame;
    // A copy is at rest.
    ControlBox(ControlBox const& other);

    // The measures of the content alone. Frame and margins come around it.
    virtual void measureContent(ControlFrame& frame) = 0;
    // The frame is that of the whole control without its outer margins.
    virtual void drawControl(Graphics& /*graphics*/, Rect const& /*frame*/) const {}
    virtual void refreshValues(EvaluationContext& context);
    // Another one may give another value.
    void noteKernel(EvaluationContext const& context);
    void storeAnswer(ObjectValueNumber valueNumber, ExprObject const* answer, bool isSettled);
    // Variables are saved with the document, but their changes need not be changes of it.
    void valueChanged(bool isEdit);
    // For the layout itself, which shows the new value anyhow.
    bool assign(EvaluationContext& context, ExprObject const* newValue, ChangePhase phase);

    // Where BaselinePosition leaves it open, with the content's baseline and not the middle; in grids always
    // with the middle.
    virtual bool standsOnBaseline() const { return false; }
    virtual FloatPoint linePosition() const;
    virtual ImageSize resolveSize(FormatLimits const& available) const;
    virtual ButtonKind frameKind() const;
    bool hasFrame() const { return frameKind() != ButtonKind::None && frameKind() != ButtonKind::Frameless; }
    virtual FixCoord automaticFrameMargin() const { return 3 * FixCoordsPerPoint; }
    virtual FloatPoint automaticAlignment() const { return {-1, 1}; }
    virtual Rect frameMargins() const;
    // How far the frame that is drawn reaches beyond what is inside it.
    virtual Rect frameBorder() const;
    virtual ControlInfo::Size sizeClass() const;

    // With its value. For what shows a number in the range that is its second value, with these, too.
    ControlForReaders toldAs(ReadableControl::Role role) const;
    ControlForReaders toldAsNumber(ReadableControl::Role role) const;

    // What every record for drawing says alike.
    void describe(ControlInfo& info, Rect const& bounds) const;

    // Where they stand in the box.
    Rect frameRect = EmptyRect;
    Rect contentPlace = EmptyRect;

private:
    void initializeUnsetValue(EvaluationContext& context);
    void moveBaseline(FixCoord down);

    std::array<OptionValueRef, ValueCount> values;
    std::array<bool, ValueCount> given{};
    LiveOwner<ControlHandle> own;
    int evaluatedIn = 0;
    bool pressed = false;
    bool isInitialized = false; // the variable has been given a value, or needed none
    bool isCopied = false;      // and nobody would tell it of changes yet
};

// Null for any other box.
ControlBox* AsControl(Box* box);
// The one that a click there operates; null for none. The point is in the cell's coordinates.
ControlBox* ControlAt(Box& root, Point point);
// From the coordinates of the cell to those of the control.
Point PointInControl(ControlBox const& control, Point point);

// By the length of a control where the option gives no size: the bounds are those of Mini, Small and Regular.
ControlInfo::Size ControlSizeForLength(double size, double length, std::array<int, 3> const& bounds);
