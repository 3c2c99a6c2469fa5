#include "QuorKernel/AlgebraProcess.h"

#include "QuorKernel/LispTrees.h"

#include <chrono>

ExprRef AlgebraProcess::ask(ExprObject const* expression, ExprObject const* assumptions,
                            std::function<void()> const& wait)
{
    maxima.start();
    std::string request = "(";
    AppendLispTree(request, expression);
    request += " (";
    for (int i = 1; i <= assumptions->length(); ++i)
        AppendLispTree(request, assumptions->part(i));
    request += ") ())\n";
    ExprRef answer;
    try {
        answer = maxima.send(request) ? receive(wait) : nullptr;
    } catch (...) {
        maxima.end();
        maxima.start(); // for the next question
        throw;
    }
    if (!answer) {
        maxima.end();
        maxima.start();
    }
    return answer;
}

// An answer is a line.
ExprRef AlgebraProcess::receive(std::function<void()> const& wait)
{
    using namespace std::chrono;
    std::string arrived;
    steady_clock::time_point reminder = steady_clock::now() + 1s;
    while (const std::optional<MaximaProcess::Written> written = maxima.receive()) {
        arrived += written->answers;
        if (arrived.ends_with('\n'))
            return ReadLispTree(std::string_view(arrived).substr(0, arrived.size() - 1));
        if (steady_clock::now() > reminder) {
            maxima.remind();
            reminder += 1s;
        }
        wait();
    }
    return nullptr;
}
