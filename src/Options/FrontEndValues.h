// Values and functions that the front end itself supplies, by the full names of their symbols. Whoever has
// one enters it at start-up.
#pragma once

#include "Expressions/FrontEndServices.h"
#include "Options/CommandTable.h"

struct DocumentObject;
struct CellStyle;

using FrontEndValueGetter = ExprRef (*)(ExprObject const* request, EvaluationData& data);
using FrontEndValueSetter = ExprRef (*)(ExprObject const* request, ExprObject const* value,
                                        EvaluationData& data);
void RegisterFrontEndValue(char const* name, FrontEndValueGetter getter,
                           FrontEndValueSetter setter = nullptr);
// What a getter calls for each thing that it reads and that can change.
void RegisterDependency(EvaluationData& data, int* trigger);
// With or without a leading "FrontEnd`"; null when nobody has entered it.
FrontEndValueHandler const* FindFrontEndValue(std::string_view name);

// Enters what this floor answers: FrontEndValue, CurrentValue, AbsoluteCurrentValue, $ControlActive,
// SelectionOver and $VersionNumber. An item that nobody has entered is the option of that name, at the object
// or at the innermost place of the context.
void RegisterFrontEndValueSymbols();

// As written, or as it came out; of a group the rules of its options. Null where there is none.
ExprRef OptionInForce(CellStyle const* style, CommandOrOption option, bool isAbsolute = false);

// Who knows the objects that have options, and the options in force there.
class OptionObjects
{
public:
    virtual ~OptionObjects() = default;

    // The style in force at the object; null for the object means the context's innermost one. Registers the
    // dependency on the object's options.
    virtual CellStyle* styleInForce(EvaluationData& data, ExprObject const* object) const;
    // Changes the option at the object's own scope.
    virtual bool setOption(EvaluationData&, ExprObject const* /*object*/, CommandOrOption,
                           ExprObject const* /*value*/) const
    {
        return false;
    }
    virtual bool isSelectionOver(DocumentObject const&) const { return false; }
};
void SetOptionObjects(OptionObjects const* objects);
OptionObjects const& GetOptionObjects();

// The part of the evaluator's services that this floor can answer.
class OptionFrontEndServices : public FrontEndServices
{
public:
    FrontEndValueHandler const* valueHandler(ExprObject const* symbol) const override;
    bool isKnownName(char const* name) const override;
    EvaluationData::DependencyCallback dependencyCallback() const override;
};
