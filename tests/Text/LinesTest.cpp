// Lines: where they break, how an edit breaks them again, where characters stand in them.
#include "Text/Texts.h"

#include <gtest/gtest.h>

namespace {

using namespace test;

std::string linesOf(VXRec const& text)
{
    std::string lines;
    for (LineRec const& line : text.lines()) {
        lines += ToUTF8(text.text(line.start, line.contentEnd()));
        lines += line.endsInHyphen ? "-|" : "|";
    }
    return lines;
}

VXRec page(std::u16string text, sCellStyle* style, FixCoord width)
{
    VXRec record(std::move(text), {nullptr, style});
    TextSettings settings = GetTextSettings(style);
    settings.width = width;
    record.setSettings(settings);
    return record;
}

// What lines an edit leaves is what a new text of the same content would have.
TEST(Lines, AreThoseOfANewLayoutAfterEveryEdit)
{
    sCellStyle* const styles[] = {hyphenatedStyle(), textStyle(), DefaultSheetStyle("Title")};
    std::mt19937 random(7);
    for (int round = 0; round < 12; ++round) {
        VXRec text = page(randomWords(random, 300), styles[round % 2], (60 + int(random() % 200)) * 16);
        for (int step = 0; step < 150; ++step) {
            const int start = int(random() % unsigned(text.length() + 1));
            const int end = std::min(start + int(random() % 4 ? 0 : random() % 30), text.length());
            sCellStyle* const style = styles[random() % 20 ? 0 : random() % 3];
            static constexpr std::u16string_view keys[] = {u"a",      u" ",  u"\n",     u"-",
                                                           u"\u00AD", u"\t", u"\u2028", u""};
            if (random() % 12 == 0)
                text.insert(start, std::make_unique<Square>(FixCoord(random() % 600)), {nullptr, style});
            else
                text.replace(start, end,
                             random() % 10 ? std::u16string(keys[random() % std::size(keys)])
                                           : randomWords(random, 3),
                             {nullptr, style});
            if (random() % 3 == 0)
                continue;
            VXRec anew = text.copy(0, text.length());
            ASSERT_TRUE(std::ranges::equal(text.lines(), anew.lines())) << round << " " << step << "\n"
                                                                        << linesOf(text) << "\n"
                                                                        << linesOf(anew);
        }
    }
}

}
