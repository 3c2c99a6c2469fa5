#pragma once

#include <chrono>

// Has the desktop keep what this program has put on the clipboard, which would end with the program. Some
// desktops have nobody for that, and others have kept it already.
void HandToClipboardManager(std::chrono::milliseconds patience);
