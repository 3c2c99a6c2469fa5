#include "Controls/PopupMenuBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Controls/ControlFrame.h"
#include "Controls/ControlPress.h"
#include "Controls/ControlWithContent.h"
#include "Drawing/Fonts/LineHeights.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Platform/Menus/DesktopMenu.h"

#include <algorithm>
#include <cmath>

namespace {

bool isSeparator(MultiValuedControlBox::Entry const& entry)
{
    return entry.value->isSymbol() && std::string_view(entry.value->text()) == "Delimiter";
}

bool beginsWith(std::u16string_view name, std::u16string_view typed)
{
    return name.size() >= typed.size() &&
           std::ranges::equal(name.substr(0, typed.size()), typed, {}, Latin1ToLower, Latin1ToLower);
}

constexpr FixCoord ItemMargin = 4 * FixCoordsPerPoint, ItemIndent = 12 * FixCoordsPerPoint;

// The control may be laid out anew while the menu is open, so each item asks for its box when it is drawn.
void drawItem(Graphics& graphics, ControlRef const& menu, int entry)
{
    Box const* const box = menu ? static_cast<PopupMenuBox&>(menu->control).boxOfEntry(entry) : nullptr;
    if (box && box->resolvedStyle)
        DrawBox(graphics, const_cast<Box&>(*box), ItemIndent, ItemMargin - ContentBounds(*box).top, {},
                LargeRect);
}

class MenuChoice final : public ControlTask
{
public:
    explicit MenuChoice(Point corner) : corner(corner) {}

    void run(ControlBox& control) override
    {
        auto& popup = static_cast<PopupMenuBox&>(control);
        const CountedRef<DesktopMenu> menu(new DesktopMenu);
        const int count = int(popup.entries().size());
        for (int i = 0; i < count; ++i) {
            Box const* const box = popup.boxOfEntry(i);
            if (isSeparator(popup.entries()[std::size_t(i)]) || !box) {
                menu->appendItem({});
                continue;
            }
            const std::u16string name = GetCellServices().spokenText(*box);
            const int item = menu->appendItem(name.empty() ? u" " : name);
            const Point size = {box->width + 2 * ItemIndent, ContentBounds(*box).height() + 2 * ItemMargin};
            menu->setItemPainter(
                item, size, [ref = popup.handle(), i](Graphics& graphics) { drawItem(graphics, ref, i); });
            if (i == popup.currentIndex())
                menu->setItemMark(item, DesktopMenu::Mark::Checked);
        }
        chosen = menu->popUpAtPoint(corner, nullptr, popup.currentIndex() + 1) - 1;
    }

    void finish(ControlBox& control) override
    {
        auto& popup = static_cast<PopupMenuBox&>(control);
        if (chosen >= 0 && std::size_t(chosen) < popup.entries().size())
            popup.setValue(popup.entries()[std::size_t(chosen)].value);
    }

private:
    Point const corner; // on the desktop
    int chosen = -1;
};

class PopupPress final : public ControlPress
{
public:
    PopupPress(PopupMenuBox& popup, ControlPoint const& at)
    {
        Rect const& frame = popup.frame();
        const auto toDesktop = [&](FixCoord place, FixCoord clicked, FixCoord onDesktop) {
            return onDesktop + FixCoord((place - clicked) * at.scale);
        };
        task = std::make_unique<MenuChoice>(
            Point{toDesktop(frame.left, at.point.x, at.onDesktop.x),
                  toDesktop(popup.opensBelow() ? frame.bottom : frame.top, at.point.y, at.onDesktop.y)});
    }
};

}

BoxSlot PopupMenuBox::read(BoxArguments& arguments)
{
    Arguments taken;
    taken.takesDisplay = true;
    return readInto(std::make_unique<PopupMenuBox>(BoxTypeNumber::PopupMenuBox, nullptr), arguments, taken);
}

BoxSlot PopupMenuBox::boxOfPlainValue(ExprObject const* plain) const
{
    return BoxFromExpression(plain);
}

std::unique_ptr<ControlPress> PopupMenuBox::press(ControlPoint const& at)
{
    return entries().empty() ? nullptr : std::make_unique<PopupPress>(*this, at);
}

bool PopupMenuBox::doKeyAction(KeyAction key)
{
    if (key != KeyAction::Up && key != KeyAction::Down)
        return false;
    const int last = int(entries().size()) - 1, step = key == KeyAction::Up ? -1 : 1;
    int next = currentIndex() + step;
    while (next >= 0 && next <= last && isSeparator(entries()[std::size_t(next)]))
        next += step;
    if (next >= 0 && next <= last)
        setValue(entries()[std::size_t(next)].value);
    return true;
}

bool PopupMenuBox::chooseByText(std::u16string_view text)
{
    const int count = int(entries().size());
    for (int step = 1; step <= count; ++step) {
        const int index = (currentIndex() + step) % count;
        Box const* const box = boxOfEntry(index);
        if (!box || isSeparator(entries()[std::size_t(index)]) ||
            !beginsWith(GetCellServices().spokenText(*box), text))
            continue;
        if (index != currentIndex())
            setValue(entries()[std::size_t(index)].value);
        return true;
    }
    return false;
}

// FieldSize counts widths of the letter M, and lines.
void PopupMenuBox::measureContent(ControlFrame& frame)
{
    MultiValuedControlBox::measureContent(frame);
    if (hasDisplay())
        return;
    double const* const field =
        optionValues()->option(CommandOrOption::PopupMenuBoxOptionsFieldSize)->doubleValues();
    const auto limited = [](FixCoord length, double least, double most, FixCoord unit) {
        const auto bound = [=](double count) { return RoundedLength(count * unit); };
        const FixCoord largest = most < 0 ? UnboundedWidth : bound(most);
        return std::clamp(length, least < 0 ? 0 : std::min(bound(least), largest), largest);
    };
    if (frame.size().isWidthAutomatic)
        width = limited(width, field[0], field[1], frame.metrics().emWidth);
    if (frame.size().isHeightAutomatic)
        descent = limited(ascent + descent, field[2], field[3], GetStyleLineHeight(frame.style())) - ascent;
}

// What stands for all values stands alone.
ButtonKind PopupMenuBox::frameKind() const
{
    return hasDisplay() ? ButtonKind::None : MultiValuedControlBox::frameKind();
}

void PopupMenuBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (!hasFrame())
        return;
    ButtonInfo info;
    describe(info, frame);
    info.kind = frameKind();
    graphics.drawControl(info);
}
