// Work that the main thread hands to others and comes back for, such as the compression of a picture.
//
//     const std::shared_future<std::string> text = WorkOnThread([pixels] { return compressed(pixels); });
//
// The call holds all that it uses, and nothing of the main thread.
#pragma once

#include "Foundation/System/Threads.h"

#include <chrono>
#include <future>
#include <memory>
#include <optional>
#include <semaphore>

// As many at a time as leave the main thread its own processor.
class ThreadTurn
{
public:
    ThreadTurn() { free().acquire(); }
    ~ThreadTurn() { free().release(); }
    ThreadTurn(ThreadTurn const&) = delete;
    ThreadTurn& operator=(ThreadTurn const&) = delete;

private:
    static std::counting_semaphore<>& free();
};

// For calls that wait for a disk rather than for a processor, and may do so for ever. Whoever keeps the
// answer keeps nothing of the call.
template <class Call>
auto CallOnThread(Call call) -> std::shared_future<decltype(call())>
{
    const auto task = std::make_shared<std::packaged_task<decltype(call())()>>(
        [held = std::optional<Call>(std::move(call))]() mutable {
            Call once = std::move(*held);
            held.reset();
            return once();
        });
    StartThread([task] { (*task)(); });
    return task->get_future().share();
}

template <class Call>
auto WorkOnThread(Call call) -> std::shared_future<decltype(call())>
{
    return CallOnThread([call = std::move(call)] {
        const ThreadTurn turn;
        return call();
    });
}

template <class Result>
bool IsReady(std::shared_future<Result> const& result, std::chrono::duration<double> wait = {})
{
    return result.wait_for(wait) == std::future_status::ready;
}
