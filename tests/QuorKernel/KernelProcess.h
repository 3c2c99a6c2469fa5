// A stand-in kernel in a process of its own, and what passes between it and the tests.
#pragma once

#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Support/Folders.h"
#include "Support/Patience.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>
#include <string>

namespace test {

class KernelProcess
{
public:
    explicit KernelProcess(std::string const& arguments = {}) : environment(SYInitialize())
    {
        const std::string name = "\"" + test::programPath("QuorKernel") + "\" " + arguments;
        char const* const words[] = {"-linkmode", "launch", "-linkname", name.c_str()};
        int error;
        link = SYOpenInEnv(environment, 4, words, &error);
        EXPECT_TRUE(link && SYConnect(link)) << error;
    }
    ~KernelProcess() { SYDeinitialize(environment); }
    KernelProcess(KernelProcess const&) = delete;

    void send(ExprRef const& packet) const
    {
        packet->putToLink(link);
        SYEndPacket(link);
        SYFlush(link);
    }
    // A packet written as an expression.
    void send(std::string const& packet) const { send(ParseStringToExpr(packet)); }
    void enter(std::string const& text) const
    {
        send(MakeFunctionExpr("EnterTextPacket", MakeStringExpr(text)));
    }

    // The next packet; null when none comes.
    ExprRef receive() const
    {
        const bool isThere = SYReadyParallel(environment, &link, 1, int(Patience.count()), 0) == 0;
        return isThere ? ReadExprFromLink(link) : nullptr;
    }
    std::string receiveText() const
    {
        const ExprRef packet = receive();
        return packet ? packet->debugPrint() : "nothing: " + std::string(SYErrorMessage(link));
    }
    // The packets up to one with this head, a line each.
    std::string receiveUntil(std::string const& head) const
    {
        std::string packets;
        for (;;) {
            const ExprRef packet = receive();
            if (!packet)
                return packets + "nothing: " + SYErrorMessage(link) + "\n";
            packets += ToUTF8(WidenBytes(packet->debugPrint().c_str())) + "\n";
            if (packet->hasHead(head.c_str()))
                return packets;
        }
    }

    SYEnvironment* const environment;
    SYLink* link;
};

}
