#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ExprArray.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <random>

namespace {

ExprRef symbol(char const* name)
{
    return MakeSymbolExpr(name);
}

ExprRef call(char const* head, auto... arguments)
{
    return MakeFunctionExpr(head, ExprRef(arguments)...);
}

ExprRef integers(std::initializer_list<int> values)
{
    return MakeListExpr(values);
}

TEST(ExprObject, EqualExpressionsAreOneObject)
{
    const ExprRef built = call("f", symbol("x"), MakeStringExpr("x"), MakeRealExpr(1), MakeIntegerExpr(1));
    EXPECT_EQ(built, call("f", symbol("x"), MakeStringExpr("x"), MakeRealExpr(1), MakeIntegerExpr(1)));
    EXPECT_NE(built, call("f", symbol("x"), symbol("x"), MakeRealExpr(1), MakeIntegerExpr(1)));
    EXPECT_NE(MakeRealExpr(0.0), MakeRealExpr(-0.0));
    const std::string longText(1000, 'a');
    EXPECT_EQ(MakeStringExpr(longText), MakeStringExpr(longText));
    EXPECT_STREQ(MakeStringExpr("Plot")->text(), symbol("Plot")->text());
    EXPECT_EQ(MakeStringExpr("Plot")->text(), symbol("Plot")->text()); // one interned copy
}

TEST(ExprObject, EqualTextsAreOneObjectHoweverTheyAreSpelled)
{
    EXPECT_EQ(MakeStringExpr("\\:03b1"), MakeStringExprFromUnicode(u"\x03B1"));
    EXPECT_EQ(MakeStringExpr("a\\b"), MakeStringExprFromUnicode(u"a\\b"));
    EXPECT_EQ(MakeStringExpr("\\:0041"), MakeStringExpr("A"));
    EXPECT_EQ(symbol("\\:03b1"), symbol("\\:03B1"));
}

// Expressions whose places in the table lie close together come and go, round after round.
TEST(ExprObject, AreFoundWhereManyHaveTheSameHash)
{
    std::vector<ExprRef> heads, arguments;
    for (int i = 0; i < 1000; ++i) {
        heads.push_back(symbol(("f" + std::to_string(i)).c_str()));
        arguments.push_back(symbol(("x" + std::to_string(i)).c_str()));
    }
    // As the table mixes addresses; of a million functions some thousand share the upper bits.
    const auto hashOf = [](ExprRef const& head, ExprRef const& argument) {
        constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
        const std::uint64_t mixed = reinterpret_cast<std::uintptr_t>(head.get()) * factor;
        return (mixed ^ reinterpret_cast<std::uintptr_t>(argument.get())) * factor;
    };
    for (std::uint64_t round = 0; round < 4; ++round) {
        std::vector<ExprRef> held;
        for (ExprRef const& head : heads)
            for (ExprRef const& argument : arguments)
                if (hashOf(head, argument) >> 56 == 60 * round)
                    held.push_back(MakeFunctionExpr(head, argument));
        ASSERT_GT(held.size(), 2000u);
        for (ExprRef const& each : held)
            ASSERT_EQ(MakeFunctionExpr(each->head(), ExprRef(each->part(1))), each);
    }
    EXPECT_EQ(call("new", symbol("x")), call("new", symbol("x")));
}

TEST(ExprObject, LongArraysThatDifferInTheMiddleAreToldApartQuickly)
{
    std::vector<ExprRef> held;
    std::vector<std::uint8_t> picture(4000);
    for (int i = 0; i < 20'000; ++i) {
        picture[2000] = std::uint8_t(i);
        picture[2001] = std::uint8_t(i >> 8);
        const int size = int(picture.size());
        held.push_back(MakePackedArrayExpr(std::span(&size, 1), std::span<std::uint8_t const>(picture)));
    }
    EXPECT_NE(held.front(), held.back());
}

TEST(ExprObject, OneElementOfAnArrayIsChangedInPlace)
{
    const ExprRef reals = MakeListExpr({1., 2., 3.});
    const ExprRef matrix = MakeListExpr(integers({1, 2}), integers({3, 4}));
    EXPECT_EQ(ExprReplacePart(reals, 2, MakeRealExpr(5)), MakeListExpr({1., 5., 3.}));
    EXPECT_EQ(ExprReplacePart(reals, 2, symbol("x")),
              MakeListExpr(MakeRealExpr(1), symbol("x"), MakeRealExpr(3)));
    EXPECT_EQ(ExprAppend(reals, MakeRealExpr(4)), MakeListExpr({1., 2., 3., 4.}));
    EXPECT_EQ(ExprReplacePart(matrix, 1, integers({5, 6})), MakeListExpr(integers({5, 6}), integers({3, 4})));
    EXPECT_EQ(ExprAppend(matrix, integers({5})),
              MakeListExpr(integers({1, 2}), integers({3, 4}), integers({5})));
    EXPECT_TRUE(NumbersEqualWithin(reals.get(), MakeListExpr({1., 2.25, 3.}).get(), 0.25));
    EXPECT_FALSE(NumbersEqualWithin(reals.get(), MakeListExpr({1., 2.5, 3.}).get(), 0.25));
    EXPECT_TRUE(NumbersEqualWithin(integers({1, 2}).get(), MakeListExpr({1., 2.}).get(), 0));
}

// A function is kept by one of its parts or by the table, depending on which others came and went before it.
TEST(ExprObject, FunctionsAreFoundWhateverWasMadeAndReleasedBefore)
{
    std::mt19937 random(1);
    std::vector<ExprRef> held(40, symbol("x"));
    const auto any = [&]() -> ExprRef& { return held[random() % held.size()]; };
    const auto madeAgain = [](ExprRef const& function) {
        return function->length() == 1 ? MakeFunctionExpr(function->head(), ExprRef(function->part(1)))
                                       : call("h", function->part(1), function->part(2));
    };
    for (int step = 0; step < 5000; ++step) {
        const unsigned kind = random() % 4;
        ExprRef made = kind == 0   ? symbol("x")
                       : kind == 1 ? call("h", any(), any())
                                   : call(kind == 2 ? "f" : "g", any());
        any() = std::move(made);
        for (ExprRef const& each : held)
            ASSERT_TRUE(each->isAtom() || madeAgain(each) == each) << "step " << step;
    }
}

TEST(ExprObject, ListsOfNumbersAreOneArrayHoweverTheyAreMade)
{
    const ExprRef packed = integers({1, 2, 3});
    EXPECT_TRUE(packed->isPackedArray());
    EXPECT_EQ(packed, MakeListExpr(MakeIntegerExpr(1), MakeIntegerExpr(2), MakeIntegerExpr(3)));
    EXPECT_EQ(packed, ExprAppend(integers({1, 2}), MakeIntegerExpr(3)));
    EXPECT_EQ(packed, ExprReplacePart(MakeListExpr(symbol("x"), MakeIntegerExpr(2), MakeIntegerExpr(3)), 1,
                                      MakeIntegerExpr(1)));

    const int shape[] = {2, 2};
    const double values[] = {1, 2, 3, 4};
    const ExprRef matrix = MakePackedArrayExpr(shape, std::span<double const>(values));
    EXPECT_EQ(matrix, MakeListExpr(MakeListExpr({1., 2.}), MakeListExpr({3., 4.})));
    EXPECT_EQ(matrix->part(2), MakeListExpr({3., 4.}));
    EXPECT_EQ(matrix->part(2, 1), MakeRealExpr(3));
    EXPECT_EQ(matrix->partReal(2, 2), 4);

    const std::uint8_t bytes[] = {1, 2, 3};
    const int length = 3;
    EXPECT_NE(packed, MakePackedArrayExpr(std::span(&length, 1), std::span<std::uint8_t const>(bytes)));
    EXPECT_FALSE(MakeListExpr(MakeIntegerExpr(1), MakeRealExpr(2))->isPackedArray());
    EXPECT_FALSE(MakeListExpr()->isPackedArray());

    ExprRef nested = integers({1});
    for (int i = 0; i < 5000 && nested->isPackedArray(); ++i)
        nested = MakeListExpr(nested);
    EXPECT_EQ(nested->part(1), BuiltinSymbol(Symbol::Failed));
}

TEST(ExprObject, PartsCountFromOneAndAreNullOutside)
{
    const ExprRef nested = call("f", call("g", symbol("x")), MakeIntegerExpr(7));
    EXPECT_EQ(nested->part(0), symbol("f"));
    EXPECT_EQ(nested->part(1, 1), symbol("x"));
    EXPECT_EQ(nested->part(3), nullptr);
    EXPECT_EQ(nested->part(-1), nullptr);
    EXPECT_EQ(nested->part(5, 1), nullptr);
    EXPECT_EQ(symbol("x")->part(1), symbol("x"));
    EXPECT_EQ(symbol("x")->part(2), nullptr);
    EXPECT_EQ(MakeStringExpr("a")->part(0), BuiltinSymbol(Symbol::String));
    EXPECT_STREQ(nested->text(1, 1), "x");
    EXPECT_EQ(nested->text(2), nullptr);
}

TEST(ExprObject, NumbersAreClampedToIntegers)
{
    EXPECT_EQ(MakeRealExpr(-2.9)->integerValue(), -2);
    EXPECT_EQ(MakeRealExpr(1e300)->integerValue(), INT32_MAX);
    EXPECT_EQ(MakeRealExpr(-1e300)->integerValue(), INT32_MIN);
    EXPECT_EQ(MakeRealExpr(std::nan(""))->integerValue(), 0);
    bool known = true;
    EXPECT_EQ(symbol("x")->realValue(&known), 0);
    EXPECT_FALSE(known);
    EXPECT_EQ(MakeCoordinateExpr(2.5, true), MakeIntegerExpr(3));
    EXPECT_EQ(MakeCoordinateExpr(1e20, true), MakeRealExpr(1e20));
}

TEST(ExprObject, ArrayShapes)
{
    const ExprRef x = symbol("x"), one = MakeIntegerExpr(1);
    const ExprRef ragged = MakeListExpr(MakeListExpr(x), MakeListExpr(x, x));
    const ExprRef mixed = MakeListExpr(MakeListExpr(one, x), MakeListExpr(x, one));
    const ExprRef matrix = MakeListExpr(integers({1, 2, 3}), integers({4, 5, 6}));
    const ExprRef half = MakeListExpr(integers({1, 2}), MakeListExpr(one, MakeRealExpr(2)));
    int shape[3];
    EXPECT_FALSE(ragged->arrayShape(2, ElementTest::Any));
    EXPECT_TRUE(ragged->arrayShape(1, ElementTest::Any, shape));
    EXPECT_TRUE(mixed->arrayShape(2, ElementTest::Any));
    EXPECT_FALSE(mixed->arrayShape(2, ElementTest::Number));
    EXPECT_TRUE(matrix->arrayShape(2, ElementTest::MachineInteger, shape));
    EXPECT_EQ(shape[0], 2);
    EXPECT_EQ(shape[1], 3);
    EXPECT_TRUE(matrix->isMatrix(2, 3));
    EXPECT_FALSE(matrix->isVector(2));
    EXPECT_FALSE(matrix->arrayShape(3, ElementTest::Any));
    EXPECT_TRUE(half->isMatrix(2, 2));
    EXPECT_FALSE(half->arrayShape(2, ElementTest::MachineInteger));
}

// They stand for more elements than anybody could make.
TEST(ExprObject, LargeSparseArraysCostTheirEntries)
{
    const auto sparse = [](int length, std::vector<ExprRef> values) {
        std::vector<int> positions(values.size());
        std::iota(positions.begin(), positions.end(), 1);
        return MakeSparseArrayExpr(std::span(&length, 1), MakeIntegerExpr(0), positions, values);
    };
    EXPECT_FALSE(sparse(-5, {}));
    const ExprRef large = sparse(2'000'000'000, {symbol("a"), MakeRealExpr(2)});
    EXPECT_EQ(large->part(2), MakeRealExpr(2));
    EXPECT_EQ(large->part(1'999'999'999), MakeIntegerExpr(0));
    EXPECT_LT(large->debugPrint().size(), 100u);
    EXPECT_EQ(ExprAppend(large, symbol("x")), large);
    EXPECT_TRUE(
        NumbersEqualWithin(large.get(), sparse(2'000'000'000, {symbol("a"), MakeRealExpr(3)}).get(), 1));
    EXPECT_FALSE(NumbersEqualWithin(large.get(), sparse(2'000'000'000, {symbol("a")}).get(), 1));

    const int count = 100'000;
    const ExprRef full = sparse(count, std::vector<ExprRef>(count, symbol("x")));
    for (int i = 1; i <= count; ++i)
        ASSERT_EQ(full->part(i), symbol("x"));
}

TEST(ExprObject, SparseArraysReadFromTheirOwnForm)
{
    const ExprRef entries = MakeListExpr(MakeRuleExpr(integers({2, 1}), symbol("a")),
                                         MakeRuleExpr(integers({1, 3}), symbol("b")));
    const ExprRef sparse =
        call("SparseArray", BuiltinSymbol(Symbol::Automatic), integers({2, 3}), MakeIntegerExpr(0), entries);
    ASSERT_TRUE(sparse->isSparseArray());
    EXPECT_EQ(sparse->length(), 2);
    EXPECT_EQ(sparse->storedPositions(), (std::vector<int>{1, 3, 2, 1}));
    EXPECT_EQ(sparse->storedEntries(), MakeListExpr(symbol("b"), symbol("a")));
    EXPECT_EQ(sparse->part(1, 3), symbol("b"));
    EXPECT_EQ(sparse->part(1, 1), MakeIntegerExpr(0));
    EXPECT_TRUE(sparse->arrayShape(2, ElementTest::Any));

    const ExprRef outside = MakeListExpr(MakeRuleExpr(integers({3, 1}), symbol("a")));
    EXPECT_FALSE(
        call("SparseArray", BuiltinSymbol(Symbol::Automatic), integers({2, 3}), MakeIntegerExpr(0), outside)
            ->isSparseArray());
}

TEST(ExprObject, ContainsLooksIntoHeadsAndArrays)
{
    const ExprRef inner = MakeFunctionExpr(call("g", symbol("h")), integers({4, 5}));
    const ExprRef outer = call("f", MakeListExpr(integers({1, 2}), integers({3, 4})), inner);
    for (ExprRef const& part : {outer, inner, symbol("h"), MakeIntegerExpr(5), MakeIntegerExpr(2),
                                integers({3, 4}), symbol("List")})
        EXPECT_TRUE(outer->contains(part.get())) << part->debugPrint();
    for (ExprRef const& part : {symbol("x"), MakeIntegerExpr(6), MakeRealExpr(5), integers({2, 3})})
        EXPECT_FALSE(outer->contains(part.get())) << part->debugPrint();
    EXPECT_FALSE(outer->containsDynamic());
    EXPECT_TRUE(call("f", call("g", call("Dynamic", symbol("x"))))->containsDynamic());
}

TEST(ExprObject, NothingIsNestedDeeperThanCodeCanFollow)
{
    ExprRef expression = symbol("x");
    for (int i = 0; i < MaxExpressionDepth; ++i)
        expression = call("f", expression);
    EXPECT_NE(expression, Symbol::Failed);
    EXPECT_EQ(call("f", expression), Symbol::Failed);
}

TEST(ExprObject, ReferencesAreGivenBack)
{
    const std::size_t before = BytesInUse();
    {
        ExprArray array;
        ExprRef expression = symbol("a symbol of this test");
        for (int i = 0; i < 3000; ++i) {
            expression = call("f", expression, MakeIntegerExpr(i), MakeRealExpr(i / 3.));
            array.add(expression.get());
        }
        array.removeAllOccurrences(expression.get());
        EXPECT_EQ(array.getSize(), 2999);
        ReleaseExprLater(expression);
    }
    ReleaseWaitingExprs();
    EXPECT_LE(BytesInUse(), before + 100'000); // the table keeps its size
}

// The copy of a name may lie right behind a symbol; where nothing watches the blocks it must not go with it.
TEST(ExprObject, NamesStayWhenTheirSymbolsGo)
{
    std::vector<std::string> names;
    std::vector<char const*> interned;
    for (int i = 0; i < 100; ++i) {
        names.push_back("a name that stays " + std::to_string(i));
        interned.push_back(symbol(names.back().c_str())->text());
    }
    for (int round = 0; round < 2; ++round) {
        std::vector<ExprRef> again;
        for (std::string const& name : names)
            again.push_back(symbol(name.c_str()));
    }
    std::vector<ExprRef> others;
    for (int i = 0; i < 300; ++i)
        others.push_back(MakeStringExpr("a text in freed memory " + std::to_string(i)));
    for (std::size_t i = 0; i < names.size(); ++i)
        ASSERT_EQ(interned[i], names[i]);
}

TEST(RewriteExpr, PartsAreReplacedAtEveryLevel)
{
    const ExprRef x = symbol("x"), y = symbol("y"), slot = SharedExprs().slotOne;
    const ExprRef source = call("f", x, call("x", integers({1, 2})), x);
    const ExprRef two = MakeIntegerExpr(2);
    const ExprRef oldParts[] = {x, two}, newParts[] = {y, y};
    EXPECT_EQ(ExprReplaceAll(source, oldParts, newParts),
              call("f", y, call("y", MakeListExpr(MakeIntegerExpr(1), y)), y));

    const ExprRef body = call("f", slot, call("Function", slot), call("Slot", MakeIntegerExpr(2)));
    ExprObject const* const given = x.get();
    EXPECT_EQ(SubstituteSlots(body, {&given, 1}),
              call("f", x, call("Function", slot), call("Slot", MakeIntegerExpr(2))));
}

TEST(RewriteExpr, ArgumentsAtTheEnds)
{
    const ExprRef x = symbol("x"), y = symbol("y");
    EXPECT_EQ(ExprWithFirstAndLast(call("f", x), y, y), call("f", y, x, y));
    EXPECT_EQ(ExprReplacePart(call("f", x), 2, y), call("f", x));
    EXPECT_EQ(ExprReplacePart(nullptr, 1, y), nullptr);
}

TEST(RewriteExpr, NumbersEqualWithinATolerance)
{
    const ExprRef exact = call("f", integers({1, 2})), near = call("f", MakeListExpr({1., 2.001}));
    EXPECT_TRUE(NumbersEqualWithin(exact.get(), near.get(), 0.01));
    EXPECT_FALSE(NumbersEqualWithin(exact.get(), near.get(), 0));
    EXPECT_TRUE(NumbersEqualWithin(MakeIntegerExpr(1).get(), MakeRealExpr(1).get(), 0));
    EXPECT_FALSE(NumbersEqualWithin(exact.get(), nullptr, 1));
}

}
