#include "Drawing/Pictures/PDFRequest.h"

#include "Drawing/PostScript/OwnFilesOnly.h"
#include "Foundation/Everlasting.h"

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>
#include <poll.h>
#include <QBuffer>
#include <QPdfDocument>
#include <QPdfSelection>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

// What the answer to a question takes, beside the answer itself.
std::size_t roomFor(PDFQuestion const& question)
{
    constexpr std::size_t longestText = std::size_t(1) << 20, bytesPerPixel = 4;
    if (question.subject == PDFQuestion::Picture)
        return std::size_t(question.width) * std::size_t(question.height) * bytesPerPixel;
    return question.subject == PDFQuestion::Text ? longestText : 0;
}

// The question and its file in one message.
struct QuestionMessage
{
    explicit QuestionMessage(PDFQuestion& question) : part{&question, sizeof question}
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

bool sendQuestion(int socket, PDFQuestion question, int file)
{
    QuestionMessage message(question);
    cmsghdr* const attached = CMSG_FIRSTHDR(&message.head);
    attached->cmsg_level = SOL_SOCKET;
    attached->cmsg_type = SCM_RIGHTS;
    attached->cmsg_len = CMSG_LEN(sizeof file);
    std::memcpy(CMSG_DATA(attached), &file, sizeof file);
    return sendmsg(socket, &message.head, MSG_NOSIGNAL) == sizeof question;
}

// Below 0 at the end.
int receiveQuestion(int socket, PDFQuestion& question)
{
    QuestionMessage message(question);
    int file = -1;
    if (recvmsg(socket, &message.head, 0) == sizeof question)
        if (cmsghdr const* const attached = CMSG_FIRSTHDR(&message.head))
            std::memcpy(&file, CMSG_DATA(attached), sizeof file);
    return file;
}

// False when the page can't be drawn.
bool drawPage(QPdfDocument& document, PDFQuestion const& question, uchar* pixels)
{
    QPdfDocumentRenderOptions options;
    options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
    const QImage image = document.render(question.page, {question.width, question.height}, options)
                             .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    if (image.isNull() || std::size_t(image.sizeInBytes()) != roomFor(question))
        return false;
    std::memcpy(pixels, image.constBits(), roomFor(question));
    return true;
}

PDFAnswer answerTo(PDFQuestion const& question, uchar* room, std::string_view bytes)
{
    QByteArray text = QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
    QBuffer buffer(&text);
    buffer.open(QIODevice::ReadOnly);
    QPdfDocument document(nullptr);
    document.load(&buffer);
    PDFAnswer answer;
    if (document.status() != QPdfDocument::Status::Ready || document.pageCount() <= 0)
        return answer;
    const int page = std::clamp(question.page, 0, document.pageCount() - 1);
    const QSizeF size = document.pagePointSize(page);
    answer = {document.pageCount(), size.width(), size.height()};
    if (question.subject == PDFQuestion::Text) {
        const QString characters = document.getAllText(page).text();
        answer.characterCount = std::min(std::size_t(characters.size()), roomFor(question) / sizeof(QChar));
        std::memcpy(room, characters.constData(), answer.characterCount * sizeof(QChar));
    } else if (question.subject == PDFQuestion::Picture && !drawPage(document, question, room)) {
        answer.pageCount = 0;
    }
    return answer;
}

PDFAnswer answerFrom(int file, PDFQuestion const& question)
{
    struct stat state = {};
    fstat(file, &state);
    const auto byteCount = std::size_t(state.st_size);
    void* const shared = mmap(nullptr, byteCount, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    if (shared == MAP_FAILED)
        return {};
    auto* const bytes = static_cast<uchar*>(shared);
    const std::size_t room = roomFor(question);
    const PDFAnswer answer =
        answerTo(question, bytes, {reinterpret_cast<char const*>(bytes) + room, byteCount - room});
    munmap(bytes, byteCount);
    return answer;
}

constexpr int ServerSocket = STDERR_FILENO + 1;
constexpr char ServerVariable[] = "QUORVELLINE_READS_PDF=1";

// The process ends when it has worked for so long.
void limitWork(long seconds)
{
    itimerval limit{};
    limit.it_value.tv_sec = seconds;
    setitimer(ITIMER_PROF, &limit, nullptr);
}

// To so much more than it takes for itself.
void limitMemory()
{
    constexpr rlim_t most = rlim_t(3) << 30;
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const rlim_t whole = pages * rlim_t(sysconf(_SC_PAGESIZE)) + most;
    const rlimit both{whole, whole};
    setrlimit(RLIMIT_AS, &both);
}

[[noreturn]] void serve()
{
    constexpr int longestRest = 10'000; // milliseconds
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    close_range(ServerSocket + 1, ~0U, 0);
    limitMemory();
    KeepToOwnFiles(""); // it has none
    for (pollfd entry{ServerSocket, POLLIN, 0}; poll(&entry, 1, longestRest) > 0;) {
        PDFQuestion question;
        const int file = receiveQuestion(ServerSocket, question);
        if (file < 0)
            break;
        limitWork(question.mostWork);
        const PDFAnswer answer = answerFrom(file, question);
        limitWork(0);
        send(ServerSocket, &answer, sizeof answer, MSG_NOSIGNAL);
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

// Answers one question after another, and ends when it has had nothing to do for a while.
class PDFServer
{
public:
    PDFServer()
    {
        int ends[2] = {-1, -1};
        if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
            return;
        process = startServer(ends[1]);
        close(ends[1]);
        socket = ends[0];
    }
    ~PDFServer()
    {
        if (socket >= 0)
            close(socket);
        if (process <= 0)
            return;
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    PDFServer(PDFServer const&) = delete;
    PDFServer& operator=(PDFServer const&) = delete;

    static std::vector<std::unique_ptr<PDFServer>>& resting()
    {
        static Everlasting<std::vector<std::unique_ptr<PDFServer>>> only;
        return *only;
    }
    static inline int working = 0;

    // Waits for the end of its process, which has closed the socket.
    bool hasWorkedTooLong()
    {
        int status = 0;
        return process > 0 && waitpid(std::exchange(process, -1), &status, 0) > 0 && WIFSIGNALED(status) &&
               WTERMSIG(status) == SIGPROF;
    }

    int socket = -1;
    bool hasRested = false;

private:
    pid_t process = -1;
};

PDFRequest::PDFRequest(std::string_view document, PDFQuestion const& question)
    : question(question), byteCount(roomFor(question) + document.size()),
      file(memfd_create("document", MFD_CLOEXEC))
{
    if (file < 0 || document.empty() || ftruncate(file, off_t(byteCount)) != 0)
        return;
    void* const shared = mmap(nullptr, byteCount, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (shared == MAP_FAILED)
        return;
    bytes = static_cast<uchar*>(shared);
    std::ranges::copy(document, bytes + roomFor(question));
    start(false);
}

PDFRequest::~PDFRequest()
{
    PDFServer::working -= bool(server);
    if (bytes)
        munmap(bytes, byteCount);
    if (file >= 0)
        close(file);
}

bool PDFRequest::areMany()
{
    constexpr int many = 4;
    return PDFServer::working >= many;
}

void PDFRequest::start(bool isSecondTry)
{
    std::vector<std::unique_ptr<PDFServer>>& resting = PDFServer::resting();
    PDFServer::working += !server;
    server = nullptr;
    while (!server) {
        const bool isNew = isSecondTry || resting.empty();
        server = isNew ? std::make_unique<PDFServer>() : std::move(resting.back());
        if (!isNew)
            resting.pop_back();
        if (!sendQuestion(server->socket, question, file) && !isNew)
            server = nullptr;
    }
}

bool PDFRequest::isOver(double patience)
{
    constexpr double milliseconds = 1000;
    if (!server)
        return true;
    pollfd entry{server->socket, POLLIN, 0};
    const int wait = std::isinf(patience) ? -1 : int(std::lround(patience * milliseconds));
    if (server->socket >= 0 && poll(&entry, 1, wait) == 0)
        return false;
    PDFAnswer received;
    const bool isAnswered = recv(server->socket, &received, sizeof received, 0) == sizeof received;
    // It may have ended just before it was asked.
    if (!isAnswered && server->hasRested && !server->hasWorkedTooLong()) {
        start(true);
        return isOver(patience);
    }
    server->hasRested = true;
    if (isAnswered) {
        answer = received;
        PDFServer::resting().push_back(std::move(server));
    }
    server = nullptr;
    --PDFServer::working;
    return true;
}

PDFAnswer const& PDFRequest::await()
{
    isOver(std::numeric_limits<double>::infinity());
    return answer;
}

std::u16string PDFRequest::text() const
{
    std::u16string text(std::min(answer.characterCount, roomFor(question) / sizeof(char16_t)), u'\0');
    if (!text.empty())
        std::memcpy(text.data(), bytes, text.size() * sizeof(char16_t));
    return text;
}

QImage PDFRequest::image() const
{
    return answer.pageCount > 0
               ? QImage(bytes, question.width, question.height, QImage::Format_ARGB32_Premultiplied).copy()
               : QImage();
}
