// A kernel that lets maxima answer. After tools/build release synaptor it is built in the project's root by
//
//     g++ -std=c++20 -Isrc docs/maxima-kernel.cpp build/release/libsynaptor.a -lmd -lpthread -o maxima-kernel
#include "Synaptor/Synaptor.h"
#include "Synaptor/UTF8Text.h"

#include <algorithm>
#include <cctype>
#include <csignal>
#include <poll.h>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

SYLink* program;
int message = 0; // SYMessageInterrupt, SYMessageAbort or SYMessageTerminate, when the user wants that

// Packets.

void send(char const* packet, std::string const& text)
{
    SYPutFunction(program, packet, 1);
    SYPutUTF8String(program, text);
    SYEndPacket(program);
    SYFlush(program);
}

// In an input of formulas everything is typed as maxima has it, where a name before a bracket is called.
bool isInput = false;

// Maxima wants the sign that formulas leave out: 2 x, but f(x).
bool areFactors(std::string const& left, std::string const& right)
{
    auto const isWord = [](char c) { return std::isalnum((unsigned char)c) || c == '%'; };
    auto const word = std::find_if_not(left.rbegin(), left.rend(), isWord).base();
    if (isInput && word != left.end() && !std::isdigit((unsigned char)*word) && right.starts_with('('))
        return false;
    return !left.empty() && (isWord(left.back()) || left.back() == ')') && !right.empty() &&
           (isWord(right.front()) || (right.front() == '(' && right.size() > 1));
}

// A text; of boxes what they stand for: fractions, powers and roots in one line, else piece by piece.
std::string takeInput()
{
    std::string text;
    if (SYGetType(program) != SYTypeFunction) {
        SYGetUTF8String(program, &text);
        return text;
    }
    char const* name = "";
    int count = 0;
    SYGetFunction(program, &name, &count);
    std::string const head = name;
    SYDisownSymbol(program, name);
    if (head == "MakeExpression")
        return takeInput(); // behind the boxes stands the name of their form
    if (head == "SqrtBox")
        return "sqrt(" + takeInput() + ")";
    if (head == "FractionBox" || head == "SuperscriptBox") {
        std::string const first = takeInput();
        return "((" + first + (head == "FractionBox" ? ")/(" : ")^(") + takeInput() + "))";
    }
    for (; count > 0; --count) {
        std::string const part = takeInput();
        text += (areFactors(text, part) ? "*" : "") + part;
    }
    return text;
}

// The program asks for a formula of an input in maxima's language. Nothing else is known here.
std::string answerRequest()
{
    char const* name = "";
    int count = 0;
    if (SYGetType(program) != SYTypeFunction || !SYGetFunction(program, &name, &count))
        return "$Failed";
    bool const isFormula = std::string(name) == "BoxForm`ConvertForm";
    SYDisownSymbol(program, name);
    return isFormula ? takeInput() : "$Failed";
}

// The program asks the user, and gives the answer as a packet.
std::string ask(std::string const& question)
{
    send("InputStringPacket", question);
    SYNewPacket(program);
    return takeInput();
}

// The user chooses what to do: "c" to go on, "a" to abort, "i" to look into the evaluation.
std::string askAtInterrupt()
{
    SYPutFunction(program, "MenuPacket", 2);
    SYPutInteger(program, 1);
    SYPutString(program, "Interrupt> ");
    SYEndPacket(program);
    SYFlush(program);
    SYNewPacket(program);
    return takeInput();
}

// Maxima, at the other ends of two pipes.

pid_t maxima;
int toMaxima, fromMaxima;
std::string arrived;

void tell(std::string const& line)
{
    if (write(toMaxima, (line + '\n').data(), line.size() + 1) < 0)
        _exit(1);
}

void startMaxima()
{
    int in[2], out[2];
    if (pipe(in) != 0 || pipe(out) != 0)
        _exit(1);
    maxima = fork();
    if (maxima == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this kernel
        dup2(in[0], STDIN_FILENO);
        dup2(out[1], STDOUT_FILENO);
        for (int const end : {in[0], in[1], out[0], out[1]})
            close(end);
        execlp("maxima", "maxima", "--quiet", nullptr);
        _exit(127);
    }
    close(in[0]);
    close(out[1]);
    toMaxima = in[1];
    fromMaxima = out[0];
    // Its prompts and questions stand between two characters that nothing else has.
    tell(":lisp (progn (setf *prompt-prefix* (string (code-char 1)) *prompt-suffix* (string (code-char 2)))"
         " (values))\n(display2d: false, linel: 100000)$");
}

// What it says up to the next prompt or question.
struct Answer
{
    std::string said, question;
    int aborts = 0; // how often the program has asked, five times a second

    bool isAborted() const { return aborts > 0; }
    bool isLast() const { return question.starts_with("(%i"); }
};
Answer listen()
{
    Answer answer;
    while (arrived.find('\2') == arrived.npos) {
        SYReady(program); // the function for messages is called from within the library alone
        if (message == SYMessageTerminate || SYError(program) != SYErrorNone)
            _exit(0);
        if (message == SYMessageInterrupt && askAtInterrupt() == "a")
            message = SYMessageAbort;
        // Again after a second: one that comes before a statement runs is lost.
        if (message == SYMessageAbort && answer.aborts++ % 5 == 0)
            kill(maxima, SIGINT);
        message = 0;
        pollfd news{fromMaxima, POLLIN, 0};
        if (poll(&news, 1, 50) <= 0)
            continue;
        char block[65536];
        ssize_t const size = read(fromMaxima, block, sizeof block);
        if (size <= 0) {
            send("TextPacket", "Maxima has ended, or is not installed.");
            _exit(1);
        }
        arrived.append(block, std::size_t(size));
    }
    std::size_t const start = arrived.find('\1'), end = arrived.find('\2');
    answer.said = arrived.substr(0, start);
    answer.question = arrived.substr(start + 1, end - start - 1);
    arrived.erase(0, end + 1);
    return answer;
}

// Takes the first statement of an input, with the ";" or "$" at its end.
std::string takeStatement(std::string& input)
{
    bool isInString = false;
    std::size_t end = 0;
    for (; end < input.size() && (isInString || (input[end] != ';' && input[end] != '$')); ++end)
        if (input[end] == '"' && (end == 0 || input[end - 1] != '\\'))
            isInString = !isInString;
    std::string const statement = end < input.size() ? input.substr(0, end + 1) : input + ';';
    input.erase(0, end + 1);
    return statement;
}

// A result begins with its name, such as "(%o3) "; what stands in front was printed.
void show(std::string said, int number)
{
    std::size_t const name = said.find("(%o");
    if (std::string const printed = said.substr(0, name); printed.find_first_not_of(" \n") != printed.npos)
        send("TextPacket", printed);
    if (name == said.npos)
        return;
    said.erase(said.find_last_not_of('\n') + 1);
    send("OutputNamePacket", "Out[" + std::to_string(number) + "]= ");
    send("ReturnTextPacket", said.substr(said.find(' ', name) + 1));
}

void evaluate(std::string input, int number)
{
    message = 0; // what came before was not meant for this input
    while (input.find_first_not_of(" \n;$") != input.npos) {
        tell(takeStatement(input));
        Answer answer = listen();
        for (; !answer.isLast() && !answer.isAborted(); answer = listen())
            tell(ask(answer.said + answer.question) + ';');
        if (answer.isAborted())
            return send("ReturnTextPacket", "$Aborted");
        show(answer.said, number);
    }
}

}

int main(int count, char** words)
{
    int error = 0;
    program = SYOpenArgcArgv(SYInitialize(), count, words, &error);
    if (!program || !SYConnect(program))
        return 1;
    SYSetMessageHandler(program, [](SYLink*, int code, int) { message = code; });
    startMaxima();
    listen();
    int number = 1;
    send("InputNamePacket", "In[1]:= ");
    char const* head;
    int arguments;
    while (SYGetFunction(program, &head, &arguments)) {
        std::string const packet = std::string(head).substr(std::string(head).rfind('`') + 1);
        SYDisownSymbol(program, head);
        if (packet == "EnterTextPacket" || packet == "EnterExpressionPacket") {
            isInput = true;
            std::string const input = takeInput();
            isInput = false;
            evaluate(input, number);
            send("InputNamePacket", "In[" + std::to_string(++number) + "]:= ");
        } else if (packet == "EvaluatePacket") {
            send("ReturnPacket", answerRequest());
        }
        SYNewPacket(program);
    }
}
