// File calls on a thread, since a network folder may never answer. Meanwhile windows show what they have,
// input waits, and progress is shown from a moment on.
//
//     const auto read = CallOnFileThread(TextResource::…, [path] { return ReadFileText(path); });
//     if (!read)
//         return false; // the user has given up
//
// The thread then ends whenever it can. So the call holds all that it uses, and nothing of the main thread.
#pragma once

#include "Foundation/System/Threads.h"

#include <chrono>
#include <functional>
#include <future>
#include <optional>

enum class TextResource : int;

// Asks again and again, until the answer is yes or the user gives up.
bool WaitForFileThread(TextResource progress, std::function<bool()> const& hasEnded);

template <class Call>
auto CallOnFileThread(TextResource progress, Call call) -> std::optional<decltype(call())>
{
    std::packaged_task<decltype(call())()> task(std::move(call));
    auto answer = task.get_future();
    StartThread(std::move(task));
    const auto hasEnded = [&] {
        return answer.wait_for(std::chrono::milliseconds(50)) == std::future_status::ready;
    };
    if (!WaitForFileThread(progress, hasEnded))
        return std::nullopt;
    return answer.get();
}
