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
#include <string>

enum class TextResource : int;

// Whether keys wait that are no commands.
bool IsUserTyping();

// Asks again and again, until the answer is yes or the user gives up. When `saved` names a file on a disk
// that is silent, to type on is to give up: what waits in the keyboard's queue would go with a program that
// is ended.
bool WaitForFileThread(TextResource progress, std::function<bool()> const& hasEnded,
                       std::string const& saved = {});

template <class Call>
auto CallOnFileThread(TextResource progress, Call call, std::string const& saved = {})
    -> std::optional<decltype(call())>
{
    std::packaged_task<decltype(call())()> task(std::move(call));
    auto answer = task.get_future();
    StartThread(std::move(task));
    const auto hasEnded = [&] {
        return answer.wait_for(std::chrono::milliseconds(50)) == std::future_status::ready;
    };
    if (!WaitForFileThread(progress, hasEnded, saved))
        return std::nullopt;
    return answer.get();
}
