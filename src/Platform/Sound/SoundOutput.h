// All sounds that play or wait to be played.
#pragma once

#include "Platform/Sound/Sound.h"
#include "Platform/Sound/SoundDevice.h"

#include <atomic>
#include <memory>
#include <mutex>

enum class SoundMode
{
    Wait,       // until those before it have ended
    Overlay,    // over the others
    Preemptive, // in their place
    Interrupt   // the same
};

class SoundOutput final : private SoundSource
{
public:
    explicit SoundOutput(std::unique_ptr<SoundDevice> device);
    ~SoundOutput() override;
    static SoundOutput& shared();

    void play(CountedRef<Sound> sound, SoundMode mode);
    // Those that take the place of what played before do not take each other's.
    void play(std::vector<CountedRef<Sound>> const& sounds, SoundMode mode);
    // Silences that sound alone.
    void remove(Sound const& sound);
    void stop();
    // Whether something is still to be heard.
    bool isPlaying() const;

private:
    enum class State
    {
        Waiting,
        Playing,
        Ended
    };
    struct Voice
    {
        CountedRef<Sound> sound;
        double position = 0; // in samples
        State state = State::Waiting;
    };

    std::size_t read(std::span<float> samples) override;
    void deviceFailed() override;
    bool startNext();
    static std::size_t mix(Voice& voice, std::span<float> samples);
    // Sounds belong to the main thread, which lets go of those that have ended.
    void releaseEnded();
    void askForRelease();

    std::unique_ptr<SoundDevice> const device;
    std::mutex mutable mutex;  // for the voices
    std::vector<Voice> voices; // the oldest first
    std::atomic<bool> isReleaseAsked = false;
    // Calls that still wait for the main loop find out by this that the output has gone.
    std::shared_ptr<SoundOutput*> const self = std::make_shared<SoundOutput*>(this);
};

// The sound of SampledSoundList[samples, rate]; null for anything else.
CountedRef<Sound> SoundOfExpression(ExprObject const& expression);

// Connects EmitSound.
void InitSound();
// For the end of the program. False when a device does not answer: what waits for it would hold up the end.
bool EndSound();
