// The values of symbols. Who wants to know which symbols an evaluation reads and changes watches it.
#pragma once

#include "Containers/Map.h"
#include "Expressions/ExprArray.h"
#include "QuorKernel/WrittenForm.h"

#include <climits>
#include <functional>
#include <memory>
#include <optional>
#include <span>

class SymbolWatcher
{
public:
    virtual void symbolRead(ExprObject const* symbol) = 0;
    virtual void symbolChanged(ExprObject const* symbol) = 0;

protected:
    ~SymbolWatcher() = default;
};

// Numbers without letters, roots and functions; also complex ones.
bool IsFraction(ExprObject const* value);

// How letters are taken in what is being evaluated.
struct LettersInUse
{
    // These stand for themselves, whatever values they have: letters that something is about, and what is
    // being evaluated.
    std::vector<ExprRef> open, entered;
    // Functions that are being called or defined. Where nobody knows yet which case holds, they don't call
    // themselves again.
    std::vector<ExprRef> called;
    // Whether cases are part of a formula, as in integrate(if(x < a, b, 0), x), and no steps of a program.
    bool areCasesFormulas = false;
    // Whether a letter stays open though its value is being read: after x = {1, 2, 3}, a fit to x and y gives
    // a formula of x.
    bool leavesLetters = false;
    // Of the function that is being defined: what is given for them is still to come.
    std::vector<ExprRef> parameters;
    // Variables of a table, sum or plot that have yet to get their values.
    std::vector<ExprRef> counters;
    // Those of which entries alone stand in it: in f(p) = p_1 + p_2 these are no points with values of their
    // own.
    std::vector<ExprRef> lists;
};

class SymbolValues : public LettersInUse
{
public:
    struct Value
    {
        ExprRef expression; // null without a value
        bool isDelayed = false;
        bool isData = false;               // numbers and texts, in lists: to evaluate it would change nothing
        int parameters = 0;                // of a function that was defined with names for them
        std::vector<int> letters{};        // which of them are letters, as the second of T(f, x) = diff(f, x)
        std::vector<int> functions{};      // which of them it calls, as the first of T(f, x) = f(x) - x
        std::vector<ExprRef> formulasOf{}; // whose formulas it is given, as those of x in T(f) = diff(f, x)
        ExprRef forNumbers{}; // a function's formula with its derivatives worked out. Null without any
        bool isLocal = false; // of a loop or a block
        unsigned since = 0;   // of a local one: which it is
        std::shared_ptr<WrittenForm const> written{}; // null where that is the expression
        ExprRef definition{}; // of a function, {input, f[x_]}: who gives it another one reads that again

        bool isFunction() const;
        // Whether it can be called with so many: one that was defined with names for them needs each.
        bool takes(int count) const { return !definition || parameters == count; }
    };

    // Counts as a reading, whether there is a value or not.
    Value read(ExprObject const* symbol);
    // The same unseen.
    Value get(ExprObject const* symbol) const;
    void set(ExprObject const* symbol, Value value);

    // Setting these symbols is no change, for as long as they are in here.
    void setTracked(ExprObject const* symbol, bool isTracked);

    // Bare names that have values.
    ExprRef namesWithValues() const;
    // The variables of the loops and blocks that are running.
    std::vector<ExprRef> locals() const;

    std::vector<SymbolWatcher*> watchers;
    bool isOpen(ExprObject const* formula) const;

    // Whether a function calls itself and has no cases that say where that ends, as f(n) = n f(n - 1).
    bool needsStart(ExprObject const* function) const;
    // After f(0) = 1 that ends there, and after T(n, 0) = 1 for any n.
    void setStart(ExprObject const* call, ExprRef const& value);
    ExprRef startGiven(ExprObject const* call) const;
    ExprRef startOf(ExprObject const* call) const;   // null where its formula doesn't go back there
    bool goesBack(ExprObject const* function) const; // or has no formula yet
    // Whether it has starts and goes back there by another function, as J(t + 1) = 3 A(t) does.
    bool goesOnElsewhere(ExprObject const* function) const;
    std::vector<ExprRef> startsOf(ExprObject const* function) const; // the calls
    bool hasStarts(ExprObject const* function) const;

    struct KeptValue
    {
        ExprRef function, name, value;
    };
    // After usd = 1.08, eur(x) = x/usd keeps that value, and so does a function that calls eur.
    void setKept(ExprObject const* function, std::vector<ExprRef> const& names);
    bool keeps(ExprObject const* function, ExprRef const& name) const;
    // The first such name that has another value now.
    std::optional<KeptValue> changedSince(ExprObject const* function) const;

    // A function that calls itself does that once for each number: in u(n) = r u(n - 1) (1 - u(n - 1)) both
    // are the same until another value changes.
    ExprRef valueOfCall(ExprObject const* call, bool isExact, std::function<ExprRef()> const& work);
    void forgetCalls() { knownCalls.removeAll(); }

private:
    bool leadsTo(ExprObject const* function, ExprObject const* formula, std::vector<ExprRef>& seen) const;

    struct KnownCall
    {
        ExprRef value;
        bool isExact = false;
    };

    Map<ExprObject const*, Value, ExprPolicy> values;
    Map<ExprObject const*, std::vector<KeptValue>, ExprPolicy> kept;
    std::vector<ExprRef> untracked;
    Map<ExprObject const*, KnownCall, ExprPolicy> knownCalls;
    Map<ExprObject const*, ExprRef, ExprPolicy> starts;
    std::vector<std::pair<ExprRef, ExprRef>> startsWithLetters;
    unsigned localsSet = 0, oldestRead = UINT_MAX; // of the local ones
};

// Symbols stand for themselves while this lives.
class OpenSymbols
{
public:
    explicit OpenSymbols(std::vector<ExprRef>& symbols, std::span<ExprRef const> opened = {})
        : symbols(symbols), before(symbols.size())
    {
        symbols.insert(symbols.end(), opened.begin(), opened.end());
    }
    ~OpenSymbols() { symbols.resize(before); }
    OpenSymbols(OpenSymbols const&) = delete;

    void add(ExprRef const& symbol) { symbols.push_back(symbol); }

private:
    std::vector<ExprRef>& symbols;
    std::size_t const before;
};
