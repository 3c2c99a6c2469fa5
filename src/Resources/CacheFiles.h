// What was worked out from a file at one start and is read back at the next. A cache that does not fit its
// source or this build of the program is made anew.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class CacheKind
{
    PackedTable,
    Expression,
    WordList
};

// The directory of all caches of this version.
std::string CacheDirectory();

// Where the cache of a file stands; its directory is made.
std::string CacheFileName(std::string_view source, CacheKind kind);

// Changes with the source's size and time. 0 when there is no source.
std::uint32_t CacheStamp(std::string const& source);
