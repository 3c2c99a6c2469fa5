#include "Resources/CharacterTableCaches.h"
#include "Resources/CharacterTables.h"

#include "Foundation/ProgramState.h"
#include "Resources/CacheFiles.h"
#include "Resources/TemporaryDirectory.h"
#include "Resources/TextResources.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

constexpr char names[] = "0x3B1 \\[Alpha] ( $a$ $alpha$ ) Letter\n"
                         "0x2211 \\[Sum] ( ) LargeOp-Prefix 470 N 0 1\n"
                         "0x2212 \\[Minus] ( ) Infix 430 L \\ pattern\n"
                         "0x27E8 \\[Left] ( ) Open -10 N 0 0 0x27E9\n";
constexpr char mapping[] = "Quorvelline: One\nQuorvelline: (Two Three) Korean\n"
                           "0x41-0x43 N 1 0x61\n0x28 V -1 (1 2) 3 4 5 6 (1 2.5)\n0x3000 I More.tr\n";

struct Fonts : FontMappingReceiver
{
    void BuildFontMappingFontLists(std::span<FontMappingFont const> fonts) override
    {
        fontCount = fonts.size();
    }
    void InstallFontMappingRecords(std::span<FontMappingRecord const> records) override
    {
        recordCounts.push_back(records.size());
    }

    std::size_t fontCount = 0;
    std::vector<std::size_t> recordCounts;
};

class CharacterTableCaches : public testing::Test
{
protected:
    void SetUp() override { GetStartupDirectories().caches = root / "caches"; }
    void TearDown() override { DisposeTextResourceIndex(); }

    test::TemporaryDirectory root;
};

}

TEST_F(CharacterTableCaches, GiveTheSameTables)
{
    const std::string cache = root / "cache.pbf";
    const CharacterDescriptions written = ParseUnicodeCharacters(names);
    ASSERT_TRUE(WriteCharacterDescriptionsCache(cache, 7, written));
    const auto read = ReadCharacterDescriptionsCache(cache, 7);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->classes, written.classes);
    EXPECT_EQ(read->openPairs, written.openPairs);
    EXPECT_EQ(read->longNames.text, written.longNames.text);
    EXPECT_EQ(read->shortNames.name(1), "alpha");
    EXPECT_EQ(read->patterns.name(0), "pattern");
    EXPECT_FALSE(ReadCharacterDescriptionsCache(cache, 8));

    const FontMappingTable writtenMapping = ParseFontMapping(mapping);
    ASSERT_TRUE(WriteFontMappingCache(cache, 7, writtenMapping));
    const auto readMapping = ReadFontMappingCache(cache, 7);
    ASSERT_TRUE(readMapping);
    EXPECT_EQ(readMapping->fonts, writtenMapping.fonts);
    EXPECT_EQ(readMapping->records, writtenMapping.records);
    EXPECT_EQ(readMapping->includes, writtenMapping.includes);
}

// A block that never reached the disk would give letters other names, and change the notebooks that are
// saved.
TEST_F(CharacterTableCaches, AreRefusedWhenDamaged)
{
    const std::string cache = root / "cache.pbf";
    const CharacterDescriptions written = ParseUnicodeCharacters(names);
    ASSERT_TRUE(WriteCharacterDescriptionsCache(cache, 7, written));
    test::fuzz({test::readFile(cache)}, 100, [&](std::string const& bytes) {
        root.write("cache.pbf", bytes);
        const CharacterDescriptions read = ReadCharacterDescriptionsCache(cache, 7).value_or(written);
        EXPECT_EQ(read.classes, written.classes);
        EXPECT_EQ(read.longNames.text, written.longNames.text);
    });
    const FontMappingTable writtenMapping = ParseFontMapping(mapping);
    ASSERT_TRUE(WriteFontMappingCache(cache, 7, writtenMapping));
    test::fuzz({test::readFile(cache)}, 100, [&](std::string const& bytes) {
        root.write("cache.pbf", bytes);
        EXPECT_EQ(ReadFontMappingCache(cache, 7).value_or(writtenMapping).records, writtenMapping.records);
    });
}

TEST_F(CharacterTableCaches, ServeTheNextStartAndIncludesAreReadWhenNeeded)
{
    root.write("texts/UnicodeCharacters.tr", names);
    root.write("texts/UnicodeFontMapping.tr", mapping);
    root.write("texts/More.tr", "# the system's own\n0x50 N 0 0x51\n0x3001 I More.tr\n");
    for (int start = 0; start < 2; ++start) {
        ASSERT_TRUE(LoadTextResourceIndex({{root / "texts"}}, false));
        Fonts fonts;
        ASSERT_TRUE(LoadCharacterTables(&fonts));
        EXPECT_EQ(fonts.fontCount, 2u);

        GlyphRecord glyph;
        EXPECT_TRUE(LookupMappedGlyph(0x42, glyph));
        EXPECT_EQ(glyph, (GlyphRecord{1, 0, 0x62}));
        EXPECT_EQ(fonts.recordCounts, (std::vector<std::size_t>{2}));
        EXPECT_TRUE(LookupMappedGlyph(0x50, glyph));
        EXPECT_EQ(glyph, (GlyphRecord{0, 0, 0x51}));
        EXPECT_FALSE(LookupMappedGlyph(0x60, glyph));
        EXPECT_EQ(glyph, (GlyphRecord{2, 0, 64}));
        EXPECT_EQ(fonts.recordCounts, (std::vector<std::size_t>{2, 1}));
    }
}

TEST_F(CharacterTableCaches, StandBelowTheCacheDirectoryWhateverTheSource)
{
    GetStartupDirectories().top = "/top";
    const std::string directory = CacheDirectory();
    EXPECT_EQ(CacheFileName("/top/texts/A.tr", CacheKind::PackedTable), directory + "/texts/A.pbf");
    EXPECT_EQ(CacheFileName("/topmost/6.0 x/A", CacheKind::Expression), directory + "/topmost/6.0 x/A.ml");
    EXPECT_EQ(CacheFileName("/top/../../etc/../../A.tr", CacheKind::PackedTable), directory + "/A.pbf");
}
