#include "Editing/FormulaPlayer.h"

#include "Editing/EditingActions.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopEvent.h"

bool FormulaPlayer::hasCommand(CommandOrOption command)
{
    return command == CommandOrOption::InsertChar || command == CommandOrOption::Undo ||
           command == CommandOrOption::Redo || FindEditingAction(command);
}

Point FormulaPlayer::pointAt(StepPlace const& place)
{
    if (!place.isCharacter)
        return {PointsToFixCoord(place.x) + editor.origin.x, PointsToFixCoord(place.y) + editor.origin.y};
    const int character = int(place.x);
    Selection selection(&editor.root(), nullptr);
    selection.setRange(character, character + 1);
    selection.computeGeometry();
    const Rect rect = selection.screenBounds();
    return {rect.left + FixCoord((place.x - character) * rect.width()) + editor.origin.x,
            (rect.top + rect.bottom) / 2 + editor.origin.y};
}

void FormulaPlayer::press(StepPress const& press, int clickCount)
{
    if (press.cell)
        return complain("a formula has no cells");
    DesktopEvent event;
    event.button = MouseButton::Primary;
    event.modifiers = press.modifiers;
    event.clickCount = clickCount;
    const auto send = [&](EventKind kind, StepPlace const& place) {
        event.kind = kind;
        event.location = pointAt(place);
        editor.handleEvent(event);
    };
    StepPlace const& end = press.to ? *press.to : press.from;
    send(EventKind::MouseDown, press.from);
    if (press.to)
        send(EventKind::MouseDragged, end);
    send(EventKind::MouseUp, end);
}
