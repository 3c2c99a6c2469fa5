// A number that carries marks of precision, a base or an exponent, as it is shown without them.
#pragma once

#include <string>
#include <string_view>

struct ShownNumber
{
    std::u16string digits;
    int exponent = 0;       // of ten
    bool isWritten = false; // the digits are all of what is written: there is no other way to show it
};

// At most that many digits when the number does not say how precise it is.
ShownNumber ShowNumber(std::u16string_view number, int mostDigits);
