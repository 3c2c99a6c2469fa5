#include "Kernels/Packets/PointQuestions.h"

#include "Cells/Layout/CellGeometry.h"
#include "Drawing/Graphics.h"
#include "Foundation/String.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/CellHit.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/PacketNumbers.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"
#include "Platform/MousePress.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

enum class Shape
{
    Point, // the release does not count
    Invisible,
    Line,
    Rectangle,
    Present // where the pointer is, without a click
};
constexpr std::array<std::string_view, 5> ShapeNames = {"", "Invisible", "Line", "Rectangle", "NonBlocking"};

ExprRef rule(char const* name, ExprRef value)
{
    return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
}

// In points, whole where they are.
ExprRef pointExpr(Point point)
{
    const double x = FixCoordToPoints(point.x), y = FixCoordToPoints(point.y);
    const bool isWhole = x == std::floor(x) && y == std::floor(y);
    return isWhole ? MakeListExpr({int(x), int(y)}) : MakeListExpr({x, y});
}

char const* areaOf(HitPart part)
{
    switch (part) {
    case HitPart::Content:
        return "Content";
    case HitPart::Bracket:
        return "SelectionBracket";
    case HitPart::SizeHandle:
        return "FixedHeightHandle";
    case HitPart::Label:
    case HitPart::HeaderLine:
        return "CellLabel";
    case HitPart::GapBelow:
        return "Below";
    case HitPart::GapAbove:
        return "Above";
    default:
        return "Other";
    }
}

void describeCell(Cell const& cell, Point inCell, std::vector<ExprRef>& rules)
{
    const Rect content = cell.frame.content;
    rules.push_back(rule("CellCoordinates", pointExpr(inCell)));
    rules.push_back(
        rule("CellContentsCoordinates", pointExpr({inCell.x - content.left, inCell.y - content.top})));
    rules.push_back(rule("CellArea", MakeStringExpr(areaOf(CellHitPart(cell, inCell).part))));
    std::vector<ExprRef> tags;
    for (std::string const& tag : cell.tags)
        tags.push_back(MakeStringExpr(tag));
    if (!tags.empty())
        rules.push_back(rule("CellTags", MakeListExpr(std::span(tags))));
    if (!cell.label.empty())
        rules.push_back(rule("CellLabel", MakeStringExprFromUnicode(cell.label)));
}

ExprRef reportOf(DesktopEvent const& event)
{
    const PointerPlace place(event);
    std::vector<ExprRef> rules = {rule("WindowCoordinates", pointExpr(place.inWindow))};
    if (place.notebook)
        rules.push_back(rule("NotebookCoordinates", pointExpr(place.inDocument)));
    if (place.cell)
        describeCell(*place.cell, place.inCell, rules);
    constexpr std::pair<EventModifier, char const*> keys[] = {
        {ShiftKey, "Shift"}, {CtrlKey, "Command"}, {AltKey, "Option"}, {SuperKey, "Control"}};
    std::vector<ExprRef> held;
    for (auto const& [key, name] : keys)
        if (event.modifiers & key)
            held.push_back(MakeSymbolExpr(name));
    if (!held.empty())
        rules.push_back(rule("Modifiers", MakeListExpr(std::span(held))));
    return MakeListExpr(std::span(rules));
}

// As long as it waits; with it goes the answer, whatever it is by then.
class PointQuestion final : public EventTracker
{
public:
    PointQuestion(NotebookWindow& asked, PacketOrigin const& origin, Shape shape, String const& prompt)
        : EventTracker(&asked, asked.notebook(), nullptr), origin(origin), shape(shape)
    {
        asked.setStatusText(prompt);
    }

    bool isFor(DesktopWindow const* pressed) const { return pressed == window.get(); }
    void begin(DesktopEvent const& event)
    {
        startReport = reportOf(event);
        start = last = view()->pointOf(event);
    }
    void follow(DesktopEvent const& event)
    {
        const Point point = view()->pointOf(event);
        if (shape == Shape::Invisible || std::exchange(last, point) == point)
            return;
        view()->DesktopView::invalidate();
    }
    void finish(DesktopEvent const& event)
    {
        const bool isOnePoint = shape == Shape::Point || view()->pointOf(event) == start;
        answer = isOnePoint ? startReport : MakeListExpr(startReport, reportOf(event));
        dispose();
    }

    void trackDraw(DesktopWindow* drawn, Graphics& graphics) override
    {
        if (drawn != window.get() || !startReport || last == start)
            return;
        if (shape == Shape::Rectangle)
            graphics.frameRect({std::min(start.x, last.x), std::min(start.y, last.y),
                                std::max(start.x, last.x), std::max(start.y, last.y)});
        const Point line[] = {start, last};
        if (shape == Shape::Line)
            graphics.polyLine(line);
    }
    bool trackOwnsCell(Cell const*) const override { return false; }

private:
    NotebookView* view() const { return &static_cast<NotebookWindow*>(window.get())->view(); }

    void letGo() override
    {
        if (window) {
            static_cast<NotebookWindow*>(window.get())->setStatusText({});
            view()->DesktopView::invalidate();
        }
        AnswerLater(origin, answer);
    }

    PacketOrigin const origin;
    Shape const shape;
    ExprRef startReport, answer = Symbol::Failed;
    Point start{}, last{};
};

LiveRef<PointQuestion> waiting;

class AskedPress final : public MousePress
{
public:
    explicit AskedPress(LiveRef<PointQuestion> question) : question(std::move(question)) {}

    void dragTo(DesktopEvent const& event) override
    {
        if (question)
            question->follow(event);
    }
    void end(DesktopEvent const& event) override
    {
        if (question)
            question->finish(event);
    }
    void cancel() override
    {
        if (question)
            question->dispose();
    }

private:
    LiveRef<PointQuestion> const question;
};

void askForPlace(PacketCall& call)
{
    const String prompt{std::string_view(call.hasArgument() ? call.text() : std::string())};
    const std::string name = call.hasArgument() ? call.text() : std::string();
    const auto known = std::ranges::find(ShapeNames, name);
    const Shape shape = known == ShapeNames.end() ? Shape::Point : Shape(known - ShapeNames.begin());
    if (shape == Shape::Present) {
        DesktopEvent now;
        FillEventFromInput(now);
        return call.reply(reportOf(now));
    }
    auto* const window = dynamic_cast<NotebookWindow*>(GetFrontDocumentWindow());
    if (!window)
        throw NothingThere();
    if (waiting)
        waiting->dispose();
    call.answersLater = true;
    waiting = StartTracker<PointQuestion>(*window, call, shape, prompt);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ExperimentalInputMouseCoordinatesPacket, askForPlace, 0, true},
};

}

bool AnswerByPress(DesktopEvent const& event)
{
    if (!waiting || !waiting->isFor(event.window) || !event.view)
        return false;
    waiting->begin(event);
    BeginMousePress(event.view, std::make_unique<AskedPress>(waiting));
    return true;
}

void InitPointQuestions()
{
    AddPacketHandlers(Handlers);
}
