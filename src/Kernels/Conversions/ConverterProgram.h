// A program that converts pictures, on the other end of a link. It says which functions it has, and is then
// called as often as there is something to convert.
#pragma once

#include "Expressions/ExprObject.h"
#include "Synaptor/Handles.h"

#include <chrono>
#include <string>

class ConverterProgram
{
public:
    // Starts it. Without a link when it has no such function, or does not say so in time.
    ConverterProgram(std::string const& path, std::string const& function);
    explicit operator bool() const { return link != nullptr; }

    // What it answers; null when it has gone, or takes too long: then it is closed. Its messages are for that
    // kernel.
    ExprRef call(ExprRef arguments, int kernel);

private:
    void end(); // also when it hangs
    bool wait();
    ExprRef read();

    SYLinkHandle link;
    int ordinal = -1;
    std::chrono::steady_clock::time_point latest; // when what it does now has to be done
};
