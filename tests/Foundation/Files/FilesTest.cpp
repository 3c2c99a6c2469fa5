#include "Foundation/Files/CacheFile.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Mounts.h"
#include "Foundation/VersionInformation.h"

#include "Support/Fixtures.h"
#include "Support/Patience.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace {

class Files : public testing::Test
{
protected:
    Files()
    {
        char name[] = "/tmp/files.XXXXXX";
        folder = mkdtemp(name);
    }
    ~Files() override { std::filesystem::remove_all(folder); }

    std::string write(const char* name, std::string const& text)
    {
        std::ofstream(folder / name, std::ios::binary) << text;
        return folder / name;
    }

    std::filesystem::path folder;
};

}

TEST_F(Files, AFailedReplacementLeavesTheOldFile)
{
    const std::string path = write("a", "old");
    {
        FileReplacement abandoned(path.c_str());
        std::fputs("half", abandoned.file());
    }
    EXPECT_EQ(test::readFile(path), "old");
    EXPECT_TRUE(ReplaceFile(path.c_str(), "new"));
    EXPECT_EQ(test::readFile(path), "new");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
    EXPECT_FALSE(FileReplacement("/nowhere/a").commit());
    EXPECT_EQ(FileReplacement("/dev/null").file(), nullptr);
}

TEST_F(Files, LeadToTheMountsOfOthersThroughLinks)
{
    std::filesystem::create_symlink("/dev", folder / "devices");
    std::filesystem::create_symlink("devices/pts", folder / "link");
    const std::pair<std::string, std::string> places[] = {
        {"/dev/pts", "/dev/pts"},
        {"/dev/pts/none/deep", "/dev/pts"},
        {folder / "link/0", "/dev/pts"},
        {folder / "devices/./none/../pts", "/dev/pts"},
        {"/dev/pts/../null", "/dev/pts"}, // on whose way it lies
        {"/dev/ptsother", ""},
        {"/proc/self", ""},
    };
    for (auto const& [path, mount] : places)
        EXPECT_EQ(MountOfOthers(path), mount) << path;

    // Somebody moves his folder to another disk.
    std::filesystem::create_directory(folder / "moved");
    EXPECT_EQ(MountOfOthers(folder / "moved/pts/0"), "");
    std::filesystem::remove(folder / "moved");
    std::filesystem::create_symlink("/dev", folder / "moved");
    EXPECT_TRUE(test::eventually([&] { return MountOfOthers(folder / "moved/pts/0") == "/dev/pts"; }));
}

TEST_F(Files, AReplacementKeepsLinksNamesAndPermissions)
{
    // As long as a name can be.
    const std::string path = write(std::string(255, 'n').c_str(), "old");
    std::filesystem::permissions(path, std::filesystem::perms(0640));
    std::filesystem::create_symlink(path, folder / "link");
    std::filesystem::create_symlink("link", folder / "link to link");
    EXPECT_TRUE(ReplaceFile((folder / "link to link").c_str(), "new"));
    EXPECT_EQ(test::readFile(path), "new");
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0640));

    // As writing through a link does, it makes the file that is missing.
    std::filesystem::remove(path);
    EXPECT_TRUE(ReplaceFile((folder / "link").c_str(), "made"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_EQ(test::readFile(path), "made");
}

TEST_F(Files, PackedFilesThatDoNotMatchAreRefused)
{
    const std::string path = folder / "cache";
    CacheFileHandle file = OpenCacheFile(path.c_str(), CacheFileMode::Write);
    const int written = 42;
    EXPECT_TRUE(WriteToCacheFile(file.get(), &written, sizeof written));
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_TRUE(CloseCacheFile(std::move(file)));

    const std::string good = test::readFile(path);
    EXPECT_EQ(good.substr(0, 7), std::string("QVLPBF\0", 7));
    const auto valueIn = [&](std::string const& bytes) {
        write("cache", bytes);
        const CacheFileHandle cache = OpenCacheFile(path.c_str(), CacheFileMode::Read);
        int value = 0;
        return cache && ReadFromCacheFile(cache.get(), &value, sizeof value) ? value : -1;
    };
    EXPECT_EQ(valueIn(good), 42);
    EXPECT_EQ(valueIn(good + "x"), -1);
    EXPECT_EQ(valueIn(good.substr(0, good.size() - 1)), -1);
    EXPECT_EQ(valueIn(""), -1);
    // The mark, the byte order, the build, the type and the length.
    for (const std::size_t place : {0, 7, 11, 13, 15}) {
        std::string other = good;
        ++other[place];
        EXPECT_EQ(valueIn(other), -1) << place;
    }
}

TEST(VersionInformation, EveryDayHasItsCacheId)
{
    EXPECT_EQ(CacheIdOfDate({2000, 1, 1}), 31);
    EXPECT_EQ(CacheIdOfDate({2008, 3, 13}), 3081);
    EXPECT_GE(GetBuildDate().year, 2024);
    EXPECT_STREQ(GetProductVersion(), GetShortVersionString());
}
