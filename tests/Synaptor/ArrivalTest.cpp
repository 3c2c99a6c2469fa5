#include "LinkDump.h"
#include "Support/Fuzz.h"
#include "Synaptor/Peers/FrameReader.h"
#include "Synaptor/Tokens/StoreOutlet.h"
#include "Synaptor/Tokens/TokenReader.h"
#include "Synaptor/Tokens/TokenWriter.h"

#include <gtest/gtest.h>

namespace {

// The bytes that stand for what `put` puts.
template <class Put>
std::string tokensOf(Put put)
{
    TokenStore store;
    StoreOutlet outlet(store);
    TokenWriter writer(store);
    put(writer);
    std::string bytes;
    for (std::string_view next; !(next = outlet.next()).empty(); outlet.take(next.size()))
        bytes += next;
    return bytes;
}

std::string framesOf(std::string_view tokens, std::size_t frameSize = 1000)
{
    std::string frames;
    for (; !tokens.empty(); tokens.remove_prefix(std::min(frameSize, tokens.size()))) {
        const std::string_view contents = tokens.substr(0, frameSize);
        const FrameHead head = MakeFrameHead(FrameKind::Data, contents.size());
        frames.append(head.data(), head.size()).append(contents);
    }
    const FrameHead message = MakeFrameHead(FrameKind::Message, MessageSize);
    return frames.append(message.data(), message.size()).append(MessageSize, 1);
}

std::string everyKindOfToken()
{
    return tokensOf([](TokenWriter& writer) {
        const std::int64_t numbers[] = {1, 2, 3, 4, 5, 6};
        const std::vector<double> many(1000, 1.5);
        const int dimensions[] = {2, 3}, count = int(many.size());
        writer.putFunction(10);
        writer.putSymbol("Global`f");
        writer.putInteger(-1234567);
        writer.putReal(2.5);
        writer.putBytes("text");
        writer.putCharacters(u"\u03b1\u03b2");
        writer.putNumberText(SYTypeInteger, "-123456789012345678901234567890");
        writer.putNumberText(SYTypeReal, "1.5`30*^-7");
        writer.putArray(SYInt64, numbers, dimensions, 2);
        writer.putArray(SYReal64, many.data(), &count, 1);
        writer.putBytes(std::string(5000, 'x'));
        writer.putFunction(0);
        writer.putSymbol("a\\:03b1");
    });
}

int arrive(std::string_view tokens, TokenStore& store)
{
    return TokenArrival(store).add(tokens);
}

// Reads all that a store holds, in every way.
void readAll(TokenStore& store, BlockRef first)
{
    TokenReader reader(first);
    TokenStore copies;
    TokenWriter writer(copies);
    while (reader.hasMore())
        writer.transfer(reader);

    reader = TokenReader(first);
    bool opens = false;
    for (SYToken const* token; (token = reader.look()); opens = !opens) {
        std::size_t sum = token->text.size() + token->wideText.size();
        for (char character : token->text)
            sum += std::size_t(character);
        if (token->array && !opens)
            sum += std::size_t(static_cast<const char*>(token->array->data)[token->array->count * 4 - 1]);
        testing::Test::RecordProperty("sum", int(sum & 1));
        if (opens)
            reader.open();
        else
            reader.take();
    }
    EXPECT_EQ(reader.offset(), store.completeSize());
}

}

TEST(Arrival, TakesTokensCutAnywhere)
{
    const std::string tokens = everyKindOfToken();
    for (std::size_t pieceSize : {1, 2, 7, 4099, 100'000}) {
        TokenStore store;
        StoreOutlet outlet(store);
        TokenArrival arrival(store);
        for (std::size_t at = 0; at < tokens.size(); at += pieceSize) {
            EXPECT_EQ(store.completeSize(), 0u) << "half an expression is not seen";
            ASSERT_EQ(arrival.add(std::string_view(tokens).substr(at, pieceSize)), 0);
        }
        std::string stored;
        for (std::string_view next; !(next = outlet.next()).empty(); outlet.take(next.size()))
            stored += next;
        EXPECT_EQ(stored, tokens) << pieceSize;
    }
}

TEST(Arrival, RefusesWhatWouldHarmAReader)
{
    const std::string nested(20'003, 'F');
    std::string deep;
    for (int i = 0; i <= 10'000; ++i)
        deep += std::string("F\0", 2);
    using namespace std::string_literals;
    struct
    {
        std::string tokens;
        int error;
    } const cases[] = {
        {"?", SYErrorDamaged},
        {"+\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x02", SYErrorDamaged},
        {"+" + std::string(11, '\x80'), SYErrorDamaged},
        {"#\0"s, SYErrorDamaged},
        {"#\x02"
         "a\0"s,
         SYErrorDamaged},
        {"#\x06\\:03b1", SYErrorDamaged},
        {"#\x80\x80\x04" + std::string(65'536, 'x'), SYErrorDamaged},
        {"I\x02"
         "1x",
         SYErrorDamaged},
        {"I\x01-", SYErrorDamaged},
        {"R\x03"
         "1.x",
         SYErrorDamaged},
        {"R\0"s, SYErrorDamaged},
        {"A4\0"s, SYErrorDamaged},
        {"A4\x41", SYErrorDamaged},
        {"Ax\x01\x01", SYErrorDamaged},
        {"A4\x01\0"s, SYErrorDamaged},
        {"A4\x02\xFF\xFF\xFF\xFF\x07\x02", SYErrorTooLarge},
        {"F\x80\x80\x80\x80\x08", SYErrorTooLarge},
        {"\"\xFF\xFF\xFF\xFF\x07", SYErrorTooLarge},
        {deep, SYErrorTooDeep},
        {"\"\x80\x80\x80\xFF\x03", 0},
    };
    for (auto const& [tokens, error] : cases) {
        TokenStore store;
        EXPECT_EQ(arrive(tokens, store), error) << tokens.substr(0, 20);
        EXPECT_EQ(store.completeSize(), 0u);
    }
}

TEST(Arrival, SurvivesDamagedTokens)
{
    const std::string many = everyKindOfToken(), small = tokensOf([](TokenWriter&writer) {
                                                     const int numbers[] = {1, 2}, two = 2;
                                                     writer.putFunction(2);
                                                     writer.putSymbol("f");
                                                     writer.putArray(SYInt32, numbers, &two, 1);
                                                     writer.putCharacters(u"\u03b1");
                                                 });
    test::fuzz({small + small + small, many, small}, 4'000, [](std::string const& tokens) {
        TokenStore store;
        const BlockRef first = store.lastBlock();
        arrive(tokens, store);
        readAll(store, first);
    });
}

TEST(Arrival, SurvivesDamagedFrames)
{
    const std::string tokens = everyKindOfToken();
    test::fuzz({framesOf(tokens), framesOf(tokens.substr(0, 60), 7)}, 4'000, [](std::string const& frames) {
        TokenStore store;
        const BlockRef first = store.lastBlock();
        FrameReader reader(store);
        reader.add(frames);
        readAll(store, first);
    });
}
