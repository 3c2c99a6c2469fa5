// Several copies of the program share one file of settings: what each of them changes there comes together.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <vector>

// Rules of the options that another copy has changed.
struct OtherSettings
{
    std::vector<ExprRef> changed;
    // Rules of those that it has reset: they stand in its file no more.
    std::vector<ExprRef> reset;
    // Changed here as well, and only one value can stay.
    std::vector<ExprRef> disputed;
};

// Compares the file as both copies knew it, as this one would write it, and as the other has written it.
OtherSettings SettingsChangedElsewhere(std::string const& before, std::string const& own,
                                       std::string const& theirs);
