// Grids and panes that look for a size lay their content out more than once. Were the boxes in it to do the
// same each time, every level of nesting would double the work. So while one of them tries, those inside keep
// what their first layout gives and say that it is unfinished; the last layout is no trial.
#pragma once

#include <utility>

// As long as it lives; one at a time.
class TrialLayout
{
public:
    TrialLayout() { isTrial = true; }
    ~TrialLayout() { isTrial = hasUnfinished = false; }
    TrialLayout(TrialLayout const&) = delete;
    TrialLayout& operator=(TrialLayout const&) = delete;

    static bool isInProgress() { return isTrial; }
    static void leaveUnfinished() { hasUnfinished = true; }
    // Whether something was left unfinished since the last question.
    static bool takeUnfinished() { return std::exchange(hasUnfinished, false); }

private:
    static inline bool isTrial = false, hasUnfinished = false;
};
