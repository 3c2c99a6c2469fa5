#include "LinkDump.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

using test::readExpression;

// A file in memory behind a device procedure.
struct MemoryFile
{
    std::string contents;
    std::size_t at = 0;
    bool isWriting = false;
    std::size_t capacity = ~std::size_t(0); // as of a disk that fills up
    int ends = 0;
    char buffer[100] = {};
};

int runMemoryFile(void* data, unsigned long message, void* first, void* second)
{
    MemoryFile& file = *static_cast<MemoryFile*>(data);
    char*& bytes = *static_cast<char**>(first);
    unsigned& size = *static_cast<unsigned*>(second);
    switch (message) {
    case 0:
        bytes = file.isWriting ? file.buffer : nullptr;
        size = file.isWriting ? sizeof file.buffer : 0;
        return 0;
    case 1:
        file.contents.append(bytes, size);
        bytes = file.buffer;
        size = sizeof file.buffer;
        return file.contents.size() > file.capacity ? -1 : 0;
    case 3:
        size = unsigned(std::min(sizeof file.buffer, file.contents.size() - file.at));
        std::memcpy(file.buffer, file.contents.data() + file.at, size);
        file.at += size;
        bytes = file.buffer;
        return 0;
    case 21:
        ++file.ends;
        return 0;
    default:
        ADD_FAILURE() << message;
        return -1;
    }
}

struct FileLink : testing::Test
{
    test::Links links;
    MemoryFile file;

    SYLink* open(bool isWriting)
    {
        file.isWriting = isWriting;
        file.at = 0;
        SYLink* const link = SYCreate0(links.environment, &file, runMemoryFile, 0);
        EXPECT_TRUE(SYEstablishString(link, "Synaptor 3"));
        return link;
    }
};

}

TEST_F(FileLink, ReadsBackWhatWasWritten)
{
    const std::string longText(20'000, 'x');
    SYLink* link = open(true);
    for (int i = 0; i < 3; ++i) {
        SYPutFunction(link, "f", 2);
        SYPutInteger(link, i);
        SYPutString(link, longText.c_str());
        EXPECT_TRUE(SYFlush(link));
    }
    SYPutFunction(link, "unfinished", 1);
    int value;
    EXPECT_FALSE(SYGetInteger(link, &value));
    EXPECT_EQ(SYError(link), SYErrorAborted) << "it is for writing";
    SYClose(link);
    EXPECT_EQ(file.ends, 1);
    EXPECT_EQ(file.contents.substr(0, 16), "Synaptor 3\x01"
                                           "F\x02#\x01"
                                           "f");

    link = open(false);
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(SYReady(link));
        EXPECT_EQ(readExpression(link), "f[" + std::to_string(i) + ", \"" + longText + "\"]");
    }
    EXPECT_FALSE(SYReady(link));
    EXPECT_EQ(readExpression(link), "<error 25>");
    EXPECT_TRUE(SYClearError(link));
    EXPECT_FALSE(SYPutInteger(link, 1));
    EXPECT_EQ(SYError(link), SYErrorPutOrder) << "it is for reading";
    SYClose(link);
    EXPECT_EQ(file.ends, 2);
}

TEST_F(FileLink, TakesParsedTextOfAnyLength)
{
    SYLink* const parsed = links.loopback();
    SYLink* const copy = links.loopback();
    test::putLongRun(parsed, 500'000);
    SYPutString(parsed, "behind it");
    const SYScopedMark start(parsed);
    SYLink* const written = open(true);
    for (SYLink* to : {copy, written}) {
        start.seek();
        EXPECT_TRUE(SYTransferToEndOfLoopbackLink(to, parsed));
    }
    SYClose(parsed);
    SYClose(written);
    for (SYLink* link : {copy, open(false)}) {
        EXPECT_EQ(test::readLongRun(link), 500'000);
        EXPECT_EQ(readExpression(link), "\"behind it\"");
    }
}

TEST_F(FileLink, CanBeMovedAndSkippedWhole)
{
    SYLink* link = open(true);
    for (int i = 0; i < 300; ++i)
        SYPutInteger(link, i);
    SYClose(link);

    link = open(false);
    SYMark* const start = SYCreateMark(link);
    EXPECT_TRUE(SYSeekToMark(link, start, 250));
    EXPECT_EQ(readExpression(link), "250");
    EXPECT_FALSE(SYSeekToMark(link, start, 301));
    EXPECT_TRUE(SYSeekToMark(link, start, 0));
    SYDestroyMark(link, start);
    SYLink* const all = links.loopback();
    EXPECT_TRUE(SYTransferToEndOfLoopbackLink(all, link));
    int count = 0;
    for (int value; SYReady(all) && SYGetInteger(all, &value); ++count)
        EXPECT_EQ(value, count);
    EXPECT_EQ(count, 300);

    file.contents += '?';
    EXPECT_FALSE(SYTransferToEndOfLoopbackLink(nullptr, open(false))) << "damaged at its end";
}

TEST_F(FileLink, TellsWhatIsWrongWithAFile)
{
    struct
    {
        const char* contents;
        int error;
    } const cases[] = {
        {"", SYErrorVersion},
        {"Synaptor 2\x01+\x02", SYErrorVersion},
        {"Synaptor 3\x02+\x02", SYErrorVersion},
        {"Synaptor 3\x01?", SYErrorDamaged},
        {"Synaptor 3\x01"
         "F\x02#\x01"
         "f+\x02",
         SYErrorAborted},
    };
    for (auto const& [contents, error] : cases) {
        file = MemoryFile();
        file.contents = contents;
        SYLink* const link = SYCreate0(links.environment, &file, runMemoryFile, 0);
        EXPECT_EQ(SYEstablishString(link, "Synaptor 3"), error != SYErrorVersion) << contents;
        EXPECT_EQ(SYGetType(link), SYTypeError);
        EXPECT_EQ(SYError(link), error) << contents;
        SYClose(link);
    }
}

TEST_F(FileLink, RefusesAtThePutWhatNobodyCouldRead)
{
    SYLink* const link = open(true);
    // It is refused before any of the numbers is looked at.
    const int count = (1 << 27) - 1;
    EXPECT_FALSE(SYPutArray(link, SYReal64, &count, &count, 1));
    EXPECT_FALSE(SYEndPacket(link));
    EXPECT_TRUE(SYPutInteger(link, 1) && SYFlush(link));
    SYClose(link);
    EXPECT_EQ(readExpression(open(false)), "1");
}

TEST_F(FileLink, AFullDiskShows)
{
    file.capacity = 1000;
    SYLink* const link = open(true);
    for (int i = 0; i < 1000; ++i)
        SYPutString(link, "some text");
    EXPECT_FALSE(SYFlush(link));
    EXPECT_NE(SYError(link), 0);
    EXPECT_FALSE(SYClearError(link));
}
