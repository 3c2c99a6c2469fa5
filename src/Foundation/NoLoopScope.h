// A walk through boxes, text or lists, in which plain references are safe: while one is open, nothing runs an
// event loop, waits for a kernel, asks the user or calls an event function. Whoever runs a loop asserts so.
#pragma once

#include <functional>

// On the main thread.
class NoLoopScope
{
public:
    NoLoopScope() { ++depth; }
    // The outermost scope runs what was put off, also when an exception ends it.
    ~NoLoopScope();
    NoLoopScope(NoLoopScope const&) = delete;
    NoLoopScope& operator=(NoLoopScope const&) = delete;

    static bool isOpen() { return depth > 0; }

    // Runs the function when the outermost scope has ended, in the order of the calls; at once when none is
    // open. One that throws stops no other: its exception arrives on the main loop.
    static void afterwards(std::function<void()> function);

private:
    static inline int depth = 0;
};
