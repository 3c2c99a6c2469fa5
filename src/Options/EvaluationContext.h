// Where an option value is evaluated, and how.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/NotebookEnvironment.h"

struct sCellStyle;

// Which of an object's values asks; update requests name it together with the object.
using EvaluationSubID = int;
constexpr EvaluationSubID WholeObjectSubID = 7;

// A scoped object. Whatever is not given is found when somebody asks for it, so a context that only guards a
// remembered result costs nothing. It holds nothing: whoever lets others run meanwhile holds the cell.
class EvaluationContext
{
public:
    // Nowhere.
    EvaluationContext() = default;
    EvaluationContext(Notebook* notebook, cellRecord* cell);
    // The box's place, or that of the operation in progress when no environment is given.
    explicit EvaluationContext(Box* box, NotebookEnvStruct const* environment = nullptr);
    EvaluationContext(EvaluationContext const&) = delete;
    EvaluationContext& operator=(EvaluationContext const&) = delete;

    Notebook* notebook() const { return place().notebook; }
    cellRecord* cell() const { return place().cell; }
    Box* box() const { return boxInPlace; }

    // Whether values can be evaluated here for what shows them. Readers store their arguments in a context
    // without a cell and a box; what is dynamic then waits for its first refresh.
    bool hasObject() const { return boxInPlace || cell(); }

    EvaluationSubID subID = WholeObjectSubID;
    sCellStyle* resolvedStyle = nullptr;

private:
    struct Place
    {
        Notebook* notebook = nullptr;
        cellRecord* cell = nullptr;
    };
    Place const& place() const;

    Box* boxInPlace = nullptr;
    mutable Place found;
    mutable bool isPlaceKnown = false;
    NotebookEnvStruct const* environment = nullptr;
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
