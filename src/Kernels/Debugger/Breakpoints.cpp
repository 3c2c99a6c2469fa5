#include "Kernels/Debugger/Breakpoints.h"

#include "Expressions/MakeExpr.h"
#include "Options/Dynamic/OptionTriggers.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

template <class Key>
void change(std::map<Key, Breakpoint>& points, Key const& key, BreakpointChange const& wanted, bool isWatched)
{
    auto const found = points.find(key);
    if (found == points.end()) {
        if (wanted.adds)
            points.emplace(key, Breakpoint{.atAssignment = isWatched});
        return;
    }
    if (wanted.removes) {
        points.erase(found);
        return;
    }
    Breakpoint& point = found->second;
    point.isEnabled = wanted.isEnabled.value_or(point.isEnabled);
    point.continuesByItself = wanted.continuesByItself.value_or(point.continuesByItself);
    if (!isWatched)
        return;
    point.atAssignment = wanted.atAssignment.value_or(point.atAssignment);
    point.atEvaluation = wanted.atEvaluation.value_or(point.atEvaluation);
    point.atFunction = wanted.atFunction.value_or(point.atFunction);
}

template <class Key>
Breakpoint const* findIn(std::map<Key, Breakpoint> const& points, Key const& key)
{
    auto const found = points.find(key);
    return found == points.end() ? nullptr : &found->second;
}

// Names come from documents: one that is none would be code in the kernel.
bool isName(std::string_view text)
{
    const auto isPart = [](char c) {
        return std::isalnum(static_cast<unsigned char>(c)) || c == '$' || c == '`';
    };
    const std::size_t mark = text.find("::");
    const std::string_view symbol = text.substr(0, mark);
    const std::string_view tag = mark == text.npos ? "x" : text.substr(mark + 2);
    return !symbol.empty() && !tag.empty() && !std::isdigit(static_cast<unsigned char>(symbol.front())) &&
           std::ranges::all_of(symbol, isPart) && std::ranges::all_of(tag, isPart);
}

ExprRef messageExpr(std::string const& name)
{
    const std::size_t mark = name.find("::");
    if (mark == name.npos)
        return MakeSymbolExpr(name);
    return MakeFunctionExpr("MessageName", MakeSymbolExpr(name.substr(0, mark)),
                            MakeStringExpr(name.substr(mark + 2)));
}

}

void Breakpoints::noteChange()
{
    ++stamp;
    GetOptionTriggers().fire(&trigger);
}

bool Breakpoints::change(ExprObject const& name, BreakpointChange const& wanted)
{
    char const* const text = name.text(1);
    if (name.isCallOf("NotebookInterfaceObject", 1))
        ::change(boxes, name.partInteger(1), wanted, false);
    else if (name.isCallOf("Message", 1) && text)
        ::change(messages, std::string(text), wanted, false);
    else if (name.isCallOf("Expression", 1) && text)
        ::change(watched, std::string(text), wanted, true);
    else
        return false;
    noteChange();
    return true;
}

Breakpoint const* Breakpoints::find(ExprObject const& name) const
{
    char const* const text = name.text(1);
    if (name.isCallOf("NotebookInterfaceObject", 1))
        return findIn(boxes, name.partInteger(1));
    if (name.isCallOf("Message", 1) && text)
        return findIn(messages, std::string(text));
    if (name.isCallOf("Expression", 1) && text)
        return findIn(watched, std::string(text));
    return nullptr;
}

void Breakpoints::forgetBox(int object)
{
    if (boxes.erase(object))
        noteChange();
}

ExprRef Breakpoints::names(Kind kind) const
{
    std::vector<ExprRef> names;
    if (kind == Boxes)
        for (auto const& [object, point] : boxes)
            names.push_back(MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(object)));
    else
        for (auto const& [name, point] : kind == Messages ? messages : watched)
            names.push_back(kind == Messages ? MakeFunctionExpr("Message", MakeStringExpr(name))
                                             : MakeFunctionExpr("Expression", MakeSymbolExpr(name)));
    return MakeListExpr(std::span(names));
}

ExprRef Breakpoints::commandForKernel(bool atAllMessages,
                                      std::function<ExprRef(int object)> const& contentAround) const
{
    std::vector<ExprRef> objects, tokens, breaks;
    for (auto const& [object, point] : boxes) {
        if (!point.isEnabled)
            continue;
        objects.push_back(MakeIntegerExpr(object));
        if (ExprRef content = contentAround(object))
            tokens.push_back(MakeListExpr(MakeIntegerExpr(object), std::move(content)));
    }
    for (auto const& [name, point] : messages)
        if (point.isEnabled && isName(name))
            breaks.push_back(messageExpr(name));
    if (atAllMessages)
        breaks = {MakeFunctionExpr("Blank")};

    const auto watchedAt = [&](bool Breakpoint::*moment) {
        std::vector<ExprRef> symbols;
        for (auto const& [name, point] : watched)
            if (point.isEnabled && point.*moment && isName(name))
                symbols.push_back(MakeSymbolExpr(name));
        return MakeListExpr(std::span(symbols));
    };
    return MakeFunctionExpr(
        "CompoundExpression",
        MakeFunctionExpr("Debugger`SetBreakpoints", MakeListExpr(std::span(objects)),
                         MakeListExpr(std::span(tokens))),
        MakeFunctionExpr("RuntimeTools`SetMessageBreaks", MakeListExpr(std::span(breaks))),
        MakeFunctionExpr("RuntimeTools`SetWatchBreaks", watchedAt(&Breakpoint::atEvaluation),
                         watchedAt(&Breakpoint::atAssignment), watchedAt(&Breakpoint::atFunction)),
        MakeSymbolExpr("Null"));
}
