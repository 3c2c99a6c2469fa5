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
        {"let x ∈ ℝ", "x ∈ ℝ"},
        {"the line y = a x + b", "y = a x + b"},
        {"if x, y = z", "y = z"},
        {"has P(y=1|x)=σ(w", "P(y=1|x)=σ(w"},
        {"the log p(x", "p(x"},
        // Words of the sentence stay in it.
        {"a x = y", "x = y"},
        {"the loss = y", "y"},
        {"part a - x", "x"},
        {"take a x", "x"},
        {"(see x", "x"},
        {"word(s", "s"},
    };
    for (auto const& each : cases) {
        const std::u16string words = FromUTF8(each.words);
        const std::size_t start = StartOfFormulaInWords(words, words.rfind(u' ') + 1);
        EXPECT_EQ(ToUTF8(words.substr(start)), each.formula) << each.words;
    }
}

}
