// A key makes a formula of the word before it. A blank ends the formula, unless a sign stands beside the
// blank.
#include "Cells/Styled/FormulaWords.h"
#include "Foundation/Text/UTF8.h"

#include <gtest/gtest.h>

namespace {

TEST(FormulaWords, BeginBehindABlankWithoutASign)
{
    struct
    {
        char const *line, *formula;
    } const cases[] = {
        {"the area x", "x"},
        {"with E = mc", "E = mc"},
        {"so y = -x", "y = -x"},
        {"is a =b", "a =b"},
        {"is μ ± σ", "μ ± σ"},
        // A sign close to its number is no sum of it and a word.
        {"0 and -x", "-x"},
        {"it is ±", "±"},
        {"is a - ", "a - "},
        {"let x ∈ ℝ", "x ∈ ℝ"},
        {"so ∀ x ∈ A", "∀ x ∈ A"},
        {"the line a x + b", "x + b"},
        {"one\nx", "x"},
        {"so k > ", "k > "},
        // Blanks in brackets belong to what these hold.
        {"so f(x, y)", "f(x, y)"},
        {"so P(A = 1) = n", "P(A = 1) = n"},
        {"the function fx) = x", "fx) = x"},
        // Brackets that nothing closes, and quotes, stand in the sentence.
        {"(see x", "x"},
        {"sei (a + b", "a + b"},
        {"a “T=x", "T=x"},
        {"sur ]x", "x"},
        {"sur I=]0,x", "I=]0,x"},
        {"", ""},
        {"the ", ""},
    };
    for (auto const& each : cases) {
        const std::u16string line = FromUTF8(each.line);
        EXPECT_EQ(ToUTF8(line.substr(StartOfFormulaInWords(line, false))), each.formula) << each.line;
    }
    EXPECT_EQ(StartOfFormulaInWords(u"let (a", true), 4u) << "A matrix takes its bracket.";
}

TEST(FormulaWords, EndAtABlankWithoutASign)
{
    struct
    {
        char const *outline, *next, *marks;
        bool ends;
    } const cases[] = {
        {"xx ", "a", " ", true},    {"xx", " ", "", false},       {"xx", "a", "", false},
        {"xx ", "=", " ", false},   {"xx= ", "2", " ", false},    {"xx =", " ", "", false},
        {"xx, ", "y", ", ", true},  {"xx). ", "T", "). ", true},  {"f(x, ", "y", ", ", false},
        {"(x). ", "T", ". ", true}, {"xx", "\"", "", true},       {"xx.", "\n", ".", true},
        {"xx: ", "y", ": ", true},  {"xx! ", "y", " ", true},     {" ", "y", " ", false},
        {"x ∑ ", "k", " ", false},  {"xx ", "∑", " ", true},      {"x ∑x ", "k", " ", true},
        {"xx ", "±", " ", false},   {"xx + … ", "y", " ", true},  {"xx+....", "\n", ".", true},
        {"x,x[ ", "y", "[ ", true}, {"x∈]0,1[ ", "y", " ", true}, {"x∈[0,1[∪[2, ", "3", ", ", false},
    };
    for (auto const& each : cases) {
        const std::u16string outline = FromUTF8(each.outline);
        EXPECT_EQ(EndsFormulaInWords(outline, FromUTF8(each.next)[0]), each.ends)
            << each.outline << each.next;
        EXPECT_EQ(ToUTF8(MarksBehindFormula(outline)), each.marks) << each.outline;
    }
}

}
