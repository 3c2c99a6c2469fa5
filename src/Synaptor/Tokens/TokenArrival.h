// Checks tokens from outside as their bytes arrive, in pieces cut anywhere, and stores them. What has passed
// here is trusted from then on.
#pragma once

#include "Synaptor/Tokens/OpenFunctions.h"
#include "Synaptor/Tokens/TokenFormat.h"
#include "Synaptor/Tokens/TokenStore.h"

#include <memory>
#include <span>
#include <string>

class TokenArrival
{
public:
    static constexpr std::uint64_t LargestExpression = 1 << 30;
    // Whether the other end will take an expression when it grows by this much, and by what then still has
    // room.
    static bool mayGrow(TokenStore const& sent, std::uint64_t size)
    {
        return sent.unfinishedSize() + size + TokenStore::BlockSize <= LargestExpression;
    }

    explicit TokenArrival(TokenStore& tokens) : store(tokens) {}

    // 0, or why the data cannot be used; after that no more may come.
    int add(std::string_view bytes);

    // While large contents arrive, where their next bytes may be received without a detour.
    bool isInContents() const { return contents.size > 0; }
    std::span<char> contentsRoom() const
    {
        return {contents.bytes.get() + contents.arrived, contents.size - contents.arrived};
    }
    int addContents(std::size_t arrived);

    // The peer takes back the expression it has begun.
    void dropUnfinished();

private:
    struct Contents
    {
        TokenHead head{};
        std::size_t size = 0, arrived = 0;
        std::shared_ptr<char> bytes;
    };

    int storeToken(std::string_view& bytes);
    int addToCutToken(std::string_view& bytes);
    int finishToken(TokenHead const& head);

    TokenStore& store;
    OpenFunctions open;
    std::string cutToken; // the beginning of a token whose rest has not arrived
    Contents contents;
};
