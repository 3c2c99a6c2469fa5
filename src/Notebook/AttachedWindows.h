// Windows of other processes that kernels have started: the program lists them among its own, and brings them
// forward.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct AttachedWindow
{
    enum Kind
    {
        Other,
        Java,
        NET
    };
    int serial; // no notebook has the same number
    Kind kind;
    std::string title, identifier;
    bool isModal;
    int kernel; // its number
};

std::vector<AttachedWindow> const& AttachedWindows();
// False when a window of that title and identifier is there already.
bool AddAttachedWindow(int kernel, std::string_view title, std::string_view kind, std::string_view identifier,
                       bool isModal);
// False for a window that is not this kernel's.
bool UpdateAttachedWindow(int kernel, std::string_view title, std::string_view kind,
                          std::string_view identifier, bool isModal);
void RemoveAttachedWindow(std::string_view title, std::string_view identifier);
void RemoveAttachedWindowsOfKernel(int kernel);
bool SetAttachedWindowModal(std::string_view identifier, bool isModal);
// False when there is none of that number, or of a kind that can't be asked.
bool BringAttachedWindowToFront(int serial);
