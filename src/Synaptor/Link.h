// A link: a writing end and a reading end over token stores, what it has lent out, and its errors.
#pragma once

#include "Synaptor/LentTexts.h"
#include "Synaptor/LinkDevice.h"
#include "Synaptor/Synaptor.h"
#include "Synaptor/Tokens/TokenReader.h"
#include "Synaptor/Tokens/TokenStore.h"
#include "Synaptor/Tokens/TokenWriter.h"

#include <list>
#include <memory>
#include <string>
#include <vector>

class SYMark
{
public:
    ReadPosition position;
};

class SYLink
{
public:
    explicit SYLink(SYEnvironment& owner) : environment(owner), writer(store), reader(store.lastBlock()) {}

    void setDevice(std::unique_ptr<LinkDevice> carrier)
    {
        device = std::move(carrier);
        writer.carrier = device.get();
    }

    // The next token, once there is one; null with the error set when there is none.
    SYToken const* look()
    {
        if (!mayRead())
            return refuseRead();
        SYToken const* const token = reader.look();
        return token ? token : waitForToken();
    }
    bool read(SYToken& token) { return (mayRead() && reader.read(token)) || (look() && reader.read(token)); }
    bool mayRead() const { return !readError && !writer.isInsideToken(); }
    // Looks for a mere test: no error is left behind.
    SYToken const* lookQuietly();
    bool failRead(int code);
    int error() const;
    bool clearError();
    bool setError(int code);

    bool skipPacket();

    SYMark* createMark();
    // Lends an array with its dimensions; `owner` keeps the data.
    void lendArray(std::shared_ptr<void> owner, std::vector<int> dimensions, int** lentDimensions);

    // Marks and lent things come back, perhaps after the link was closed: it stays until the last one has.
    void takeBackMark(SYMark* mark);
    void takeBackText(const void* text);
    void takeBackArray(int* dimensions);
    bool hasHandlesOut() const { return handlesOut > 0; }
    // Frees all that belongs to the link.
    void close();

    SYEnvironment& environment;
    TokenStore store;
    TokenWriter writer;
    TokenReader reader;
    LentTexts texts;
    std::unique_ptr<LinkDevice> device;
    SYMessageHandler messageHandler = nullptr;
    SYYieldFunction yieldFunction = nullptr;
    int program = 0;    // the process that was launched for it
    std::string ownKey; // that its listener takes besides the user's

private:
    struct LentArray
    {
        std::shared_ptr<void> owner;
        std::vector<int> dimensions;
    };

    SYToken const* refuseRead();
    SYToken const* waitForToken();
    bool isGoneWithLink();
    void makeMarks();

    int readError = SYErrorNone;
    std::uint64_t packetStart = 0;       // where reading stood after the last SYNewPacket
    std::uint64_t unreadablePacket = ~0; // a packet whose very first get failed
    // The first ones are in use.
    std::vector<SYMark*> marks;
    std::vector<std::unique_ptr<SYMark[]>> markBlocks;
    std::size_t usedMarks = 0;
    std::list<LentArray> arrays;
    bool closed = false;
    int handlesOut = 0; // once it is closed
};
