#include "PostScript/Operators/OperatorTable.h"
#include "PostScript/PostScriptInterpreter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

// Arithmetic. Operators take the top of the stack as their last operand.

template <auto compute>
void o_binary(PostScriptInterpreter& ps)
{
    const double b = ps.stack.popNumber();
    ps.stack.push(compute(ps.stack.popNumber(), b));
}

template <auto compute>
void o_unary(PostScriptInterpreter& ps)
{
    ps.stack.push(compute(ps.stack.popNumber()));
}

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

void o_sqrt(PostScriptInterpreter& ps)
{
    const double value = ps.stack.popNumber();
    if (value < 0)
        pserror("sqrt", PSError::OutOfRange);
    ps.stack.push(std::sqrt(value));
}

// Comparison and logic.

bool areEqual(PSObject const& a, PSObject const& b)
{
    constexpr double tolerance = 0.00001;
    if (a.hasText() && b.hasText())
        return a.text() == b.text();
    if (a.kind != b.kind)
        return false;
    if (a.isNumber())
        return std::abs(a.number - b.number) < tolerance;
    return a.kind == PSKind::Boolean && a.boolean == b.boolean;
}

void o_eq(PostScriptInterpreter& ps)
{
    const PSObject b = ps.stack.pop();
    ps.stack.pushBoolean(areEqual(ps.stack.pop(), b));
}

void o_ne(PostScriptInterpreter& ps)
{
    const PSObject b = ps.stack.pop();
    ps.stack.pushBoolean(!areEqual(ps.stack.pop(), b));
}

template <class Compare>
void compare(PostScriptInterpreter& ps, std::string_view operation, Compare holds)
{
    const PSObject b = ps.stack.pop(), a = ps.stack.pop();
    if (a.isNumber() && b.isNumber())
        ps.stack.pushBoolean(holds(a.number, b.number));
    else if (a.kind == PSKind::String && b.kind == PSKind::String)
        ps.stack.pushBoolean(holds(a.text(), b.text()));
    else
        pserror(operation, PSError::WrongKind);
}

void o_lt(PostScriptInterpreter& ps)
{
    compare(ps, "lt", [](auto a, auto b) { return a < b; });
}

void o_gt(PostScriptInterpreter& ps)
{
    compare(ps, "gt", [](auto a, auto b) { return a > b; });
}

void o_le(PostScriptInterpreter& ps)
{
    compare(ps, "le", [](auto a, auto b) { return a <= b; });
}

void o_ge(PostScriptInterpreter& ps)
{
    compare(ps, "ge", [](auto a, auto b) { return a >= b; });
}

std::int64_t bitsOf(double number)
{
    constexpr double most = std::numeric_limits<std::int32_t>::max();
    return number == number ? std::int64_t(std::clamp(number, -most, most)) : 0;
}

void o_and(PostScriptInterpreter& ps)
{
    const bool b = ps.stack.popBoolean();
    ps.stack.pushBoolean(ps.stack.popBoolean() && b);
}

void o_or(PostScriptInterpreter& ps)
{
    const PSObject b = ps.stack.pop(), a = ps.stack.pop();
    if (a.isNumber() && b.isNumber())
        ps.stack.push(double(bitsOf(a.number) | bitsOf(b.number)));
    else if (a.kind == PSKind::Boolean && b.kind == PSKind::Boolean)
        ps.stack.pushBoolean(a.boolean || b.boolean);
    else
        pserror("or", PSError::WrongKind);
}

void o_not(PostScriptInterpreter& ps)
{
    const PSObject value = ps.stack.pop();
    if (value.isNumber())
        ps.stack.push(double(~bitsOf(value.number)));
    else if (value.kind == PSKind::Boolean)
        ps.stack.pushBoolean(!value.boolean);
    else
        pserror("not", PSError::WrongKind);
}

template <bool value>
void o_boolean(PostScriptInterpreter& ps)
{
    ps.stack.pushBoolean(value);
}

// The stack.

void o_pop(PostScriptInterpreter& ps)
{
    ps.stack.pop();
}

void o_dup(PostScriptInterpreter& ps)
{
    ps.stack.push(PSObject(ps.stack.index(0)));
}

void o_exch(PostScriptInterpreter& ps)
{
    ps.stack.roll(2, 1);
}

void o_copy(PostScriptInterpreter& ps)
{
    if (!ps.stack.index(0).isNumber())
        pserror("copy", PSError::WrongKind);
    ps.stack.copy(ps.stack.popCount("copy"));
}

void o_index(PostScriptInterpreter& ps)
{
    ps.stack.push(PSObject(ps.stack.index(ps.stack.popCount("index"))));
}

void o_roll(PostScriptInterpreter& ps)
{
    const long places = long(bitsOf(std::round(ps.stack.popNumber())));
    ps.stack.roll(ps.stack.popCount("roll"), places);
}

void o_mark(PostScriptInterpreter& ps)
{
    ps.stack.push(PSObject(PSKind::Mark));
}

void o_counttomark(PostScriptInterpreter& ps)
{
    ps.stack.push(double(ps.stack.countToMark(PSKind::Mark)));
}

void o_closeArray(PostScriptInterpreter& ps)
{
    ps.stack.push({PSKind::Array, ps.stack.popToMark(PSKind::Mark)});
}

// What runs, and how often.

void o_if(PostScriptInterpreter& ps)
{
    const std::span<PSObject> procedure = ps.stack.popProcedure();
    if (ps.stack.popBoolean())
        ps.call(procedure);
}

void o_ifelse(PostScriptInterpreter& ps)
{
    const std::span<PSObject> otherwise = ps.stack.popProcedure(), procedure = ps.stack.popProcedure();
    ps.call(ps.stack.popBoolean() ? procedure : otherwise);
}

void o_for(PostScriptInterpreter& ps)
{
    PSCall rounds{.body = ps.stack.popProcedure(), .rounds = PSCall::Rounds::Stepped};
    rounds.limit = ps.stack.popNumber();
    rounds.step = ps.stack.popNumber();
    rounds.value = ps.stack.popNumber();
    ps.call(rounds);
}

void o_repeat(PostScriptInterpreter& ps)
{
    PSCall rounds{.body = ps.stack.popProcedure(), .rounds = PSCall::Rounds::Counted};
    rounds.limit = std::round(ps.stack.popNumber()) - 1;
    ps.call(rounds);
}

void o_loop(PostScriptInterpreter& ps)
{
    ps.call({.body = ps.stack.popProcedure(),
             .rounds = PSCall::Rounds::Counted,
             .limit = std::numeric_limits<double>::infinity()});
}

void o_exec(PostScriptInterpreter& ps)
{
    PSObject value = ps.stack.pop();
    if (value.kind == PSKind::LiteralName)
        value.kind = PSKind::ExecutableName;
    if (value.kind != PSKind::ExecutableName && value.kind != PSKind::Procedure)
        pserror("popname", PSError::WrongKind);
    ps.execute(value);
}

// Dictionaries.

void o_def(PostScriptInterpreter& ps)
{
    const PSObject value = ps.stack.pop(), key = ps.stack.pop();
    if (key.kind != PSKind::LiteralName)
        pserror("def", PSError::WrongKind);
    ps.names.define(key.name, value);
}

void o_dict(PostScriptInterpreter& ps)
{
    ps.stack.popCount("dict");
    ps.stack.push(PSObject(ps.names.newDictionary()));
}

void o_begin(PostScriptInterpreter& ps)
{
    ps.names.begin(ps.stack.popDictionary());
}

void o_end(PostScriptInterpreter& ps)
{
    ps.names.end("end");
}

void o_currentdict(PostScriptInterpreter& ps)
{
    PSDictionary* const current = ps.names.end("currentdict");
    ps.names.begin(current);
    ps.stack.push(PSObject(current));
}

void o_where(PostScriptInterpreter& ps)
{
    PSDictionary* const dictionary = ps.names.where(ps.stack.popName());
    if (dictionary)
        ps.stack.push(PSObject(dictionary));
    ps.stack.pushBoolean(dictionary != nullptr);
}

// Collections and texts.

void o_array(PostScriptInterpreter& ps)
{
    ps.stack.push({PSKind::Array, ps.memory.take<PSObject>(ps.stack.popCount("array"))});
}

void o_string(PostScriptInterpreter& ps)
{
    ps.stack.push(PSObject::ofString(ps.memory.take<char>(ps.stack.popCount("string"))));
}

void o_length(PostScriptInterpreter& ps)
{
    const PSObject value = ps.stack.pop();
    if (value.hasText())
        ps.stack.push(double(value.text().size()));
    else if (value.kind == PSKind::Array || value.kind == PSKind::Procedure)
        ps.stack.push(double(value.length));
    else if (value.kind == PSKind::Dictionary)
        ps.stack.push(double(value.dictionary->entries.getSize()));
    else
        pserror("length", PSError::OutOfRange);
}

std::size_t checkedIndex(double index, std::size_t size, std::string_view name)
{
    if (!(index > -1 && index < double(size)))
        pserror(name, PSError::OutOfRange);
    return std::size_t(std::max(index, 0.0));
}

void o_get(PostScriptInterpreter& ps)
{
    const PSObject index = ps.stack.pop(), container = ps.stack.pop();
    if (container.kind == PSKind::Dictionary && index.isName()) {
        PSObject const* const value = container.dictionary->get(index.name);
        if (!value)
            pserror(index.text(), PSError::Undefined);
        return ps.stack.push(PSObject(*value));
    }
    if (!index.isNumber() || container.kind == PSKind::Dictionary)
        pserror("get", PSError::WrongKind);
    if (container.hasText()) {
        const std::string_view text = container.text();
        ps.stack.push(double(std::uint8_t(text[checkedIndex(index.number, text.size(), "getstringindex")])));
    } else if (container.kind == PSKind::Array || container.kind == PSKind::Procedure) {
        ps.stack.push(
            PSObject(container.elements[checkedIndex(index.number, container.length, "getarrayindex")]));
    }
}

void o_aload(PostScriptInterpreter& ps)
{
    const std::span<PSObject> values = ps.stack.popArray();
    for (PSObject const& value : values)
        ps.stack.push(value);
    ps.stack.push({PSKind::Array, values});
}

std::span<PSObject> entriesOf(PSDictionary const& dictionary, PSMemory& memory)
{
    const std::span<PSObject> entries = memory.take<PSObject>(2 * std::size_t(dictionary.entries.getSize()));
    std::size_t i = 0;
    for (auto const& entry : dictionary.entries) {
        entries[i++] = {PSKind::LiteralName, entry.key};
        entries[i++] = entry.value;
    }
    return entries;
}

void o_forall(PostScriptInterpreter& ps)
{
    PSCall rounds{.body = ps.stack.popProcedure(), .rounds = PSCall::Rounds::Elements};
    rounds.container = ps.stack.pop();
    switch (rounds.container.kind) {
    case PSKind::Dictionary:
        rounds.container = {PSKind::Array, entriesOf(*rounds.container.dictionary, ps.memory)};
        rounds.elementsInRound = 2;
        break;
    case PSKind::ExecutableName:
    case PSKind::LiteralName: {
        const std::span<char> copy = ps.memory.take<char>(rounds.container.text().size());
        std::ranges::copy(rounds.container.text(), copy.begin());
        rounds.container = PSObject::ofString(copy);
        break;
    }
    case PSKind::Array:
    case PSKind::String:
        break;
    default:
        pserror("forall", PSError::NoElements);
    }
    ps.call(rounds);
}

// The text of a value, in the room of the string.
void o_cvs(PostScriptInterpreter& ps)
{
    const PSObject room = ps.stack.pop(), value = ps.stack.pop();
    if (room.kind != PSKind::String)
        pserror("popstr", PSError::WrongKind);
    char number[32];
    std::string_view text = "--nostringval--";
    if (value.hasText())
        text = value.text();
    else if (value.kind == PSKind::Boolean)
        text = value.boolean ? "true" : "false";
    else if (value.isNumber())
        text = {number, std::size_t(std::snprintf(number, sizeof number, "%g", value.number))};
    if (text.size() > room.length)
        pserror("cvs", PSError::OutOfRange);
    std::ranges::copy(text, room.bytes);
    ps.stack.push(PSObject::ofString({room.bytes, text.size()}));
}

void o_save(PostScriptInterpreter& ps)
{
    ps.stack.push(PSObject(PSKind::Saved));
}

void o_restore(PostScriptInterpreter& ps)
{
    if (ps.stack.size() > 0 && ps.stack.index(0).kind == PSKind::Saved)
        ps.stack.pop();
}

void o_nothing(PostScriptInterpreter&)
{}

constexpr PSOperatorRow Rows[] = {
    {"add", o_binary<[](double a, double b) { return a + b; }>},
    {"sub", o_binary<[](double a, double b) { return a - b; }>},
    {"mul", o_binary<[](double a, double b) { return a * b; }>},
    {"div", o_binary<[](double a, double b) { return a / b; }>},
    {"neg", o_unary<[](double a) { return -a; }>},
    {"abs", o_unary<[](double a) { return std::abs(a); }>},
    {"sin", o_unary<[](double a) { return std::sin(radians(a)); }>},
    {"cos", o_unary<[](double a) { return std::cos(radians(a)); }>},
    {"sqrt", o_sqrt},
    {"eq", o_eq},
    {"ne", o_ne},
    {"lt", o_lt},
    {"gt", o_gt},
    {"le", o_le},
    {"ge", o_ge},
    {"and", o_and},
    {"or", o_or},
    {"not", o_not},
    {"true", o_boolean<true>},
    {"false", o_boolean<false>},
    {"pop", o_pop},
    {"=", o_pop},
    {"dup", o_dup},
    {"exch", o_exch},
    {"copy", o_copy},
    {"index", o_index},
    {"roll", o_roll},
    {"mark", o_mark},
    {"[", o_mark},
    {"]", o_closeArray},
    {"counttomark", o_counttomark},
    {"{", [](PostScriptInterpreter& ps) { ps.openProcedure(); }},
    {"}", [](PostScriptInterpreter& ps) { ps.closeProcedure(); }},
    {"if", o_if},
    {"ifelse", o_ifelse},
    {"for", o_for},
    {"repeat", o_repeat},
    {"loop", o_loop},
    {"exit", [](PostScriptInterpreter& ps) { ps.exit(); }},
    {"exec", o_exec},
    {"def", o_def},
    {"dict", o_dict},
    {"begin", o_begin},
    {"end", o_end},
    {"currentdict", o_currentdict},
    {"where", o_where},
    {"array", o_array},
    {"string", o_string},
    {"length", o_length},
    {"get", o_get},
    {"aload", o_aload},
    {"forall", o_forall},
    {"cvs", o_cvs},
    {"cvx", o_nothing},
    {"bind", o_nothing},
    {"save", o_save},
    {"restore", o_restore},
    {"showpage", o_nothing},
};

}

PSOperatorRows ValueOperators()
{
    return Rows;
}
