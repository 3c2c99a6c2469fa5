#include "Kernels/Dynamic/EventValues.h"

#include "Boxes/Box.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Cells/Layout/CellGeometry.h"
#include "Drawing/Screens.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Kernels/Packets/Answers.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"

#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

namespace {

int pointerTrigger = 0, modifiersTrigger = 0;

DesktopEvent eventOf(EvaluationData const& data)
{
    if (data.event)
        return *static_cast<DesktopEvent const*>(data.event);
    DesktopEvent now;
    FillEventFromInput(now);
    return now;
}

// What stands behind the name in MousePosition[…], CurrentValue["MousePosition"] or
// CurrentValue[{"MousePosition", …}].
std::vector<ExprObject const*> argumentsOf(ExprObject const* request)
{
    std::vector<ExprObject const*> arguments;
    if (request->isAtom())
        return arguments;
    const std::string_view head = request->head()->text() ? request->head()->text() : "";
    const bool isOfItem = head.ends_with("Value"); // CurrentValue, FrontEndValue
    ExprObject const* const holder = isOfItem ? request->part(request->length()) : request;
    if (isOfItem && !holder->isList())
        return arguments;
    for (int i = isOfItem ? 2 : 1; i <= holder->length(); ++i)
        arguments.push_back(holder->part(i));
    return arguments;
}

// Whole numbers where both are.
ExprRef pointExpr(double x, double y)
{
    const bool isWhole = x == std::floor(x) && y == std::floor(y);
    return isWhole ? MakeListExpr({int(x), int(y)}) : MakeListExpr({x, y});
}

// A point, and what it is measured in.
struct Position
{
    std::string_view name; // of the system, without "Absolute" or "Scaled"
    FixCoord x, y, width, height;

    ExprRef absolute() const { return pointExpr(FixCoordToPoints(x), FixCoordToPoints(y)); }
    ExprRef scaled() const
    {
        return pointExpr(double(x) / std::max(width, 1), double(y) / std::max(height, 1));
    }
};

// From the lower left corner up.
Position inRect(std::string_view name, Point point, Rect const& rect)
{
    return {name, point.x - rect.left, rect.bottom - point.y, rect.width(), rect.height()};
}

Rect placeInCell(Box const& box)
{
    CoordinateFrames frames;
    const Point origin = BoxComputeRootOffset(&box, frames);
    return box.boundingRect(origin.x, origin.y);
}

std::vector<Position> positions(DesktopEvent const& event)
{
    const PointerPlace here(event);
    PointerPlace const& place = PlaceOfPress() ? *PlaceOfPress() : here;
    const Rect screen = GetWholeMainScreen();
    std::vector<Position> all = {{"Screen", here.onDesktop.x, here.onDesktop.y,
                                  screen.width() - FixCoordsPerPoint, screen.height() - FixCoordsPerPoint}};
    NotebookWindow* const window = place.notebook ? WindowOf(*place.notebook) : nullptr;
    if (!window)
        return all;
    NotebookView& view = window->view();
    const Point inWindow = view.pointOf(event);
    const Point document = view.sizeOfContent();
    all.push_back({"Window", inWindow.x, inWindow.y, view.area().width(), view.area().height()});
    all.push_back({"Document", inWindow.x + view.scrollLeft(), FixCoord(inWindow.y + view.scrollTop()),
                   document.x, document.y});
    if (!place.cell)
        return all;
    CellsView const& cells = window->viewOf(*place.cell);
    const Point inCell = cells.inCell(*place.cell, cells.pointOf(event));
    all.push_back(inRect("Cell", inCell, CellBounds(*place.cell)));
    all.push_back(inRect("CellContents", inCell, place.cell->frame.content));
    if (const std::vector<Box const*> handlers = EventHandlersAround(place.box()); !handlers.empty())
        all.push_back(inRect("EventHandler", inCell, placeInCell(*handlers.front())));
    return all;
}

struct NamedValue
{
    std::string_view name;
    ExprRef value;
};

// In the graphic under the pointer, or in which the button was pressed; none outside of any.
std::vector<NamedValue> positionsInGraphic(DesktopEvent const& event)
{
    const PointerPlace here(event);
    PointerPlace const& place = PlaceOfPress() ? *PlaceOfPress() : here;
    NotebookWindow* const window = place.notebook ? WindowOf(*place.notebook) : nullptr;
    Box* const box = window ? FindEnclosingGraphic(const_cast<Box*>(place.box())) : nullptr;
    if (!box)
        return {};
    CellsView const& cells = window->viewOf(*place.cell);
    const Point inCell = cells.inCell(*place.cell, cells.pointOf(event));
    const GraphicsPoint pointed = PlaceInGraphic(static_cast<GraphicRoot&>(*box), inCell);
    const auto pair = [](FloatPoint const& point) { return MakeListExpr({point.x, point.y}); };
    const ExprRef scaled = pair(pointed.scaled);
    std::vector<NamedValue> values = {{"GraphicsAbsolute", inRect({}, inCell, placeInCell(*box)).absolute()},
                                      {"GraphicsScaled", scaled},
                                      {"GraphicsImageScaled", pair(pointed.imageScaled)}};
    if (!box->is(BoxFlag::Graphics3DRoot)) {
        values.insert(values.begin(), {"Graphics", pair(pointed.plain)});
        return values;
    }
    // In space no single point of the plot lies under the pointer, but a line that goes through its box.
    const auto toList = [](Vector3 const& place) { return MakeListExpr({place.x, place.y, place.z}); };
    const auto [enters, leaves] = static_cast<Graphics3DBox const*>(box)->camera().lineOfSight(pointed.plain);
    values.insert(
        values.begin(),
        {{"Graphics", scaled}, {"Graphics3DBoxIntercepts", MakeListExpr(toList(enters), toList(leaves))}});
    return values;
}

ExprRef allPositions(DesktopEvent const& event)
{
    std::vector<ExprRef> rules;
    for (NamedValue const& each : positionsInGraphic(event))
        rules.push_back(MakeRuleExpr(MakeStringExpr(std::string(each.name)), each.value));
    for (Position const& position : positions(event)) {
        const std::string name(position.name);
        rules.push_back(MakeRuleExpr(MakeStringExpr(name + "Absolute"), position.absolute()));
        rules.push_back(MakeRuleExpr(MakeStringExpr(name + "Scaled"), position.scaled()));
        if (name == "EventHandler")
            rules.push_back(MakeRuleExpr(MakeStringExpr(name + "Automatic"), position.scaled()));
    }
    return MakeListExpr(std::span(rules));
}

// "Notebook", "Cell", or the type of a box around the one that asks, as in "Button".
bool isPointerInside(std::string_view kind, DesktopEvent const& event, EvaluationContext const& asker)
{
    const PointerPlace here(event);
    PointerPlace const& place = PlaceOfPress() ? *PlaceOfPress() : here;
    if (place.notebook.get() != asker.notebook())
        return false;
    if (kind == "Notebook")
        return true;
    if (!place.cell || !asker.cell() || place.cell.get() != &OutermostCell(*asker.cell()))
        return false;
    Box const* box = kind == "Cell" ? nullptr : asker.box();
    while (box && box->type().name != std::string(kind) + "Box")
        box = box->parent;
    return !box || placeInCell(*box).contains(place.inCell);
}

// MousePosition[system, default], or {system, kind} for a value only while the pointer is inside what asks.
ExprRef mousePosition(ExprObject const* request, EvaluationData& data)
{
    RegisterDependency(data, &pointerTrigger);
    const DesktopEvent event = eventOf(data);
    const std::vector<ExprObject const*> arguments = argumentsOf(request);
    ExprObject const* system = arguments.empty() ? nullptr : arguments[0];
    const ExprRef otherwise = arguments.size() > 1 ? ExprRef(arguments[1]) : ExprRef(Symbol::None);
    if (system && system->isListOf(2) && data.context) {
        if (!isPointerInside(system->text(2) ? system->text(2) : "", event, *data.context))
            return otherwise;
        system = system->part(1);
    }
    const std::string_view name = system && system->text() ? system->text() : "All";
    if (name == "All")
        return allPositions(event);
    for (NamedValue const& each : positionsInGraphic(event))
        if (name == each.name || (name == "EventHandlerAutomatic" && each.name == "Graphics"))
            return each.value;
    for (Position const& position : positions(event)) {
        if (!name.starts_with(position.name))
            continue;
        const std::string_view kind = name.substr(position.name.size());
        if (kind == "Absolute")
            return position.absolute();
        if (kind == "Scaled" || kind == "Automatic")
            return position.scaled();
    }
    return otherwise;
}

constexpr struct
{
    EventModifier key;
    std::string_view name;
} Modifiers[] = {
    {ShiftKey, "Shift"}, {CtrlKey, "Command"}, {CtrlKey, "Alt"}, {AltKey, "Option"}, {SuperKey, "Control"}};

ExprRef modifierNames()
{
    std::vector<ExprRef> names;
    for (auto const& [key, name] : Modifiers)
        if (GetCurrentModifiers() & key)
            names.push_back(MakeStringExpr(name));
    return MakeListExpr(std::span(names));
}

ExprRef modifierKeys(ExprObject const* request, EvaluationData& data)
{
    RegisterDependency(data, &modifiersTrigger);
    const std::vector<ExprObject const*> arguments = argumentsOf(request);
    const std::string_view asked = !arguments.empty() && arguments[0]->text() ? arguments[0]->text() : "All";
    if (asked == "All")
        return modifierNames();
    for (auto const& [key, name] : Modifiers)
        if (name == asked)
            return TruthExpr(GetCurrentModifiers() & key);
    return Symbol::Failed;
}

template <EventModifier key>
ExprRef isKeyDown(ExprObject const*, EvaluationData& data)
{
    RegisterDependency(data, &modifiersTrigger);
    return TruthExpr(GetCurrentModifiers() & key);
}

ExprRef buttonNumbers()
{
    constexpr int most = 32;
    const unsigned state = unsigned(GetHeldMouseButtons(-1));
    std::vector<ExprRef> numbers;
    for (int button = 1; button <= most; ++button)
        if (state >> (button - 1) & 1)
            numbers.push_back(MakeIntegerExpr(button));
    return MakeListExpr(std::span(numbers));
}

ExprRef mouseButtons(ExprObject const*, EvaluationData& data)
{
    RegisterDependency(data, &pointerTrigger);
    return buttonNumbers();
}

ExprRef mouseButtonTest(ExprObject const* request, EvaluationData& data)
{
    RegisterDependency(data, &pointerTrigger);
    const std::vector<ExprObject const*> arguments = argumentsOf(request);
    const int button = arguments.empty() ? 1 : arguments[0]->integerValue();
    if (button < 1 || button > 32)
        return Symbol::Failed;
    return TruthExpr(unsigned(GetHeldMouseButtons(-1)) >> (button - 1) & 1);
}

ExprRef eventTime(ExprObject const*, EvaluationData& data)
{
    return MakeRealExpr(eventOf(data).time);
}

ExprRef eventData(ExprObject const*, EvaluationData& data)
{
    const DesktopEvent event = eventOf(data);
    const auto rule = [](char const* name, ExprRef value) {
        return MakeRuleExpr(MakeStringExpr(name), std::move(value));
    };
    std::vector<ExprRef> rules = {
        rule("EventTime", MakeRealExpr(event.time)), rule("ModifierKeys", modifierNames()),
        rule("MousePosition", allPositions(event)), rule("MouseButtons", buttonNumbers()),
        rule("MouseClickCount", MakeIntegerExpr(std::max(event.clickCount, 1)))};
    if (data.commandData)
        rules.emplace_back(data.commandData);
    return MakeListExpr(std::span(rules));
}

}

void RegisterEventValues()
{
    constexpr struct
    {
        char const* item; // of CurrentValue
        FrontEndValueGetter get;
    } values[] = {
        {"MousePosition", mousePosition},
        {"EventAbsoluteTime", eventTime},
        {"EventData", eventData},
        {"ModifierKeys", modifierKeys},
        {"ShiftKey", isKeyDown<ShiftKey>},
        {"ControlKey", isKeyDown<SuperKey>},
        {"AltKey", isKeyDown<CtrlKey>},
        {"CommandKey", isKeyDown<CtrlKey>},
        {"OptionKey", isKeyDown<AltKey>},
        {"MouseButtons", mouseButtons},
        {"MouseButtonTest", mouseButtonTest},
    };
    for (auto const& [item, get] : values) {
        RegisterFrontEndValue(item, get);
        RegisterFrontEndValue(InternText("FrontEnd`CurrentValue`" + std::string(item)), get);
    }
    RegisterEvaluatorFunction("MousePosition", mousePosition, true);
}

void PointerHasMoved()
{
    GetOptionTriggers().fire(&pointerTrigger);
}

void ModifiersHaveChanged()
{
    GetOptionTriggers().fire(&modifiersTrigger);
}
