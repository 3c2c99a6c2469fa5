// What a task has brought so far, as far as what still comes depends on it.
#pragma once

#include "Cells/TemporaryCells.h"

#include <list>
#include <optional>
#include <string>

// Characters that a task may write; its results may be so long again.
inline std::size_t TaskOutputLimit = 64'000'000;
// And once it was stopped: its last words, and no more of what was on its way.
constexpr std::size_t StoppedOutputLimit = 10'000;

struct TaskOutput
{
    TaskOutput() = default;
    ~TaskOutput(); // temporary cells go with the task
    TaskOutput(TaskOutput const&) = delete;
    TaskOutput& operator=(TaskOutput const&) = delete;

    LiveRef<Cell> lastCell;    // below the input
    LiveRef<Cell> printCell;   // in which printed text goes on
    bool owesLineFeed = false; // between it and the next printed text
    std::list<TemporaryCell> temporaryCells;
    std::string postScript; // of a picture that arrives in pieces
    std::size_t size = 0;   // of all that was said, in characters
    bool isCut = false;     // what was too much is left out
    std::optional<std::size_t> sizeWhenStopped;
};
