// The list of steps, with texts that change at once. Fixtures (undo.keys) show it in formulas.
#include "Editing/Undo.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace {

struct Page
{
    std::string text;
    bool isThere = true;
};

class PageStep final : public UndoStep
{
public:
    PageStep(Page& page, int place) : page(page), place(place), text(page.text) {}

    void exchange() override { std::swap(page.text, text); }
    bool hasChange() const override { return page.text != text; }
    bool isPossible() const override { return page.isThere; }
    std::size_t bytes() const override { return text.size(); }
    bool forget(int other) override { return other == place; }

private:
    Page& page;
    int const place;
    std::string text;
};

// Two pages of one document.
struct Document
{
    void write(std::size_t page, std::string const& text, UndoType type = UndoType::Single)
    {
        const int place = int(page) + 1;
        const UndoScope scope(changes, type, place,
                              [&] { return std::make_unique<PageStep>(pages[page], place); });
        pages[page].text = text;
    }
    std::string texts() const { return pages[0].text + '|' + pages[1].text; }

    Page pages[2];
    UndoHistory changes;
};

TEST(Undo, GoesBackStepByStepAndForthAgain)
{
    test::loadBoxes();
    Document document;
    document.write(0, "a");
    document.write(0, "a"); // no change
    document.write(1, "b");
    {
        const UndoScope whole(document.changes);
        document.write(0, "aa");
        document.write(1, "bb");
        document.write(0, "aaa");
    }
    const std::string states[] = {"|", "a|", "a|b", "aaa|bb"};
    for (int round = 0; round < 2; ++round) {
        for (int i = 3; i-- > 0;) {
            EXPECT_TRUE(document.changes.undo());
            EXPECT_EQ(document.texts(), states[i]);
        }
        EXPECT_FALSE(document.changes.undo());
        for (int i = 1; i <= 3; ++i) {
            EXPECT_TRUE(document.changes.redo());
            EXPECT_EQ(document.texts(), states[i]);
        }
        EXPECT_FALSE(document.changes.redo());
    }
    document.changes.undo();
    document.write(0, "x");
    EXPECT_FALSE(document.changes.canRedo()) << "what follows another change can't come again";
}

TEST(Undo, JoinsTypingInOnePlaceUntilItEnds)
{
    test::loadBoxes();
    Document document;
    document.write(0, "a", UndoType::Typing);
    document.write(0, "ab", UndoType::Typing);
    document.write(0, "a", UndoType::Deleting);
    document.write(0, "", UndoType::Deleting);
    document.write(1, "c", UndoType::Typing);
    document.changes.endRun();
    document.write(1, "cd", UndoType::Typing);
    for (std::string const text : {"|c", "|", "ab|", "|"}) {
        document.changes.undo();
        EXPECT_EQ(document.texts(), text);
    }
}

TEST(Undo, ForgetsWhatIsOutdatedOrTooLarge)
{
    test::loadBoxes();
    Document document;
    document.write(0, "a");
    document.write(1, "b");
    document.write(0, "aa");
    document.changes.forget(1);
    document.changes.undo();
    EXPECT_EQ(document.texts(), "aa|");
    EXPECT_FALSE(document.changes.canUndo());
    document.pages[1].isThere = false;
    EXPECT_FALSE(document.changes.canRedo());

    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::MaxUndoSize);
    const std::string large(std::size_t(limit), 'x');
    document.write(0, "a");
    document.write(0, large);
    document.write(0, "b");
    document.changes.undo();
    EXPECT_EQ(document.pages[0].text.size(), large.size()) << "the newest stays whatever its size";
    EXPECT_FALSE(document.changes.canUndo());
}

}
