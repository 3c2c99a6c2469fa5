// Where the option inspector looks and sets: a scope, and the notebook that it speaks of.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"
#include "Options/GlobalStyles.h"

#include <vector>

class Notebook;

// From front to back. Pages of the documentation are none of the user's.
std::vector<Notebook*> InspectedNotebooks();

struct OptionTarget
{
    OptionScope scope = OptionScope::GlobalPreferences;
    LiveRef<Notebook> chosen; // null to follow the one in front
    bool isFixed = false;     // follows none, also when the chosen one has closed

    // The notebook of now, for what takes the user a while.
    OptionTarget fixed() const;

    // Null when none is open.
    Notebook* notebook() const;
    // Options of categories before this one can't be set there.
    int firstCategory() const;
    // In force there, with what the scope sets itself told by its set bits. For the running command only.
    CellStyle* style() const;
};

// Whether each option can take effect at the target, worked out once for all of them.
class OptionReach
{
public:
    explicit OptionReach(OptionTarget const& target);
    bool includes(CommandOrOption option) const;

private:
    bool isLevelReached(int level) const;

    OptionScope const scope;
    int const firstCategory;
    bool hasNotebook = false, hasCell = false, isInsideCell = false, isNotebookStyle = false;
    std::uint32_t selectedBox = 0; // the flag of its kind
};

// Without a value the option goes back to what it inherits. False, after a message, when that can't be.
bool SetOptionAt(OptionTarget const& target, CommandOrOption option, ExprObject const* value);
// The rules take the place of all that the scope has set.
bool SetAllOptionsAt(OptionTarget const& target, ExprObject const* rules);
