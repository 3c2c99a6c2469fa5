#include "Editing/Selecting/CodeContext.h"

#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaEditor.h"
#include "Foundation/Text/UTF8.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

TEST(CodeContext, KnowsTheCallAndTheArgument)
{
    struct Case
    {
        char const* formula;
        int caret;
        std::u16string_view head;
        int argument, listItem;
    };
    constexpr Case cases[] = {
        {"f[a,b,c]", 7, u"f", 2, -1},    {"f[a,b,c]", 3, u"f", 0, -1},    {"f[a,b,c]", 8, u"", 0, -1},
        {"f[a,g[b],c]", 7, u"g", 0, -1}, {"f[a,g[b],c]", 8, u"f", 1, -1}, {"f[a,{x,y}]", 8, u"f", 1, 1},
        {"a+b", 2, u"", 0, -1},          {"(a)+f[]", 6, u"f", 0, -1},     {"f[a,b+c", 7, u"f", 1, -1},
    };
    for (Case const& each : cases) {
        FormulaEditor editor(ReadFormula(each.formula, DefaultSheetStyle("Input")));
        editor.selection().setCaret(each.caret);
        const FunctionAtCaret found = FindFunctionAtCaret(editor.selection());
        const std::string place = std::string(each.formula) + " at " + std::to_string(each.caret);
        EXPECT_EQ(found.head ? found.head->characters() : u"", each.head) << place;
        EXPECT_EQ(found.argument, each.argument) << place;
        EXPECT_EQ(found.listItem, each.listItem) << place;
    }
}

TEST(CodeContext, KnowsWhatCanBeCompleted)
{
    struct Case
    {
        char16_t const* typed;
        CompletionKind kind;
        int start;
    };
    constexpr Case cases[] = {
        {u"a+Sin", CompletionKind::Name, 2},
        {u"a+", CompletionKind::None, 0},
        {u"\\[Alp", CompletionKind::NamedCharacter, 2},
        {u"<<dir", CompletionKind::FileName, 2},
        {u"x+\uF764al", CompletionKind::Alias, 3},
        {u"12", CompletionKind::None, 0},
    };
    for (Case const& each : cases) {
        FormulaEditor editor;
        editor.typeText(each.typed);
        const CompletionContext found = FindCompletionContext(editor.selection());
        EXPECT_EQ(found.kind, each.kind) << ToUTF8(each.typed);
        EXPECT_EQ(found.text.start, each.start) << ToUTF8(each.typed);
    }
}

}
