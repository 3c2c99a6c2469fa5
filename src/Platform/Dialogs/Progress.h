// What a long operation shows of its progress. Operations nest, and only the outermost says how far it is; a
// window comes when it takes longer than a moment, also within one of its steps. It never takes the keyboard:
// what is typed reaches the notebook afterwards.
//
//     ProgressScope progress(u"Searching…");
//     for (…) {
//         …
//         progress.show(done, total);
//     }
#pragma once

#include "Foundation/String.h"

class DesktopEvent;

enum class ProgressDelay
{
    Short, // two thirds of a second
    Never  // nor does a window of what it calls
};

// By a press of the button in its window.
bool StopsProgress(DesktopEvent const& event);

class ProgressScope
{
public:
    // With `canStop` the window has a button that stops the operation, and names the key. What that has
    // stopped, or could have while the window stood, was all that it is for: a calculation goes on.
    explicit ProgressScope(std::u16string_view text, ProgressDelay delay = ProgressDelay::Short,
                           bool canStop = false);
    ~ProgressScope();
    ProgressScope(ProgressScope const&) = delete;
    ProgressScope& operator=(ProgressScope const&) = delete;

    // Without a total the bar only shows that something goes on. Changes come a third of a second apart,
    // unless one is forced. An empty text leaves the one that is there.
    void show(long done, long total, std::u16string_view text = {}, bool force = false);
    // Before work that shows nothing and cannot be stopped until it ends: the window comes now.
    void showAhead();

private:
    String text_;
    const bool canStop_;
    const int interrupts_;
};
