// What another program asks for. Nobody may be there to answer, so that a question gets the answer that loses
// nothing, as without a display.
#pragma once

#include <string>

class UnattendedCall
{
public:
    UnattendedCall();
    ~UnattendedCall();
    UnattendedCall(UnattendedCall const&) = delete;
    UnattendedCall& operator=(UnattendedCall const&) = delete;

    // The last one; empty for none.
    std::string const& question() const { return asked; }

    static void noteQuestion(std::string const& question);

private:
    std::string asked;
    UnattendedCall* const outer;
};

// During such a call, or without a display: then nothing is asked.
bool IsNobodyThere();
