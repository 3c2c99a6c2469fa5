// Variables of their own for the dynamic content inside. The front end knows their values and answers what it
// can by itself; a kernel gets them under names that carry the module's number, so copies never meet.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Controls/CodePerKernel.h"
#include "Foundation/Everlasting.h"

#include <functional>

class BoxArguments;

class DynamicModuleBox final : public ConcreteBox<DynamicModuleBox, PassThroughBox>
{
public:
    DynamicModuleBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    DynamicModuleBox(DynamicModuleBox const& other);
    ~DynamicModuleBox() override;

    static BoxSlot read(BoxArguments& arguments);
    // For a whole notebook: {x = 5, y}, and what was saved for the kernel. It stands in no tree.
    static std::unique_ptr<DynamicModuleBox> forNotebook(ExprObject const* variables,
                                                         ExprObject const* values);

    struct Variable
    {
        ExprRef symbol;       // as it stands in the content: x$$
        ExprRef kernelSymbol; // FE`x$$12
        ExprRef value;        // null without one
        int trigger = 0;      // fired when it changes
        bool isTracked = true;
        bool isUnsent = true; // the kernel has an older value
        int timesSet = 0;     // here, not by the kernel
    };
    int number() const { return moduleNumber; }
    // Of the module that this is a copy of, or its own.
    int originalNumber() const { return original; }
    std::span<Variable> variables() { return own; }
    // By either name, here or in a module around; null for no variable.
    Variable* find(ExprObject const* symbol);
    // In the tree, or that which the options name; the outermost stand in that of their notebook.
    DynamicModuleBox* moduleAround() const;
    // The value that the front end gives it. Null is none.
    void setVariable(Variable& variable, ExprObject const* value);

    // All variables of this module and those around by the names that the kernel has for them, and back.
    ExprRef toKernelSymbols(ExprRef expression) const;
    ExprRef fromKernelSymbols(ExprRef expression) const;
    // Of this module and those around.
    std::vector<Variable> allVariables() const;
    // An act of the user's that has waited since the variables were those: it finds what he had set by then,
    // and what he has set since comes after it.
    ExprRef inTurn(ExprRef act, std::span<Variable const> then);
    // What the kernel with that number is to evaluate for the expression. It learns first what it does not
    // know yet of the variables here and in the modules around.
    ExprRef questionFor(ExprRef expression, int kernel);
    // The value out of the answer to such a question. It takes the variables that the kernel has changed, and
    // tells the triggers of those that it has read.
    using ReadVariable = std::function<void(int* trigger)>;
    ExprRef valueIn(ExprRef answer, ReadVariable const& tellRead);

    // Functions and other values that only the kernel knows are saved with the document. Null when there is
    // nothing new to ask.
    ExprRef questionForSaving(int kernel) const;
    // False when everything stays as it was.
    bool keepValues(ExprRef const& answer);
    ExprObject const* keptValues() const;
    void setKeptValues(ExprObject const* values);
    // With the names that people gave the variables.
    ExprRef variablesAsNamed() const;
    bool hasVariableNamed(std::string_view name) const;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool isStrippedOnInput() const override { return false; }
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    ExprRef exchangeSymbols(ExprRef expression, ExprRef Variable::*before, ExprRef Variable::*after) const;
    ExprRef variableList() const;
    void nameVariables();
    bool isListedIn(CommandOrOption option, Variable const& variable) const;
    ExprRef introduction() const;
    ExprRef settingFor(Variable const& variable) const;
    void storeVariable(Variable& variable, ExprObject const* value);
    void takeChanged(ExprObject const* changed);
    void initialize(FormatPass const& info);
    void setOption(CommandOrOption option, ExprObject const* value);
    DynamicModuleBox* namedAround() const;
    DynamicModuleBox* moduleInTree() const;
    ExprRef lastAction() const;
    ExprRef withNewestValues(ExprRef const& action) const;

    int const moduleNumber;
    int const original;
    int introducedTo = 0; // the kernel that knows the module
    CodePerKernel initialization;
    bool hasNewValues = false; // in the kernel, since they were kept
    ExprRef atEnd;             // what the kernel is to do when the box goes
    std::vector<Variable> own;
};

// Those that kernels know something of.
std::vector<DynamicModuleBox*> const& ModulesInKernels();
// The innermost module around the box, the box itself included; null for none.
DynamicModuleBox* InnermostModuleAround(Box const* box);
// Whether what the user sets by that Dynamic is an answer which the document keeps, and so a change of it.
bool IsKeptAsAnswer(Box const& box, ExprObject const& dynamic);
