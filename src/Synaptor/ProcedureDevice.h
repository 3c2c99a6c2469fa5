// A link whose bytes go through a device procedure of the program, in one direction.
#pragma once

#include "Synaptor/LinkDevice.h"
#include "Synaptor/Tokens/StoreOutlet.h"
#include "Synaptor/Tokens/TokenArrival.h"

#include <string_view>

class SYLink;

class ProcedureDevice : public LinkDevice
{
public:
    ProcedureDevice(SYLink& ownLink, void* deviceData, SYDeviceProcedure deviceProcedure);

    // Writes the text that begins the data, or checks it.
    bool establish(std::string_view text);

    bool fetch() override;
    bool isReady() override { return fetch(); }
    bool fetchArrived() override { return fetch(); }
    bool flush() override;
    void close() override;
    int error() const override;
    bool mayGrow(std::uint64_t size) override;
    void expressionDropped() override { outlet.resumeAfterDrop(); }

private:
    enum Message : unsigned long
    {
        Begin = 0,
        Write = 1,
        Read = 3,
        End = 21
    };
    enum class Direction
    {
        None,
        Writing,
        Reading
    };

    bool call(Message message, char*& bytes, unsigned& size);
    bool fail(int code);
    bool write(std::string_view bytes);
    bool writeBuffer();
    bool writeComplete();
    bool readMore();

    SYLink& link;
    void* data;
    SYDeviceProcedure procedure;
    TokenStore arrived;
    TokenArrival arrival;
    StoreOutlet outlet;
    // The caller's buffer: writing, it is filled from the start; reading, the rest of it is still to be
    // taken.
    char* buffer = nullptr;
    unsigned bufferSize = 0, filled = 0;
    Direction direction = Direction::None;
    int failure = 0;
};
