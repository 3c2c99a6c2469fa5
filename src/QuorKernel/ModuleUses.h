// What the contents of dynamic modules use besides the modules' own variables, such as measured values and
// functions. It is saved with them, and holds inside them again until the user sets it: what another notebook
// has called by the same name is something else.
#pragma once

#include "QuorKernel/SymbolValues.h"

#include <map>
#include <vector>

class ModuleUses
{
public:
    explicit ModuleUses(SymbolValues& allValues) : values(allValues) {}

    void noteRead(int module, ExprObject const* symbol);
    // The module was saved with this value.
    void bring(int module, ExprObject const* symbol, SymbolValues::Value value);
    // Of each symbol that the module uses, the value that it sees.
    ExprRef settings(int module);

    // While this lives, what the module has brought holds.
    class Inside
    {
    public:
        Inside(ModuleUses& uses, int module);
        ~Inside();
        Inside(Inside const&) = delete;

    private:
        SymbolValues& values;
        struct Loan
        {
            ExprRef symbol, lent;
            SymbolValues::Value before;
        };
        std::vector<Loan> loans;
    };

private:
    struct Use
    {
        ExprRef symbol;
        SymbolValues::Value brought;
        ExprRef present; // what the symbol was to others then
    };
    Use& useOf(int module, ExprObject const* symbol);
    bool holds(Use const& use) const;

    SymbolValues& values;
    std::map<int, std::vector<Use>> uses;
    Map<ExprObject const*, ExprRef, ExprPolicy> saved; // the last value of each symbol
};
