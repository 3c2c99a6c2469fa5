// The writing end of a link: puts tokens into their store in their one form, and lets no expression be seen
// that is not complete and in order.
#pragma once

#include "Synaptor/Synaptor.h"
#include "Synaptor/Tokens/OpenFunctions.h"
#include "Synaptor/Tokens/SymbolReplacements.h"
#include "Synaptor/Tokens/TokenStore.h"

#include <memory>
#include <string>
#include <string_view>

class TokenReader;

// Carries away what is put.
class TokenCarrier
{
public:
    virtual ~TokenCarrier() = default;
    // Asked before the store grows by a block and by contents of this size; with the answer false, the
    // expression fails.
    virtual bool mayGrow(std::uint64_t size) = 0;
    virtual void expressionDropped() = 0;
};

class TokenWriter
{
public:
    explicit TokenWriter(TokenStore& tokens) : store(tokens) {}

    bool putInteger(std::int64_t value);
    bool putReal(double value);
    bool putFunction(std::int64_t argumentCount); // the head follows as an expression of its own
    bool putSymbol(std::string_view linkText);
    bool putLinkText(std::string_view linkText);
    // The same of 0-terminated texts. Short ones cost one look at each character.
    bool putSymbol(const char* linkText)
    {
        const bool isPlain = *linkText && replacements.empty();
        return (isPlain && putShortText(SYTypeSymbol, TokenKind::Symbol, linkText)) ||
               putSymbol(std::string_view(linkText));
    }
    bool putLinkText(const char* linkText)
    {
        return putShortText(SYTypeString, TokenKind::ByteString, linkText) ||
               putLinkText(std::string_view(linkText));
    }
    bool putBytes(std::string_view bytes);
    bool putCharacters(std::u16string_view characters);
    bool putNumberText(int type, std::string_view digits);
    // A large array whose owner is named is not copied, and must stay as it is.
    bool putArray(SYElementKind kind, const void* data, const int* dimensions, int depth,
                  const std::shared_ptr<char>& owner = nullptr);

    // An announced token comes in pieces and is put when its last one has arrived.
    bool announce(int type);
    bool putAnnouncedCount(int argumentCount);
    bool putAnnouncedSize(int byteCount);
    bool putAnnouncedBytes(std::string_view bytes);
    bool putPiece(int remaining, std::string_view bytes);
    bool putPiece(int remaining, std::u16string_view characters);

    // Moves the source's next expression here. The source must have one.
    bool transfer(TokenReader& source);

    bool endPacket();
    // The expression being put is dropped, and what follows until the end of the packet.
    bool fail();
    bool hasFailed() const { return failed; }
    void clearFailure() { failed = dropping = false; }
    // From now on nothing can be put.
    void close();
    bool isInsideToken() const { return announced.type != 0; }

    SymbolReplacements replacements;
    TokenCarrier* carrier = nullptr;

private:
    struct Announcement
    {
        int type = 0;
        std::int64_t missingBytes = -1; // -1 before the size is known
        std::string bytes;
        std::u16string characters; // take the place of the bytes once one does not fit them
        bool hasBegun() const { return missingBytes >= 0 || !bytes.empty() || !characters.empty(); }
    };

    bool isReadyFor(int type);
    // Where a token of this type goes; null when none may be put now.
    char* beginToken(int type, std::size_t mostBytes)
    {
        if ((isShut() | (announced.type != 0)) && !isReadyFor(type))
            return nullptr;
        return store.hasRoom(mostBytes) || grow() ? store.room(mostBytes) : nullptr;
    }
    bool finishToken(char* end)
    {
        store.advance(end);
        if (open.finishPart())
            store.completeExpression();
        return true;
    }
    // False, with nothing put, for a text that is long or has escapes.
    bool putShortText(int type, TokenKind kind, const char* linkText)
    {
        constexpr std::size_t longer = 0x80;
        char* const at = beginToken(type, 2 + longer);
        std::size_t length = 0;
        for (; at && length < longer && linkText[length] && linkText[length] != '\\'; ++length)
            at[2 + length] = linkText[length];
        if (!at || length == longer || linkText[length])
            return false;
        at[0] = char(kind);
        at[1] = char(length);
        return finishToken(at + 2 + length);
    }
    bool grow(std::uint64_t size = 0) { return !carrier || carrier->mayGrow(size) || fail(); }
    template <class WriteHead, class WriteContents>
    bool putContents(int type, std::size_t size, WriteHead writeHead, WriteContents writeContents,
                     std::shared_ptr<char> contents = nullptr);
    bool putReplacedSymbol(std::string_view linkText);
    bool putPlainSymbol(std::string_view linkText);
    bool putText(int type, TokenKind kind, std::string_view bytes);
    template <class PutElement>
    bool putLists(const int* dimensions, int depth, PutElement putElement);
    bool putToken(SYToken const& token);
    bool putAnnouncedBody();
    bool transferTokens(TokenReader& source);
    bool transferRuns(TokenReader& source);
    void dropUnfinished();
    bool isShut() const { return closed | dropping; }

    TokenStore& store;
    OpenFunctions open;
    Announcement announced;
    bool failed = false;
    bool dropping = false;
    bool closed = false;
};
