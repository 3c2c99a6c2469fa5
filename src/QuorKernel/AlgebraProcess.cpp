#include "QuorKernel/AlgebraProcess.h"

#include "QuorKernel/LispTrees.h"

#include <chrono>
#include <utility>

ExprRef AlgebraProcess::ask(ExprObject const* expression, ExprObject const* assumptions,
                            std::function<void()> const& wait)
{
    std::string request = "(";
    AppendLispTree(request, expression);
    request += " (";
    for (int i = 1; i <= assumptions->length(); ++i) {
        request += ' ';
        AppendLispTree(request, assumptions->part(i));
    }
    request += "))\n";
    const bool wasAsked = std::exchange(isAsked, true);
    ExprRef answer = answerTo(request, wait);
    if (!answer && wasAsked) // a new one has no memory full of what others asked
        answer = answerTo(request, wait);
    isAsked = answer != nullptr;
    return answer;
}

ExprRef AlgebraProcess::answerTo(std::string const& request, std::function<void()> const& wait)
{
    maxima.start();
    ExprRef answer;
    try {
        answer = maxima.send(request) ? receive(wait) : nullptr;
    } catch (...) {
        maxima.end();
        maxima.start(); // for the next question
        isAsked = false;
        throw;
    }
    if (!answer) {
        maxima.end();
        maxima.start();
    }
    return answer;
}

// An answer ends with its line, though texts in it may have more of them.
ExprRef AlgebraProcess::receive(std::function<void()> const& wait)
{
    using namespace std::chrono;
    std::string arrived;
    steady_clock::time_point reminder = steady_clock::now() + 1s;
    while (const std::optional<MaximaProcess::Written> written = maxima.receive()) {
        arrived += written->answers;
        if (arrived.ends_with('\n'))
            if (ExprRef answer = ReadLispTree(std::string_view(arrived).substr(0, arrived.size() - 1)))
                return answer;
        if (steady_clock::now() > reminder) {
            maxima.remind();
            reminder += 1s;
        }
        wait();
    }
    return nullptr;
}
