#pragma once

#include <stdexcept>

// What a driver could not do; the picture is then made in another way.
class DriverFailure : public std::runtime_error
{
public:
    using runtime_error::runtime_error;
};
