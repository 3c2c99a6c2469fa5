// The library that drives a haptic arm. It belongs to the arm's maker and stands in the installation, or
// nowhere.
#pragma once

#include <memory>
#include <string>

struct HapticError
{
    unsigned code = 0; // 0 is none
    int detail = 0;
    unsigned device = 0;
};

// Runs on the arm's own thread, again and again while it answers 1.
using HapticCallback = int (*)(void* data);

struct HapticKit
{
    unsigned (*initDevice)(char const* name);
    void (*disableDevice)(unsigned device);
    HapticError (*getError)();
    void (*enable)(unsigned feature);
    void (*beginFrame)(unsigned device);
    void (*endFrame)(unsigned device);
    void (*getBooleans)(unsigned parameter, unsigned char* values);
    void (*getIntegers)(unsigned parameter, int* values);
    void (*getDoubles)(unsigned parameter, double* values);
    void (*setDoubles)(unsigned parameter, double const* values);
    char const* (*getString)(unsigned parameter);
    unsigned (*scheduleAsynchronous)(HapticCallback callback, void* data, unsigned short priority);
    void (*scheduleSynchronous)(HapticCallback callback, void* data, unsigned short priority);
    void (*unschedule)(unsigned callback);
    void (*startScheduler)();
    void (*stopScheduler)();
};

// Null unless the library is there with every function: an older one would leave the forces to chance.
std::unique_ptr<HapticKit> LoadHapticKit(std::string const& path);
