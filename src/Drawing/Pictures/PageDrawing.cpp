#include "Drawing/Pictures/PageDrawing.h"

#include "Drawing/PostScript/OwnFilesOnly.h"
#include "Foundation/Everlasting.h"

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <poll.h>
#include <QBuffer>
#include <QPdfDocument>
#include <spawn.h>
#include <string>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr int BytesPerPixel = 4;

struct Request
{
    int page = 0, width = 0, height = 0;

    std::size_t pixelBytes() const { return std::size_t(width) * std::size_t(height) * BytesPerPixel; }
};

// The request and its file in one message.
struct RequestMessage
{
    explicit RequestMessage(Request& request) : part{&request, sizeof request}
    {
        head.msg_iov = &part;
        head.msg_iovlen = 1;
        head.msg_control = control;
        head.msg_controllen = sizeof control;
    }

    iovec part;
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(int))] = {};
    msghdr head{};
};

bool sendRequest(int socket, Request request, int file)
{
    RequestMessage message(request);
    cmsghdr* const attached = CMSG_FIRSTHDR(&message.head);
    attached->cmsg_level = SOL_SOCKET;
    attached->cmsg_type = SCM_RIGHTS;
    attached->cmsg_len = CMSG_LEN(sizeof file);
    std::memcpy(CMSG_DATA(attached), &file, sizeof file);
    return sendmsg(socket, &message.head, MSG_NOSIGNAL) == sizeof request;
}

// Below 0 at the end.
int receiveRequest(int socket, Request& request)
{
    RequestMessage message(request);
    int file = -1;
    if (recvmsg(socket, &message.head, 0) == sizeof request)
        if (cmsghdr const* const attached = CMSG_FIRSTHDR(&message.head))
            std::memcpy(&file, CMSG_DATA(attached), sizeof file);
    return file;
}

bool drawPage(int file, Request const& request)
{
    struct stat state = {};
    fstat(file, &state);
    const auto byteCount = std::size_t(state.st_size);
    void* const bytes = mmap(nullptr, byteCount, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    if (bytes == MAP_FAILED)
        return false;
    auto* const pixels = static_cast<uchar*>(bytes);
    QByteArray text = QByteArray::fromRawData(reinterpret_cast<char const*>(pixels) + request.pixelBytes(),
                                              qsizetype(byteCount - request.pixelBytes()));
    QBuffer buffer(&text);
    buffer.open(QIODevice::ReadOnly);
    QPdfDocument document(nullptr);
    document.load(&buffer);
    const QImage image = document.render(request.page, {request.width, request.height})
                             .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const bool isGood = !image.isNull() && std::size_t(image.sizeInBytes()) == request.pixelBytes();
    if (isGood)
        std::memcpy(pixels, image.constBits(), request.pixelBytes());
    munmap(bytes, byteCount);
    return isGood;
}

constexpr int ServerSocket = STDERR_FILENO + 1;
constexpr char ServerVariable[] = "QUORVELLINE_DRAWS_PAGES=1";

[[noreturn]] void serve()
{
    constexpr int longestRest = 10'000; // milliseconds
    constexpr unsigned longestRun = 60; // seconds
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    close_range(ServerSocket + 1, ~0U, 0);
    KeepToOwnFiles(""); // it has none
    for (pollfd entry{ServerSocket, POLLIN, 0}; poll(&entry, 1, longestRest) > 0;) {
        Request request;
        const int file = receiveRequest(ServerSocket, request);
        if (file < 0)
            break;
        alarm(longestRun);
        const char isDrawn = drawPage(file, request);
        alarm(0);
        send(ServerSocket, &isDrawn, 1, MSG_NOSIGNAL);
    }
    _exit(EXIT_SUCCESS);
}

// The server is this program itself, which then never gets to its main function.
[[maybe_unused]] const bool isServer = [] {
    const std::string_view variable = ServerVariable;
    char const* const value = getenv(std::string(variable.substr(0, variable.find('='))).c_str());
    if (value)
        serve();
    return false;
}();

// Its process; below 0 when it could not be started.
pid_t startServer(int socket)
{
    std::vector<char*> environment;
    for (char** variable = environ; *variable; ++variable)
        environment.push_back(*variable);
    environment.push_back(const_cast<char*>(ServerVariable));
    environment.push_back(nullptr);
    char name[] = "quorvelline-pages";
    char* const arguments[] = {name, nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, socket, ServerSocket);
    pid_t process = -1;
    const int error =
        posix_spawn(&process, "/proc/self/exe", &actions, nullptr, arguments, environment.data());
    posix_spawn_file_actions_destroy(&actions);
    return error ? -1 : process;
}

}

// Draws one page after another, and ends when it has had nothing to do for a while.
class PageServer
{
public:
    PageServer()
    {
        int ends[2] = {-1, -1};
        if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
            return;
        process = startServer(ends[1]);
        close(ends[1]);
        socket = ends[0];
    }
    ~PageServer()
    {
        if (socket >= 0)
            close(socket);
        if (process <= 0)
            return;
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    PageServer(PageServer const&) = delete;
    PageServer& operator=(PageServer const&) = delete;

    static std::vector<std::unique_ptr<PageServer>>& resting()
    {
        static Everlasting<std::vector<std::unique_ptr<PageServer>>> only;
        return *only;
    }
    static inline int working = 0;

    int socket = -1;
    bool hasRested = false;

private:
    pid_t process = -1;
};

PageDrawing::PageDrawing(std::string_view document, int page, QSize const& size)
    : page(page), size(size), pixelBytes(Request{page, size.width(), size.height()}.pixelBytes()),
      byteCount(pixelBytes + document.size()), file(memfd_create("page", MFD_CLOEXEC))
{
    if (file < 0 || ftruncate(file, off_t(byteCount)) != 0)
        return;
    void* const shared = mmap(nullptr, byteCount, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (shared == MAP_FAILED)
        return;
    bytes = static_cast<uchar*>(shared);
    std::ranges::copy(document, bytes + pixelBytes);
    start();
}

PageDrawing::~PageDrawing()
{
    PageServer::working -= bool(server);
    if (bytes)
        munmap(bytes, byteCount);
    if (file >= 0)
        close(file);
}

bool PageDrawing::areMany()
{
    constexpr int many = 4;
    return PageServer::working >= many;
}

void PageDrawing::start()
{
    std::vector<std::unique_ptr<PageServer>>& resting = PageServer::resting();
    PageServer::working += !server;
    server = nullptr;
    while (!server) {
        const bool isNew = resting.empty();
        server = isNew ? std::make_unique<PageServer>() : std::move(resting.back());
        if (!isNew)
            resting.pop_back();
        if (!sendRequest(server->socket, {page, size.width(), size.height()}, file) && !isNew)
            server = nullptr;
    }
}

bool PageDrawing::isOver(double patience)
{
    constexpr double milliseconds = 1000;
    if (!server)
        return true;
    pollfd entry{server->socket, POLLIN, 0};
    if (server->socket >= 0 && poll(&entry, 1, int(std::lround(patience * milliseconds))) == 0)
        return false;
    char answer = 0;
    const bool isAnswered = recv(server->socket, &answer, 1, 0) == 1;
    // It may have ended just before it was asked.
    if (!isAnswered && server->hasRested) {
        start();
        return false;
    }
    isDrawn = answer;
    server->hasRested = true;
    if (isAnswered)
        PageServer::resting().push_back(std::move(server));
    server = nullptr;
    --PageServer::working;
    return true;
}

QImage PageDrawing::image() const
{
    return isDrawn ? QImage(bytes, size.width(), size.height(), QImage::Format_ARGB32_Premultiplied).copy()
                   : QImage();
}
