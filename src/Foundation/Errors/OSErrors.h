// Failed calls of the operating system, reported as failed assertions that name the error.
#pragma once

#include <source_location>

// "ENOENT" for its number; "(Unknown OS Error)" for a number without a name.
const char* GetOSErrorName(int code);
void FEAssertNoErr(int code, std::source_location where = std::source_location::current());
