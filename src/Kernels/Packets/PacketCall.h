// A packet that a kernel has sent, in the hands of the function that serves it.
//
//     void setStatusLine(PacketCall& call)
//     {
//         Notebook* const notebook = call.notebook();
//         …
//
// Packets arrive whole, as one expression. What was not read is skipped by itself, and an answer goes out
// when the function is done: whatever loops it runs, the link stays in step.
#pragma once

#include "Expressions/ExprObject.h"
#include "Kernels/Kernel.h"
#include "Options/CommandNumbers.h"

#include <optional>
#include <string>

// Ends the packet with a message that names it, and with $Failed where an answer is due.
struct PacketError
{
    std::string text;
};

class PacketCall
{
public:
    PacketCall(Kernel& kernel, KernelTask* task, PacketCommand packet, ExprRef expression)
        : kernel(kernel), task(task ? TaskRef(*task) : TaskRef()), packet(packet),
          expression(std::move(expression))
    {}

    KernelRef const kernel;
    TaskRef const task; // to which the packet belongs; null between evaluations
    PacketCommand const packet;

    // The arguments, one after the other. One that is missing or of another kind is a PacketError.
    int argumentsLeft() const;
    ExprRef argument();
    std::string text(); // link text of a string or a symbol
    int integer();
    double real();
    bool flag(); // only True is true

    void reply(ExprRef value) { answer = std::move(value); }

    // Null while nothing was answered.
    ExprRef answer;
    // The kernel is done with the task.
    bool endsTask = false;

private:
    ExprRef const expression;
    int read = 0;
};

struct PacketHandler
{
    PacketCommand packet;
    void (*run)(PacketCall&);
    int leastArguments = 0;
    bool answers = false; // $Failed when something goes wrong
};
// Each room adds the packets that it serves, when the program starts.
void AddPacketHandlers(std::span<const PacketHandler> handlers);

// Serves one that has arrived on the link, and answers on the same.
void ServePacket(KernelRef kernel, SYLink* link, ExprRef const& packet);
