#include "Kernels/Dynamic/EventHandlers.h"

#include "Boxes/Wrappers/TagBox.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Controls/DynamicModuleBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Kernels/Dynamic/EventValues.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketOrigin.h"
#include "Kernels/Packets/PointQuestions.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandTable.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MousePress.h"

#include <array>
#include <cstdlib>
#include <optional>
#include <string_view>
#include <vector>

namespace {

enum class Order
{
    Before,
    After // what the program itself does
};

bool isSymbol(ExprObject const* value, std::string_view name)
{
    return value && value->isSymbol() && name == value->text();
}

// Arrow keys type nothing, but have characters here.
char16_t characterOfKey(DesktopEvent const& event)
{
    if (!event.text.isEmpty())
        return event.text[0];
    static const std::array arrows = {
        std::pair(KeyPress("Left").keyCode, u'\x1C'), std::pair(KeyPress("Right").keyCode, u'\x1D'),
        std::pair(KeyPress("Up").keyCode, u'\x1E'), std::pair(KeyPress("Down").keyCode, u'\x1F')};
    for (auto const& [key, character] : arrows)
        if (event.keyCode == key)
            return character;
    return 0;
}

// An event by all the names that a rule may call it.
class EventNames
{
public:
    explicit EventNames(ExprRef name) : names{std::move(name)} {}
    EventNames(std::string_view name, MouseButton button)
    {
        const bool isRight = button == MouseButton::Secondary;
        names = {MakeStringExpr((isRight ? "Right" : "Left") + std::string(name)), MakeStringExpr(name),
                 MakeListExpr(MakeStringExpr(name), MakeIntegerExpr(isRight ? 2 : 1))};
    }

    static EventNames ofKey(DesktopEvent const& event)
    {
        constexpr std::array special = {std::pair(10, "ReturnKeyDown"),     std::pair(13, "ReturnKeyDown"),
                                        std::pair(27, "EscapeKeyDown"),     std::pair(28, "LeftArrowKeyDown"),
                                        std::pair(29, "RightArrowKeyDown"), std::pair(30, "UpArrowKeyDown"),
                                        std::pair(31, "DownArrowKeyDown")};
        const ExprRef name = MakeStringExpr(event.kind == EventKind::KeyUp ? "KeyUp" : "KeyDown");
        EventNames result(name);
        const char16_t typed = characterOfKey(event);
        result.names.push_back(MakeListExpr(name, MakeStringExprFromUnicode(std::u16string_view(&typed, 1))));
        for (auto const& [character, specialName] : special)
            if (character == typed)
                result.names.push_back(MakeStringExpr(specialName));
        return result;
    }

    // As kernels and documents send it: "LeftMouseClicked" is known by its other names too.
    static EventNames ofSent(ExprRef const& name)
    {
        const std::string_view text = name->isString() ? name->text() : "";
        for (const std::string_view mouseEvent : {"MouseDown", "MouseDragged", "MouseUp", "MouseClicked"}) {
            if (text == "Left" + std::string(mouseEvent))
                return EventNames(mouseEvent, MouseButton::Primary);
            if (text == "Right" + std::string(mouseEvent))
                return EventNames(mouseEvent, MouseButton::Secondary);
        }
        return EventNames(name);
    }

    std::vector<ExprRef> const& all() const { return names; }

private:
    std::vector<ExprRef> names;
};

// The first rule whose key is exactly that; for the pattern _ the first of all. None counts as no rule.
ExprObject const* lookUp(ExprObject const& rules, ExprObject const* key)
{
    for (int i = 1; rules.isList() && i <= rules.length(); ++i) {
        ExprObject const* const rule = rules.part(i);
        const bool isMeant = rule->isRule() && (rule->part(1) == key || key->isCallOf("Blank", 0));
        if (isMeant)
            return isSymbol(rule->part(2), "None") ? nullptr : rule->part(2);
    }
    return nullptr;
}

ExprObject const* lookUp(ExprObject const& rules, char const* key)
{
    return lookUp(rules, MakeSymbolExpr(key).get());
}

struct FoundActions
{
    std::vector<ExprRef> list;  // the innermost first
    bool areOfDocument = false; // one of them
    int box = 0;                // the number of the innermost box that has one; 0 for none
};

class Search
{
public:
    Search(EventNames const& names, Order order) : names(names), order(order) {}

    bool goesOn = true;       // to the levels inside
    bool isForProgram = true; // nobody has taken it
    FoundActions actions;

    void look(ExprObject const* rules, bool areOfDocument)
    {
        for (ExprRef const& name : names.all())
            if (goesOn && rules)
                look(*rules, *name, areOfDocument);
    }

private:
    void look(ExprObject const& rules, ExprObject const& name, bool areOfDocument)
    {
        ExprObject const* const action = lookUp(rules, &name);
        ExprObject const* const asked = lookUp(rules, "EvaluationOrder");
        const bool isMatch = action || waitsForClick(rules, name);
        if (action && (!asked || isSymbol(asked, "Before")) == (order == Order::Before)) {
            ExprObject const* const passesUp = lookUp(rules, "PassEventsUp");
            actions.list.insert(actions.list.begin(),
                                MakeListExpr(passesUp ? ExprRef(passesUp) : MakeSymbolExpr("True"),
                                             MakeFunctionExpr("Hold", ExprRef(action))));
            actions.areOfDocument |= areOfDocument;
        }
        ExprObject const* const passesDown = lookUpPassing(rules);
        const bool isAutomatic = !passesDown || isSymbol(passesDown, "Automatic");
        const bool isKept = isMatch ? isSymbol(passesDown, "False") : isSymbol(passesDown, "None");
        goesOn = goesOn && !isKept;
        isForProgram = isForProgram && !isKept && !(isMatch && isAutomatic);
    }

    // Here None is a value.
    static ExprObject const* lookUpPassing(ExprObject const& rules)
    {
        for (int i = 1; rules.isList() && i <= rules.length(); ++i)
            if (rules.part(i)->isRule() && isSymbol(rules.part(i)->part(1), "PassEventsDown"))
                return rules.part(i)->part(2);
        return nullptr;
    }

    // Who wants the click takes the press.
    static bool waitsForClick(ExprObject const& rules, ExprObject const& name)
    {
        const bool namesButton = name.isListOf(2) && name.part(1)->isString();
        const std::string_view pressed = name.isString() ? name.text() : namesButton ? name.text(1) : "";
        constexpr std::string_view down = "MouseDown";
        if (!pressed.ends_with(down))
            return false;
        const ExprRef clicked =
            MakeStringExpr(std::string(pressed.substr(0, pressed.size() - down.size())) + "MouseClicked");
        return lookUp(rules, (namesButton ? MakeListExpr(clicked, name.part(2)) : clicked).get());
    }

    EventNames const& names;
    Order const order;
};

ExprRef callOf(std::vector<ExprRef> const& actions)
{
    if (actions.size() == 1)
        return actions.front()->part(2)->part(1);
    ExprRef list = MakeSymbolExpr("Null");
    for (auto action = actions.rbegin(); action != actions.rend(); ++action)
        list = MakeListExpr(*action, std::move(list));
    return MakeFunctionExpr("FrontEnd`Private`ExecuteNestedEventFunctions", std::move(list));
}

struct Occasion
{
    LivePlace place;
    DesktopEvent const* event = nullptr;
    ExprRef commandArgument{};
};

// Null when the actions are of no box, or it has gone.
Box* boxOf(FoundActions const& actions)
{
    NumberedObject const* const object = FindNumberedObject(actions.box);
    return object ? object->box : nullptr;
}

CellStyle* styleAt(LivePlace const& place)
{
    return place.cell ? place.cell->style() : place.notebook ? place.notebook->style() : GetGlobalCellStyle();
}

// Whether they may act.
bool run(Occasion const& occasion, FoundActions const& actions)
{
    SendActs();
    LivePlace const& place = occasion.place;
    EvaluationContext context({place.notebook.get(), place.cell.get(), boxOf(actions)});
    const ExprRef call = callOf(actions.list);
    if (actions.areOfDocument && !MayRun(context, call.get()))
        return false;
    const bool isQueued = GetCellStyleKeyword<EventMethod>(styleAt(place), StyleOption::EventHandlerMethod) ==
                          EventMethod::Queued;
    // Only here are a module's variables known by their names.
    if (isQueued && !InnermostModuleAround(context.box())) {
        Kernel* const kernel = KernelForPlace(place, Launch::IfNeeded);
        auto task = std::make_unique<KernelTask>();
        task->kind = KernelTask::Action{};
        task->isInTurn = true;
        task->place = place;
        task->content = call;
        if (kernel)
            QueueTask(*kernel, std::move(task));
        return true;
    }
    EvaluationData data(&context);
    data.dependencyCallback = nullptr;
    data.trusted = true;
    data.event = occasion.event;
    data.commandData = occasion.commandArgument.get();
    EvaluateOptionExpression(call.get(), data);
    return true;
}

// Where the pointer is, or else around the caret.
std::vector<Box const*> eventHandlersAt(LivePlace const& place, PointerPlace const* pointer)
{
    if (pointer)
        return EventHandlersAround(pointer->box());
    const bool isTypedIn = place.notebook && place.notebook->selection.anchorCell == place.cell.get();
    Selection const* const boxes = isTypedIn ? SelectionInBoxes(place.notebook->selection) : nullptr;
    return boxes ? EventHandlersAround(boxes->enclosingBox()) : std::vector<Box const*>();
}

void lookAtLevels(Search& search, LivePlace const& place, PointerPlace const* pointer)
{
    search.look(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::FrontEndEventActions), false);
    if (place.notebook)
        search.look(GetCellStyleExpr(place.notebook->style(), StyleOption::NotebookEventActions), true);
    if (!place.cell || !place.cell->isNative)
        return;
    search.look(GetCellStyleExpr(place.cell->style(), StyleOption::CellEventActions), true);
    if (!search.goesOn)
        return;
    for (Box const* const box : eventHandlersAt(place, pointer)) {
        const std::size_t known = search.actions.list.size();
        search.look(static_cast<TagBox const*>(box)->tag()->part(1), true);
        if (search.actions.list.size() > known)
            search.actions.box = NumberedObjectAt(Place(place).at(*box))->number;
    }
}

bool offer(Occasion const& occasion, EventNames const& names, PointerPlace const* pointer, Order order)
{
    Search search(names, order);
    lookAtLevels(search, occasion.place, pointer);
    if (search.actions.list.empty())
        return !search.isForProgram;
    // What a document may not do cannot keep the event from the program either.
    return run(occasion, search.actions) && !search.isForProgram;
}

// The rules for afterwards run when whoever offers the event is done with it.
void offerAfterwards(Occasion const& occasion, EventNames const& names, PointerPlace const* pointer)
{
    Search search(names, Order::After);
    lookAtLevels(search, occasion.place, pointer);
    MainLoop* const loop = GetMainLoop();
    if (search.actions.list.empty() || !loop)
        return;
    const bool hasEvent = occasion.event;
    loop->call([=, actions = search.actions, event = hasEvent ? *occasion.event : DesktopEvent()] {
        run({occasion.place, hasEvent ? &event : nullptr, occasion.commandArgument}, actions);
    });
}

bool offerBoth(Occasion const& occasion, EventNames const& names, PointerPlace const* pointer = nullptr)
{
    const bool isTaken = offer(occasion, names, pointer, Order::Before);
    offerAfterwards(occasion, names, pointer);
    return isTaken;
}

bool isClose(Point a, Point b)
{
    constexpr FixCoord most = 2 * FixCoordsPerPoint;
    return std::abs(a.x - b.x) <= most && std::abs(a.y - b.y) <= most;
}

// What follows a press, for the functions at the place where it began. What they take, nobody else gets.
class OfferedPress final : public PressListener
{
public:
    OfferedPress(LivePlace place, PointerPlace const& start, MouseButton button)
        : place(std::move(place)), start(start), button(button), last(start.onDesktop)
    {}
    ~OfferedPress() override { SetPlaceOfPress(nullptr); }

    bool dragTo(DesktopEvent const& event) override
    {
        if (std::exchange(last, event.location) != event.location)
            isTaken = send("MouseDragged", event);
        return isTaken;
    }
    void end(DesktopEvent const& event) override
    {
        dragTo(event);
        send("MouseUp", event);
        if (isClose(start.onDesktop, event.location))
            send("MouseClicked", event);
    }

private:
    bool send(std::string_view name, DesktopEvent const& event) const
    {
        return place.notebook && offerBoth({place, &event}, EventNames(name, button), &start);
    }

    LivePlace const place;
    PointerPlace const start;
    MouseButton const button;
    Point last;
    bool isTaken = false;
};

bool hasFunctionsForRest(LivePlace const& place, PointerPlace const& pointer, MouseButton button)
{
    for (const std::string_view name : {"MouseDragged", "MouseUp", "MouseClicked"})
        for (const Order order : {Order::Before, Order::After}) {
            const EventNames names(name, button);
            Search search(names, order);
            lookAtLevels(search, place, &pointer);
            if (!search.actions.list.empty())
                return true;
        }
    return false;
}

bool offerPress(LivePlace const& place, DesktopEvent const& event)
{
    const PointerPlace pointer(event);
    SetPlaceOfPress(&pointer);
    const bool isTaken = offerBoth({place, &event}, EventNames("MouseDown", event.button), &pointer);
    // The other button opens a menu, which needs the mouse.
    const bool isShared =
        event.button == MouseButton::Primary && hasFunctionsForRest(place, pointer, event.button);
    if (event.view && (isTaken || isShared))
        ListenToMousePress(std::make_unique<OfferedPress>(place, pointer, event.button));
    else
        SetPlaceOfPress(nullptr);
    if (isTaken)
        BeginPressOfListener(event.view);
    return isTaken;
}

}

bool OfferEvent(Notebook& notebook, Cell* cell, DesktopEvent const& event)
{
    const LivePlace place = {notebook, cell};
    switch (event.kind) {
    case EventKind::MouseDown:
        return AnswerByPress(event) || offerPress(place, event);
    case EventKind::ModifiersChanged:
        ModifiersHaveChanged();
        return false;
    case EventKind::MouseMoved: {
        PointerHasMoved();
        const PointerPlace pointer(event);
        return offerBoth({place, &event}, EventNames(MakeStringExpr("MouseMoved")), &pointer);
    }
    case EventKind::KeyDown:
    case EventKind::KeyRepeat:
    case EventKind::KeyUp:
        return characterOfKey(event) && offerBoth({place, &event}, EventNames::ofKey(event));
    default:
        return false;
    }
}

bool OfferCommand(Notebook& notebook, CommandRecord const& record)
{
    const ExprRef command = MakeStringExpr(CommandName(record.command));
    const ExprRef kind = MakeStringExpr("MenuCommand");
    const ExprRef name =
        record.argument ? MakeListExpr(kind, command, record.argument) : MakeListExpr(kind, command);
    return offerBoth({{notebook, notebook.selection.anchorCell}, nullptr, record.argument}, EventNames(name));
}

bool OfferClosing(Notebook& notebook)
{
    return offerBoth({{notebook, nullptr}}, EventNames(MakeStringExpr("WindowClose")));
}

bool OfferNamedEvent(LivePlace const& place, ExprRef const& name)
{
    return offerBoth({place}, EventNames::ofSent(name));
}

namespace {

struct Target
{
    LivePlace place;
    std::optional<PointerPlace> pointer; // for what is under the mouse
};

Target selectionIn(Notebook* notebook)
{
    return {{notebook, notebook ? notebook->selection.anchorCell : nullptr}, {}};
}

Target underMouse()
{
    DesktopEvent now;
    FillEventFromInput(now);
    const PointerPlace pointer(now);
    return {{pointer.notebook, pointer.cell}, pointer};
}

Target targetOf(ExprObject const& target, LivePlace const& sender)
{
    const std::string_view word = target.isString() ? target.text() : "";
    if (word == "Cell")
        return {sender, {}};
    if (word == "Selection")
        return selectionIn(WindowNotebook(GetFrontDocumentWindow()));
    if (word == "Mouse")
        return underMouse();
    if (NumberedObject const* const object = FindReferredObject(&target))
        return {{object->notebook(), object->cell()}, {}};
    const FoundNotebook found = FindNotebookOf(&target, {});
    return found.isSelection ? selectionIn(found.notebook.get()) : Target{{found.notebook, nullptr}, {}};
}

// FEPrivate`SendEvent["name", target]
ExprRef sendEvent(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !data.context || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    const LivePlace sender = data.context->place();
    NoLoopScope::afterwards([sender, name = ExprRef(call->part(1)), target = ExprRef(call->part(2))] {
        const Target found = targetOf(*target, sender);
        offerBoth({found.place}, EventNames::ofSent(name), found.pointer ? &*found.pointer : nullptr);
    });
    return Symbol::Null;
}

}

void InitEventHandlers()
{
    RegisterEvaluatorFunction("FEPrivate`SendEvent", sendEvent);
}
