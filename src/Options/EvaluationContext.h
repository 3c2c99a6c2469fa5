// Where an option value is evaluated, and how.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/Place.h"

struct CellStyle;

// Which of an object's values asks; update requests name it together with the object.
using ObjectValueNumber = int;
constexpr ObjectValueNumber AllObjectValues = 7;

// A scoped object. It holds nothing: whoever lets others run meanwhile holds the cell.
class EvaluationContext
{
public:
    explicit EvaluationContext(Place const& place = {}) : contextPlace(place) {}
    EvaluationContext(EvaluationContext const&) = delete;
    EvaluationContext& operator=(EvaluationContext const&) = delete;

    Place const& place() const { return contextPlace; }
    Notebook* notebook() const { return contextPlace.notebook; }
    Cell* cell() const { return contextPlace.cell; }
    Box* box() const { return contextPlace.box; }

    // Whether values can be evaluated here for what shows them. Readers store their arguments in a context
    // without a cell and a box; what is dynamic then waits for its first refresh.
    bool hasObject() const { return box() || cell(); }

    ObjectValueNumber valueNumber = AllObjectValues;
    CellStyle* resolvedStyle = nullptr;

private:
    Place const contextPlace;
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
ExprRef EvaluateForOption(EvaluationContext& context, ExprObject const* expression,
                          OptionEvaluation const& settings = {}, bool* isConstant = nullptr);
