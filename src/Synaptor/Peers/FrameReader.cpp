#include "Synaptor/Peers/FrameReader.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cerrno>
#include <sys/socket.h>
#include <sys/uio.h>

namespace {

constexpr std::size_t BufferSize = 64 * 1024;
// Beside contents that are received where they stay, only a little of the next frame is read ahead.
constexpr std::size_t ReadAhead = 512;
constexpr std::size_t MostMessages = 10'000;

}

FrameReader::FrameReader(TokenStore& tokens)
    : arrival(tokens), buffer(std::make_unique_for_overwrite<char[]>(BufferSize))
{}

bool FrameReader::receive(int socket)
{
    if (endError)
        return false;

    iovec vectors[2];
    std::size_t direct = 0;
    if (isInFrame && kind == FrameKind::Data && arrival.isInContents()) {
        const std::span<char> room = arrival.contentsRoom();
        direct = std::min(room.size(), missing);
        vectors[0] = {room.data(), direct};
    }
    vectors[direct > 0] = {buffer.get(), direct ? ReadAhead : BufferSize};
    msghdr message{};
    message.msg_iov = vectors;
    message.msg_iovlen = direct ? 2 : 1;

    const ssize_t size = recvmsg(socket, &message, MSG_DONTWAIT);
    if (size < 0 && (errno == EAGAIN || errno == EWOULDBLOCK))
        return false;
    if (size < 0 && errno == EINTR)
        return true;
    if (size <= 0) {
        endError = SYErrorDead;
        return false;
    }
    const std::size_t placed = std::min(direct, std::size_t(size));
    endError = placed ? addDirectly(placed) : 0;
    if (!endError)
        endError = add({buffer.get(), std::size_t(size) - placed});
    return !endError;
}

int FrameReader::addDirectly(std::size_t arrived)
{
    missing -= arrived;
    isInFrame = missing > 0;
    return arrival.addContents(arrived);
}

int FrameReader::add(std::string_view bytes)
{
    while (!bytes.empty())
        if (const int error = addFrameBytes(bytes))
            return error;
    return SYErrorNone;
}

int FrameReader::addFrameBytes(std::string_view& bytes)
{
    if (!isInFrame)
        missing = FrameHeadSize - small.size();
    const std::string_view taken = bytes.substr(0, missing);
    bytes.remove_prefix(taken.size());
    missing -= taken.size();

    if (isInFrame && kind == FrameKind::Data) {
        isInFrame = missing > 0;
        return arrival.add(taken);
    }
    small.append(taken);
    if (missing > 0)
        return SYErrorNone;
    return isInFrame ? finishFrame() : beginFrame();
}

int FrameReader::beginFrame()
{
    const std::size_t length = FrameLength(small.data());
    const auto is = [&](FrameKind wanted) { return HasFrameKind(small.data(), wanted); };
    const bool isSound = (is(FrameKind::Data) && length > 0 && length <= MostFrameData) ||
                         (is(FrameKind::Message) && length == MessageSize) ||
                         ((is(FrameKind::Abandon) || is(FrameKind::Close)) && length == 0);
    if (!isSound)
        return SYErrorDamaged;
    kind = FrameKind(small[0]);
    small.clear();
    missing = length;
    isInFrame = true;
    return length > 0 ? int(SYErrorNone) : finishFrame();
}

int FrameReader::finishFrame()
{
    isInFrame = false;
    switch (kind) {
    case FrameKind::Message: {
        std::int32_t message[2];
        std::memcpy(message, small.data(), sizeof message);
        small.clear();
        if (messages.size() < MostMessages)
            messages.push_back({message[0], message[1]});
        return SYErrorNone;
    }
    case FrameKind::Abandon:
        arrival.dropUnfinished();
        return SYErrorNone;
    default:
        return SYErrorClosed;
    }
}
