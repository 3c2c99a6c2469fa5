#pragma once

#include "Foundation/Errors/MessageServices.h"
#include "Foundation/String.h"

#include <string>
#include <vector>

namespace test {

// Keeps the console messages of a test.
class Console : public MessageServices
{
public:
    Console() { SetMessageServices(this); }
    ~Console() override { SetMessageServices(nullptr); }

    void dispatchConsoleMessage(String const& text, MessageNumber number) const override
    {
        numbers.push_back(number);
        texts.push_back(text.toUTF8());
    }

    mutable std::vector<int> numbers;
    mutable std::vector<std::string> texts;
};

}
