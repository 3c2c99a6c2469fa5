// A program that works for the user while he writes brings up documents behind his window, and leaves him the
// keyboard, whatever it asks.
#pragma once

#include <functional>

class DesktopWindow;

// While it stands, and no other one within it. The function hears of every document that was selected, behind
// another window or not.
class WriterFirst
{
public:
    explicit WriterFirst(std::function<void(DesktopWindow&)> selected = [](DesktopWindow&) {});
    ~WriterFirst();
    WriterFirst(WriterFirst const&) = delete;
    WriterFirst& operator=(WriterFirst const&) = delete;

    // Whether one stands, and he writes.
    static bool isDue();
    // The window that he writes in, when the document has to come up behind it; else null.
    static DesktopWindow* windowInFrontOf(DesktopWindow const& document);
    static void noteSelected(DesktopWindow& window);

private:
    std::function<void(DesktopWindow&)> const selected_;
    WriterFirst const* const outer_;
};
