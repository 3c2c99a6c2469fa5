// Receives frames: stores their tokens, keeps their messages, and refuses what is out of order.
#pragma once

#include "Synaptor/Peers/Frames.h"
#include "Synaptor/Tokens/TokenArrival.h"

#include <deque>
#include <memory>
#include <string>

class FrameReader
{
public:
    explicit FrameReader(TokenStore& tokens);

    // Takes some of what has arrived. False when there is nothing now, or nothing any more.
    bool receive(int socket);
    // Takes bytes of the stream of frames. 0, or why they cannot be used.
    int add(std::string_view bytes);

    // Why nothing more will come; 0 before.
    int end() const { return endError; }

    struct Message
    {
        int code, argument;
    };
    std::deque<Message> messages;

private:
    int addFrameBytes(std::string_view& bytes);
    int addDirectly(std::size_t arrived);
    int beginFrame();
    int finishFrame();

    TokenArrival arrival;
    std::string small; // the head of a frame, then the contents of any but a data frame, as far as they came
    FrameKind kind{};
    std::size_t missing = 0; // bytes of the frame that is arriving
    bool isInFrame = false;
    int endError = 0;
    std::unique_ptr<char[]> buffer;
};
