// What a key takes into a formula of the words before it.
#include "Cells/Styled/FormulaWords.h"
#include "Foundation/Text/UTF8.h"

#include <gtest/gtest.h>

namespace {

TEST(FormulaWords, BeginWhereTheEquationDoes)
{
    struct
    {
        char const *words, *formula;
    } const cases[] = {
        {"the loss L(w) = y", "L(w) = y"},
        {"Var(X) = E", "Var(X) = E"},
        {"so y = -x", "y = -x"},
        {"the norm d(x,y) =z", "d(x,y) =z"},
        {"let x ∈ ℝ", "x ∈ ℝ"},
        {"the line y = a x + b", "y = a x + b"},
        {"if x, y = z", "y = z"},
        {"has P(y=1|x)=σ(w", "P(y=1|x)=σ(w"},
        {"the log p(x", "p(x"},
        {"as x ~ N(0, s", "x ~ N(0, s"},
        {"index is 1 - p", "1 - p"},
        {"is softmax(Q K", "softmax(Q K"},
        {"(a + b", "a + b"},
        {"the \"x", "x"},
        {"the “T=x", "T=x"},
        {"the law p V = n", "p V = n"},
        {"so n p=n", "n p=n"},
        {"so f(x, y) = z", "f(x, y) = z"},
        {"so y' = x", "y' = x"},
        {"is U=9 n k", "U=9 n k"},
        {"so y=2 x + 3 z", "y=2 x + 3 z"},
        // Words of the sentence stay in it.
        {"a x = y", "x = y"},
        {"so s x = y", "x = y"},
        {"for x=1 a k", "k"},
        {"so (see b) = z", "z"},
        {"the loss = y", "y"},
        {"a trick - x", "x"},
        {"take a x", "x"},
        {"(see x", "x"},
        {"f(the x", "x"},
        {"diff(x", "x"},
    };
    for (auto const& each : cases) {
        const std::u16string words = FromUTF8(each.words);
        const std::size_t start = StartOfFormulaInWords(words, words.rfind(u' ') + 1);
        EXPECT_EQ(ToUTF8(words.substr(start)), each.formula) << each.words;
    }
}

TEST(FormulaWords, BeginWhereTheEquationBeforeARootDoes)
{
    struct
    {
        char const *words, *formula;
    } const cases[] = {
        {"so T=", "T="},         {"so T = 2 π ", "T = 2 π "},
        {"so T = 2π", "T = 2π"}, {"so f(2 ", "f(2 "},
        {"is 2", "2"},           {"is -", "-"},
        {"the root ", ""},       {"the root", ""},
        {"the root=", ""},       {"has a ", ""},
        {"de l'", ""},           {"x=1, ", ""},
    };
    for (auto const& each : cases) {
        const std::u16string words = FromUTF8(each.words);
        EXPECT_EQ(ToUTF8(words.substr(StartOfFormulaBefore(words))), each.formula) << each.words;
    }
}

TEST(FormulaWords, EndWhereTheSentenceGoesOn)
{
    struct
    {
        char const *outline, *words;
    } const cases[] = {
        {"x ", " "},
        {"x=2 ", " "},
        {"x. ", ". "},
        {"x'", "'"},
        {"x '", " '"},
        {"x--", "--"},
        {"x-axis ", "-axis "},
        {"t - that ", " - that "},
        {"x (in ", " (in "},
        {"x (in eV, Fig. 2) ", " (in eV, Fig. 2) "},
        {"x (e.g. ", " (e.g. "},
        {"x (l'", " (l'"},
        {"x (5 ", " (5 "},
        // The formula keeps what may be a part of it.
        {"x (kT+1) ", " "},
        {"x (sin y) ", " "},
        {"(x, 2 ", " "},
        {"n-2 ", " "},
        {"E-kT ", " "},
        {"x = sin ", " "},
        {"x . ", " "},
        {"f''", ""},
    };
    for (auto const& each : cases)
        EXPECT_EQ(ToUTF8(WordsBehindFormula(FromUTF8(each.outline))), each.words) << each.outline;
}

TEST(FormulaWords, EndAtTheMarksOfTheSentence)
{
    struct
    {
        char const *outline, *marks;
    } const cases[] = {
        {"x,", ","},   {"x...", "..."}, {"x ;", " ;"}, {"x !", " !"}, {"x!", ""},
        {"a+...", ""}, {"(x,", ""},     {"a .", ""},   {"x", ""},     {",", ""},
    };
    for (auto const& each : cases)
        EXPECT_EQ(ToUTF8(MarksBehindFormula(FromUTF8(each.outline))), each.marks) << each.outline;
}

TEST(FormulaWords, StayInOpenBrackets)
{
    for (char const* outline : {"x=(a ", "f(a ", "x = (a ", "x (1 - a ", "x (1-a ", "x (-a "})
        EXPECT_TRUE(IsBracketOpen(FromUTF8(outline))) << outline;
    for (char const* outline : {"x=(a b) ", "x (see ", "x (a ", "x (2 weeks ", "[0, 1) "})
        EXPECT_FALSE(IsBracketOpen(FromUTF8(outline))) << outline;
}

}
