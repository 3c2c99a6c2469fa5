#pragma once

#include <csignal>
#include <sys/resource.h>

namespace test {

// As long as it lives no file becomes longer than so many bytes, as on a full disk.
class FullDisk
{
public:
    explicit FullDisk(rlim_t bytes) : handlerBefore(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit limit = {bytes, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handlerBefore);
    }
    FullDisk(FullDisk const&) = delete;
    FullDisk& operator=(FullDisk const&) = delete;

private:
    void (*const handlerBefore)(int);
    rlimit before;
};

}
