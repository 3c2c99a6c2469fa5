// A sound: samples between -1 and 1 for each channel. It never changes, so cells, the clipboard and the
// output share it, and the output's thread reads it while it plays.
#pragma once

#include "Foundation/CountedObject.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class ExprObject;

class Sound final : public CountedObject
{
public:
    using Channel = std::vector<float>;

    // Samples that are no numbers are silent, and there are none at a rate that is not positive and finite.
    // `stored` is what the sound was read from, to be written back.
    Sound(double rate, std::vector<Channel> channels, std::string stored = {});

    bool isEmpty() const { return length == 0; }

    double const rate; // samples a second
    std::vector<Channel> const channels;
    std::size_t const length; // of the longest channel
    std::string const stored;
};

// From a list of samples, or of one list for each channel; null for a rate that is not positive and finite.
CountedRef<Sound> SoundOfSamples(ExprObject const& samples, double rate);

// One after another, at the rate and with the channels of the first; null when there are none.
CountedRef<Sound> JoinSounds(std::span<CountedRef<Sound> const> sounds);

// The form in which notebooks keep sounds: the first channel, in 8 bits, unless it was read from such a form.
// What is damaged or compressed is a sound without samples, which is written back all the same.
std::string StoredSound(Sound const& sound);
CountedRef<Sound> SoundFromStored(std::string stored);

// The form that other programs exchange. Null for what is no such file.
std::string WaveOfSound(Sound const& sound);
CountedRef<Sound> SoundFromWave(std::string_view bytes);
