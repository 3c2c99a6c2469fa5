// A kernel that lets awk calculate: 2*3, sqrt(2), "a" "b". After tools/build release synaptor it is built in
// the project's root by
//
//     g++ -std=c++20 -Isrc docs/awk-kernel.cpp build/release/libsynaptor.a -lmd -lpthread -o awk-kernel
#include "Synaptor/Synaptor.h"
#include "Synaptor/UTF8Text.h"

#include <cstdio>
#include <string>

SYLink* program;

void send(char const* packet, std::string const& text)
{
    SYPutFunction(program, packet, 1);
    SYPutUTF8String(program, text);
    SYEndPacket(program);
    SYFlush(program);
}

// All that awk prints, mistakes included.
std::string evaluate(std::string const& input)
{
    std::string command = "awk 'BEGIN { print ";
    for (char const c : input)
        command += c == '\'' ? "'\\''" : std::string{c};
    FILE* const awk = popen((command + " }' 2>&1").c_str(), "r");
    std::string answer;
    for (int c = std::fgetc(awk); c != EOF; c = std::fgetc(awk))
        answer += char(c);
    pclose(awk);
    return answer.substr(0, answer.find_last_not_of('\n') + 1);
}

int main(int count, char** words)
{
    int error = 0;
    program = SYOpenArgcArgv(SYInitialize(), count, words, &error);
    if (!program || !SYConnect(program))
        return 1;
    int number = 1;
    send("InputNamePacket", "In[1]:= ");
    char const* head = nullptr;
    for (int arguments; SYGetFunction(program, &head, &arguments); SYNewPacket(program)) {
        std::string const packet = head;
        SYDisownSymbol(program, head);
        if (packet == "EnterTextPacket") {
            std::string input;
            if (!SYGetUTF8String(program, &input))
                return 1;
            std::string const answer = evaluate(input), line = std::to_string(number++);
            send("OutputNamePacket", "Out[" + line + "]= ");
            send("ReturnInputFormPacket", answer);
            send("InputNamePacket", "In[" + std::to_string(number) + "]:= ");
        } else if (packet == "EnterExpressionPacket") {
            send("TextPacket", "This kernel reads text alone.\n"); // and no formulas
            send("InputNamePacket", "In[" + std::to_string(number) + "]:= ");
        } else if (packet == "EvaluatePacket") {
            send("ReturnPacket", "$Failed"); // each of these wants an answer
        }
    }
}
