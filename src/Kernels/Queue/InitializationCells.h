// Cells that are evaluated before all others of their notebook, once for each kernel that it uses.
#pragma once

#include <functional>

class Notebook;
class Kernel;

// Before the user's cells are: asks whether to evaluate the initialization cells first, and queues them. What
// is next waits until he has agreed to code in them that he does not see, and never comes when he does not,
// or wants nothing evaluated.
void PrepareInitialization(Notebook& notebook, std::function<void()> const& next);
// A notebook was opened; it runs nothing by itself unless its options say so.
void InitializeOpenedNotebook(Notebook& notebook);
void MarkInitialized(Notebook& notebook);
// Whether the present kernel was told them, and not merely that the user does not want it.
bool IsInitialized(Notebook& notebook);
void EvaluateInitializationCells(
    Notebook& notebook, std::function<void()> const& next = [] {});
// The kernel has gone: the next one of its name knows nothing.
void ForgetInitialization(char const* evaluator);
void RenameInitialization(std::function<char const*(char const*)> const& nameNow);
