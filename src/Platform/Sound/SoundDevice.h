// What plays samples: the machine's sound card, or a test.
#pragma once

#include <cstddef>
#include <span>

// Asked on the device's own thread.
class SoundSource
{
public:
    virtual ~SoundSource() = default;

    // Left and right in turns. Answers how many pairs there were; fewer than fit when no sound is left.
    virtual std::size_t read(std::span<float> samples) = 0;
    // Nothing will be heard.
    virtual void deviceFailed() = 0;
};

class SoundDevice
{
public:
    static constexpr double Rate = 48000;

    virtual ~SoundDevice() = default;

    // Plays until the source has no more and the last sample was heard.
    virtual void start(SoundSource& source) = 0;
    // Drops what was read and is not heard yet.
    virtual void stop() = 0;
    virtual bool isRunning() const = 0;
};
