// The program that does algebra for this kernel. It knows nothing between two requests, so it can be ended
// and started at any time. Expressions go to it and come back as trees; what becomes of them there is the
// business of resources/Algebra.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/MaximaProcess.h"

#include <functional>
#include <string>

class AlgebraProcess
{
public:
    // It takes a moment to start, so it is started before somebody needs it.
    void start() { maxima.start(); }

    // Value[…], Question[…] or Message[…]; null when the process has ended, or takes more memory than it may.
    // While the answer is on its way `wait` is called, which may throw: then the process ends.
    ExprRef ask(ExprObject const* expression, ExprObject const* assumptions,
                std::function<void()> const& wait);

private:
    ExprRef answerTo(std::string const& request, std::function<void()> const& wait);
    ExprRef receive(std::function<void()> const& wait);

    MaximaProcess maxima{{"engine.lisp", "serve", "engine"}};
    bool isAsked = false; // something, since it was started
};
