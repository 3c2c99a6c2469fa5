// bench on contents
// Text as it is typed or pasted, to parsed rows of tokens, beside the reading of the same text into an
// expression.
#include "Bench.h"

#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/ParseExpr.h"
#include "Support/Boxes.h"

#include <string>

namespace {

std::u16string program(int statements)
{
    std::u16string text;
    for (int i = 0; i < statements; ++i) {
        const auto letter = Unicode(u'a' + i % 26);
        text += letter;
        text += u"=f[x";
        text += letter;
        text += u"*(b-2.5^2),{c/d,\"text\"}]+g[#1->y]&;\n";
    }
    return text;
}

int countTokens(std::u16string_view text)
{
    int count = 0;
    LexicalClass const* previous = LineStartLexicalClass;
    while (!text.empty()) {
        const LexedToken token = LexToken(previous, text);
        text.remove_prefix(std::size_t(token.length));
        if (token.info->type() != WhitespaceToken)
            previous = token.info;
        ++count;
    }
    return count;
}

void measure(std::string const& what, int statements, double bound)
{
    const std::u16string text = program(statements);
    const std::string narrow(text.begin(), text.end());
    const auto toBoxes = [&text] { bench::keep(TokenizeAndCreate(text)); };
    const auto toExpression = [&narrow] { bench::keep(ParseStringToExpr(narrow)); };
    bench::compare(what, bound, toBoxes, toExpression, countTokens(text));
}

}

int main()
{
    test::loadBoxes();
    const std::u16string text = program(100);
    const auto scan = [&text] { bench::keep(countTokens(text)); };
    const auto toBoxes = [&text] { bench::keep(TokenizeAndCreate(text)); };
    bench::compare("a token scanned, to one that is parsed too", 0.2, scan, toBoxes, countTokens(text));
    measure("a token of a short text made, to one of an expression", 1, 1.3);
    measure("of a program", 100, 2.5);
    measure("of a program of a million characters", 24000, 4);
}
