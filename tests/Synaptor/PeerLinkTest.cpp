#include "LinkDump.h"
#include "Support/Patience.h"
#include "Synaptor/Peers/Frames.h"
#include "Synaptor/Programs.h"

#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using test::readExpression;
using Clock = std::chrono::steady_clock;

struct PeerLink : testing::Test
{
    test::Links links;
    int error = 0;

    SYLink* open(std::string const& arguments)
    {
        std::string buffer(arguments.size() + 1, 0);
        char* words[20];
        const int count = SYStringToArgv(arguments.c_str(), buffer.data(), words, 20);
        return SYOpenInEnv(links.environment, count, words, &error);
    }
    SYLink* launch(std::string const& task)
    {
        SYLink* const link = open("-linkmode launch -linkname '/proc/self/exe " + task + "'");
        EXPECT_TRUE(link) << error;
        return link;
    }
    static void put(SYLink* link, const char* text)
    {
        SYPutFunction(link, "f", 1);
        SYPutString(link, text);
        SYEndPacket(link);
        SYFlush(link);
    }
    bool waitFor(SYLink* link)
    {
        return SYReadyParallel(links.environment, &link, 1, int(test::Patience.count()), 0) == 0;
    }
    // Both ends of a named link in this one program.
    void meet(std::string const& words, SYLink*& listener, SYLink*& connector)
    {
        listener = open("-linkmode listen " + words);
        ASSERT_TRUE(listener) << error;
        connector = open("-linkmode connect " + words + " -linkname " + SYLinkName(listener));
        ASSERT_TRUE(connector) << error;
    }
};

// The other end of this link is a plain socket that says whatever a test makes it say.
struct StrangePeer : PeerLink
{
    SYLink* link = nullptr;
    int socket = -1;

    StrangePeer()
    {
        int ends[2];
        socketpair(AF_UNIX, SOCK_STREAM, 0, ends);
        socket = ends[0];
        setenv("SYNAPTOR_LINK", std::to_string(ends[1]).c_str(), 1);
        link = open("");
    }
    ~StrangePeer() override { ::close(socket); }

    void say(std::string_view bytes)
    {
        ASSERT_EQ(::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
    }
    static std::string frame(FrameKind kind, std::string_view contents)
    {
        const FrameHead head = MakeFrameHead(kind, contents.size());
        return std::string(head.data(), head.size()).append(contents);
    }
    static std::string hello(char lowest = 1, char highest = 1)
    {
        return frame(FrameKind::Hello,
                     std::string("SYLK") + lowest + '\0' + highest + '\0' + std::string(32, 'r'));
    }
    void expectEnd(int expected)
    {
        EXPECT_TRUE(waitFor(link));
        EXPECT_EQ(SYError(link), expected);
        EXPECT_FALSE(SYClearError(link));
        EXPECT_FALSE(SYFlush(link));
    }
};

}

TEST_F(PeerLink, LaunchedProgramAnswers)
{
    SYLink* const link = launch("echo");
    put(link, "kept until the program is there");
    ASSERT_TRUE(SYConnect(link));
    EXPECT_EQ(SYError(link), 0);
    EXPECT_EQ(readExpression(link), "f[\"kept until the program is there\"]");

    SYPutMessage(link, SYMessageInterrupt);
    EXPECT_EQ(readExpression(link), "Message[2]");
}

TEST_F(PeerLink, LargeExpressionsGoBothWays)
{
    SYLink* const link = launch("echo");
    std::vector<double> numbers(3'000'000);
    numbers.back() = 0.25;
    const int count = int(numbers.size());
    SYPutFunction(link, "List", 300'001);
    SYPutArray(link, SYReal64, numbers.data(), &count, 1);
    for (int i = 0; i < 300'000; ++i)
        SYPutString(link, "an ordinary string");
    SYEndPacket(link);
    int argumentCount;
    ASSERT_TRUE(SYTestHead(link, "List", &argumentCount)) << SYErrorMessage(link);
    SYToken token;
    ASSERT_TRUE(SYReadToken(link, &token) && token.array);
    EXPECT_EQ(static_cast<const double*>(token.array->data)[count - 1], 0.25);
    EXPECT_TRUE(SYNewPacket(link));
    put(link, "next");
    EXPECT_EQ(readExpression(link), "f[\"next\"]");
}

TEST_F(PeerLink, WhatIsDroppedWhileItIsOnItsWayNeverArrives)
{
    SYLink* const link = launch("echo");
    ASSERT_TRUE(SYConnect(link));
    put(link, "before");
    SYPutFunction(link, "f", 2'000'000);
    for (int i = 0; i < 1'000'000; ++i)
        SYPutString(link, "more than a million bytes");
    EXPECT_FALSE(SYEndPacket(link));
    put(link, "after");
    EXPECT_EQ(readExpression(link), "f[\"before\"]");
    EXPECT_EQ(readExpression(link), "f[\"after\"]");
}

TEST_F(PeerLink, LaunchedProgramInheritsOnlyItsLink)
{
    const int stray = ::dup(1);
    std::string descriptors = readExpression(launch("descriptors"));
    ::close(stray);
    EXPECT_NE(descriptors.find("/dev/nu"), std::string::npos) << descriptors;
    std::size_t sockets = 0, total = 0;
    for (std::size_t at = 0; (at = descriptors.find("socket:", at)) != std::string::npos; ++at)
        ++sockets;
    total = std::size_t(std::count(descriptors.begin(), descriptors.end(), ' '));
    EXPECT_EQ(sockets, 1u) << descriptors;
    EXPECT_LE(total, 5u) << "three standard ones, the link and the folder being read: " << descriptors;
}

TEST_F(PeerLink, TellsHowAPeerEnded)
{
    EXPECT_FALSE(open("-linklaunch -linkname /no/such/program"));
    EXPECT_EQ(error, SYErrorLaunch);

    SYLink* link = launch("die");
    EXPECT_FALSE(SYConnect(link));
    EXPECT_EQ(SYError(link), SYErrorDead);

    link = launch("die-later");
    EXPECT_EQ(readExpression(link), "\"last words\"") << "what came whole can still be read";
    EXPECT_EQ(readExpression(link), "<error 1>");

    link = launch("descriptors");
    EXPECT_TRUE(SYConnect(link));
    EXPECT_TRUE(waitFor(link));
    EXPECT_TRUE(SYReady(link));
    EXPECT_EQ(SYError(link), 0);
    readExpression(link);
    EXPECT_TRUE(waitFor(link));
    EXPECT_EQ(SYError(link), SYErrorClosed);
    EXPECT_FALSE(SYNewPacket(link));
    EXPECT_FALSE(SYPutInteger(link, 1));
}

TEST_F(PeerLink, EndsWithItsProgramWhateverThatHasStarted)
{
    SYLink* const link = launch("leave-another");
    int descriptor, size = sizeof descriptor;
    ASSERT_TRUE(SYDeviceInformation(link, SYPipeDescriptor, &descriptor, &size));
    EXPECT_EQ(readExpression(link), "\"last words\"");
    put(link, "farewell");
    constexpr int longest = 10'000; // the other program holds the link for longer
    pollfd entry{descriptor, POLLIN, 0};
    while (!SYReady(link))
        ASSERT_EQ(poll(&entry, 1, longest), 1);
    EXPECT_EQ(SYError(link), SYErrorDead);

    SYLink* const handedOver = launch("echo-by-another");
    put(handedOver, "the first program has only started this one");
    EXPECT_EQ(readExpression(handedOver), "f[\"the first program has only started this one\"]");
    put(handedOver, "still there");
    EXPECT_EQ(readExpression(handedOver), "f[\"still there\"]");
}

TEST_F(PeerLink, WaitingCanBeGivenUp)
{
    SYLink* const link = launch("sleep");
    SYSetYieldFunction(link, [](SYLink*) { return true; });
    const auto start = Clock::now();
    int value;
    EXPECT_FALSE(SYConnect(link));
    EXPECT_EQ(SYError(link), SYErrorAborted);
    EXPECT_TRUE(SYClearError(link));
    EXPECT_EQ(SYError(link), SYErrorConnecting) << "it comes back while it holds";
    EXPECT_FALSE(SYGetInteger(link, &value));
    SYSetYieldFunction(link, nullptr);
    EXPECT_EQ(SYReadyParallel(links.environment, &link, 1, 0, 20'000), -1);
    SYPutInteger(link, 1);
    SYClose(link);
    EXPECT_LT(Clock::now() - start, test::Patience) << "as long as it sleeps";
}

TEST_F(PeerLink, APutWaitsForAPeerThatDoesNotRead)
{
    SYLink* const link = launch("deaf");
    ASSERT_TRUE(SYConnect(link));
    SYSetYieldFunction(link, [](SYLink*) { return true; });
    const std::string megabyte(1 << 20, 'x');
    int put = 0;
    while (put < 200 && SYPutString(link, megabyte.c_str()) && SYEndPacket(link))
        ++put;
    EXPECT_GE(put, 60);
    EXPECT_LE(put, 70);
    EXPECT_EQ(SYError(link), SYErrorAborted);
    SYLink* const other = launch("echo");
    PeerLink::put(other, "others are not held up");
    EXPECT_EQ(readExpression(other), "f[\"others are not held up\"]");
}

TEST_F(PeerLink, MeetsByNameAndOverTcp)
{
    for (const char* words : {"", "-linkprotocol TCP"}) {
        SYLink *listener, *connector;
        ASSERT_NO_FATAL_FAILURE(meet(words, listener, connector));
        put(connector, "hello");
        put(listener, "welcome");
        EXPECT_EQ(readExpression(listener), "f[\"hello\"]") << SYErrorMessage(listener);
        EXPECT_EQ(readExpression(connector), "f[\"welcome\"]");
        const std::string name = SYLinkName(listener);
        EXPECT_EQ(name.find('@') != std::string::npos, *words != 0);
        EXPECT_FALSE(open("-linkconnect -linkname " + name)) << "a listener takes one peer";
        EXPECT_EQ(error, SYErrorName);
        put(connector, "goodbye");
        SYClose(connector);
        EXPECT_EQ(readExpression(listener), "f[\"goodbye\"]");
        EXPECT_TRUE(waitFor(listener));
        EXPECT_EQ(SYError(listener), SYErrorClosed);
    }
}

TEST_F(PeerLink, AClosedLinkTakesNothingBack)
{
    for (const char* words : {"", "-linkprotocol TCP"}) {
        SYLink *listener, *connector;
        ASSERT_NO_FATAL_FAILURE(meet(words, listener, connector));
        const std::string text(20'000, 'x');
        // The other end answers each text, from a thread and an environment of its own.
        std::thread reader([&, name = std::string(SYLinkName(listener))] {
            test::Links own;
            std::string connect = std::string("-linkmode connect ") + words + " -linkname " + name;
            std::string buffer(connect.size() + 1, 0);
            char* arguments[20];
            int openError;
            const int count = SYStringToArgv(connect.c_str(), buffer.data(), arguments, 20);
            SYLink* const link = SYOpenInEnv(own.environment, count, arguments, &openError);
            ASSERT_TRUE(link) << openError;
            int texts = 0;
            while (SYGetType(link) == SYTypeString && SYTransferExpression(nullptr, link)) {
                ++texts;
                SYPutInteger(link, texts);
                SYFlush(link);
            }
            EXPECT_EQ(texts, 200);
            EXPECT_EQ(SYError(link), SYErrorClosed);
        });
        SYClose(connector);
        EXPECT_TRUE(SYConnect(listener)); // nobody waits for a peer that has not come when it closes
        for (int i = 0; i < 200; ++i)
            SYPutString(listener, text.c_str());
        SYFlush(listener);
        SYClose(listener);
        reader.join();
    }
}

TEST_F(PeerLink, AMessageDoesNotInterruptAPut)
{
    static int received;
    received = 0;
    SYLink *listener, *connector;
    ASSERT_NO_FATAL_FAILURE(meet("", listener, connector));
    ASSERT_TRUE(SYConnect(connector) && SYConnect(listener));
    SYSetMessageHandler(connector, [](SYLink* from, int code, int) {
        ++received;
        SYPutInteger(from, code);
        SYEndPacket(from);
    });
    SYPutMessage(listener, SYMessageAbort);
    // Nobody reads yet: the put has to wait, and gives up in the end.
    SYSetYieldFunction(connector, [](SYLink*) { return true; });
    const std::string megabyte(1 << 20, 'x');
    SYPutFunction(connector, "List", 1000);
    while (SYPutString(connector, megabyte.c_str()))
        EXPECT_EQ(received, 0);
    EXPECT_EQ(received, 0);
    EXPECT_FALSE(SYEndPacket(connector));
    SYClearError(connector);

    int descriptor, size = sizeof descriptor;
    ASSERT_TRUE(SYDeviceInformation(connector, SYSocketDescriptor, &descriptor, &size));
    pollfd entry{descriptor, POLLIN, 0};
    EXPECT_EQ(poll(&entry, 1, 0), 1) << "the message still waits";
    SYReady(connector);
    EXPECT_EQ(received, 1);
}

TEST_F(PeerLink, OutputThatAFullSocketHeldUpGoesOnByItself)
{
    SYLink* const link = launch("echo");
    ASSERT_TRUE(SYConnect(link));
    int descriptor, size = sizeof descriptor;
    ASSERT_TRUE(SYDeviceInformation(link, SYPipeDescriptor, &descriptor, &size));
    const std::string text(1000, 'x');
    SYPutFunction(link, "List", 3000);
    for (int i = 0; i < 3000; ++i)
        SYPutString(link, text.c_str());
    SYEndPacket(link);
    int wakes = 0;
    for (pollfd entry{descriptor, POLLIN, 0}; poll(&entry, 1, 200) == 1 && wakes < 10'000; ++wakes)
        if (SYReady(link))
            break;
    EXPECT_LT(wakes, 10'000);
}

TEST_F(PeerLink, TheKeyIsNoName)
{
    const std::filesystem::path key = std::filesystem::path(std::getenv("XDG_RUNTIME_DIR")) / "synaptor/key";
    SYClose(open("-linkmode listen -linkprotocol TCP"));
    ASSERT_TRUE(std::filesystem::exists(key));
    EXPECT_FALSE(open("-linkmode listen -linkname key"));
    std::ofstream(key.parent_path() / "notes") << "no socket";
    EXPECT_FALSE(open("-linkmode listen -linkname notes"));
    EXPECT_TRUE(std::filesystem::exists(key) && std::filesystem::remove(key.parent_path() / "notes"));
}

TEST_F(PeerLink, ACrowdOfStrangersKeepsNobodyOut)
{
    SYLink* const listener = open("-linkmode listen -linkprotocol TCP");
    ASSERT_TRUE(listener);
    const std::string name = SYLinkName(listener);
    SYLink* const connector = open("-linkmode connect -linkname " + name);
    std::vector<int> strangers(20);
    for (int& stranger : strangers) {
        stranger = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(std::uint16_t(std::stoi(name)));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        ::connect(stranger, reinterpret_cast<sockaddr*>(&address), sizeof address);
    }
    put(connector, "hello");
    EXPECT_EQ(readExpression(listener), "f[\"hello\"]");
    for (int stranger : strangers)
        ::close(stranger);
}

TEST_F(PeerLink, AllLinksTogetherGetOneSecondAtTheEnd)
{
    constexpr int count = 8;
    const std::string text(2 << 20, 'x');
    auto start = Clock::now();
    {
        test::Links own;
        std::swap(const_cast<SYEnvironment*&>(own.environment),
                  const_cast<SYEnvironment*&>(links.environment));
        for (int i = 0; i < count; ++i) {
            SYLink* const link = launch("deaf");
            ASSERT_TRUE(SYConnect(link));
            put(link, text.c_str());
        }
        std::swap(const_cast<SYEnvironment*&>(own.environment),
                  const_cast<SYEnvironment*&>(links.environment));
        start = Clock::now();
    }
    EXPECT_LT(Clock::now() - start, std::chrono::seconds(count));
}

TEST_F(PeerLink, LocalNamesBelongToTheirUser)
{
    const std::filesystem::path folder = std::filesystem::path(std::getenv("XDG_RUNTIME_DIR")) / "synaptor";
    SYLink* const listener = open("-linkmode Listen -linkname some$name");
    ASSERT_TRUE(listener);
    EXPECT_FALSE(open("-linkmode listen -linkname some$name"));
    EXPECT_EQ(error, SYErrorNameInUse);
    EXPECT_EQ(std::filesystem::status(folder).permissions(), std::filesystem::perms::owner_all);
    SYClose(listener);
    EXPECT_FALSE(std::filesystem::exists(folder / "some$name"));

    for (const char* name : {"../escape", ".hidden", "a/b", "", "blank@"}) {
        EXPECT_FALSE(open("-linkprotocol Local -linkmode connect -linkname '" + std::string(name) + "'"))
            << name;
        EXPECT_EQ(error, SYErrorName);
    }

    std::filesystem::permissions(folder, std::filesystem::perms::group_read,
                                 std::filesystem::perm_options::add);
    EXPECT_FALSE(open("-linkmode listen"));
    EXPECT_EQ(error, SYErrorRefused) << "others can look into the folder";
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
}

TEST_F(PeerLink, OverTcpBothEndsNeedTheKey)
{
    SYLink* const listener = open("-linkmode listen -linkprotocol TCP");
    ASSERT_TRUE(listener);
    const std::string name = SYLinkName(listener);

    const std::string otherKey = std::string(std::getenv("XDG_RUNTIME_DIR")) + "/other-key";
    setenv("SYNAPTOR_KEY_FILE", otherKey.c_str(), 1);
    SYLink* const stranger = open("-linkmode connect -linkname " + name);
    unsetenv("SYNAPTOR_KEY_FILE");
    ASSERT_TRUE(stranger);
    EXPECT_FALSE(SYConnect(stranger));
    EXPECT_EQ(SYError(stranger), SYErrorRefused);
    EXPECT_EQ(SYError(listener), SYErrorConnecting) << "the listener goes on listening";

    SYLink* const friendly = open("-linkmode connect -linkname " + name);
    put(friendly, "hello");
    EXPECT_EQ(readExpression(listener), "f[\"hello\"]");

    std::filesystem::permissions(otherKey, std::filesystem::perms::others_read,
                                 std::filesystem::perm_options::add);
    setenv("SYNAPTOR_KEY_FILE", otherKey.c_str(), 1);
    EXPECT_FALSE(open("-linkmode listen -linkprotocol TCP"));
    EXPECT_EQ(error, SYErrorRefused) << "others can read the key";
    unsetenv("SYNAPTOR_KEY_FILE");
}

// A peer of another machine, with another key for everybody else.
TEST_F(PeerLink, AListenerTakesTheKeyThatWasHandedOver)
{
    SYLink* const listener = open("-linkmode listen -linkprotocol TCP");
    const std::string name = SYLinkName(listener), key = SYLinkKey(listener);
    const auto connectWith = [&](std::string const& input) {
        int ends[2];
        EXPECT_EQ(::pipe(ends), 0);
        EXPECT_EQ(::write(ends[1], input.data(), input.size()), ssize_t(input.size()));
        ::close(ends[1]);
        const int before = ::dup(STDIN_FILENO);
        ::dup2(ends[0], STDIN_FILENO);
        ::close(ends[0]);
        SYLink* const link = open("-linkmode connect -linkkey input -linkname " + name);
        ::dup2(before, STDIN_FILENO);
        ::close(before);
        return link;
    };
    for (std::string const& damaged : {std::string(), key, key.substr(1) + "x\n"}) {
        EXPECT_FALSE(connectWith(damaged));
        EXPECT_EQ(error, SYErrorRefused);
    }
    EXPECT_FALSE(SYConnect(connectWith(std::string(key.size(), '0') + "\n")));

    SYLink* const friendly = connectWith(key + "\nmore");
    ASSERT_TRUE(friendly);
    put(friendly, "hello");
    EXPECT_EQ(readExpression(listener), "f[\"hello\"]");
    EXPECT_EQ(SYLinkKey(friendly), nullptr);
}

// Also those that know nothing of links, and are busy.
TEST_F(PeerLink, WatchedProgramsEndWithWhoStartedThem)
{
    int errors[2];
    ASSERT_EQ(pipe2(errors, O_CLOEXEC), 0);
    SYWatchPrograms(links.environment, errors[1]);
    std::thread([this] { EXPECT_TRUE(open("-linkmode launch -linkname 'sleep 1000'")) << error; }).join();
    close(errors[1]);
    pollfd ended = {errors[0], POLLIN, 0};
    EXPECT_EQ(poll(&ended, 1, 10'000), 1) << "it still holds its end";
    close(errors[0]);
}

TEST_F(PeerLink, ArgumentsAreWordsInAnyCommandLine)
{
    EXPECT_EQ(SYLinkName(open("program -other words -LINKMODE LoopBack")), nullptr);
    for (const char* words : {"", "-linkmode", "-linkmode dance", "-linkmode listen -linkprotocol pigeon",
                              "-linkmode launch", "-linkmode connect -linkprotocol tcp -linkname x@localhost",
                              "-linkmode connect -linkprotocol tcp -linkname 70000@localhost"}) {
        EXPECT_FALSE(open(words)) << words;
        EXPECT_EQ(error, SYErrorArguments) << words;
    }
    char buffer[64], *words[3];
    EXPECT_EQ(SYStringToArgv("  a 'b \"c' \"d 'e\"f\tg h", buffer, words, 3), 3);
    EXPECT_STREQ(words[1], "b \"c");
    EXPECT_STREQ(words[2], "d 'ef");
}

TEST_F(PeerLink, OneDescriptorShowsAllThatHappens)
{
    SYLink *listener, *connector;
    ASSERT_NO_FATAL_FAILURE(meet("", listener, connector));
    int descriptor, size = sizeof descriptor;
    ASSERT_TRUE(SYDeviceInformation(listener, SYSocketDescriptor, &descriptor, &size));
    const auto isReadable = [&] {
        pollfd entry{descriptor, POLLIN, 0};
        return poll(&entry, 1, 0) == 1;
    };
    EXPECT_TRUE(isReadable()) << "a peer has come";
    EXPECT_TRUE(SYConnect(connector));
    EXPECT_TRUE(SYConnect(listener));
    EXPECT_FALSE(SYReady(listener));
    EXPECT_FALSE(isReadable());

    put(connector, "one");
    put(connector, "two");
    EXPECT_TRUE(isReadable()) << "bytes in the socket";
    EXPECT_TRUE(SYReady(listener));
    EXPECT_TRUE(isReadable()) << "packets in memory";
    readExpression(listener);
    readExpression(listener);
    EXPECT_FALSE(SYReady(listener));
    EXPECT_FALSE(isReadable());

    SYPutMessage(connector, SYMessageAbort);
    EXPECT_TRUE(isReadable()) << "a message";
    SYReady(listener);
    SYClose(connector);
    EXPECT_TRUE(isReadable());
    EXPECT_TRUE(SYReady(listener));
    EXPECT_TRUE(isReadable()) << "the end stays";
}

TEST_F(PeerLink, MessagesOvertakeData)
{
    static int received;
    received = 0;
    SYLink *listener, *connector;
    ASSERT_NO_FATAL_FAILURE(meet("", listener, connector));
    ASSERT_TRUE(SYConnect(connector) && SYConnect(listener));
    SYSetMessageHandler(listener, [](SYLink*, int code, int) { received = code; });
    const std::string text(8 << 20, 'x');
    SYPutString(connector, text.c_str());
    SYPutString(connector, text.c_str());
    SYFlush(connector);
    SYPutMessage(connector, SYMessageAbort);
    while (!received)
        ASSERT_TRUE(waitFor(listener) || SYReadyParallel(links.environment, &connector, 1, 0, 1000) == -1);
    std::size_t left = 0;
    for (int remaining; SYReady(listener) && SYGet8BitCharacters(listener, &remaining, nullptr, 0, nullptr);
         ++left)
        SYTransferExpression(nullptr, listener);
    EXPECT_EQ(received, SYMessageAbort);
    EXPECT_LT(left, 2u) << "the second text was still on its way";
}

// Else an abort of the input before would stop the one that is read here.
TEST_F(PeerLink, AMessageIsToldBeforeTheDataBehindIt)
{
    static int received;
    received = 0;
    SYLink *listener, *connector;
    ASSERT_NO_FATAL_FAILURE(meet("", listener, connector));
    ASSERT_TRUE(SYConnect(connector) && SYConnect(listener));
    SYSetMessageHandler(listener, [](SYLink*, int code, int) { received = code; });
    SYPutMessage(connector, SYMessageAbort);
    put(connector, "input");
    EXPECT_EQ(readExpression(listener), "f[\"input\"]");
    EXPECT_EQ(received, SYMessageAbort);
}

TEST_F(StrangePeer, SpeaksTheProtocolByteByByte)
{
    for (char byte : hello() + frame(FrameKind::Data, "F\x02#\x01") +
                         frame(FrameKind::Message, std::string("\x02\0\0\0\0\0\0\0", 8)) +
                         frame(FrameKind::Data, "f+\x03+") + frame(FrameKind::Abandon, "") +
                         frame(FrameKind::Data, std::string("U\x01\xb1\x03*\0\0\0\0\0\0\xf8\x3f", 13)) +
                         frame(FrameKind::Close, "")) {
        say({&byte, 1});
        SYReady(link);
    }
    EXPECT_EQ(readExpression(link), "\"\\:03B1\"");
    EXPECT_EQ(readExpression(link), "real 1.500000");
    expectEnd(SYErrorClosed);

    char received[256];
    const ssize_t size = ::recv(socket, received, sizeof received, MSG_DONTWAIT);
    ASSERT_EQ(size, 48);
    EXPECT_EQ(std::string_view(received, 16), std::string_view("\x01\0\0\0\x28\0\0\0SYLK\x01\0\x01\0", 16));
}

TEST_F(StrangePeer, IsReadyOnlyWithSomethingToRead)
{
    say(hello() + frame(FrameKind::Data, "+\x02"));
    EXPECT_TRUE(SYReady(link));
    EXPECT_EQ(readExpression(link), "1");
    EXPECT_FALSE(SYReady(link));
}

TEST_F(StrangePeer, CannotFillTheMemoryWithWhatItTakesBack)
{
    const auto residentPages = [] {
        long total = 0, resident = 0;
        std::ifstream("/proc/self/statm") >> total >> resident;
        return resident;
    };
    say(hello());
    EXPECT_TRUE(SYConnect(link));
    const long before = residentPages();
    std::string many;
    for (int i = 0; i < 1000; ++i)
        many += frame(FrameKind::Data, "+\x02"
                                       "F\x05") +
                frame(FrameKind::Abandon, "");
    for (int i = 0; i < 50; ++i) {
        say(many);
        SYReady(link);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        SYReady(link);
    }
    EXPECT_EQ(readExpression(link), "1");
    EXPECT_LT(residentPages() - before, 5000);
}

TEST_F(StrangePeer, OfAnotherVersionIsTurnedAway)
{
    say(hello(2, 3));
    expectEnd(SYErrorVersion);
}

// Scripts wrote words to the link, and the rest of a greeting was waited for.
TEST_F(StrangePeer, WithoutAGreetingIsTurnedAwayAtTheFirstWord)
{
    say("4\n");
    expectEnd(SYErrorDamaged);
}

TEST_F(StrangePeer, NewerOnesMaySpeakOurVersion)
{
    say(hello(1, 9) + frame(FrameKind::Data, "+\x02"));
    EXPECT_EQ(readExpression(link), "1");
}

TEST_F(StrangePeer, DamagedDataEndOnlyTheirLink)
{
    say(hello() + frame(FrameKind::Data, "+\x02") + frame(FrameKind::Data, "?"));
    EXPECT_EQ(readExpression(link), "1");
    expectEnd(SYErrorDamaged);
    SYLink* const other = launch("echo");
    put(other, "goes on");
    EXPECT_EQ(readExpression(other), "f[\"goes on\"]");
}

TEST_F(StrangePeer, StopsInTheMiddle)
{
    say(hello() + frame(FrameKind::Data, "F\x05#\x01"
                                         "f+\x02"));
    EXPECT_TRUE(SYConnect(link));
    EXPECT_FALSE(SYReady(link)) << "nothing half arrived is ever shown";
    SYSetYieldFunction(link, [](SYLink*) { return true; });
    EXPECT_EQ(SYGetType(link), SYTypeError);
    EXPECT_EQ(SYError(link), SYErrorAborted);
    ::shutdown(socket, SHUT_RDWR);
    SYClearError(link);
    expectEnd(SYErrorDead);
}
