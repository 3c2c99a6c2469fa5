#include "PostScript/PostScriptInterpreter.h"

#include "Foundation/System/WorkTime.h"

#include <algorithm>

PostScriptInterpreter::PostScriptInterpreter(std::string_view program, Graphics* canvas,
                                             FloatPoint const& page, Settings const& settings)
    : memory(settings.memory), names(memory), stack(memory), reader(program),
      graphics(memory, canvas, settings, names.intern("Courier")), plot(page), settings(settings),
      workedBefore(WorkTime())
{}

bool PostScriptInterpreter::run(double seconds, bool isWhole)
{
    // Looking at the clock costs as much as a few steps, but next to nothing beside a mark.
    constexpr int stepsBetweenLooks = 32;
    const std::chrono::duration<double> longestCall(settings.longestCall);
    // Asking for the work done is slow.
    const auto isTooLong = [&] {
        return !calls.empty() && ranFor - callBegan > longestCall && WorkTime() - workedBefore > longestCall;
    };

    const Clock::time_point start = Clock::now();
    const Clock::duration ranBefore = ranFor;
    try {
        while (!isFinished) {
            const Clock::time_point now = Clock::now();
            if (waitsUntil && !isWhole && now < *waitsUntil)
                return false;
            waitsUntil.reset();
            ranFor = ranBefore + (now - start);
            if (isTooLong())
                pserror("time", PSError::OutOfRange);
            if (now - start > std::chrono::duration<double>(seconds))
                return false;
            graphics.hasWorked = false;
            for (int i = 0; i < stepsBetweenLooks && !isFinished && !waitsUntil && !graphics.hasWorked; ++i)
                step();
        }
    } catch (PostScriptException const& exception) {
        error = exception;
        isFinished = true;
    }
    return true;
}

void PostScriptInterpreter::step()
{
    if (!calls.empty())
        return stepCall();
    const PSReader::Token token = reader.read();
    switch (token.kind) {
    case PSReader::Kind::End:
        isFinished = true;
        break;
    case PSReader::Kind::Number:
        stack.push(token.number);
        break;
    case PSReader::Kind::String: {
        const std::span<char> copy = memory.take<char>(token.text.size());
        std::ranges::copy(token.text, copy.begin());
        stack.push(PSObject::ofString(copy));
        break;
    }
    case PSReader::Kind::LiteralName:
        stack.push({PSKind::LiteralName, names.intern(token.text)});
        break;
    case PSReader::Kind::Name: {
        const PSObject name(PSKind::ExecutableName, names.intern(token.text));
        // Only its brackets work inside a procedure that is being read.
        if (openProcedures == 0 || token.text == "{" || token.text == "}")
            execute(name);
        else
            stack.push(name);
    }
    }
}

void PostScriptInterpreter::execute(PSObject const& object)
{
    // Names can be bound to names, in a circle too.
    constexpr int mostNames = 250;
    PSObject value = object;
    for (int i = 0; value.kind == PSKind::ExecutableName; ++i) {
        if (value.name->operation)
            return value.name->operation(*this);
        PSObject const* const found = names.find(value.name);
        if (!found || i == mostNames)
            pserror(value.name->text, PSError::Undefined);
        value = *found;
    }
    if (value.kind == PSKind::Procedure)
        call(value.values());
    else
        stack.push(value);
}

void PostScriptInterpreter::call(PSCall const& call)
{
    constexpr std::size_t mostNested = 250;
    if (isExiting) {
        isExiting = call.rounds == PSCall::Rounds::One;
        return;
    }
    if (calls.size() == mostNested)
        pserror("exec", PSError::OutOfRange);
    if (calls.empty())
        callBegan = ranFor;
    calls.push_back(call);
    // A single round has begun.
    if (call.rounds != PSCall::Rounds::One)
        calls.back().next = call.body.size();
}

void PostScriptInterpreter::stepCall()
{
    PSCall& call = calls.back();
    if (call.next == call.body.size()) {
        if (!beginRound(call))
            calls.pop_back();
        return;
    }
    PSObject const& object = call.body[call.next++];
    if (object.kind == PSKind::ExecutableName)
        execute(object);
    else
        stack.push(object);
}

bool PostScriptInterpreter::beginRound(PSCall& call)
{
    switch (call.rounds) {
    case PSCall::Rounds::One:
        return false;
    case PSCall::Rounds::Counted:
    case PSCall::Rounds::Stepped:
        if (!(call.step >= 0 ? call.value <= call.limit : call.value >= call.limit))
            return false;
        if (call.rounds == PSCall::Rounds::Stepped)
            stack.push(call.value);
        call.value += call.step;
        break;
    case PSCall::Rounds::Elements: {
        PSObject& container = call.container;
        if (container.length < call.elementsInRound)
            return false;
        for (std::uint32_t i = 0; i < call.elementsInRound; ++i, --container.length)
            if (container.kind == PSKind::String)
                stack.push(double(std::uint8_t(*container.bytes++)));
            else
                stack.push(*container.elements++);
    }
    }
    call.next = 0;
    return true;
}

void PostScriptInterpreter::exit()
{
    while (!calls.empty()) {
        const PSCall::Rounds rounds = calls.back().rounds;
        calls.pop_back();
        if (rounds != PSCall::Rounds::One)
            return;
    }
    isExiting = true;
}

void PostScriptInterpreter::openProcedure()
{
    ++openProcedures;
    stack.push(PSObject(PSKind::ProcedureMark));
}

void PostScriptInterpreter::closeProcedure()
{
    stack.push({PSKind::Procedure, stack.popToMark(PSKind::ProcedureMark)});
    --openProcedures;
}
