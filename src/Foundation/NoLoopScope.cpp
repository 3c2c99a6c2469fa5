#include "Foundation/NoLoopScope.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/Threads.h"

#include <exception>
#include <utility>
#include <vector>

namespace {

using Functions = std::vector<std::function<void()>>;

Functions& putOff()
{
    static Everlasting<Functions> only;
    return *only;
}

void runPutOff(std::function<void()> const& function)
{
    try {
        function();
    } catch (...) {
        CallOnMainThread([failure = std::current_exception()] { std::rethrow_exception(failure); });
    }
}

}

NoLoopScope::~NoLoopScope()
{
    if (--depth > 0)
        return;
    // What these put off in scopes of their own runs with those.
    for (auto const& function : std::exchange(putOff(), {}))
        runPutOff(function);
}

void NoLoopScope::afterwards(std::function<void()> function)
{
    if (isOpen())
        putOff().push_back(std::move(function));
    else
        function();
}
