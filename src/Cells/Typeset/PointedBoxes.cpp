#include "Cells/Typeset/PointedBoxes.h"

#include "Boxes/BoxErrors.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/HitTest.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Typeset/CoordinatesTool.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Controls/AnimatorBox.h"
#include "Controls/ButtonBox.h"
#include "Controls/TooltipBox.h"
#include "Editing/Selection.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/GraphicRoot.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Platform/EventUtilities.h"

#include <array>
#include <cmath>
#include <numbers>
#include <string_view>

namespace {

using namespace std::string_view_literals;

// Text may run in any direction, the cursor in one of four.
MouseCursor textCursor(Box const& box)
{
    using enum MouseCursor;
    constexpr std::array cursors = {Text, TextUp45, TextUp90, TextUp135};
    const Transform2D place = BoxRootTransform(&box);
    const double eighths = -std::atan2(place.b, place.a) / (std::numbers::pi / 4);
    return cursors[std::size_t(std::lround(eighths) + 8) % cursors.size()];
}

MouseCursor cursorFor(HitTest const& info, Box const& box)
{
    if (info.cursor == PointerCursor::BoxSelection)
        return MouseCursor::BoxSelection;
    return IsFreelySelectable(box.resolvedStyle) ? textCursor(box) : MouseCursor::Arrow;
}

// Which value is shown there, or what it is tagged as.
std::u16string nameOf(Box const& box)
{
    const std::vector<ExprRef> arguments = box.writtenArguments();
    char const* const name = arguments.empty() ? nullptr : arguments.front()->text();
    const bool isNamed = !arguments.empty() && !(name && name == "None"sv);
    return isNamed ? std::u16string(ExprToUnicode(arguments.front().get()).view()) : std::u16string();
}

// A link says where it leads, whatever its author has written. Only its function is worked out for that.
std::u16string noteOf(ButtonBox const& button)
{
    const std::u16string address =
        button.isLink() ? ShownAddressOf(EvaluationContext(button), *button.call({})) : std::u16string();
    return address.empty() ? button.note() : address;
}

// The outermost control or tag speaks for all that is in it.
class StatusText
{
public:
    void look(Box const& box)
    {
        using enum BoxTypeNumber;
        const bool isOpen = !speaker || speaker->is(PaneSelectorBox) || speaker->is(TabViewBox);
        if (isOpen && box.is(BoxFlag::Value))
            text = nameOf(box);
        else if (!speaker && box.is(TagBox) && !(text = nameOf(box)).empty())
            speaker = &box;
        else if (!speaker && box.is(BoxFlag::Control) && !box.is(BoxFlag::Dynamic))
            speakFor(box);
    }

    std::u16string text;

private:
    void speakFor(Box const& control)
    {
        speaker = &control;
        if (control.is(BoxTypeNumber::ButtonBox))
            text = noteOf(static_cast<ButtonBox const&>(control));
    }

    Box const* speaker = nullptr;
};

// What the box itself has to say there; null without anything.
ExprRef tooltipOf(Box const& box, Point point)
{
    if (auto const* const animator = dynamic_cast<AnimatorBox const*>(&box))
        return animator->tooltipAt(PointInControl(*animator, point));
    return box.is(BoxTypeNumber::TooltipBox) ? static_cast<TooltipBox const&>(box).tooltip() : nullptr;
}

// From the outermost to the innermost. A graphic is selected as a whole, yet its elements speak for
// themselves.
std::vector<Box const*> boxesAround(Box& root, Point point, HitTest const& info)
{
    std::vector<Box const*> boxes(info.boxPath.begin(), info.boxPath.end());
    if (Box const* const graphic = GraphicsAt(root, point).graphic) {
        const std::ptrdiff_t outer = std::ssize(boxes);
        for (Box const* box = root.boxAtPoint(point); box != graphic; box = box->parent)
            boxes.insert(boxes.begin() + outer, box);
    }
    return boxes;
}

}

PointedContent PointAtBoxes(Box& root, Point point)
{
    Selection hit(&root, Place::current());
    hit.setCaret(0);
    hit.type = SelectNone;
    HitTest info(point, &root);
    info.selectsUnits = true;
    root.selectAtPoint(point, 0, hit, info);

    PointedContent pointed;
    StatusText status;
    for (Box const* const box : boxesAround(root, point, info)) {
        const ExprRef error = BoxErrorTooltip(*box);
        if (const ExprRef tooltip = error ? error : tooltipOf(*box, point)) {
            const bool hasDelay = !error && box->is(BoxTypeNumber::TooltipBox);
            pointed.tooltip = tooltip;
            pointed.tooltipDelay = hasDelay ? static_cast<TooltipBox const*>(box)->delay() : -1;
        }
        status.look(*box);
    }
    pointed.status = std::move(status.text);
    pointed.cursor = cursorFor(info, info.boxPath.empty() ? root : *info.boxPath.back());
    if (const auto cursor = CursorInGraphic(root, point, GetCurrentModifiers()))
        pointed.cursor = *cursor;
    if (ExprRef coordinates = CoordinatesTooltip(root, point)) {
        pointed.tooltip = std::move(coordinates);
        pointed.tooltipFollows = true;
    }
    return pointed;
}
