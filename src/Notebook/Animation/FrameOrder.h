// In which order the frames of an animation come: by the direction that the user has chosen, or by what the
// cells remember of it.
#pragma once

#include <cstddef>
#include <vector>

enum class AnimationMode
{
    AsRemembered = -1,
    Forward = 0, // without being remembered
    Backward = 1,
    BackAndForth = 2,
    ForwardOnly = 3
};

// At such a frame the animation jumps, so many times, before it is passed once.
struct FrameCycle
{
    static constexpr int Endless = -1;

    int repetitions = 0; // 0 for a frame without a jump
    int offset = 0;      // to another frame
    friend bool operator==(FrameCycle const&, FrameCycle const&) = default;
};

class FrameOrder
{
public:
    FrameOrder(std::vector<FrameCycle> cycles, AnimationMode mode);

    int current() const { return frame; }
    AnimationMode getMode() const { return mode; }
    bool isForward() const { return goesForward; }
    int count() const { return int(frames.size()); }
    int next();
    void setMode(AnimationMode mode, bool isForward);
    void setCycles(std::vector<FrameCycle> cycles);
    // From either end it goes on towards the other.
    void show(int number);

private:
    struct Frame
    {
        FrameCycle cycle;
        int jumpsLeft = 0;
        bool isPassed = false;
    };

    std::vector<Frame> frames;
    AnimationMode mode;
    int frame = 0;
    bool goesForward = true;
};

// What the frames remember, so that the animation plays in that mode again.
std::vector<FrameCycle> CyclesForMode(int frameCount, AnimationMode mode);
// Forward, when they remember none.
AnimationMode ModeOfCycles(std::vector<FrameCycle> const& cycles);
