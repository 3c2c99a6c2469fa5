// Which dynamic objects of the front end show values that depend on which symbols. When such a symbol gets
// another value, the objects are reported once, and forgotten until they are evaluated again.
#pragma once

#include "QuorKernel/SymbolValues.h"

#include <chrono>
#include <map>
#include <optional>
#include <vector>

class DynamicObjects : public SymbolWatcher
{
public:
    using Clock = std::chrono::steady_clock;

    // The evaluation of an object's value, for as long as this lives; 0 is no object.
    class Evaluation
    {
    public:
        Evaluation(DynamicObjects& objects, int id);
        ~Evaluation();
        Evaluation(Evaluation const&) = delete;

        bool isConstant = true;
        // Only these symbols are watched; all without a value.
        std::optional<std::vector<ExprRef>> trackedSymbols;
        // The evaluation sets these itself, as Table does with i: its value does not depend on them.
        std::vector<ExprRef> locals;

    private:
        friend DynamicObjects;
        DynamicObjects& objects;
        Evaluation* const outer;
        int const id;
    };
    Evaluation* current() const { return running; }

    // The object being evaluated is to be evaluated again after so many seconds.
    void updateAfter(double seconds);
    // Its value depends on something outside the kernel.
    void noteFrontEndRead();

    // The objects to report, as a list; each is given once.
    ExprRef takeChanged();
    bool hasChanged() const { return !changed.empty(); }
    // Adds the objects whose time has come.
    void collectDue();
    std::optional<Clock::time_point> nextUpdate() const;

    void symbolRead(ExprObject const* symbol) override;
    void symbolChanged(ExprObject const* symbol) override;

private:
    // An object's evaluations are numbered, so that what older ones noted no longer counts.
    struct Note
    {
        int id, evaluation;
    };

    bool isLocal(ExprObject const* symbol) const;
    void reportIfCurrent(Note const& note);

    Evaluation* running = nullptr;
    Map<int, int> evaluations; // of each object that is up to date, the last one; 0 for others
    int lastEvaluation = 0;
    Map<ExprObject const*, std::vector<Note>, ExprPolicy> notes;
    std::multimap<Clock::time_point, Note> updates;
    std::vector<int> changed;
};
