// What is written to standard error as long as this lives. The test framework's own capture waits for all
// open streams, also for those that another thread is reading.
#pragma once

#include <cstdio>
#include <string>
#include <unistd.h>

namespace test {

class ErrorOutput
{
public:
    ErrorOutput() { dup2(fileno(file), STDERR_FILENO); }
    ~ErrorOutput()
    {
        dup2(before, STDERR_FILENO);
        close(before);
        std::fclose(file);
    }
    ErrorOutput(ErrorOutput const&) = delete;
    ErrorOutput& operator=(ErrorOutput const&) = delete;

    std::string text() const
    {
        std::string found(std::size_t(lseek(fileno(file), 0, SEEK_END)), '\0');
        const ssize_t read = pread(fileno(file), found.data(), found.size(), 0);
        return found.substr(0, std::size_t(read));
    }

private:
    int const before = dup(STDERR_FILENO);
    std::FILE* const file = std::tmpfile();
};

}
