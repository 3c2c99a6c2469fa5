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
        // Words of the sentence stay in it.
        {"a x = y", "x = y"},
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

}
