#include "Foundation/Assertions.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace {

constexpr char const* supportAddress = "support@quorvelline.example";

AssertionReporter assertionReporter = nullptr;

char const* lastPathComponent(char const* path)
{
    char const* const slash = std::strrchr(path, '/');
    return slash ? slash + 1 : path;
}

}

void SetAssertionReporter(AssertionReporter reporter)
{
    assertionReporter = reporter;
}

bool AssertionFailed(char const* expression, SourcePlace where)
{
    const AssertionFailure failure{expression, lastPathComponent(where.file), where.line, where.function};
    DebugPrintf("Quorvelline has detected a possible internal error. If possible, please report the error "
                "to %s, quoting \"Assertion '%s' failed at %s:%d\", and describe in as much detail as "
                "possible what you were doing when the error occurred.\n",
                supportAddress, failure.expression, failure.file, failure.line);
    if (assertionReporter)
        assertionReporter(failure);
    return false;
}

void PrintAssertionFailure(char const* expression, SourcePlace where)
{
    DebugPrintf("assertion `%s' at %s:%d failed\n", expression, lastPathComponent(where.file), where.line);
}

int DebugPrintf(char const* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    const int written = std::vfprintf(stderr, format, arguments);
    va_end(arguments);
    std::fflush(stderr);
    return written;
}
