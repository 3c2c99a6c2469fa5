// The options of a graphic in space as functions of kernels get them, and what they answer.
#pragma once

#include "Options/OptionRule.h"

#include <vector>

class Graphics3DBox;

// How it is seen now, whatever its options leave open.
std::vector<OptionRule> ViewInNumbers(Graphics3DBox const& graphic);
// All of its options, with those, as a list of rules.
ExprRef OptionsInNumbers(Graphics3DBox const& graphic);
// Rules for other things are left out.
std::vector<OptionRule> OptionsFromRules(Graphics3DBox const& graphic, ExprObject const* rules);
