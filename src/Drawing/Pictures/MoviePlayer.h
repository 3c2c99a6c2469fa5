// Plays a movie, in a cell or frame by frame.
#pragma once

#include "Foundation/CountedObject.h"

#include "Images/Bitmap.h"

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
    virtual CountedRef<Bitmap> readyFrame() = 0;
    virtual CountedRef<Bitmap> frame() = 0;
    // When the next frame begins; below 0 after the last.
    virtual double nextFrameTime() = 0;

    // Called with every frame shown while it plays, and at the end with null.
    std::function<void(CountedRef<Bitmap>)> onFrame;
};
