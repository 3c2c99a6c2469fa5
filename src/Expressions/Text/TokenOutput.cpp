#include "Expressions/Text/TokenOutput.h"

#include "Synaptor/Tokens/TokenRuns.h"
#include "Synaptor/Tokens/TokenStore.h"

#include <algorithm>
#include <climits>
#include <tuple>

TokenOutput::TokenOutput(std::size_t expectedSize)
{
    const std::size_t size = expectedSize + 4 * shortToken;
    bytes = AllocateTokenBytes(size);
    last = bytes.get();
    limit = last + size;
}

char* TokenOutput::grow(char* at, std::size_t more)
{
    const Place used = placeOf(at), lastPlace = placeOf(last);
    const std::size_t size = 2 * placeOf(limit) + more;
    const std::shared_ptr<char> grown = AllocateTokenBytes(size);
    std::memcpy(grown.get(), bytes.get(), std::max(used, lastPlace));
    bytes = grown;
    last = bytes.get() + lastPlace;
    limit = bytes.get() + size;
    return bytes.get() + used;
}

void TokenOutput::putInteger(std::int64_t value)
{
    char* const at = begin();
    *at = char(TokenKind::Integer);
    end(WriteVarint(at + 1, EncodeSigned(value)));
}

void TokenOutput::putReal(double value)
{
    char* const at = begin();
    *at = char(TokenKind::Real);
    std::memcpy(at + 1, &value, sizeof value);
    end(at + 1 + sizeof value);
}

void TokenOutput::putSymbol(std::string_view name)
{
    putText(TokenKind::Symbol, name);
}

// Long contents get a run of their own, at an even address.
void TokenOutput::putText(TokenKind kind, std::string_view contents)
{
    char* at = room(last, contents.size() + 1);
    *at = char(kind);
    at = WriteVarint(at + 1, kind == TokenKind::WideString ? contents.size() / 2 : contents.size());
    if (contents.size() >= OwnBlockSize) {
        const Place head = placeOf(at);
        const Place start = (head + 1) & ~Place(1);
        addEvent({head, Change::OwnBlock, false, start, start + contents.size()});
        at = this->at(start);
    }
    std::copy(contents.begin(), contents.end(), at);
    end(at + contents.size());
}

void TokenOutput::putCharacters(std::u16string_view characters)
{
    char16_t all = 0;
    for (const char16_t character : characters)
        all |= character;
    if (all >= 256) {
        putText(TokenKind::WideString,
                {reinterpret_cast<char const*>(characters.data()), 2 * characters.size()});
        return;
    }
    const std::string narrow(characters.begin(), characters.end());
    putText(TokenKind::ByteString, narrow);
}

std::string FunctionTokens(int argumentCount)
{
    char tokens[1 + LongestVarint];
    tokens[0] = char(TokenKind::Function);
    return {tokens, WriteVarint(tokens + 1, std::uint64_t(argumentCount))};
}

std::string FunctionTokens(TokenKind headKind, std::string_view head, int argumentCount)
{
    char length[1 + LongestVarint];
    length[0] = char(headKind);
    std::string tokens = FunctionTokens(argumentCount);
    tokens.append(length, WriteVarint(length + 1, head.size()));
    return tokens += head;
}

void TokenOutput::cut(Place place)
{
    last = at(place);
    while (!events.empty() && events.back().place >= place)
        events.pop_back();
}

void TokenOutput::putFunction(std::string_view head, int argumentCount)
{
    putTokens(FunctionTokens(TokenKind::Symbol, head, argumentCount));
}

void TokenOutput::putTokens(std::string_view tokens)
{
    char* const at = room(last, tokens.size());
    end(std::copy(tokens.begin(), tokens.end(), at));
}

// A few tokens move faster than they are remembered.
void TokenOutput::insert(Place before, std::string_view tokens)
{
    constexpr std::size_t fewBytes = 256;
    if (endPlace() - before <= fewBytes && (events.empty() || lastEvent < before)) {
        char* const end = room(last, tokens.size());
        std::copy_backward(at(before), end, end + tokens.size());
        std::copy(tokens.begin(), tokens.end(), at(before));
        last = end + tokens.size();
        return;
    }
    const Place from = heads.size();
    heads += tokens;
    addEvent({before, Change::Insert, true, from, heads.size()});
}

void TokenOutput::replaceCount(Place function, int count)
{
    const Place from = heads.size();
    heads += FunctionTokens(count);
    addEvent({function, Change::Replace, true, from, heads.size()});
}

void TokenOutput::moveLastTo(Place before, Place from)
{
    addEvent({before, Change::Insert, false, from, endPlace()});
    addEvent({from, Change::Skip, false, from, endPlace()});
}

void TokenOutput::copyTo(Place before, Place from, Place to)
{
    copies.emplace_back(before, sizeOf(from, to));
    addEvent({before, Change::Insert, false, from, to});
}

std::size_t TokenOutput::sizeOf(Place from, Place to) const
{
    std::size_t size = to - from;
    for (auto copy = copies.rbegin(); copy != copies.rend() && copy->first >= from; ++copy)
        if (copy->first < to)
            size += copy->second;
    return size;
}

void TokenOutput::addEvent(Event const& event)
{
    events.push_back(event);
    events.back().number = int(events.size());
    lastEvent = std::max({lastEvent, event.place, event.fromHeads ? 0 : event.to});
}

// Walks over the tokens, doing what the events say. Long stretches are shared with the link, short ones are
// gathered.
class TokenOutput::Delivery
{
public:
    Delivery(TokenOutput& output, SYLink* link) : output(output), link(link), memory(output.bytes)
    {
        // Of two insertions at one place the later one stands further out.
        std::ranges::sort(output.events, {}, [](Event const& event) {
            return std::tuple(event.place, event.change, -event.number);
        });
    }

    // What came to the beginning of a range after the event that inserts it stands outside of it.
    void deliverRange(Place from, Place to, int inserter)
    {
        auto event = std::ranges::lower_bound(output.events, from, {}, &Event::place);
        while (event != output.events.end() && event->place == from && event->number > inserter)
            ++event;
        while (event != output.events.end() && event->place < to) {
            put(from, event->place);
            from = event->place;
            switch (event->change) {
            case Change::Skip:
                from = event->to;
                while (event != output.events.end() && event->place < from)
                    ++event;
                continue;
            case Change::Insert:
                if (event->fromHeads)
                    gather(output.heads.data() + event->from, event->to - event->from);
                else
                    deliverRange(event->from, event->to, event->number);
                break;
            case Change::Replace:
                gather(output.heads.data() + event->from, event->to - event->from);
                from += 2;
                break;
            case Change::OwnBlock:
                flush();
                share(event->from, event->to);
                from = event->to;
                break;
            }
            ++event;
        }
        put(from, to);
    }

    void finish()
    {
        flush();
        SYEndTokenRuns(link);
    }

private:
    void put(Place from, Place to)
    {
        if (to - from < OwnBlockSize) {
            gather(memory.get() + from, to - from);
            return;
        }
        flush();
        share(from, to);
    }
    void share(Place from, Place to) { SYPutTokenRun(link, {memory, memory.get() + from}, to - from); }
    void gather(char const* tokens, std::size_t size) { gathered.append(tokens, size); }
    void flush()
    {
        if (gathered.empty())
            return;
        const auto owner = std::make_shared<std::string>(std::move(gathered));
        SYPutTokenRun(link, {owner, owner->data()}, owner->size());
        gathered.clear();
    }

    TokenOutput& output;
    SYLink* const link;
    std::shared_ptr<char> const memory;
    std::string gathered;
};

void TokenOutput::deliver(SYLink* link)
{
    const Place end = endPlace();
    Delivery delivery(*this, link);
    delivery.deliverRange(0, end, INT_MAX);
    delivery.finish();
}
