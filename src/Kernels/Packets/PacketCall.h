// A packet that a kernel has sent, in the hands of the function that serves it.
//
//     void setStatusLine(PacketCall& call)
//     {
//         Notebook& notebook = call.notebook();
//         …
//
// Packets arrive whole, as one expression. What was not read is skipped by itself, and an answer goes out
// when the function is done: whatever loops it runs, the link stays in step.
#pragma once

#include "Expressions/ExprObject.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Kernels/Packets/PacketOrigin.h"
#include "Options/CommandTypes.h"
#include "Options/GlobalStyles.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>

// Ends the packet with a message that names it, and with $Failed where an answer is due.
struct PacketError
{
    std::string text;
};
// The same without a message: something that the packet names is not there.
struct NothingThere
{};

class PacketCall : public PacketOrigin
{
public:
    PacketCall(PacketOrigin const& origin, PacketCommand packet, ExprRef expression)
        : PacketOrigin(origin), packet(packet), expression(std::move(expression))
    {}

    PacketCommand const packet;

    // The arguments, one after the other. One that is missing or of another kind is a PacketError. Rules at
    // the end are options, and count only where any argument does.
    int argumentsLeft() const;
    bool hasArgument() const;               // another one that is no option
    ExprObject const* nextArgument() const; // null at the end
    ExprRef argument();
    std::string text(); // link text of a string or a symbol
    int integer();
    std::int64_t longInteger();
    double real();
    bool flag(); // only True is true
    // A word that is none of them means the first.
    template <class Keyword>
    Keyword keyword()
    {
        return KeywordFromName<Keyword>(WithoutFrontEndContext(text()))
            .value_or(Keyword(KeywordTypeOf<Keyword>.first));
    }
    // Of a file: a string or FileName[…], in which words may stand for directories.
    std::string path();
    // Where an option or a command is to take effect; an argument that names no such place is left.
    OptionScope scope(OptionScope usual);
    Notebook& notebook(NotebookLookup const& lookup = {});

    // Null when it was not given.
    ExprObject const* option(std::string_view name) const;
    bool option(std::string_view name, bool otherwise) const;

    void reply(ExprRef value) { answer = std::move(value); }
    void replyFailed();
    // Serves a packet that this one holds; its answer becomes the answer of this one.
    void serve(ExprObject const* inner);

    // Null while nothing was answered.
    ExprRef answer;
    // The kernel is done with the task.
    bool endsTask = false;
    // Somebody calls AnswerLater when the user has done what was asked.
    bool answersLater = false;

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
// To a packet that was not answered when it was served; nothing happens when its link has gone.
void AnswerLater(PacketOrigin const& origin, ExprRef answer);
// One that the program itself wants served, such as what a button does: where that acts, and the button's own
// place. The answer, or null.
ExprRef ServeOwnPacket(LivePlace const& place, LivePlace const& target, ExprRef const& packet);
