// There is one record for all places where formulas are written. Fixtures (undo.keys) show it in one of them.
#include "Editing/Undo.h"
#include "Editing/FormulaEditor.h"
#include "Options/CommandNumbers.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

TEST(Undo, TakesBackTheLastChangeWhereverItWas)
{
    test::loadBoxes();
    FormulaEditor first;
    auto second = std::make_unique<FormulaEditor>();
    const auto textOf = [](FormulaEditor& editor) { return test::expressionText(*editor.root().content()); };
    const std::string empty = textOf(first);
    first.typeText(u"a");
    second->typeText(u"b");
    second->typeText(u"c");
    EXPECT_EQ(first.doCommand(NMenuCommand::Undo), 0);
    EXPECT_EQ(textOf(first), R"("a")");
    EXPECT_EQ(textOf(*second), empty);
    EXPECT_EQ(first.doCommand(NMenuCommand::Undo), 0);
    EXPECT_EQ(textOf(*second), R"("bc")");

    EXPECT_TRUE(CanUndo());
    second.reset();
    EXPECT_FALSE(CanUndo());
    EXPECT_EQ(first.doCommand(NMenuCommand::Undo), 1);
    EXPECT_EQ(textOf(first), R"("a")");
}

}
