#include "Controls/ButtonBox.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Controls/DynamicModuleBox.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

// What the front end can do by itself needs no kernel, whoever is named.
class ButtonAction final : public ControlTask
{
public:
    ButtonAction(ExprRef call, ActionMethod const& method, bool isUsersAct)
        : call(std::move(call)), method(method), isUsersAct(isUsersAct)
    {}

    void run(ControlBox& control) override
    {
        if (!isUsersAct)
            return act(control);
        GetEvaluationServices().whenTrusted(EvaluationContext(control), call.get(),
                                            [action = *this, button = control.handle()] {
                                                if (button)
                                                    action.act(button->control);
                                            });
    }

private:
    void act(ControlBox& control) const
    {
        EvaluationContext context(control);
        EvaluationData data(&context);
        data.trusted = true;
        constexpr int synchronous = 1, queued = 3;
        data.updateMode = method.isPreemptive ? synchronous : queued;
        // The variables of modules are known here, and go to the kernel from here.
        const bool hasVariables = method.evaluator && InnermostModuleAround(&control);
        if (isUsersAct && (hasVariables || IsAnsweredInFrontEnd(call.get(), data)))
            EvaluateOptionExpression(call.get(), data);
        else
            GetEvaluationServices().runAction(context, call.get(), CodeAuthor::Document, method);
    }

    ExprRef const call;
    ActionMethod const method;
    bool const isUsersAct;
};

class ButtonPress final : public ClickPress
{
public:
    ButtonPress(ButtonBox& button, ControlPoint const& at) : ClickPress(button, at), button(button) {}

private:
    void click(ControlPoint const& at) override
    {
        task = std::make_unique<ButtonAction>(button.call({at.point, at.modifiers, clickCount}),
                                              button.method(), !at.isPassing);
    }

    ButtonBox& button;
};

ExprRef contentExpression(Box const& box)
{
    const BoxSlot copy = StripPassThroughBoxes(&box)->clone();
    return copy->is(BoxTypeNumber::BoxDataBox) ? ExpressionFromBox(*copy)
                                               : MakeFunctionExpr("BoxData", ExpressionFromBox(*copy));
}

// So many boxes further out, as people count them; the whole content where there are fewer.
constexpr int WholeContent = std::numeric_limits<int>::max();
Box const* ancestor(Box const& box, int level)
{
    Box const* found = &box;
    for (Box const* around = box.parent; around && level > 0; around = around->parent) {
        if (around->is(BoxFlag::PassThrough))
            continue;
        found = around;
        --level;
    }
    return found;
}

ExprRef heldKeys(unsigned modifiers)
{
    struct Key
    {
        unsigned mask;
        char const* name;
    };
    std::vector<ExprRef> held;
    for (Key const& key :
         {Key{ShiftKey, "Shift"}, Key{CtrlKey, "Command"}, Key{AltKey, "Option"}, Key{SuperKey, "Control"}})
        if (modifiers & key.mask)
            held.push_back(MakeStringExpr(key.name));
    return MakeListExpr(std::span(held));
}

std::uint16_t dimmed(std::uint16_t part)
{
    constexpr int middle = 32767;
    return std::uint16_t(int((part - middle) * 0.3) + middle);
}

}

// Its action.

std::unique_ptr<ControlPress> ButtonBox::press(ControlPoint const& at)
{
    return std::make_unique<ButtonPress>(*this, at);
}

ExprRef ButtonBox::source() const
{
    using enum ButtonSource;
    ExprObject const* const level = option(Option::ButtonSource).written();
    if (level->isMachineInteger())
        return contentExpression(*ancestor(*this, level->integerValue()));
    auto which = option(Option::ButtonSource).keywordValue<ButtonSource>();
    if (which == Automatic)
        which =
            optionValues()->hasOption(type().firstOption + Option::ButtonData) ? ButtonData : ButtonContents;
    switch (which) {
    case ButtonContents:
        return contentExpression(*child());
    case ButtonData:
        return option(Option::ButtonData).written();
    case DialogBox:
        return contentExpression(*this);
    case Cell:
        return GetCellServices().cellExpression(Place::current());
    case Notebook:
        return GetCellServices().notebookExpression(Place::current());
    default:
        return contentExpression(*ancestor(*this, WholeContent));
    }
}

ExprRef ButtonBox::call(ControlPoint const& at) const
{
    return MakeFunctionExpr(ToFunctionExpr(option(Option::ButtonFunction).written()), source(),
                            ExprRef(option(Option::ButtonData).written()), MakeIntegerExpr(at.clickCount),
                            heldKeys(at.modifiers));
}

bool ButtonBox::isLink() const
{
    ExprObject const* const function = option(Option::ButtonFunction).written();
    ExprObject const* const body = function->isCallOf(Symbol::Function, 1) ? function->part(1) : function;
    return body->isCallOf("FrontEndExecute", 1) && body->part(1)->isListOf(1) &&
           body->part(1, 1)->isCallOf("FrontEnd`NotebookLocate", 1);
}

ActionMethod ButtonBox::method() const
{
    return {option(Option::Evaluator).textValue(),
            option(Option::Method).keywordValue<EventMethod>() == EventMethod::Preemptive};
}

void ButtonBoxOptions::optionsChanged()
{
    using enum CommandOrOption;
    if (!hasOption(ButtonBoxOptionsButtonExpandable) || hasOption(ButtonBoxOptionsImageSize))
        return;
    const bool isExpandable = option(ButtonBoxOptionsButtonExpandable)->boolValue();
    setOptionFromExpr(ButtonBoxOptionsImageSize, MakeSymbolExpr(isExpandable ? "Full" : "Automatic").get());
    setPresent(ButtonBoxOptionsImageSize);
    setPresent(ButtonBoxOptionsButtonExpandable, false);
}

std::u16string ButtonBox::note() const
{
    ExprObject const* shown = option(Option::ButtonNote).value();
    const auto is = [&](char const* word) {
        return shown && shown->text() && !std::strcmp(shown->text(), word);
    };
    if (is("ButtonData"))
        shown = option(Option::ButtonData).written();
    if (!shown || is("None") || is("Automatic"))
        return {};
    return std::u16string(ExprToUnicode(shown).view());
}

// Layout. Its size follows the content; in a grid the button fills its place.

ImageSize ButtonBox::resolveSize(FormatLimits const& available) const
{
    FormatLimits open = available;
    open.width = open.height = UnboundedWidth;
    return ControlBox::resolveSize(open);
}

Rect ButtonBox::contentBounds() const
{
    return ContentBounds(*child(), option(Option::ButtonMinHeight).doubleValue());
}

void ButtonBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent, FormatPass*)
{
    if (!hasFrame() ||
        ControlBox::option(ControlOption::ImageSize).doubleValues()[1] != OptionCode::ImageFull)
        return;
    const FixCoord wider = std::max(newWidth - width, 0);
    const FixCoord higher = std::max(newAscent + newDescent - ascent - descent, 0);
    const FixCoord up = higher ? newAscent - ascent : 0;
    for (Rect* const rect : {&frameRect, &contentPlace}) {
        rect->right += wider;
        rect->top -= up;
        rect->bottom += higher - up;
    }
    setMetrics(width + wider, ascent + up, descent + higher - up);
    alignContent({contentPlace.width(), contentPlace.height()});
}

CellStyle* ButtonBox::ownStyle(CellStyle* style, FormatPass* info)
{
    style = ControlWithContent::ownStyle(style, info);
    const auto isActive = option(Option::Active).keywordValue<Decision>();
    if (isActive != Decision::Automatic)
        style = SetCellStyleBool(style, StyleOption::Active, isActive != Decision::False);
    if (GetCellStyleBool(style, StyleOption::Enabled))
        return style;
    RGBColor color = GetFontColor(style->font);
    for (std::uint16_t* const part : {&color.red, &color.green, &color.blue})
        *part = dimmed(*part);
    return CellStyleWithFont(style, SetFontColor(style->font, color));
}

// Clicks on the content reach the button.
CellStyle* ButtonBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style = StyleOnGround(style, ControlBox::option(ControlOption::Background).colorValue());
    return option(Option::Active).keywordValue<Decision>() == Decision::False
               ? style
               : SetCellStyleBool(style, StyleOption::Active, false);
}

ButtonKind ButtonBox::frameKind() const
{
    return KindOfFrame(option(Option::ButtonFrame).keywordValue<ButtonFrame>());
}

FixCoord ButtonBox::automaticFrameMargin() const
{
    return std::max(RoundedLength(option(Option::ButtonMargins).doubleValue() * FixCoordsPerPoint) -
                        FixCoordsPerPoint,
                    0);
}

// Drawing.

void ButtonBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (!hasFrame())
        return;
    ButtonInfo info;
    describe(info, frame);
    info.kind = frameKind();
    info.pressed = info.pressed || ControlBox::option(ControlOption::Appearance).appearanceValue().state ==
                                       AppearanceState::Pressed;
    graphics.drawControl(info);
}

void ButtonBox::drawOverlay(int x, int y, int position, DrawingWalk& data) const
{
    ControlWithContent::drawOverlay(x, y, position, data);
    Rect frame = frameRect;
    OffsetRect(frame, x, y);
    if (isPressed() && ButtonFrameInvertsWhenPressed(
                           &ControlBox::option(ControlOption::Background).colorValue(), frameKind()))
        data.graphics.invertRect(frame);
}
