#pragma once

#include "Foundation/Files/Reach.h"

#include <future>

namespace test {

// As long as it lives no disk answers, as one of a network that has gone.
class SilentDisk
{
public:
    SilentDisk()
    {
        DiskOfTests() = [answer = disk.get_future().share()] { answer.wait(); };
    }
    ~SilentDisk()
    {
        disk.set_value();
        DiskOfTests() = {};
    }
    SilentDisk(SilentDisk const&) = delete;
    SilentDisk& operator=(SilentDisk const&) = delete;

private:
    std::promise<void> disk;
};

}
