#include "PostScript/EPSHeader.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

TEST(EPSHeader, TellsTheBoxWhereverItStands)
{
    constexpr struct
    {
        std::string_view text;
        double left, right, bottom, top; // all 0 for none
    } cases[] = {
        {"%!PS\n%%BoundingBox: 1 2 30 40\nshowpage", 1, 30, 2, 40},
        {"%!PS\n%%BoundingBox: (atend)\n%%EndComments\n%%BoundingBox: 0 0 9 9\n%%Trailer\n"
         "%%BoundingBox: 1 2 30 40\n%%EOF",
         1, 30, 2, 40},
        {"%!PS\n%%BoundingBox: (atend)\n%%EndComments\nshowpage", 0, 0, 0, 0},
        {"%!PS\n%%EndComments\n%%BoundingBox: 1 2 30 40\n", 0, 0, 0, 0},
        {"%!PS\n%%BoundingBox: 3 2 1 0\n", 0, 0, 0, 0},
    };
    for (auto const& [text, left, right, bottom, top] : cases)
        EXPECT_EQ(ReadEPSHeader(text).boundingBox.value_or(FloatRect{}),
                  (FloatRect{left, right, bottom, top}))
            << text;
}

constexpr std::string_view Carrying = "%!PS-Adobe-3.0 EPSF-3.0\n%%Title: a\n%%BoundingBox: (atend)\n"
                                      "%%ImageSize: 30 40\n%%EndComments\n%%BeginResource: font A\n"
                                      "%%EndResource\n%%QuorvellineCell\n%one\n%%two\n%%EndQuorvellineCell\n"
                                      "0 0 moveto\n%%Trailer\n%%BoundingBox: 0 0 30 40\n";

TEST(EPSHeader, HoldsCommentsOfTheProgram)
{
    EXPECT_EQ(EmbeddedPostScriptComment(Carrying, "QuorvellineCell"), "one\n%two\n");
    EXPECT_EQ(EmbeddedPostScriptComment("%!PS\n%%QuorvellineCell", "QuorvellineCell"), "");
}

TEST(EPSHeader, IsReadWhateverHappenedToIt)
{
    test::fuzz({std::string(Carrying), WriteEPSFile(Carrying, "II*")}, 5000, [](std::string const& bytes) {
        std::optional<EPSFile> file = ReadEPSFile(bytes);
        if (!file)
            return;
        ReadEPSHeader(file->postScript);
        EmbeddedPostScriptComment(file->postScript, "QuorvellineCell");
        StripType1Fonts(file->postScript);
        TrimPostScript(file->postScript);
    });
}

}
