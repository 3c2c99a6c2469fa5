// Kernels move the mouse, click and type as a user would, for demonstrations and tests. What they send takes
// the road of real input.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/String.h"
#include "Foundation/System/Threads.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ScreenPlaces.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/PacketNumbers.h"
#include "Platform/EventUtilities.h"
#include "Platform/KeyEventTranslation.h"

#include <algorithm>
#include <array>

namespace {

constexpr int MostClicks = 4; // in a row that mean something

int waitingInputs = 0; // that were sent and not yet heard

void post(DesktopEvent event)
{
    event.setParameter(EventParameter::Simulated, true);
    event.post();
}

void postEnd()
{
    ++waitingInputs;
    CallOnMainThread([] { --waitingInputs; });
}

std::uint16_t takeModifiers(PacketCall& call)
{
    constexpr std::pair<std::string_view, EventModifier> names[] = {
        {"ShiftKey", ShiftKey}, {"CommandKey", CtrlKey}, {"OptionKey", AltKey}, {"ControlKey", SuperKey}};
    const ExprRef list = call.argument();
    if (!list->isList())
        throw NothingThere();
    std::uint16_t modifiers = 0;
    for (int i = 1; i <= list->length(); ++i)
        for (auto const& [name, modifier] : names)
            if (list->text(i) && name == list->text(i))
                modifiers |= modifier;
    return modifiers;
}

enum class Space
{
    GlobalCoordinates,
    WindowCoordinates,
    CellCoordinates,
    CellContentsCoordinates,
    FrameCoordinates,
    SelectionCoordinates
};

// What the points of a packet are counted from.
struct Origin
{
    Space space{};
    LiveRef<Notebook> notebook;
    LiveRef<Cell> cell;
};

Origin takeOrigin(PacketCall& call)
{
    constexpr std::array<std::string_view, 6> names = {"GlobalCoordinates", "WindowCoordinates",
                                                       "CellCoordinates",   "CellContentsCoordinates",
                                                       "FrameCoordinates",  "SelectionCoordinates"};
    const std::string name = call.text();
    const auto found = std::ranges::find(names, name);
    if (found == names.end())
        throw NothingThere();
    Origin origin;
    origin.space = Space(found - names.begin());
    if (origin.space == Space::WindowCoordinates)
        origin.notebook = call.notebook();
    else if (origin.space != Space::GlobalCoordinates) {
        origin.cell = FindReferredCell(call.argument().get());
        if (!origin.cell)
            throw NothingThere();
        origin.notebook = origin.cell->notebook();
    }
    return origin;
}

Rect areaInCell(Cell& cell, Space space, ExprObject const* range)
{
    LayoutCell(cell);
    if (space == Space::CellContentsCoordinates)
        return cell.frame.content;
    if (space == Space::FrameCoordinates)
        return cell.frame.border;
    if (space != Space::SelectionCoordinates)
        return CellBounds(cell);
    const CellScope scope(cell);
    const std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    if (!selection || !range || !range->isListOf(2))
        return cell.frame.content;
    scope.shown().select(*selection, range->partInteger(1), range->partInteger(2));
    return scope.shown().selectionRect(*selection);
}

// On the desktop. {x, y}; in a selection {{first, last}, {fx, fy}, {x, y}}, from -1 at its left and top edge
// to 1.
Point pointOf(Origin const& origin, ExprObject const* given)
{
    const bool isInSelection = origin.space == Space::SelectionCoordinates;
    ExprObject const* const offset = isInSelection && given->isListOf(3) ? given->part(3) : given;
    if (!offset->isListOf(2))
        throw NothingThere();
    Point point = {offset->partInteger(1) * FixCoordsPerPoint, offset->partInteger(2) * FixCoordsPerPoint};
    NotebookWindow* const window = origin.notebook ? WindowOf(*origin.notebook) : nullptr;
    if (!window)
        return point;
    Rect area = window->globalContentBounds();
    if (origin.cell) {
        area = OnDesktop(*origin.cell,
                         areaInCell(*origin.cell, origin.space, isInSelection ? given->part(1) : nullptr));
    }
    point.x += area.left;
    point.y += area.top;
    if (isInSelection && given->isListOf(3) && given->part(2)->isListOf(2)) {
        point.x += FixCoord((given->part(2)->partReal(1) + 1) / 2 * area.width());
        point.y += FixCoord((given->part(2)->partReal(2) + 1) / 2 * area.height());
    }
    return point;
}

DesktopEvent mouseEvent(EventKind kind, Point place, std::uint16_t modifiers)
{
    DesktopEvent event(kind);
    event.button = kind == EventKind::MouseMoved ? MouseButton::None : MouseButton::Primary;
    event.location = place;
    event.modifiers = modifiers;
    return event;
}

template <bool clicks>
void move(PacketCall& call)
{
    const Origin origin = takeOrigin(call);
    const int count =
        call.argumentsLeft() > 1 && call.nextArgument()->isMachineInteger() ? call.integer() : 1;
    const std::uint16_t modifiers = call.argumentsLeft() > 1 ? takeModifiers(call) : 0;
    const Point place = pointOf(origin, call.argument().get());
    post(mouseEvent(EventKind::MouseMoved, place, modifiers));
    for (int click = 0; clicks && click < std::min(count, MostClicks); ++click) {
        post(mouseEvent(EventKind::MouseDown, place, modifiers));
        post(mouseEvent(EventKind::MouseUp, place, modifiers));
    }
    postEnd();
}

// Along all points, the button held.
void drag(PacketCall& call)
{
    const Origin origin = takeOrigin(call);
    const std::uint16_t modifiers = call.argumentsLeft() > 1 ? takeModifiers(call) : 0;
    const ExprRef path = call.argument();
    if (!path->isList() || path->length() == 0)
        throw NothingThere();
    std::vector<Point> places;
    for (int i = 1; i <= path->length(); ++i)
        places.push_back(pointOf(origin, path->part(i)));
    post(mouseEvent(EventKind::MouseDown, places.front(), modifiers));
    for (Point const& place : std::span(places).subspan(1))
        post(mouseEvent(EventKind::MouseDragged, place, modifiers));
    post(mouseEvent(EventKind::MouseUp, places.back(), modifiers));
    postEnd();
}

void typeKeys(PacketCall& call)
{
    const std::string typed = call.text();
    const std::uint16_t modifiers = call.argumentsLeft() > 0 ? takeModifiers(call) : 0;
    const String characters{std::string_view(typed)};
    for (const Unicode character : characters.view()) {
        const bool isLineEnd = character == '\n' || character == '\r';
        DesktopEvent event = isLineEnd ? KeyPress("Return") : DesktopEvent(EventKind::KeyDown);
        if (!isLineEnd)
            event.text = String(std::u16string_view(&character, 1));
        event.modifiers = modifiers;
        post(event);
        event.kind = EventKind::KeyUp;
        post(event);
    }
    postEnd();
}

void isPending(PacketCall& call)
{
    call.reply(TruthExpr(waitingInputs > 0));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SimulateMouseMove, move<false>, 2},
    {PacketCommand::SimulateMouseClick, move<true>, 2},
    {PacketCommand::SimulateMouseDrag, drag, 2},
    {PacketCommand::SimulateKeyPress, typeKeys, 1},
    {PacketCommand::SimulatedEventPending, isPending, 0, true},
};

}

void InitSimulatedInput()
{
    AddPacketHandlers(Handlers);
}
