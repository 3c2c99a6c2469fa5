#include "Platform/Printing/PrintSystem.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <dlfcn.h>
#include <string_view>

// It stays loaded, since each thread that has called it cleans up in it.
PrintSystem::PrintSystem() : library(dlopen("libcups.so.2", RTLD_LAZY | RTLD_NODELETE))
{}

template <class Function>
Function PrintSystem::function(char const* name) const
{
    return library ? reinterpret_cast<Function>(dlsym(library, name)) : nullptr;
}

int PrintSystem::countPrinters() const
{
    struct Printer;
    auto const find = function<int (*)(Printer**)>("cupsGetDests");
    auto const release = function<void (*)(int, Printer*)>("cupsFreeDests");
    if (!find || !release)
        return 0;
    Printer* all = nullptr;
    const int count = find(&all);
    release(count, all);
    return count;
}

void PrintSystem::askFor(QByteArray const& queue) const
{
    struct Connection; // null for that of the thread
    struct Printer;
    auto const find =
        function<Printer* (*)(Connection*, char const* queue, char const* options)>("cupsGetNamedDest");
    auto const release = function<void (*)(int, Printer*)>("cupsFreeDests");
    if (Printer* const found = find && release ? find(nullptr, queue, nullptr) : nullptr)
        release(1, found);
}

std::string PrintSystem::print(QByteArray const& queue, QByteArray const& title, std::string const& document,
                               std::vector<Option> const& options, std::stop_token const& givenUp) const
{
    struct Connection; // null for that of the thread
    auto const createJob = function<int (*)(Connection*, char const* queue, char const* title, int count,
                                            Option const* options)>("cupsCreateJob");
    auto const start = function<int (*)(Connection*, char const* queue, int job, char const* name,
                                        char const* format, int isLast)>("cupsStartDocument");
    auto const write = function<int (*)(Connection*, char const* data, std::size_t)>("cupsWriteRequestData");
    auto const finish = function<int (*)(Connection*, char const* queue)>("cupsFinishDocument");
    auto const cancel = function<int (*)(char const* queue, int job)>("cupsCancelJob");
    auto const lastError = function<char const* (*)()>("cupsLastErrorString");
    if (!createJob || !start || !write || !finish || !cancel || !lastError)
        return std::strerror(ENOSYS);
    const auto failure = [&]() -> std::string {
        char const* const reason = lastError();
        return reason && *reason ? reason : std::strerror(EIO);
    };

    const int job = createJob(nullptr, queue, title, int(options.size()), options.data());
    if (job <= 0)
        return failure();
    constexpr int goesOn = 100; // as the web has it
    constexpr std::size_t most = 1 << 16;
    int state = givenUp.stop_requested() ? 0 : start(nullptr, queue, job, title, "application/pdf", true);
    for (std::string_view rest = document; state == goesOn && !rest.empty();) {
        const std::string_view piece = rest.substr(0, most);
        state = givenUp.stop_requested() ? 0 : write(nullptr, piece.data(), piece.size());
        rest.remove_prefix(piece.size());
    }
    const bool isSent = state == goesOn && finish(nullptr, queue) == 0;
    if (isSent && !givenUp.stop_requested())
        return {};
    const std::string reason = failure();
    cancel(queue, job);
    return reason;
}
