// What a graphic of a document may take of the user's time: he gets the keyboard back when it is drawn, and
// its author could have him wait for hours.
#pragma once

#include <chrono>

class DrawingLimit
{
public:
    // Until the outermost one goes. Scripts wait as long as it takes.
    explicit DrawingLimit(std::chrono::seconds longest = std::chrono::seconds(10));
    ~DrawingLimit();
    DrawingLimit(DrawingLimit const&) = delete;
    DrawingLimit& operator=(DrawingLimit const&) = delete;

    // What is not on the screen yet stays out of it.
    static bool isReached();
};
