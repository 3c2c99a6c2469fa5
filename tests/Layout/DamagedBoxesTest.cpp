// Boxes from damaged expressions are laid out, drawn, written and edited like any others.
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Editing/Selection.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

// The box expressions of all fixtures, one a line.
std::vector<std::string> samples()
{
    std::vector<std::string> lines;
    for (std::filesystem::path const& fixture : test::fixtures("Layout", ".box")) {
        std::istringstream text(test::readFile(fixture));
        for (std::string line; std::getline(text, line);)
            if (line.ends_with(']'))
                lines.push_back(line);
    }
    return lines;
}

void checkEdit(BoxSlot& box, std::mt19937& random)
{
    const std::string before = test::expressionText(*box);
    // A selection takes in whole structures.
    const int start = int(random() % unsigned(box->characterCount + 1));
    Selection selection(box.get(), nullptr);
    selection.setRange(start, std::min(start + int(random() % 4), box->characterCount));
    selection.restructureAndCompute(RetryNearest);
    const int left = selection.left(), right = selection.right();
    BoxSlot replacement = random() % 2 ? ParseBoxText(u"\"x\"") : nullptr;
    CharacterRange selected;
    if (!box->replace(box, left, right, replacement, selected, nullptr))
        return;
    FormatBox(box, DefaultSheetStyle());
    ASSERT_EQ(test::takeFailedAssertions() + CheckBoxTree(*box), "")
        << left << '-' << right << " in " << before;
}

TEST(DamagedBoxesTest, AreSoundWhateverIsDone)
{
    test::gatherFailedAssertions();
    NullGraphics graphics;
    const GraphicsScope port(graphics);
    std::mt19937 random(5);
    int laidOut = 0;
    test::fuzz(samples(), 4000, [&](std::string const& text) {
        BoxSlot box = ParseBoxText(std::u16string(text.begin(), text.end()));
        if (!box)
            return;
        ++laidOut;
        FormatBox(box, DefaultSheetStyle());
        ASSERT_EQ(test::takeFailedAssertions() + CheckBoxTree(*box), "") << text;
        DrawBox(graphics, *box, 0, 0, {}, LargeRect);
        test::boxText(*box);
        checkEdit(box, random);
    });
    SetAssertionReporter(nullptr);
    EXPECT_GT(laidOut, 500);
}

}
