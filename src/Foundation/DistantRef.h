// Handles for floors that do not know the type of a live object.
#pragma once

#include "Foundation/LiveRef.h"

// Made where the type is known.
template <class T>
class DistantRef
{
public:
    constexpr DistantRef(std::nullptr_t = nullptr) {}
    DistantRef(T& object) : DistantRef(&object) {}
    DistantRef(T* object) : object(object), life(object) {}

    T* get() const { return life ? object : nullptr; }
    explicit operator bool() const { return bool(life); }
    // The object was there, and has ended.
    bool isGone() const { return object && !life; }

private:
    T* object = nullptr;
    LiveRef<LiveObject> life;
};
