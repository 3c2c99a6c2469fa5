// What the contents of dynamic modules use besides the modules' own variables, such as measured values and
// functions. It is saved with them, and holds inside them again where the user has not set it since.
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
    ExprRef settings(int module) const;

    // While this lives, what the module has brought holds where nothing else does.
    class Inside
    {
    public:
        Inside(ModuleUses& uses, int module);
        ~Inside();
        Inside(Inside const&) = delete;

    private:
        SymbolValues& values;
        std::vector<std::pair<ExprRef, ExprRef>> lent; // symbols and their values
    };

private:
    struct Use
    {
        ExprRef symbol;
        SymbolValues::Value brought;
    };
    Use& useOf(int module, ExprObject const* symbol);

    SymbolValues& values;
    std::map<int, std::vector<Use>> uses;
};
