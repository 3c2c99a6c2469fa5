#include "Controls/InputFieldBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/SelectionInLayout.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Controls/ClippedContent.h"
#include "Controls/ControlFrame.h"
#include "Drawing/Fonts/LineHeights.h"
#include "Drawing/Graphics.h"
#include "Editing/EditReport.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicTargets.h"
#include "Options/Font.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

bool isShownEmpty(ExprRef const& boxes)
{
    return !boxes || boxes == Symbol::Null || boxes == Symbol::Failed ||
           (boxes->isString() && !*boxes->text());
}

unsigned nextTyping()
{
    static unsigned last = 0;
    return ++last;
}

}

BoxSlot InputFieldBox::create(std::span<BoxSlot>, BoxOptionsRef optionValues)
{
    const auto type = BoxTypeNumber(optionValues->shared()->typeNumber);
    BoxSlot box = std::make_unique<InputFieldBox>(type, std::move(optionValues));
    box->setChild(0, MakeEmptyOperand());
    box->recomputeMarks();
    return box;
}

BoxSlot InputFieldBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    const ExprRef written = arguments.readExpr();
    const ExprRef kind = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    BoxSlot box = create({}, arguments.readOptions());
    auto& field = static_cast<InputFieldBox&>(*box);
    field.giveValue(OwnValue, CommandOrOption::FEFullForm, written.get());
    field.writtenKind = kind;
    // A field of a kind that does not exist takes boxes as they are.
    if (kind && !ReadTypedValueKind(kind.get(), field.valueKind))
        field.valueKind = TypedValueKind::Boxes;
    return box;
}

// From the value to boxes.

void InputFieldBox::refreshValues(EvaluationContext& context)
{
    ExprObject const* const written = value()->written();
    const ExprRef target =
        written->isCallOf(Symbol::Dynamic) && written->length() > 0 ? written->part(1) : written;
    const ExprRef newQuestion = QuestionForTypedBoxes(target, valueKind);
    if (newQuestion != question) {
        question = newQuestion;
        assumeValue(SecondValue, CommandOrOption::FEFullForm,
                    MakeFunctionExpr(Symbol::Dynamic, question).get());
    }
    ControlBox::refreshValues(context);
}

void InputFieldBox::valueRefused()
{
    shown = nullptr;
    ControlBox::valueRefused();
}

// The name of a variable without a value is neither a text nor a number.
bool InputFieldBox::isUnset() const
{
    OptionValue const& own = *value();
    return isPlainText() && own.hasValue() && IsUnsetDynamicValue(own.written(), own.value(), false);
}

// How a field is cleared: only a text can be the word itself, and only a number no text at all.
bool InputFieldBox::isCleared(ExprObject const* boxes) const
{
    const std::string_view text = boxes && boxes->isString() ? boxes->text() : std::string_view();
    return (valueKind != TypedValueKind::String && text == "Null") ||
           (valueKind == TypedValueKind::Number && text == "\"\"");
}

ExprRef InputFieldBox::shownBoxes() const
{
    OptionValue const& boxes = *value(SecondValue);
    const ExprRef given = boxes.hasValue() ? boxes.value() : nullptr;
    if (isUnset() || isCleared(given.get()))
        return nullptr;
    if (valueKind != TypedValueKind::String || isShownEmpty(given))
        return given;
    return PlainCharactersOf(given->isString() ? *given : *MakeStringExpr(ExprToString(given.get())));
}

// What is being typed stays.
void InputFieldBox::showValue(FormatPass& info)
{
    const ExprRef boxes = shownBoxes();
    if (edited || boxes == shown)
        return;
    BoxSlot content = isShownEmpty(boxes) ? MakeEmptyOperand() : BoxFromExpression(boxes.get());
    if (!content)
        return;
    info.replacedBoxes.push_back(std::move(slots[0]));
    setChild(0, std::move(content));
    shown = boxes;
}

// From boxes to the value.

bool InputFieldBox::takesEachChange() const
{
    const bool isLocal =
        valueKind != TypedValueKind::Expression && valueKind != TypedValueKind::HeldExpression;
    return isLocal && option(ControlOption::ContinuousAction).boolValue() &&
           !IsTemporaryDynamicValue(value()->written());
}

ExprRef InputFieldBox::standingBoxes() const
{
    return isEmpty() ? MakeStringExpr("") : ExpressionFromBox(*child());
}

ExprRef InputFieldBox::typedBoxes() const
{
    const ExprRef typed = standingBoxes();
    return typed == shown || (isEmpty() && isShownEmpty(shown)) ? nullptr : typed;
}

ExprRef InputFieldBox::takeTyped()
{
    if (!std::exchange(edited, false))
        return nullptr;
    ExprRef typed = typedBoxes();
    if (!typed)
        invalidateFormat(); // what is around may have waited
    return typed;
}

InputFieldBox::Content InputFieldBox::content() const
{
    return {standingBoxes(), typing};
}

bool InputFieldBox::isLeftBy(unsigned lastTyping) const
{
    OptionValue const& own = *value();
    const bool isKnown = isPlainText() && given && own.hasValue() && !own.isStale();
    return typing == lastTyping &&
           (edited || !isKnown || HasUpdateFunctions(own.written()) || given == own.value());
}

BoxSlot InputFieldBox::putBack(Content const& former)
{
    BoxSlot replaced = std::move(slots[0]);
    BoxSlot boxes = isShownEmpty(former.boxes) ? nullptr : BoxFromExpression(former.boxes.get());
    setChild(0, boxes ? std::move(boxes) : MakeEmptyOperand());
    typing = former.typing;
    edited = typedBoxes() != nullptr;
    invalidateFormat();
    return replaced;
}

void InputFieldBox::passTypingOn(Box& shown, Box& next)
{
    const auto fieldsIn = [](Box& content) {
        std::vector<InputFieldBox*> fields;
        FindInTree(&content, [&](Box& box) {
            if (box.is(BoxFlag::InputField))
                fields.push_back(static_cast<InputFieldBox*>(&box));
            return false;
        });
        return fields;
    };
    const auto variable = [](InputFieldBox const* field) { return ExprRef(field->value()->written()); };
    std::vector<InputFieldBox*> former = fieldsIn(shown);
    if (former.empty())
        return;
    const std::vector<InputFieldBox*> present = fieldsIn(next);
    const bool areFewer = present.size() < former.size();
    for (InputFieldBox* const field : present) {
        const auto same = std::ranges::find(former, variable(field), variable);
        if (areFewer) {
            field->typing = nextTyping();
        } else if (same != former.end()) {
            field->typing = (*same)->typing;
            field->given = (*same)->given;
            former.erase(same);
        }
    }
}

void InputFieldBox::setTypedValue(ExprRef const& typed, ExprRef const& newValue)
{
    // The value looks like that until somebody says otherwise. A function of the Dynamic may make something
    // else of it.
    if (!HasUpdateFunctions(value()->written()))
        storeAnswer(SecondValue, (valueKind == TypedValueKind::String ? newValue : typed).get(), false);
    shown = typed;
    given = newValue;
    setValue(newValue);
}

void InputFieldBox::forgetTyped()
{
    if (const ExprRef typed = takeTyped())
        refuseTyped(typed);
}

void InputFieldBox::refuseTyped(ExprRef const& typed)
{
    shown = typed;
    invalidateFormat();
}

// A refused change leaves all as it was, with the same selection.
bool InputFieldBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                            CharacterRange& selected, EditReport* update)
{
    const bool isWhole = left <= 0 && right >= characterCount;
    const bool isEdge = !isWhole && left < right &&
                        (right <= type().charactersBefore || left >= characterCount - type().charactersAfter);
    const bool isAllowed = !FindInTree(
        replacement.get(), [this](Box const& box) { return !MayBeTypedInto(valueKind, box.characters()); });
    if (isWhole || (isAllowed && !isEdge)) {
        if (update && isPlainText())
            update->autoReplace = false;
        if (!ControlWithContent::replace(slot, left, right, replacement, selected, update))
            return false;
        if (child()->isPlaceholder())
            setChild(0, MakeEmptyOperand());
        edited = true;
        typing = nextTyping();
        return true;
    }
    selected = {left, isEdge ? 0 : right - left};
    if (update)
        update->setRange(left, right);
    return true;
}

// Layout.

CellStyle* InputFieldBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    const bool takesText = GetCellStyleBool(style, StyleOption::Enabled);
    const auto set = [&](StyleOption option, bool isOn) { style = SetCellStyleBool(style, option, isOn); };
    set(StyleOption::Active, !takesText);
    set(StyleOption::Deployed, !takesText);
    set(StyleOption::Editable, takesText);
    set(StyleOption::Selectable, takesText);
    set(StyleOption::ShowStringCharacters, true);
    if (isPlainText())
        for (const StyleOption formulaOnly :
             {StyleOption::AutoSpacing, StyleOption::SingleLetterItalics, StyleOption::MultiLetterItalics,
              StyleOption::ShowSyntaxStyles, StyleOption::ShowAutoStyles})
            set(formulaOnly, false);
    if (valueKind == TypedValueKind::String) {
        set(StyleOption::AutoNumberFormatting, false);
        set(StyleOption::ZeroWidthTimes, true); // words beside a sign are no product
    }
    return StyleOnGround(style, option(ControlOption::Background).colorValue());
}

ButtonKind InputFieldBox::frameKind() const
{
    const ButtonKind asked = ControlBox::frameKind();
    return asked == ButtonKind::None || asked == ButtonKind::Frameless ? asked : ButtonKind::InputField;
}

namespace {

constexpr double Unlimited = UnboundedWidth;

// FieldSize counts widths of the letter M, and lines: {least, most} of each.
struct FieldLimits
{
    FieldLimits(double const* numbers, double em, CellStyle const* style)
    {
        FixCoord ascent = 0, descent = 0, between = 0;
        GetStyleFontAscentDescent(style, ascent, descent, &between);
        const FixCoord line = ascent + descent + between;
        const auto limit = [](double count, double unit) { return count < 0 ? Unlimited : count * unit; };
        mostWidth = limit(numbers[1], em);
        leastWidth = std::min(std::max(numbers[0], 0.0) * em, mostWidth);
        leastHeight = std::max(std::max(numbers[2], 0.0) * line - between, 0.0);
        // Below one line the number is a part of the least height.
        const bool isPart = numbers[3] >= 0 && numbers[3] < 1;
        mostHeight = isPart ? numbers[3] * leastHeight : std::max(limit(numbers[3], line) - between, 0.0);
        leastHeight = std::min(leastHeight, mostHeight);
    }

    double leastWidth, mostWidth, leastHeight, mostHeight;
};

}

void InputFieldBox::measureContent(ControlFrame& frame)
{
    const int before = child()->characterCount;
    showValue(frame.info());
    KeepSelection(frame.info(), frame.offset() + characterOffsetToChild(0), before, child()->characterCount);
    FormatLimits room = frame.contentExtent();
    const FieldLimits limits(
        optionValues()->option(CommandOrOption::InputFieldBoxOptionsFieldSize)->doubleValues(),
        frame.metrics().emWidth, frame.style());
    if (frame.size().isWidthAutomatic) {
        room.width = std::clamp(FixCoord(std::min(limits.mostWidth, double(room.width))), FixCoordsPerPoint,
                                UnboundedWidth);
        // Numbers stay on their line: the panel of a slider would jump.
        room.breaksLines |= limits.mostWidth < Unlimited && valueKind != TypedValueKind::Number;
    }
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, &frame.info()), room);

    const Rect content = ContentBounds(*child());
    const double wide = std::clamp(double(content.width()), limits.leastWidth, limits.mostWidth);
    const double high = std::clamp(double(content.height()), limits.leastHeight, limits.mostHeight);
    // However small the field is, code that somebody types or pastes can be read before it is evaluated.
    const bool showsCode =
        edited && valueKind != TypedValueKind::String && valueKind != TypedValueKind::Number;
    const Point needed = showsCode ? Point{content.width(), content.height()} : Point();
    placeContent(frame, {0, 0, FixCoord(wide), FixCoord(high)}, needed);
}

// Drawing and writing.

bool InputFieldBox::draw(int x, int y, int position, DrawingWalk& data)
{
    // The mark of an empty operand belongs to formulas.
    const bool isBlank = isPlainText() && isEmpty();
    return DrawWithClippedContent(*this, isBlank ? EmptyRect : contentPlace, x, y, position, data);
}

void InputFieldBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (!hasFrame())
        return;
    ButtonInfo info;
    describe(info, frame);
    info.kind = ButtonKind::InputField;
    info.pressed = info.hover = false;
    graphics.drawControl(info);
}

std::vector<ExprRef> InputFieldBox::writtenArguments() const
{
    std::vector<ExprRef> written = {ExprRef(value()->written())};
    if (writtenKind)
        written.push_back(writtenKind);
    return written;
}
