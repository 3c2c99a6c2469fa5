#include "Foundation/VersionInformation.h"

#include "Foundation/ProgramState.h"
#include "Foundation/Text/ParseNumbers.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <elf.h>
#include <fstream>
#include <link.h>

namespace {

// Notebooks and kernels take boxes written before 6.0 for an older format.
constexpr int MajorVersion = 6;
constexpr int MinorVersion = 0;
constexpr int Revision = 0;
constexpr int Build = 1;

void findBuildId(std::string_view notes, std::string_view& id)
{
    ElfW(Nhdr) note;
    while (notes.size() >= sizeof note) {
        std::memcpy(&note, notes.data(), sizeof note);
        const auto padded = [](std::size_t size) { return (size + 3) & ~std::size_t(3); };
        const std::size_t content = sizeof note + padded(note.n_namesz);
        if (note.n_type == NT_GNU_BUILD_ID && notes.substr(sizeof note).starts_with("GNU"))
            id = notes.substr(content, note.n_descsz);
        notes.remove_prefix(std::min(content + padded(note.n_descsz), notes.size()));
    }
}

std::string productInfo(std::string_view key, std::string_view builtIn)
{
    return GetProductInfoValue(key).value_or(std::string(builtIn));
}

// What the linker makes of all that is in the program; empty when it made nothing.
std::string_view buildId()
{
    std::string_view id;
    const auto readNotes = [](dl_phdr_info* program, std::size_t, void* result) {
        for (int i = 0; i < program->dlpi_phnum; ++i) {
            ElfW(Phdr) const& segment = program->dlpi_phdr[i];
            if (segment.p_type == PT_NOTE)
                findBuildId(
                    {reinterpret_cast<const char*>(program->dlpi_addr + segment.p_vaddr), segment.p_memsz},
                    *static_cast<std::string_view*>(result));
        }
        return 1; // the program itself comes first
    };
    dl_iterate_phdr(readNotes, &id);
    return id;
}

}

BuildDate GetBuildDate()
{
    BuildDate date{2000, 1, 1};
    std::sscanf(BUILD_DATE, "%d-%d-%d", &date.year, &date.month, &date.day);
    return date;
}

std::uint16_t GetCacheID()
{
    static const std::uint16_t cacheId = [] {
        const std::string_view id = buildId();
        std::uint16_t first;
        if (id.size() < sizeof first)
            return CacheIdOfDate(GetBuildDate());
        std::memcpy(&first, id.data(), sizeof first);
        return first;
    }();
    return cacheId;
}

const char* GetShortVersionString()
{
    static const std::string version = std::to_string(MajorVersion) + '.' + std::to_string(MinorVersion);
    return version.c_str();
}

const char* GetLongVersionString()
{
    static const std::string version =
        std::string(GetShortVersionString()) + '.' + std::to_string(Revision) + '.' + std::to_string(Build);
    return version.c_str();
}

double GetFrontEndVersionNumber()
{
    return ParseDoubleFromString(GetShortVersionString());
}

std::optional<std::string> GetProductInfoValue(std::string_view key)
{
    std::ifstream file(GetStartupDirectories().top + "/SystemFiles/ProductInformation");
    for (std::string line; std::getline(file, line);) {
        const std::size_t open = line.find('"'), close = line.rfind('"');
        if (open == close || std::string_view(line).substr(0, line.find_first_of(" \t\"")) != key)
            continue;
        return line.substr(open + 1, close - open - 1);
    }
    return {};
}

const char* GetProductIDName()
{
    static const std::string name = productInfo("ProductIDName", "Quorvelline");
    return name.c_str();
}

const char* GetProductFrontEndName()
{
    static const std::string name = [] {
        const std::string product = GetProductIDName();
        const std::string fullName = product == "Quorvelline" ? "Kelvard Quorvelline" : product;
        return productInfo("ProductFrontEndName", fullName + ' ' + GetShortVersionString());
    }();
    return name.c_str();
}

const char* GetProductVersion()
{
    static const std::string version = productInfo("ProductVersion", GetShortVersionString());
    return version.c_str();
}
