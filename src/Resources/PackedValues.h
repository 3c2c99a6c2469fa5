// Texts and tables in packed cache files. A reader believes no length: after the first value that does not
// fit it answers with empty ones. A digest stands at the end, so what was damaged on the disk, or written by
// another build, counts for nothing.
#pragma once

#include "Foundation/Files/CacheFile.h"

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class PackedWriter
{
public:
    // The file takes its place only when `commit` is called.
    explicit PackedWriter(std::string const& path);

    void number(std::int64_t value);
    void text(std::string_view value);

    template <class Value>
    void table(std::vector<Value> const& values)
    {
        static_assert(std::is_trivially_copyable_v<Value>);
        number(std::int64_t(values.size()));
        bytes(values.data(), values.size() * sizeof(Value));
    }

    bool commit();

private:
    void bytes(void const* data, std::size_t count);

    CacheFileHandle file;
    std::uint32_t digest = 0;
    bool complete;
};

class PackedReader
{
public:
    explicit PackedReader(std::string const& path);

    std::int64_t number();
    std::string text();

    template <class Value>
    std::vector<Value> table()
    {
        std::vector<Value> values(countOf(sizeof(Value)));
        bytes(values.data(), values.size() * sizeof(Value));
        return values;
    }

    // The number of things that follow, each of at least `size` bytes.
    std::size_t countOf(std::size_t size);

    // At the end: whether all was read as it was written.
    bool isComplete();

private:
    void bytes(void* data, std::size_t count);

    CacheFileHandle file;
    std::size_t remaining;
    std::uint32_t digest = 0;
    bool complete;
};
