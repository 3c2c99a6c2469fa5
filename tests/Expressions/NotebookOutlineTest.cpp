#include "Expressions/NotebookOutline.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

// Writes down what the outline says.
class Record : public OutlineActions
{
public:
    void makeCell(OutlineCell const& cell, SYLink* link, int ruleCount) override
    {
        text += "cell " + std::to_string(cell.position.characters) + "/" +
                std::to_string(cell.position.lines) + " " + std::to_string(cell.length.characters) + "/" +
                std::to_string(cell.length.lines) + " " + std::to_string(cell.height);
        if (cell.hasData)
            text += " " + cell.dataHead + " " + cell.dataName + " at " +
                    std::to_string(cell.options.characters) + "/" + std::to_string(cell.options.lines);
        text += " " + cell.style + rules(link, ruleCount) + "\n";
    }
    void closeGroup(int firstCell, std::string_view openState, SYLink* link, int ruleCount) override
    {
        text += "group from " + std::to_string(firstCell) + " " + std::string(openState);
        text += rules(link, openState.empty() + ruleCount) + "\n";
    }

    std::string text;

private:
    static std::string rules(SYLink* link, int count)
    {
        std::string text;
        for (int i = 0; i < count; ++i)
            text += " " + ExprToString(ReadExprFromLink(link).get());
        return text;
    }
};

ParserStatus readOutline(std::string_view text, OutlineActions& actions)
{
    ByteArray data(text);
    const TextStreamHandle stream(OpenTextStreamOnData(&data, "r"));
    return ParseNotebookOutline(stream.get(), nullptr, nullptr, nullptr, actions);
}

constexpr char outline[] = R"(Notebook[{
Cell[10, 1, 20, 2, 30, "Title"],
Cell[CellGroupData[{
Cell[40, 3, 50, 4, 60, "Section", CellOpen->False, CellID->7],
Cell[CellGroupData[{Cell[1, 2, 3, 4, 5, 6, 7, "CachedBoxData", "BoxData", "Input", x->y]}, Dynamic[a]], Name->"b"],
Cell[CellGroupData[{}, Open]]
}, Closed]],
Cell[1, 2, 3, 4, 5, 6, 7, "StyleData", "Text", "Printout"],
Cell[1, 2, 3, 4, 5, InheritFromParent],
Cell[1, 2, 3, 4, 5]
}]
(* End *))";

TEST(NotebookOutline, CellsAndGroupsInTheOrderOfTheFile)
{
    Record record;
    EXPECT_EQ(readOutline(outline, record), ParserStatus::Read);
    EXPECT_EQ(record.text, "cell 10/1 20/2 30 Title\n"
                           "cell 40/3 50/4 60 Section CellOpen->False CellID->7\n"
                           "cell 1/2 3/4 5 CachedBoxData BoxData at 6/7 Input x->y\n"
                           "group from 2  Dynamic[a] Name->\"b\"\n"
                           "group from 1 Closed\n"
                           "cell 1/2 3/4 5 StyleData Text at 6/7 Printout\n"
                           "cell 1/2 3/4 5 InheritFromParent\n"
                           "cell 1/2 3/4 5 \n");
}

TEST(NotebookOutline, WhatIsNoneIsRefused)
{
    Record record;
    for (char const* text : {"Notebook[]", "Notebook[{}]"})
        EXPECT_EQ(readOutline(text, record), ParserStatus::Read) << text;
    for (char const* text :
         {"Notebook[{x}]", "Notebook[{Cell[\"a\", \"Text\"]}]", "Notebook[{Cell[1, 2, 3, 4]}]", "Notebook",
          "Notebook[{}, a->b]", "Notebook[{Cell[1, 2, 3, 4, 5, 6, 7, a, {}, c]}]",
          "Notebook[{Cell[1, 2, 3, 4, 5, 6, 7]}]", "Cell[1, 2, 3, 4, 5]"})
        EXPECT_EQ(readOutline(text, record), ParserStatus::Unreadable) << text;
    EXPECT_EQ(readOutline("Notebook[{", record), ParserStatus::SyntaxError);
    EXPECT_EQ(record.text, "");
    test::fuzz({outline}, 5000, [&](std::string const& text) { readOutline(text, record); });
}

}
