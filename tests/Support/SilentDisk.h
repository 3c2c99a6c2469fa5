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
        DiskQuestion() = [answer = disk.get_future().share()](std::string const&) { answer.wait(); };
    }
    ~SilentDisk()
    {
        disk.set_value();
        DiskQuestion() = usual;
    }
    SilentDisk(SilentDisk const&) = delete;
    SilentDisk& operator=(SilentDisk const&) = delete;

private:
    std::promise<void> disk;
    std::function<void(std::string const& path)> const usual = DiskQuestion();
};

}
