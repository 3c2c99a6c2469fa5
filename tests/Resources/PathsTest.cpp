#include "Resources/Paths.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Streams/TextStream.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/SilentDisk.h"

#include <chrono>
#include <functional>
#include <future>
#include <gtest/gtest.h>
#include <memory>
#include <sys/stat.h>

TEST(Paths, JoinWithOneSlash)
{
    for (std::string directory : {"a", "a/"})
        for (std::string component : {"b", "/b"})
            EXPECT_EQ(AppendPathComponent(directory, component), "a/b");
    EXPECT_EQ(AppendPathComponent("", "/b"), "/b");
    EXPECT_EQ(AppendPathComponent("a/", ""), "a/");
    EXPECT_EQ(AppendPathComponent("/", "b"), "/b");
    EXPECT_EQ(CollapseDoubleSlashes("a///b//"), "a/b/");
}

TEST(Paths, SplitIntoDirectoryAndName)
{
    EXPECT_EQ(SplitPath("/a/b.nb").directory, "/a");
    EXPECT_EQ(SplitPath("/b.nb").directory, "/");
    EXPECT_EQ(SplitPath("b.nb").directory, "");
    EXPECT_EQ(SplitPath("b.nb").name, "b.nb");
}

TEST(Paths, KnowAbsoluteNames)
{
    EXPECT_TRUE(IsAbsoluteFileName("/a") && IsAbsoluteFileName("~/a") && IsAbsoluteFileName("~~base/a"));
    EXPECT_FALSE(IsAbsoluteFileName("a") || IsAbsoluteFileName("~~language/a") || IsAbsoluteFileName(""));
    EXPECT_FALSE(IsAbsoluteFileName("~notes.nb") || IsAbsoluteFileName("~~notes.nb"));
}

TEST(Paths, ReplaceOneKnownExtension)
{
    EXPECT_EQ(ReplaceFileExtension("/6.0 Caches/a.nb", ".qa"), "/6.0 Caches/a.qa");
    EXPECT_EQ(ReplaceFileExtension("/6.0 Caches/a", ".qa"), "/6.0 Caches/a.qa");
    EXPECT_EQ(ReplaceFileExtension("a.q.nb", ".qa"), "a.q.qa");
    EXPECT_EQ(ReplaceFileExtension("d/" + std::string(254, 'x'), ".qa"),
              "d/" + std::string(252, 'x') + ".qa");
}

TEST(Paths, LeadFromOnePlaceToAnother)
{
    EXPECT_EQ(MakeRelativePath("/a/b/c/", "/a/x/y.nb"), "../../x/y.nb");
    EXPECT_EQ(MakeRelativePath("/a/b/", "/a/b/y.nb"), "y.nb");
    EXPECT_EQ(MakeRelativePath("a/", "b"), "b");
}

TEST(Paths, ListWhatIsAskedFor)
{
    const test::TemporaryDirectory directory;
    for (char const* name : {"b.nb", "a.nb", "c.txt", ".hidden", "folder/x", ".folder/x"})
        directory.write(name, "");
    const auto names = [&directory](DirectoryListing what) {
        what.fullPaths = false;
        return ListDirectory(directory.path(), what).value();
    };
    EXPECT_EQ(names({.extension = ".nb"}), (std::vector<std::string>{"a.nb", "b.nb"}));
    EXPECT_EQ(names({.directories = true}),
              (std::vector<std::string>{".folder", "a.nb", "b.nb", "c.txt", "folder"}));
    EXPECT_EQ(ListDirectory(directory / "none", {}), std::nullopt);
    // A pipe would be read for ever.
    ASSERT_EQ(mkfifo((directory / "d.nb").c_str(), 0600), 0);
    EXPECT_EQ(names({.extension = ".nb"}), (std::vector<std::string>{"a.nb", "b.nb"}));
    EXPECT_FALSE(FileExistsAndReadable(directory / "d.nb") ||
                 CopyFile(directory / "d.nb", directory / "copy"));
    EXPECT_FALSE(TextStreamHandle(OpenTextStream(false, (directory / "d.nb").c_str(), false, "rb")));
}

TEST(Paths, OfASilentDiskAreAwaitedOnce)
{
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("a.nb", "text"), made = folder / "made";
    MarkStartupComplete();
    const std::pair<char const*, std::function<bool()>> looks[] = {
        {"exists", [&] { return FileAccess(path, AccessMode::Exists); }},
        {"file", [&] { return IsRegularFile(path); }},
        {"folder", [&] { return IsDirectoryPath(folder / ""); }},
        {"time", [&] { return FileModificationTime(path) >= 0; }},
        {"size", [&] { return FileSize(path) == 4; }},
        {"list", [&] { return ListDirectory(folder / "", {}).has_value(); }},
        {"open",
         [&] {
             return std::unique_ptr<FILE, int (*)(FILE*)>(OpenFileStream(path.c_str(), "rb"), std::fclose) !=
                    nullptr;
         }},
        {"replace", [&] { return ReplaceFile(path.c_str(), "next"); }},
        {"copy", [&] { return CopyFile(path, folder / "copy"); }},
        {"make", [&] { return MakeDirectory(made); }},
    };
    {
        const test::SilentDisk silent;
        const auto start = std::chrono::steady_clock::now();
        for (auto const& [name, look] : looks) {
            errno = 0;
            EXPECT_FALSE(look()) << name;
            EXPECT_EQ(errno, ETIMEDOUT) << name;
        }
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
        EXPECT_TRUE(std::async(std::launch::async, [&] { return IsRegularFile(path); }).get());
    }
    EXPECT_EQ(test::readFile(path), "text");
    for (auto const& [name, look] : looks)
        EXPECT_TRUE(look()) << name;
}

TEST(Paths, CopyOnlyWhatCanBeCopied)
{
    const test::TemporaryDirectory directory;
    const std::string text(200000, 'x');
    const std::string source = directory.write("source", text), copy = directory / "copy";
    EXPECT_TRUE(CopyFile(source, copy));
    EXPECT_EQ(test::readFile(copy), text);
    EXPECT_FALSE(CopyFile(source, directory / "./source"));
    EXPECT_EQ(test::readFile(source), text);
    EXPECT_FALSE(CopyFile(directory / "none", copy) || CopyFile(source, directory / "none/copy"));
    EXPECT_EQ(test::readFile(copy), text);
}
