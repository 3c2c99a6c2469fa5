// The machine's own sound card and voice.
#pragma once

#include <memory>

class SoundDevice;
class Speaker;

std::unique_ptr<SoundDevice> MakeToolkitSoundDevice();
std::unique_ptr<Speaker> MakeToolkitSpeaker();
