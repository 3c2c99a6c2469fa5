// Dump tests: a fixture goes through the real program, and the text that comes out is compared with the
// file beside it. With REBASELINE=1 in the environment that file is written anew.
#pragma once

#include "Support/Difference.h"
#include "Support/Folders.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <string>
#include <vector>

namespace test {

inline std::string readFile(std::filesystem::path const& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The fixtures of tests/FOLDER with this ending, in the order of their names.
inline std::vector<std::filesystem::path> fixtures(std::string const& folder, std::string const& ending)
{
    std::vector<std::filesystem::path> found;
    for (auto const& entry : std::filesystem::recursive_directory_iterator(sourcePath("tests/" + folder)))
        if (entry.path().extension() == ending)
            found.push_back(entry.path());
    std::sort(found.begin(), found.end());
    return found;
}

// For INSTANTIATE_TEST_SUITE_P.
inline std::string fixtureName(testing::TestParamInfo<std::filesystem::path> const& fixture)
{
    std::string name = fixture.param.stem();
    std::ranges::replace(name, '-', '_');
    return name;
}

// Compares `dump` with the expectation beside the fixture: formula.box has formula.dump.
inline void expectDump(std::filesystem::path fixture, std::string const& dump)
{
    const std::filesystem::path expectation = fixture.replace_extension(".dump");
    if (std::getenv("REBASELINE")) {
        std::ofstream(expectation, std::ios::binary) << dump;
        return;
    }
    if (const std::string expected = readFile(expectation); expected != dump)
        ADD_FAILURE() << expectation.string() << " differs (REBASELINE=1 writes it anew)\n"
                      << difference(expected, dump);
}

}
