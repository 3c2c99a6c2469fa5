// The list of steps, with texts that change at once. Fixtures (undo.keys) show it in formulas.
#include "Editing/Undo.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

#include <new>
#include <string>
#include <utility>

namespace {

struct Page
{
    std::string text;
    bool isThere = true;
    bool isFull = false; // whoever exchanges its text gets only half of the way
};

class PageStep final : public UndoStep
{
public:
    PageStep(Page& page, int place) : page(page), place(place), text(page.text) {}

    void exchange() override
    {
        if (page.isFull) {
            page.text.resize(page.text.size() / 2);
            throw std::bad_alloc();
        }
        std::swap(page.text, text);
    }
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
    Document document;
    document.write(0, "a", UndoType::Typing);
    document.write(0, "ab", UndoType::Typing);
    document.write(0, "a", UndoType::Deleting);
    document.write(0, "", UndoType::Deleting);
    document.write(1, "c", UndoType::Typing);
    document.changes.endRun();
    document.write(1, "cd", UndoType::Typing);
    document.write(1, "cd\n", UndoType::Line);
    document.write(1, "cd\ne", UndoType::Typing);
    document.write(1, "cd\ne/", UndoType::Structure);
    document.write(1, "cd\ne/f", UndoType::Typing);
    document.write(1, "cd\ne/f", UndoType::Single); // nothing
    document.write(1, "cd\ne/fg", UndoType::Typing);
    document.changes.typingPause = std::chrono::milliseconds(0);
    document.write(1, "cd\ne/fgh", UndoType::Typing);
    for (std::string const text : {"|cd\ne/fg", "|cd\ne/f", "|cd\ne", "|cd\n", "|c", "|", "ab|", "|"}) {
        document.changes.undo();
        EXPECT_EQ(document.texts(), text);
    }
}

TEST(Undo, ForgetsWhatIsOutdatedOrTooLarge)
{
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

    // The last ones stay whatever they hold, and before them as many as the budget allows.
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), StyleOption::MaxUndoSize);
    document.changes.budget = std::size_t(limit);
    const std::string large(std::size_t(limit) / 3, 'x');
    for (int i = 0; i < 30; ++i)
        document.write(0, large + std::to_string(i));
    int steps = 0;
    while (document.changes.undo())
        ++steps;
    EXPECT_EQ(steps, 22);
}

TEST(Undo, GoesOnFromWhatAStepHasLeftThatFailed)
{
    Document document;
    for (std::string const text : {"one", "two words", "three words"})
        document.write(0, text);
    document.changes.contentSaved();
    document.changes.undo();
    document.pages[0].isFull = true;
    EXPECT_THROW(document.changes.undo(), std::bad_alloc);
    document.pages[0].isFull = false;
    EXPECT_EQ(document.texts(), "two |");
    EXPECT_FALSE(document.changes.canUndo() || document.changes.canRedo()) << "they are of another text";
    EXPECT_FALSE(document.changes.isAsSaved());

    document.write(0, "two more");
    EXPECT_TRUE(document.changes.undo());
    EXPECT_EQ(document.texts(), "two |");
    EXPECT_TRUE(document.changes.redo());
    EXPECT_EQ(document.texts(), "two more|");
}

TEST(Undo, KeepsThePlaceOfWhatComesLater)
{
    Document document;
    document.write(0, "a");
    document.changes.add(std::make_unique<PageStep>(document.pages[1], 2));
    document.write(0, "ab");
    document.pages[1].text = "result";
    document.changes.undo();
    EXPECT_EQ(document.texts(), "a|result");
    document.changes.undo();
    EXPECT_EQ(document.texts(), "a|");
}

// As the answers to what was asked for thousands of cells at once.
TEST(Undo, TakesBackInOneStepWhatACommandHasDoneByAndBy)
{
    Document document;
    document.write(0, "a");
    constexpr int command = 1, answers = 100'000;
    for (int i = 0; i < answers; ++i) {
        const UndoScope answer(document.changes, command);
        document.write(1, std::to_string(i));
    }
    const std::string last = document.texts();
    EXPECT_TRUE(document.changes.undo());
    EXPECT_EQ(document.texts(), "a|");
    EXPECT_TRUE(document.changes.redo());
    EXPECT_EQ(document.texts(), last);
    EXPECT_TRUE(document.changes.undo());
    EXPECT_TRUE(document.changes.undo());
    EXPECT_EQ(document.texts(), "|");
}

}
