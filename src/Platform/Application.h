// The application: the toolkit's start and end, its main loop, and the events that belong to no window.
#pragma once

#include "Platform/EventTarget.h"

#include <memory>
#include <string>
#include <vector>

class DesktopWindow;
class String;

class Application final : public EventTarget
{
public:
    // What the program does when the desktop asks for it; the start-up code sets them.
    struct Handlers
    {
        void (*openDocuments)(std::vector<std::string> const& paths) = nullptr;
        void (*consoleData)(std::string const& data) = nullptr;
        void (*statusText)(DesktopWindow* window, String const& text) = nullptr;
        void (*modifiersChanged)() = nullptr;
        void (*quit)() = nullptr; // also where the user gives up a start that went wrong
        // The user logs out, or only saves the session. False keeps it, since something would be lost.
        bool (*saveForLogOut)() = nullptr;
        // The program may end at any moment, without a question: the display has gone.
        void (*keepDocuments)() = nullptr;
        // What the program opens again when the session comes back.
        std::vector<std::string> (*openFiles)() = nullptr;
    };

    // The one that there is.
    static Application& shared();
    Application();
    ~Application() override;

    // Makes the toolkit's application; the arguments must live as long as the program.
    void initialize(int& argumentCount, char** arguments);
    // Of all windows, where the desktop has none for the program.
    static void setIcon(std::string const& path);
    // Asks the desktop, for the time before there are events. Some desktops tell no program.
    bool areKeysHeld(std::uint16_t modifiers) const;
    void setHandlers(Handlers const& handlers);
    Handlers const& handlers() const { return handlers_; }

    // Runs the main loop until `quit`; answers its status.
    int run();
    void quit(int status = 0);

    bool handleEvent(DesktopEvent& event) override;

    // Raises the windows, all or the front one, and activates that.
    void setFrontmost(bool allWindows);

private:
    struct Toolkit;
    std::unique_ptr<Toolkit> toolkit_;
    Handlers handlers_;
};
