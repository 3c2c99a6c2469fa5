// Plays a movie, in a cell or frame by frame.
#pragma once

#include "Foundation/FEObject.h"

#include "Images/NBitmap.h"

#include <functional>

class MoviePlayer
{
public:
    virtual ~MoviePlayer() = default;

    virtual void start() = 0;
    virtual void stop() = 0;
    // 1 is as it was recorded, below 0 backwards.
    virtual void setRate(double rate) = 0;
    virtual double duration() const = 0; // seconds
    virtual double time() const = 0;
    virtual void seek(double seconds) = 0;

    // The picture at the present time; null when there is none yet, or after waiting for it in a loop.
    virtual FERef<NBitmap> readyFrame() = 0;
    virtual FERef<NBitmap> frame() = 0;
    // When the next frame begins; below 0 after the last.
    virtual double nextFrameTime() = 0;

    // Called with every frame shown while it plays, and at the end with null.
    std::function<void(FERef<NBitmap>)> onFrame;
};
