// A window that may close at any time, as it does while a command or a question runs.
#pragma once

#include <memory>

class DesktopWindow;

// Reads as null once the window has gone. It does not keep the window.
class WindowRef
{
public:
    WindowRef(DesktopWindow* window = nullptr);

    DesktopWindow* get() const { return window_.lock().get(); }
    DesktopWindow* operator->() const { return get(); }
    explicit operator bool() const { return !window_.expired(); }

private:
    std::weak_ptr<DesktopWindow> window_;
};
