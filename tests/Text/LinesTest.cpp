// Lines: where they break, how an edit breaks them again, where characters stand in them.
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/PageFile.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Images/Bitmap.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/Fixtures.h"
#include "Text/Hyphenation.h"
#include "Text/PlainText.h"
#include "Text/TextFont.h"
#include "Text/TextPieces.h"
#include "Text/Texts.h"

#include <gtest/gtest.h>

namespace {

using namespace test;

std::string linesOf(StyledText const& text)
{
    std::string lines;
    for (TextLine const& line : text.lines()) {
        lines += ToUTF8(text.text(line.start, line.contentEnd()));
        lines += line.endsInHyphen() ? "-|" : "|";
    }
    return lines;
}

StyledText page(std::u16string text, CellStyle* style, FixCoord width)
{
    StyledText record(std::move(text), {nullptr, style});
    TextSettings settings = GetTextSettings(style);
    settings.width = width;
    record.setSettings(settings);
    return record;
}

// What lines an edit leaves is what a new text of the same content would have.
TEST(Lines, AreThoseOfANewLayoutAfterEveryEdit)
{
    CellStyle* const styles[] = {hyphenatedStyle(), textStyle(), DefaultSheetStyle("Title")};
    std::mt19937 random(7);
    for (int round = 0; round < 8; ++round) {
        StyledText text = page(randomWords(random, 300), styles[round % 2], (60 + int(random() % 200)) * 16);
        for (int step = 0; step < 100; ++step) {
            const int start = int(random() % unsigned(text.length() + 1));
            const int end = std::min(start + int(random() % 4 ? 0 : random() % 30), text.length());
            CellStyle* const style = styles[random() % 20 ? 0 : random() % 3];
            static constexpr std::u16string_view keys[] = {u"a",  u" ",      u"\n", u"-", u"\u00AD",
                                                           u"\t", u"\u2028", u" ;", u""};
            if (random() % 12 == 0)
                text.insert(start,
                            std::make_unique<Square>(FixCoord(random() % 600), true, 1 + int(random() % 9)),
                            {nullptr, style});
            else
                text.replace(start, end,
                             random() % 10 ? std::u16string(keys[random() % std::size(keys)])
                                           : randomWords(random, 3),
                             {nullptr, style});
            if (random() % 3 == 0)
                continue;
            StyledText anew = text.copy(0, text.length());
            ASSERT_TRUE(std::ranges::equal(text.lines(), anew.lines())) << round << " " << step << "\n"
                                                                        << linesOf(text) << "\n"
                                                                        << linesOf(anew);
        }
    }
}

TEST(Lines, BreakAsBooksDo)
{
    CellStyle* const style = textStyle();
    const FixCoord letter = StyledText(u"x", {nullptr, style}).widthNeeded();
    const auto lines = [&](std::u16string text, CellStyle* with, double letters) {
        return linesOf(page(std::move(text), with, FixCoord(letters * letter)));
    };
    EXPECT_EQ(lines(u"", style, 10), "|");
    EXPECT_EQ(lines(u"xxx xxx", style, 6), "xxx|xxx|");
    // Blanks hang over, and what fits exactly stays.
    EXPECT_EQ(lines(u"xxx     xxx", style, 3), "xxx|xxx|");
    EXPECT_EQ(lines(u"xxxxxxx", style, 3), "xxx|xxx|x|");
    EXPECT_EQ(lines(u"\u00FCxxxxxx", style, 3.5), "\u00FCxx|xxx|x|");
    EXPECT_EQ(lines(u"xxx", style, 0.1), "x|x|x|");
    // French marks keep to their words.
    EXPECT_EQ(lines(u"xx xx ; xx", style, 5), "xx|xx ;|xx|");
    EXPECT_EQ(lines(u"xx xx ? xx", style, 5), "xx|xx ?|xx|");
    EXPECT_EQ(lines(u"x \u00AB xx \u00BB, xx", style, 5.5), "x|\u00AB xx \u00BB,|xx|");
    EXPECT_EQ(lines(u"xxx ; x", style, 3), "xxx|; x|");
    EXPECT_EQ(lines(u"xx \u00BBxx\u00AB xx", style, 4), "xx|\u00BBxx\u00AB|xx|");
    // A formula without blanks.
    EXPECT_EQ(lines(u"xx+xxxx+x", style, 7), "xx+|xxxx+x|");
    EXPECT_EQ(lines(u"xxx\n", style, 10), "xxx||");
    EXPECT_EQ(lines(u"xxx  \u2028\nx", style, 3), "xxx||x|");
    EXPECT_EQ(lines(std::u16string(u"x\0x", 3), style, 10), std::string("x\0x|", 4));
    EXPECT_EQ(lines(u"\U0001D49C\U0001D49C", style, 0.1), "\U0001D49C|\U0001D49C|");
    EXPECT_EQ(lines(u"\xD835\xD835x", style, 0.1), "\uFFFD|\uFFFD|x|");
    // Chinese and Japanese have no blank behind their punctuation.
    EXPECT_TRUE(IsLineBreakAllowed(0x3002, 0x70B9, 0x304C));
    EXPECT_FALSE(IsLineBreakAllowed(0x3001, 0x70B9, 0x300D));
    // Only where the line would else be too loose; the hyphen has its room.
    EXPECT_EQ(lines(u"xxxxx representation xx", hyphenatedStyle(), 12), "xxxxx repre-|sentation xx|");
    // What is still being written stays whole.
    EXPECT_EQ(lines(u"xxxxx representation.", hyphenatedStyle(), 12), "xxxxx repre-|sentation.|");
    EXPECT_EQ(lines(u"xxxxx representation", hyphenatedStyle(), 15), "xxxxx|representation|");
}

// Blanks of justified text give up a third of their width for one more word, syllable or formula.
TEST(Lines, TakeOneMoreWordWhereBlanksCanShrink)
{
    const auto firstLine = [](double justification, FixCoord missing, std::u16string const& whole,
                              std::u16string const& all) {
        const FixCoord width = StyledText(whole, {nullptr, hyphenatedStyle()}).widthNeeded();
        StyledText text = page(all, hyphenatedStyle(), width - missing);
        TextSettings settings = text.settings();
        settings.justification = justification;
        text.setSettings(settings);
        const TextLine line = text.lines()[0];
        EXPECT_LE(text.xOfPosition(line.contentEnd()), settings.width);
        return ToUTF8(text.text(0, line.contentEnd()));
    };
    const auto withWord = [&](double justification, FixCoord missing) {
        return firstLine(justification, missing, u"one two three four", u"one two three four five");
    };
    EXPECT_EQ(withWord(1, FixCoordsPerPoint), "one two three four");
    EXPECT_EQ(withWord(1, 10 * FixCoordsPerPoint), "one two three");
    EXPECT_EQ(withWord(0, FixCoordsPerPoint), "one two three");
    EXPECT_EQ(firstLine(1, FixCoordsPerPoint, u"one two represen-", u"one two representation three"),
              "one two represen");
    EXPECT_EQ(firstLine(0, FixCoordsPerPoint, u"one two represen-", u"one two representation three"),
              "one two repre");

    const FixCoord words = StyledText(u"one two three ", {nullptr, textStyle()}).widthNeeded();
    StyledText text = page(u"one two three  four", textStyle(), words + 19 * FixCoordsPerPoint);
    TextSettings settings = text.settings();
    settings.justification = 1;
    text.setSettings(settings);
    text.insert(14, std::make_unique<Square>(20 * FixCoordsPerPoint), {nullptr, textStyle()});
    EXPECT_EQ(text.lines()[0].contentEnd(), 15);
}

// What a caret, a click and the drawing say about a place is the same, however the line is set.
TEST(Lines, PlacesAgreeInEveryAlignment)
{
    std::mt19937 random(3);
    for (double const alignment : {-1.0, 0.0, 1.0})
        for (double const justification : {0.0, 0.5, 1.0}) {
            StyledText text = page(randomWords(random, 60), hyphenatedStyle(), 200 * FixCoordsPerPoint);
            for (int i = 0; i < 12; ++i)
                text.insert(int(random() % unsigned(text.length())),
                            std::make_unique<Square>(12 * FixCoordsPerPoint, true, 7),
                            {nullptr, hyphenatedStyle()});
            TextSettings settings = text.settings();
            settings.alignment = alignment;
            settings.justification = justification;
            text.setSettings(settings);
            for (int i = 0; i < int(text.lines().size()); ++i) {
                TextLine const& line = text.lines()[std::size_t(i)];
                FixCoord width = line.rest.width;
                for (TextPiece const& piece : PiecesOfLine(text, line))
                    width += piece.width - piece.extra;
                EXPECT_EQ(width, line.width + line.shrink);
                for (int position = line.start; position < line.contentEnd(); ++position) {
                    const Rect caret = text.caretRect(position);
                    if (text.isWithinCharacter(position))
                        continue;
                    EXPECT_EQ(text.hitTest({caret.left, caret.bottom - 1}).position, position);
                    EXPECT_LE(caret.left, settings.width);
                }
                const bool isFull =
                    justification == 1 && !line.endsHard() && !line.endsInHyphen() && !line.hasTab;
                if (isFull && line.contentEnd() < text.lastPlaceInLine(i)) {
                    EXPECT_EQ(text.xOfPosition(line.contentEnd()), settings.width);
                }
            }
        }
}

// Chinese and Japanese have no blanks that could stretch.
TEST(Lines, JustifiedIdeographsReachTheRightEdge)
{
    constexpr FixCoord width = 205 * FixCoordsPerPoint;
    std::u16string characters;
    for (int i = 0; i < 20; ++i)
        characters += i % 3 ? u"\u65E5\u672C\u8A9E\u306E\u7D44\u7248\u3001" : u"\u6F22\u5B57TeX ";
    StyledText text = page(characters, textStyle(), width);
    TextSettings settings = text.settings();
    settings.justification = 1;
    text.setSettings(settings);
    ASSERT_GT(text.lines().size(), 3u);
    for (TextLine const& line : text.lines()) {
        const std::vector<TextPiece> pieces = PiecesOfLine(text, line);
        if (!line.isLast()) {
            EXPECT_EQ(pieces.back().x + pieces.back().width, width);
        }
        const std::vector<FixCoord> places = PlacesInLine(text, line);
        for (std::size_t i = 1; i < places.size(); ++i)
            EXPECT_LT(places[i] - places[i - 1], 2 * GetFontSize(textStyle()->font));
    }
}

// Where it can't be divided, as without patterns for the language.
TEST(Lines, EndTogetherInJustifiedTextOfLongWords)
{
    std::u16string words;
    for (int i = 0; i < 20; ++i)
        words += u"интегралов и произведений функций. Сумма сходящегося ряда не зависит от того, с какого "
                 u"члена начинают счёт, если ни один член не пропущен; ";
    for (FixCoord points = 220; points < 400; points += 9) {
        StyledText text = page(words, textStyle(), points * FixCoordsPerPoint);
        TextSettings settings = text.settings();
        settings.justification = 1;
        text.setSettings(settings);
        for (TextLine const& line : text.lines())
            if (!line.isLast()) {
                EXPECT_EQ(text.xOfPosition(line.contentEnd()), settings.width)
                    << ToUTF8(text.text(line.start, line.end()));
            }
    }
}

// The gaps of a line are wide only where not even the next word's beginning has room.
TEST(Lines, DivideAWordBeforeAJustifiedLineGetsWideGaps)
{
    std::u16string words;
    for (int i = 0; i < 30; ++i)
        words += u"the representation of mathematical understanding and imagination ";
    CellStyle* const style = SetCellStyleBool(textStyle(), StyleOption::Hyphenation, true);
    int loose = 0;
    for (FixCoord points = 200; points < 400; points += 9) {
        StyledText text = page(words, style, points * FixCoordsPerPoint);
        TextSettings settings = text.settings();
        settings.justification = 1;
        text.setSettings(settings);
        for (TextLine const& line : text.lines()) {
            if (line.isLast() || line.endsInHyphen() ||
                settings.width - line.width <=
                    StretchOfGaps(text, line.start, line.contentEnd(), GoodStretch))
                continue;
            ++loose;
            const std::u16string_view next =
                text.text(line.end(), int(words.find(u' ', std::size_t(line.end()))));
            const std::vector<HyphenPoint> places = FindHyphenPoints(style, next);
            const bool isBeingWritten = line.end() + int(next.size()) + 1 >= text.length();
            if (places.empty() || isBeingWritten)
                continue;
            const std::u16string longer =
                std::u16string(text.text(line.start, line.end())) +
                std::u16string(next.substr(0, std::size_t(places.front().position))) + u"-";
            EXPECT_GT(page(longer, textStyle(), settings.width).lines().size(), 1u) << ToUTF8(longer);
        }
    }
    EXPECT_GT(loose, 0);
}

// What draws a page, and the command that makes a picture of the file $page, four pixels for each point.
struct PageWriter
{
    char const* ending;
    char const* toPicture;
};
constexpr PageWriter pageWriters[] = {
    {"png", "cp \"$page\" \"$picture\""},
    {"pdf", "pdftoppm -r 288 -png -singlefile \"$page\" \"${picture%.png}\""},
    {"svg", "rsvg-convert -z 4 -b white -o \"$picture\" \"$page\""},
    {"ps", "gs -q -dSAFER -dBATCH -dNOPAUSE -r288 -g1200x3200 -sDEVICE=pnggray -o \"$picture\" \"$page\""},
};

// Whether each column holds ink, four for each point.
std::vector<bool> inkedColumns(PageWriter const& writer, Rect const& paper,
                               std::function<void(Graphics&)> const& draw)
{
    const std::string file = std::string(std::getenv("HOME")) + "/letters." + writer.ending,
                      picture = file + ".png";
    if (std::string_view(writer.ending) == "ps") {
        PostScriptDocumentInfo info;
        info.paper = paper;
        PostScriptGraphics graphics(nullptr, PostScriptOutput::Document, info);
        std::ofstream(file, std::ios::binary) << DrawDocument(graphics, paper, draw);
    } else
        EXPECT_TRUE(DrawPageToFile(file, paper, draw));
    const std::string command =
        "page=" + test::forShell(file) + " picture=" + test::forShell(picture) + "; " + writer.toPicture;
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    const CountedRef<Bitmap> bitmap = DecodeImage(readFile(picture))();
    std::vector<bool> inked(std::size_t(paper.width() / 4));
    for (std::size_t i = 0; bitmap && i < inked.size(); ++i) {
        const std::uint32_t x = std::uint32_t(i * std::size_t(bitmap->pixels->width()) / inked.size());
        for (int y = 0; y < bitmap->pixels->height() && !inked[i]; ++y)
            inked[i] = (GetBitmapPixel(bitmap.get(), x, std::uint32_t(y)) & 0xFF) < 200;
    }
    return inked;
}

// A text's letters are where its carets say, whoever draws them.
TEST(Lines, LettersStandAtTheirCaretsOnScreenAndInDocuments)
{
    constexpr Rect paper{0, 0, 300 * FixCoordsPerPoint, 60 * FixCoordsPerPoint};
    static constexpr std::u16string_view words[] = {u"AVATAR", u"To", u"Wave", u"LTAV",
                                                    u"fill",   u"P.", u"1171", u"Ty"};
    std::mt19937 random(11);
    for (char const* family : {"TeX Gyre Pagella", "Times", "TeX Gyre Heros", "DejaVu Sans Mono"}) {
        Font* const font = SetFontSize(SetFontFamily(textStyle()->font, InternText(family)),
                                       FixCoord(14 + random() % 6) * FixCoordsPerPoint);
        CellStyle* const style =
            CellStyleWithFont(SetCellStyleBool(textStyle(), StyleOption::Hyphenation, false), font);
        std::u16string characters;
        for (int i = 0; i < 4; ++i)
            characters.append(words[random() % std::size(words)]).append(u" ");
        StyledText text = page(characters + u"AVATAVATAVATAVATAVATAVATAVATAVATAVAT", style, paper.right);
        TextSettings settings = text.settings();
        settings.justification = 1;
        text.setSettings(settings);

        TextLine const& line = text.lines()[0];
        std::vector<bool> expected(std::size_t(paper.width() / 4));
        for (int i = line.start; i < line.contentEnd(); ++i) {
            const Rect ink = GetCharacterBounds(TextFont(style), text.text()[std::size_t(i)]);
            for (FixCoord x = text.xOfPosition(i) + ink.left; x < text.xOfPosition(i) + ink.right; x += 4)
                expected[std::size_t(std::clamp(x, 0, paper.right - 1) / 4)] = true;
        }
        for (PageWriter const& writer : pageWriters) {
            const std::vector<bool> inked = inkedColumns(writer, paper, [&](Graphics& graphics) {
                const GraphicsScope port(graphics);
                text.draw(graphics, {}, {0, 0, paper.right, line.bottom()});
            });
            for (std::size_t x = 3; x + 3 < inked.size(); ++x) {
                const bool isNear =
                    std::any_of(expected.begin() + long(x) - 3, expected.begin() + long(x) + 4,
                                [&](bool column) { return column == inked[x]; });
                ASSERT_TRUE(isNear) << family << " in " << writer.ending << " at " << x << ": "
                                    << ToUTF8(characters);
            }
        }
    }
}

TEST(Lines, TabsGoToTheirStopsWhateverTheOptionSays)
{
    CellStyle* const style = textStyle();
    const FixCoord unit = StyledText(u"m", {nullptr, style}).widthNeeded();
    const auto placeBehindTabs = [&](std::vector<double> spacings, std::u16string text) {
        StyledText record = page(text, style, 100 * unit);
        TextSettings settings = record.settings();
        settings.tabSpacings = std::move(spacings);
        record.setSettings(settings);
        return double(record.xOfPosition(int(text.size()))) / unit;
    };
    EXPECT_EQ(placeBehindTabs({4}, u"m\t"), 4);
    EXPECT_EQ(placeBehindTabs({4, 6}, u"\t\t\t"), 16);
    EXPECT_EQ(placeBehindTabs({}, u"m\t"), 1);
    EXPECT_NEAR(placeBehindTabs({1e-9}, u"m\t"), 1, 0.1);
    EXPECT_EQ(placeBehindTabs({1e300}, u"m\t"), 100);
}

TEST(Lines, RaisedAndLoweredTextIsSmallerAndHasItsRoom)
{
    CellStyle* const style = textStyle();
    const auto shifted = [&](CompatibilityType type) {
        StyledText text = page(u"H2O", style, 1000 * FixCoordsPerPoint);
        text.changeFormat(1, 2, [&](TextRun& run) {
            run.style = CellStyleWithFont(style, SetFontCompatibilityType(style->font, type));
        });
        return text;
    };
    const StyledText plain = shifted(CompatibilityType::Normal),
                     raised = shifted(CompatibilityType::Superscript),
                     lowered = shifted(CompatibilityType::Subscript);
    EXPECT_LT(raised.xOfPosition(3), plain.xOfPosition(3));
    EXPECT_EQ(raised.xOfPosition(3), lowered.xOfPosition(3));
    EXPECT_EQ(raised.lines()[0].descent, plain.lines()[0].descent);
    EXPECT_GT(lowered.lines()[0].descent, plain.lines()[0].descent);
}

// What is a little higher than letters uses up the space between the lines first.
// One that has no room beside the word before it leaves that in its line.
TEST(Lines, TakeAWordAlongToWhatFollowsIt)
{
    CellStyle* const style = textStyle();
    const std::u16string words = u"some of the apparatus:";
    const int wordStart = int(words.find(u"app")), end = int(words.size());
    const FixCoord width = StyledText(words, {nullptr, style}).widthNeeded() * 2;
    for (auto const& [side, secondLine] :
         {std::pair(width, end), {width - width / 10, end}, {width * 3 / 5, wordStart}}) {
        StyledText text = page(words, style, width);
        text.insert(end, std::make_unique<Square>(side), {nullptr, style});
        ASSERT_EQ(text.lines().size(), 2u);
        EXPECT_EQ(text.lines()[1].start, secondLine) << side;
    }
}

TEST(Lines, KeepTheirGapsAboveATableAndBeforeAFormula)
{
    CellStyle* const style = SetCellStyleBool(textStyle(), StyleOption::Hyphenation, false);
    const FixCoord em = StyledText(u"\u2014", {nullptr, style}).widthNeeded();
    const auto expectGaps = [&](std::u16string const& words, FixCoord free, FixCoord object) {
        const FixCoord width = StyledText(words, {nullptr, style}).widthNeeded() + free;
        for (bool const hasObject : {false, true}) {
            StyledText text = page(words + (hasObject ? u"" : u"incomprehensibilities"), style, width);
            TextSettings settings = text.settings();
            settings.justification = 1;
            text.setSettings(settings);
            if (hasObject)
                text.insert(text.length(), std::make_unique<Square>(object), {nullptr, style});
            TextLine const& line = text.lines()[0];
            ASSERT_EQ(line.end(), int(words.size()));
            EXPECT_EQ(text.xOfPosition(line.contentEnd()), hasObject ? line.width : width);
        }
    };
    expectGaps(u"This table shows the prices: ", 3 * em, 10 * em);
    expectGaps(u"This is ", 2 * em, 5 * em / 2);
}

TEST(Lines, StandEvenlyAroundSmallObjects)
{
    constexpr FixCoord pt = FixCoordsPerPoint;
    const auto distance = [](FixCoord side) {
        StyledText text = page(u"one\u2028two\u2028three", textStyle(), 1000 * pt);
        if (side > 0)
            text.insert(5, std::make_unique<Square>(side), {nullptr, textStyle()});
        return text.lines()[1].baseline() - text.lines()[0].baseline();
    };
    const FixCoord letters = StyledText(u"x", {nullptr, textStyle()}).lines()[0].ascent, usual = distance(0);
    EXPECT_EQ(distance(letters + 3 * pt), usual);
    EXPECT_EQ(distance(letters + 10 * pt), usual + 7 * pt);
}

TEST(Lines, OnlyWhatChangedIsDrawnAgain)
{
    StyledText text = page(u"one\ntwo\nthree\nfour", textStyle(), 1000 * FixCoordsPerPoint);
    text.takeChangedArea();
    EXPECT_TRUE(text.takeChangedArea().isEmpty());
    text.replace(5, 5, u"x", text.typingFormat(5));
    const Rect changed = text.takeChangedArea();
    EXPECT_EQ(changed.top, text.lines()[1].top);
    EXPECT_EQ(changed.bottom, text.lines()[1].bottom());
    text.replace(5, 5, u"\n", text.typingFormat(5));
    EXPECT_EQ(text.takeChangedArea().bottom, text.height());
}

// The time for a text of twice the length is not four times as long.
TEST(Lines, HugeWordsAndLinesTakeNoLonger)
{
    for (double const width : {0.0, 50.0, 1e6}) {
        StyledText text = page(std::u16string(60000, u'x'), hyphenatedStyle(), PointsToFixCoord(width));
        text.replace(30000, 30000, u"y", text.typingFormat(30000));
        EXPECT_GE(text.lines().size(), 1u);
    }
}

TEST(Lines, TextsWithinTextsAreSetHoweverDeepTheyLie)
{
    constexpr int depth = 1300;
    StyledText text(u"x", {nullptr, textStyle()});
    for (int i = 0; i < depth; ++i) {
        auto inner = std::make_unique<Inset>(std::move(text));
        text = StyledText(u"y", {nullptr, textStyle()});
        text.insert(1, std::move(inner), text.typingFormat(1));
        ASSERT_TRUE(text.runs().at(1).object);
    }
    DrawPageToFile(testing::TempDir() + "deep.calls", {0, 0, 100, 100}, [&](Graphics& graphics) {
        const GraphicsScope port(graphics);
        text.draw(graphics, {}, LargeRect);
    });
    EXPECT_GT(text.height(), 0);
}

TEST(PlainText, IsMeasuredByItsLines)
{
    CellStyle* const style = textStyle();
    EXPECT_EQ(PlainText(u"", style).lineCount(), 1);
    const PlainText text(u"ab\nlonger\n", style);
    EXPECT_EQ(text.lineCount(), 3);
    EXPECT_EQ(text.lineTops().size(), 4u);
    EXPECT_EQ(text.width(), GetWidthOfString(style->font, u"longer"));
    EXPECT_GT(text.height(), 2 * PlainText(u"", style).height());
}

}
