// Maxima, beside this kernel, with one of our own programs for it: resources/Algebra holds them.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <optional>
#include <string>
#include <string_view>
#include <sys/types.h>

class MaximaProcess
{
public:
    // The file is loaded and the function called, unless both are saved as a program of their own.
    struct Program
    {
        char const *file, *function;
        char const* saved = nullptr;
    };
    explicit MaximaProcess(Program programToRun) : program(programToRun) {}
    ~MaximaProcess() { end(); }
    MaximaProcess(MaximaProcess const&) = delete;

    // Nothing happens while it runs.
    void start();
    void end();
    bool isRunning();
    // As the user does with Ctrl-C.
    void interrupt() const;
    // The saved program looks at the time then.
    void remind() const;

    [[nodiscard]] bool send(std::string_view text) const;
    // What our program has answered since, and what maxima and all that it starts have printed; after a
    // moment nothing. Null when it has ended, or takes more memory than it may.
    struct Written
    {
        std::string answers, printed;
    };
    [[nodiscard]] std::optional<Written> receive();

private:
    Program const program;
    pid_t process = -1;
    bool isSaved = false;
    Descriptor requests, answers, printed;
    int looks = 0;
};
