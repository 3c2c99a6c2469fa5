#pragma once

// Where a call stands, as std::source_location, which the parser of clangd lacks:
//
//     void report(SourcePlace where = SourcePlace::here());
struct SourcePlace
{
    char const* file;
    int line;
    char const* function;

    static constexpr SourcePlace here(char const* file = __builtin_FILE(), int line = __builtin_LINE(),
                                      char const* function = __builtin_FUNCTION())
    {
        return {file, line, function};
    }
};
