#include "Foundation/Errors/OSErrors.h"

#include "Foundation/Assertions.h"

#include <cstring>

const char* GetOSErrorName(int code)
{
    const char* const name = strerrorname_np(code);
    return name ? name : "(Unknown OS Error)";
}

void FEAssertNoErr(int code, SourcePlace where)
{
    FEAssertionFailed(GetOSErrorName(code), where);
}
