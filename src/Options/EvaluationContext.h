// Where an option value is evaluated, and how.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/SourcePlace.h"
#include "Options/NotebookEnvironment.h"

class Kernel;
struct sCellStyle;

// Which of an object's values asks; update requests name it together with the object.
using EvaluationSubID = int;
constexpr EvaluationSubID WholeObjectSubID = 7;

// What a context needs of the floors above. They set it at start-up; without it there are no cells to hold
// and no kernels.
class ContextOwner
{
public:
    virtual ~ContextOwner() = default;

    // The notebook that is used where no window is.
    virtual Notebook* defaultNotebook() const { return nullptr; }
    virtual void retainCell(cellRecord*) const {}
    virtual void releaseCell(cellRecord*, SourcePlace const&) const {}
    // The kernel that evaluates there; launches none.
    virtual Kernel* kernelFor(MacWindow*, Notebook*, cellRecord*, Box const*) const { return nullptr; }
    // A number for each kernel that lives, 0 for one that has gone.
    virtual int kernelIdentity(Kernel*) const { return 0; }
};

// Null restores the owner that has nothing.
void SetContextOwner(ContextOwner const* owner);
ContextOwner const& GetContextOwner();

// A scoped object. Whatever is not given is found when somebody asks for it, so a context that only guards a
// remembered result costs nothing. The cell is held while the context lives.
class EvaluationContext
{
public:
    // No window, cell or box; the default notebook and its kernel.
    explicit EvaluationContext(SourcePlace where = SourcePlace::here());
    EvaluationContext(MacWindow* window, Notebook* notebook, cellRecord* cell,
                      SourcePlace where = SourcePlace::here());
    // The box's place, or that of the operation in progress when no environment is given.
    explicit EvaluationContext(Box* box, NotebookEnvStruct const* environment = nullptr,
                               SourcePlace where = SourcePlace::here());
    ~EvaluationContext();
    EvaluationContext(EvaluationContext const&) = delete;
    EvaluationContext& operator=(EvaluationContext const&) = delete;

    MacWindow* window() const { return place().window; }
    Notebook* notebook() const { return place().notebook; }
    cellRecord* cell() const { return place().cell; }
    Box* box() const { return boxInPlace; }
    // Null when there is none, or when it has gone since.
    Kernel* kernel() const;

    // Whether values can be evaluated here for what shows them. Readers store their arguments in a context
    // without a cell and a box; what is dynamic then waits for its first refresh.
    bool hasObject() const { return boxInPlace || cell(); }

    EvaluationSubID subID = WholeObjectSubID;
    sCellStyle* resolvedStyle = nullptr;

private:
    struct Place
    {
        MacWindow* window = nullptr;
        Notebook* notebook = nullptr;
        cellRecord* cell = nullptr;
    };
    Place const& place() const;

    Box* boxInPlace = nullptr;
    mutable Place found;
    mutable bool isPlaceKnown = false;
    mutable bool isKernelKnown = false;
    mutable Kernel* foundKernel = nullptr;
    mutable int kernelIdentity = 0;
    NotebookEnvStruct const* environment = nullptr;
    SourcePlace where;
};

// The context that code evaluating for a notebook has installed; used where no box's context applies.
EvaluationContext* CurrentEvaluationContext();

class EvaluationContextScope
{
public:
    explicit EvaluationContextScope(EvaluationContext& context);
    ~EvaluationContextScope();
    EvaluationContextScope(EvaluationContextScope const&) = delete;
    EvaluationContextScope& operator=(EvaluationContextScope const&) = delete;

private:
    EvaluationContext* outer;
};

// The settings of one evaluation of an option value.
struct OptionEvaluation
{
    bool kernelAllowed = true;
    bool frontEndFirst = true;
    bool numeric = false;
    bool withoutDependencies = false; // nothing that is read registers an update request
    bool printToMessages = false;
    bool trusted = false;
    int updateMode = 1; // 1 is synchronous
};

// The value; null for null. `isConstant` becomes false when it depends on anything that can change.
ExprRef EvaluateFullFormForOption(EvaluationContext& context, ExprObject const* expression,
                                  OptionEvaluation const& settings = {}, bool* isConstant = nullptr);
