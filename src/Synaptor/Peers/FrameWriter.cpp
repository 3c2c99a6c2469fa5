#include "Synaptor/Peers/FrameWriter.h"

#include <algorithm>
#include <cerrno>
#include <sys/socket.h>
#include <sys/uio.h>

namespace {

constexpr std::size_t MostPieces = 64;

template <class Head>
void Append(std::string& frames, Head const& bytes)
{
    frames.append(bytes.data(), bytes.size());
}

}

void FrameWriter::addMessage(int code)
{
    const std::int32_t message[] = {code, 0};
    Append(urgent, MakeFrameHead(FrameKind::Message, sizeof message));
    urgent.append(reinterpret_cast<const char*>(message), sizeof message);
}

void FrameWriter::addClose()
{
    Append(urgent, MakeFrameHead(FrameKind::Close, 0));
}

void FrameWriter::expressionDropped()
{
    if (outlet.resumeAfterDrop())
        Append(urgent, MakeFrameHead(FrameKind::Abandon, 0));
}

std::uint64_t FrameWriter::pendingSize() const
{
    std::uint64_t size = store.completeSize() + store.unfinishedSize() - outlet.offset();
    for (Piece const& piece : pieces)
        size += piece.size;
    return size;
}

bool FrameWriter::beginFrame(bool unfinishedToo)
{
    if (urgent.empty()) {
        beginDataFrame(unfinishedToo);
    } else {
        frameBytes = std::move(urgent);
        urgent.clear();
        pieces.push_back({frameBytes.data(), frameBytes.size(), nullptr});
    }
    return !pieces.empty();
}

void FrameWriter::beginDataFrame(bool unfinishedToo)
{
    std::size_t size = 0;
    pieces.push_back({nullptr, FrameHeadSize, nullptr});
    while (size < MostFrameData && pieces.size() < MostPieces) {
        const std::string_view bytes = outlet.next(unfinishedToo).substr(0, MostFrameData - size);
        if (bytes.empty())
            break;
        pieces.push_back({bytes.data(), bytes.size(), outlet.keeper()});
        outlet.take(bytes.size());
        size += bytes.size();
    }
    if (size == 0) {
        pieces.clear();
        return;
    }
    frameBytes.clear();
    Append(frameBytes, MakeFrameHead(FrameKind::Data, size));
    pieces.front().begin = frameBytes.data();
}

void FrameWriter::passSent(std::size_t size)
{
    auto piece = pieces.begin();
    for (; piece != pieces.end() && size >= piece->size; ++piece)
        size -= piece->size;
    pieces.erase(pieces.begin(), piece);
    if (size > 0) {
        pieces.front().begin += size;
        pieces.front().size -= size;
    }
}

bool FrameWriter::send(int socket, bool unfinishedToo)
{
    while (isBlocked() || beginFrame(unfinishedToo)) {
        iovec vectors[MostPieces];
        std::transform(pieces.begin(), pieces.end(), vectors, [](Piece const& piece) {
            return iovec{const_cast<char*>(piece.begin), piece.size};
        });
        msghdr message{};
        message.msg_iov = vectors;
        message.msg_iovlen = pieces.size();
        const ssize_t sent = sendmsg(socket, &message, MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent >= 0)
            passSent(std::size_t(sent));
        else if (errno == EAGAIN || errno == EWOULDBLOCK)
            return true;
        else if (errno != EINTR)
            return false;
    }
    return true;
}
