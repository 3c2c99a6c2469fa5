#include "QuorKernel/DynamicObjects.h"

#include "Expressions/MakeExpr.h"
#include "QuorKernel/IndexedLetters.h"

#include <algorithm>

DynamicObjects::Evaluation::Evaluation(DynamicObjects& allObjects, int objectId)
    : objects(allObjects), outer(allObjects.running), id(objectId)
{
    objects.running = this;
    if (id)
        objects.evaluations.putOrReplace(id, ++objects.lastEvaluation);
}

DynamicObjects::Evaluation::~Evaluation()
{
    objects.running = outer;
}

bool DynamicObjects::isLocal(ExprObject const* symbol) const
{
    return running && IsAmong(symbol, running->locals);
}

void DynamicObjects::symbolRead(ExprObject const* symbol)
{
    if (!running || isLocal(symbol))
        return;
    running->isConstant = false;
    const bool isTracked = !running->trackedSymbols || IsAmong(symbol, *running->trackedSymbols);
    const int evaluation = evaluations.get(running->id);
    if (!isTracked || !evaluation)
        return;

    auto* node = notes.findNode(symbol);
    if (!node)
        node = notes.put(symbol, {}, false);
    const auto isSame = [&](Note const& note) { return note.id == running->id; };
    if (const auto known = std::ranges::find_if(node->value, isSame); known != node->value.end())
        known->evaluation = evaluation;
    else
        node->value.push_back({running->id, evaluation});
}

void DynamicObjects::symbolChanged(ExprObject const* symbol)
{
    auto* const node = isLocal(symbol) ? nullptr : notes.findNode(symbol); // it gets its value back
    if (!node)
        return;
    const std::vector<Note> noted = node->value;
    notes.removeNode(node);
    for (Note const& note : noted)
        reportIfCurrent(note);
}

void DynamicObjects::reportIfCurrent(Note const& note)
{
    if (evaluations.get(note.id) != note.evaluation)
        return;
    evaluations.removeKey(note.id);
    changed.push_back(note.id);
}

void DynamicObjects::updateAfter(double seconds)
{
    const int evaluation = running ? evaluations.get(running->id) : 0;
    if (!evaluation)
        return;
    const auto delay = std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    updates.emplace(Clock::now() + delay, Note{running->id, evaluation});
}

void DynamicObjects::noteFrontEndRead()
{
    if (running)
        running->isConstant = false;
}

ExprRef DynamicObjects::takeChanged()
{
    const ExprRef ids = MakeListExpr(std::span<int const>(changed));
    changed.clear();
    return ids;
}

void DynamicObjects::collectDue()
{
    const auto end = updates.upper_bound(Clock::now());
    for (auto update = updates.begin(); update != end; ++update)
        reportIfCurrent(update->second);
    updates.erase(updates.begin(), end);
}

std::optional<DynamicObjects::Clock::time_point> DynamicObjects::nextUpdate() const
{
    if (updates.empty())
        return std::nullopt;
    return updates.begin()->first;
}
