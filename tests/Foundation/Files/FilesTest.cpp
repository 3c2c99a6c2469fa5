#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/PBFile.h"
#include "Foundation/VersionInformation.h"

#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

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

struct Entry
{
    std::int32_t size;
    std::uint16_t style;
    char name[4];
    double width;
};
constexpr PBFResource entryFields[] = {{PBFType::Long, 4, offsetof(Entry, size)},
                                       {PBFType::UnsignedShort, 2, offsetof(Entry, style)},
                                       {PBFType::Bytes, 4, offsetof(Entry, name)},
                                       {PBFType::Double, 8, offsetof(Entry, width)}};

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

TEST_F(Files, PackedValuesComeBackInEitherByteOrder)
{
    const std::string path = folder / "cache";
    const Entry entries[2] = {{-5, 7, {'a', 'b', 'c', 'd'}, 2.5}, {70000, 65535, {}, -1e300}};
    PBFHandle file = PBFOpen(path.c_str(), PBFMode::Write);
    EXPECT_EQ(PBFWriteResource(file.get(), entries, sizeof(Entry), 2, entryFields), 36);
    EXPECT_TRUE(PBFWriteValue(file.get(), 42));
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_TRUE(PBFClose(std::move(file)));

    std::string bytes = test::readFile(path);
    EXPECT_EQ(bytes.substr(0, 7), std::string("QVLPBF\0", 7));
    const auto expectContents = [&] {
        const PBFHandle cache = PBFOpen(path.c_str(), PBFMode::Read);
        ASSERT_TRUE(cache);
        Entry read[2] = {};
        EXPECT_EQ(PBFReadResource(cache.get(), read, sizeof(Entry), 2, entryFields), 36);
        EXPECT_EQ(read[0].size, -5);
        EXPECT_EQ(read[0].name[3], 'd');
        EXPECT_EQ(read[1].style, 65535);
        EXPECT_EQ(read[1].width, -1e300);
        int value = 0;
        EXPECT_TRUE(PBFReadValue(cache.get(), value));
        EXPECT_EQ(value, 42);
        EXPECT_EQ(PBFTell(cache.get()), 40);
        EXPECT_FALSE(PBFReadValue(cache.get(), value));
    };
    expectContents();

    // The same file as a machine of the other byte order writes it.
    int at = 7;
    for (const int size : {4, 2, 2, 4, 4, 2, -4, 8, 4, 2, -4, 8, 4}) {
        if (size > 0)
            std::reverse(bytes.begin() + at, bytes.begin() + at + size);
        at += std::abs(size);
    }
    write("cache", bytes);
    expectContents();
}

TEST_F(Files, PackedFilesThatDoNotMatchAreRefused)
{
    const std::string path = folder / "cache";
    PBFHandle file = PBFOpen(path.c_str(), PBFMode::Write);
    PBFWriteValue(file.get(), 42);
    PBFClose(std::move(file));
    const std::string good = test::readFile(path);
    EXPECT_FALSE(PBFOpen(path.c_str(), PBFMode::Read, PBFFileType::Version2Notebook));
    EXPECT_TRUE(PBFOpen(path.c_str(), PBFMode::Read, PBFFileType::Any));
    write("cache", good + "x");
    EXPECT_FALSE(PBFOpen(path.c_str(), PBFMode::Read));
    std::string otherBuild = good;
    ++otherBuild[11];
    write("cache", otherBuild);
    EXPECT_FALSE(PBFOpen(path.c_str(), PBFMode::Read));
    test::fuzz({good}, 300, [&](std::string const& bytes) {
        write("cache", bytes);
        if (const PBFHandle damaged = PBFOpen(path.c_str(), PBFMode::Read)) {
            Entry entry;
            PBFReadResource(damaged.get(), &entry, sizeof entry, 1, entryFields);
        }
    });
}

TEST_F(Files, PackedFilesCanBeChangedInPlace)
{
    const std::string path = folder / "cache";
    PBFHandle file = PBFOpen(path.c_str(), PBFMode::ReadWrite);
    const int values[] = {1, 2, 3};
    PBFWriteData(file.get(), values, PBFType::Long, 4, 3);
    EXPECT_TRUE(PBFClose(std::move(file)));
    file = PBFOpen(path.c_str(), PBFMode::ReadWrite);
    EXPECT_EQ(PBFSeek(file.get(), 4, SEEK_SET), 0);
    PBFWriteValue(file.get(), 20);
    EXPECT_TRUE(PBFClose(std::move(file)));
    file = PBFOpen(path.c_str(), PBFMode::Read);
    int read[3] = {};
    EXPECT_EQ(PBFReadData(file.get(), read, PBFType::Long, 4, 3), 3);
    EXPECT_EQ(read[1], 20);
    EXPECT_EQ(read[2], 3);
}

TEST(VersionInformation, EveryDayHasItsCacheId)
{
    EXPECT_EQ(CacheIdOfDate({2000, 1, 1}), 31);
    EXPECT_EQ(CacheIdOfDate({2008, 3, 13}), 3081);
    EXPECT_GE(GetBuildDate().year, 2024);
    EXPECT_STREQ(GetProductVersion(), GetShortVersionString());
}
