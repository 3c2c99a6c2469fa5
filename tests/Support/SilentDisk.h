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
        SetDiskQuestion([answer = disk.get_future().share()](std::string const&) { answer.wait(); });
    }
    ~SilentDisk()
    {
        disk.set_value();
        SetDiskQuestion({});
    }
    SilentDisk(SilentDisk const&) = delete;
    SilentDisk& operator=(SilentDisk const&) = delete;

private:
    std::promise<void> disk;
};

}
