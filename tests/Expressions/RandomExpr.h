// Random expressions of every kind, for round trips.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"

#include <bit>
#include <cmath>
#include <random>

namespace test {

class RandomExpr
{
public:
    explicit RandomExpr(unsigned seed) : random(seed) {}

    ExprRef make(int depth)
    {
        if (depth == 0 || below(4) == 0)
            return atom();
        static char const* const heads[] = {"f",     "List",  "List", "Rule",     "Plus",
                                            "Times", "Power", "Set",  "Function", "CompoundExpression",
                                            "And",   "Or",    "Not",  "Equal",    "Less",
                                            "SameQ", "Part",  "Slot", "Cell",     "RuleDelayed",
                                            "Blank"};
        static char const* const stringHeads[] = {"/.",  "_++", "--_", "a string", "~",
                                                  "_''", "..",  "_..", "##",       "@"};
        std::vector<ExprRef> arguments(below(4));
        for (ExprRef& argument : arguments)
            argument = make(depth - 1);
        switch (below(8)) {
        case 0:
            return MakeFunctionExpr(MakeStringExpr(stringHeads[below(std::size(stringHeads))]), arguments);
        case 1:
            return MakeFunctionExpr(make(depth - 1), arguments);
        case 2:
            return numbers();
        default:
            return MakeFunctionExpr(MakeSymbolExpr(heads[below(std::size(heads))]), arguments);
        case 3:
            for (ExprRef& argument : arguments)
                argument = below(2) ? ExprRef(Symbol::Null) : argument;
            return MakeFunctionExpr(Symbol::CompoundExpression, arguments);
        }
    }

private:
    std::size_t below(std::size_t limit) { return random() % limit; }

    ExprRef atom()
    {
        static char const* const symbols[] = {"x",           "Null", "$Failed", "FrontEnd`Private`y",
                                              "\\:03B1beta", "a$1"};
        switch (below(7)) {
        case 0:
            return MakeIntegerExpr(int(random()) >> below(32));
        case 1:
            return real();
        case 2:
            return MakeNumberExpr("-12345678901234567890123");
        case 3:
            return MakeNumberExpr("1.2345678901234567890123`25");
        case 4:
            return string();
        default:
            return MakeSymbolExpr(symbols[below(std::size(symbols))]);
        }
    }

    ExprRef real()
    {
        const double any = std::bit_cast<double>(std::uint64_t(random()) << 32 | random());
        return MakeRealExpr(std::isfinite(any) && any != 0 && below(2) ? any : double(int(random())) / 1000);
    }

    ExprRef string()
    {
        static constexpr char16_t characters[] = u"ab \"\\\n\t*\x03B1\x00E9\xF7C9\xF7C0()[{,\xFFFD";
        std::u16string text(below(2) ? below(40) : below(3), u' ');
        for (char16_t& character : text)
            character = characters[below(std::size(characters) - 1)];
        return MakeStringExprFromUnicode(text);
    }

    ExprRef numbers()
    {
        std::vector<ExprRef> rows(1 + below(3));
        const std::size_t columns = 1 + below(3);
        const bool isReal = below(2);
        for (ExprRef& row : rows) {
            std::vector<ExprRef> values(columns + (below(8) == 0));
            for (ExprRef& value : values)
                value = isReal ? real() : MakeIntegerExpr(int(random()) % 100);
            row = MakeListExpr(std::span(values));
        }
        return MakeListExpr(std::span(rows));
    }

    std::mt19937 random;
};

}
