#include "Notebook/Animation/FrameOrder.h"

#include <algorithm>

FrameOrder::FrameOrder(std::vector<FrameCycle> cycles, AnimationMode mode) : mode(mode)
{
    setCycles(std::move(cycles));
    goesForward = mode != AnimationMode::Backward;
    frame = goesForward ? 0 : count() - 1;
}

void FrameOrder::setCycles(std::vector<FrameCycle> cycles)
{
    frames.clear();
    for (FrameCycle const& cycle : cycles)
        frames.push_back({cycle});
}

void FrameOrder::setMode(AnimationMode newMode, bool isForward)
{
    mode = newMode;
    goesForward = isForward;
}

void FrameOrder::show(int number)
{
    frame = std::clamp(number, 0, count() - 1);
    if (frame == 0 || frame == count() - 1)
        goesForward = frame == 0;
}

int FrameOrder::next()
{
    Frame& shown = frames[std::size_t(frame)];
    if (mode == AnimationMode::AsRemembered && shown.cycle.repetitions != 0) {
        if (shown.jumpsLeft == 0) {
            shown.jumpsLeft = shown.cycle.repetitions;
            shown.isPassed = false;
        } else if (shown.jumpsLeft != FrameCycle::Endless) {
            --shown.jumpsLeft;
        }
        const bool jumps = goesForward ? shown.cycle.offset < 0 : shown.cycle.offset > 0;
        if (!jumps)
            shown.isPassed = true;
        if (jumps && (shown.jumpsLeft != 0 || shown.isPassed)) {
            goesForward = shown.cycle.offset > 0;
            const int target = frame + shown.cycle.offset;
            return frame = target >= 0 && target < count() ? target : 0;
        }
    }
    const int end = goesForward ? count() - 1 : 0;
    if (frame != end)
        return frame += goesForward ? 1 : -1;
    const bool turns = mode == AnimationMode::BackAndForth ||
                       mode == (goesForward ? AnimationMode::Backward : AnimationMode::ForwardOnly);
    if (!turns)
        return frame = goesForward ? 0 : count() - 1;
    goesForward = !goesForward;
    return frame = std::clamp(frame + (goesForward ? 1 : -1), 0, count() - 1);
}

std::vector<FrameCycle> CyclesForMode(int frameCount, AnimationMode mode)
{
    std::vector<FrameCycle> cycles;
    cycles.resize(std::size_t(frameCount));
    const int way = frameCount - 1, step = way > 0 ? 1 : 0;
    cycles.front() = {FrameCycle::Endless, mode == AnimationMode::Backward ? way : step};
    cycles.back() = {FrameCycle::Endless, mode == AnimationMode::ForwardOnly ? -way : -step};
    return cycles;
}

AnimationMode ModeOfCycles(std::vector<FrameCycle> const& cycles)
{
    using enum AnimationMode;
    for (const AnimationMode mode : {Backward, BackAndForth, ForwardOnly}) {
        const std::vector<FrameCycle> wanted = CyclesForMode(int(cycles.size()), mode);
        if (cycles.size() > 1 && cycles.front().repetitions != 0 &&
            cycles.front().repetitions == cycles.back().repetitions &&
            cycles.front().offset == wanted.front().offset && cycles.back().offset == wanted.back().offset)
            return mode;
    }
    return Forward;
}
