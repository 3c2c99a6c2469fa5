// Notebooks that are evaluated by a script.
#pragma once

class Notebook;

// Evaluates all inputs, and is back when the kernels have nothing left to do for the notebook. What they say
// against an input is printed, too. False, after a message, where the notebook isn't trusted.
[[nodiscard]] bool EvaluateUnattended(Notebook& notebook);
