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

// The first line that is a tree. What else is written, such as a greeting, says nothing.
ExprRef AlgebraProcess::receive(std::function<void()> const& wait)
{
    using namespace std::chrono;
    std::string arrived;
    steady_clock::time_point reminder = steady_clock::now() + 1s;
    while (const std::optional<std::string> block = maxima.receive()) {
        const std::size_t before = arrived.size();
        arrived += *block;
        for (std::size_t end = arrived.find('\n', before); end != arrived.npos; end = arrived.find('\n')) {
            const std::size_t start = arrived.substr(0, end).find("(|");
            if (start != arrived.npos)
                return ReadLispTree(std::string_view(arrived).substr(start, end - start));
            arrived.erase(0, end + 1);
        }
        if (steady_clock::now() > reminder) {
            maxima.remind();
            reminder += 1s;
        }
        wait();
    }
    return nullptr;
}
