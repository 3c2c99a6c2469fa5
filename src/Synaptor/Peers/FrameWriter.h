// Sends the expressions of a store in frames, and messages ahead of them.
#pragma once

#include "Synaptor/Peers/Frames.h"
#include "Synaptor/Tokens/StoreOutlet.h"

#include <string>
#include <vector>

class FrameWriter
{
public:
    explicit FrameWriter(TokenStore const& tokens) : store(tokens), outlet(tokens) {}

    void addMessage(int code);
    void addClose();
    void expressionDropped();

    // Sends all complete expressions, as far as the socket takes them; with `unfinishedToo` also what stands
    // of one still being put. False when the peer takes nothing any more.
    bool send(int socket, bool unfinishedToo = false);
    // Whether a frame was cut short because the socket was full.
    bool isBlocked() const { return !pieces.empty(); }
    bool hasPending() { return isBlocked() || !urgent.empty() || !outlet.next().empty(); }
    // Bytes put and not yet given to the system.
    std::uint64_t pendingSize() const;

private:
    struct Piece
    {
        const char* begin;
        std::size_t size;
        BlockRef keeper;
    };

    bool beginFrame(bool unfinishedToo);
    void beginDataFrame(bool unfinishedToo);
    void passSent(std::size_t size);

    TokenStore const& store;
    StoreOutlet outlet;
    std::vector<Piece> pieces; // of the frames on their way
    std::string frameBytes;    // what of them is not in the store
    std::string urgent;        // whole frames that go before the next data
};
