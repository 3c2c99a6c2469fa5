// Failed calls of the operating system, reported as failed assertions that name the error.
#pragma once

#include "Foundation/SourcePlace.h"

// "ENOENT" for its number; "(Unknown OS Error)" for a number without a name.
const char* GetOSErrorName(int code);
void FEAssertNoErr(int code, SourcePlace where = SourcePlace::here());
