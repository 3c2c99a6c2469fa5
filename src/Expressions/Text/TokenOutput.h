// Tokens in the making. A reader of text writes them one after the other, with heads and argument counts that
// it learns only later: a function opens with a place for its count, and what belongs in front of tokens that
// are written already is moved there when they are few, or remembered and put in when the link gets the
// whole.
#pragma once

#include "Synaptor/Tokens/TokenFormat.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class SYLink;

// The tokens of a function's opening, whose head follows, or stands there already.
std::string FunctionTokens(int argumentCount);
std::string FunctionTokens(TokenKind headKind, std::string_view head, int argumentCount);

class TokenOutput
{
public:
    // The place behind a token; places count bytes from the first token.
    using Place = std::size_t;

    explicit TokenOutput(std::size_t expectedSize);

    // A writer holds the end while it writes: `begin` gives it, with room for one short token and as much
    // more; `end` gives it back.
    static constexpr std::size_t shortToken = 64;
    char* room(char* at, std::size_t more = 0)
    {
        if (std::size_t(limit - at) < shortToken + more) [[unlikely]]
            return grow(at, more);
        return at;
    }
    char* begin() { return room(last); }
    void end(char* at) { last = at; }

    Place placeOf(char const* at) const { return Place(at - bytes.get()); }
    Place endPlace() const { return placeOf(last); }
    char* at(Place place) const { return bytes.get() + place; }

    void putInteger(std::int64_t value);
    void putReal(double value);
    void putSymbol(std::string_view name);
    void putText(TokenKind kind, std::string_view contents);
    void putCharacters(std::u16string_view characters);
    void putFunction(std::string_view head, int argumentCount);
    void putTokens(std::string_view tokens);
    // Drops what was written from the place on.
    void cut(Place place);

    // Sets the count of a function that was opened as 'F' and one byte.
    void setArgumentCount(Place function, int count)
    {
        if (count < 0x80) [[likely]]
            *at(function + 1) = char(count);
        else
            replaceCount(function, count);
    }
    // Puts tokens in front of what begins at the place.
    void insert(Place before, std::string_view tokens);
    // Moves the tokens from `from` to the end in front of what begins at `before`, as a copy or for good.
    void moveLastTo(Place before, Place from);
    void copyTo(Place before, Place from, Place to);
    // How much the tokens between two places come to, copies included.
    std::size_t sizeOf(Place from, Place to) const;

    // Hands all tokens to the link. Nothing can be written any more.
    void deliver(SYLink* link);

private:
    // What is to be done when delivery comes to a place, in the order in which it is done there.
    enum class Change : char
    {
        Skip,
        Insert,
        Replace,
        OwnBlock
    };
    struct Event
    {
        Place place;
        Change change;
        bool fromHeads; // the range lies in `heads`
        Place from, to;
        int number = 0;
    };
    class Delivery;

    char* grow(char* at, std::size_t more);
    void replaceCount(Place function, int count);
    void addEvent(Event const& event);

    std::shared_ptr<char> bytes;
    char* last;
    char* limit;
    std::vector<Event> events;
    Place lastEvent = 0;                               // no event stands behind it
    std::string heads;                                 // tokens that are inserted
    std::vector<std::pair<Place, std::size_t>> copies; // where, and how much
};
