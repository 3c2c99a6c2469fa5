#include "QuorKernel/AlgebraProcess.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"

#include <array>
#include <cctype>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>

namespace {

constexpr int WaitMilliseconds = 5;
constexpr int LooksBetweenMeasures = 20;

void append(std::string& text, ExprObject const* expression);

void appendName(std::string& text, std::string_view name)
{
    text += '|';
    for (const char character : name) {
        if (character == '|' || character == '\\')
            text += '\\';
        text += character;
    }
    text += '|';
}

void appendString(std::string& text, std::string_view content)
{
    text += '"';
    for (const char character : content) {
        if (character == '"' || character == '\\')
            text += '\\';
        text += character == '\n' ? ' ' : character;
    }
    text += '"';
}

void appendReal(std::string& text, double value)
{
    if (!std::isfinite(value)) {
        text += "|Indeterminate|";
        return;
    }
    std::array<char, 32> digits;
    const auto [end, error] =
        std::to_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::scientific);
    text.append(digits.data(), end);
}

void append(std::string& text, ExprObject const* expression)
{
    char buffer[LongestMachineNumber];
    switch (expression->kind()) {
    case ExprKind::Symbol:
        return appendName(text, expression->text());
    case ExprKind::String:
        return appendString(text, expression->text());
    case ExprKind::MachineInteger:
    case ExprKind::BigInteger:
        text += WriteNumber(expression, buffer);
        return;
    case ExprKind::MachineReal:
    case ExprKind::BigReal:
        return appendReal(text, expression->realValue());
    default:
        text += '(';
        append(text, expression->head());
        for (int i = 1; i <= expression->length(); ++i) {
            text += ' ';
            append(text, expression->part(i));
        }
        text += ')';
    }
}

// The other way. What it reads has been written by our own engine.
class TreeReader
{
public:
    explicit TreeReader(std::string_view line) : text(line) {}

    ExprRef read()
    {
        skipBlanks();
        if (text.empty())
            return nullptr;
        if (text[0] == '(')
            return readCall();
        if (text[0] == '|')
            return MakeSymbolExpr(readQuoted('|'));
        if (text[0] == '"')
            return MakeStringExpr(readQuoted('"'));
        return readNumber();
    }

private:
    void skipBlanks() { text.remove_prefix(std::min(text.find_first_not_of(' '), text.size())); }

    ExprRef readCall()
    {
        text.remove_prefix(1);
        std::vector<ExprRef> parts;
        for (skipBlanks(); !text.empty() && text[0] != ')'; skipBlanks()) {
            parts.push_back(read());
            if (!parts.back())
                return nullptr;
        }
        if (text.empty())
            return nullptr;
        text.remove_prefix(1);
        if (parts.empty())
            return MakeListExpr(std::span<ExprRef const>());
        // A number with as many digits as were asked for.
        if (parts.size() == 2 && parts[0]->isSymbol() && parts[1]->isString() &&
            std::string_view(parts[0]->text()) == "Real")
            return MakeNumberExpr(parts[1]->text());
        return MakeFunctionExpr(parts[0], std::span(parts).subspan(1));
    }

    std::string readQuoted(char mark)
    {
        std::string content;
        std::size_t at = 1;
        for (; at < text.size() && text[at] != mark; ++at) {
            at += text[at] == '\\' && at + 1 < text.size();
            content += text[at];
        }
        text.remove_prefix(std::min(at + 1, text.size()));
        return content;
    }

    // Or a name all in capitals, which needs no bars.
    ExprRef readNumber()
    {
        const std::size_t length = std::min(text.find_first_of(" )"), text.size());
        const std::string_view token = text.substr(0, length);
        text.remove_prefix(length);
        if (std::isalpha(static_cast<unsigned char>(token[0])))
            return MakeSymbolExpr(token);
        if (token.find_first_of(".eE") == token.npos)
            return MakeNumberExpr(token);
        double value = 0;
        const auto [end, error] = std::from_chars(token.data(), token.data() + token.size(), value);
        return error == std::errc() && end == token.end() ? MakeRealExpr(value) : ExprRef();
    }

    std::string_view text;
};

std::string engineFile(char const* name)
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / "SystemFiles/Algebra" /
           name;
}

constexpr char const* usualProgram = "maxima";

// For tests, and for whoever has it elsewhere. Empty: there is none.
std::string programName()
{
    char const* const chosen = std::getenv("QUORKERNEL_ALGEBRA");
    return chosen ? chosen : usualProgram;
}

// What a process holds in memory, in bytes.
double memoryOf(pid_t process)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double size = 0, resident = 0;
    file >> size >> resident;
    return resident * double(sysconf(_SC_PAGESIZE));
}

double largestMemory()
{
    return 0.4 * double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE));
}

}

bool AlgebraProcess::isInstalled()
{
    const std::string name = programName();
    if (name.empty() || name.find('/') != name.npos)
        return !name.empty() && ::access(name.c_str(), X_OK) == 0;
    char const* const path = std::getenv("PATH");
    std::string_view folders = path ? path : "/usr/bin";
    while (!folders.empty()) {
        const std::size_t end = std::min(folders.find(':'), folders.size());
        if (::access((std::string(folders.substr(0, end)) + '/' + name).c_str(), X_OK) == 0)
            return true;
        folders.remove_prefix(std::min(end + 1, folders.size()));
    }
    return false;
}

void AlgebraProcess::start()
{
    if (process > 0 && ::waitpid(process, nullptr, WNOHANG) == process)
        process = -1; // somebody has ended it meanwhile
    if (process > 0 || !isInstalled())
        return;
    int in[2], out[2];
    if (::pipe2(in, O_CLOEXEC) != 0)
        return;
    Descriptor inputRead(in[0]), inputWrite(in[1]);
    if (::pipe2(out, O_CLOEXEC) != 0)
        return;
    Descriptor outputRead(out[0]), outputWrite(out[1]);
    const std::string name = programName(), saved = engineFile("engine");
    const bool isSaved = name == usualProgram && ::access(saved.c_str(), X_OK) == 0;
    process = ::fork();
    if (process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this kernel
        ::dup2(inputRead.get(), STDIN_FILENO);
        ::dup2(outputWrite.get(), STDOUT_FILENO);
        ::dup2(outputWrite.get(), STDERR_FILENO);
        ::close_range(3, ~0U, 0);
        if (isSaved) {
            ::setenv("GCL_MEM_MULTIPLE", "0.2", false); // of all memory, as maxima itself takes
            ::execl(saved.c_str(), saved.c_str(), nullptr);
        }
        ::execlp(name.c_str(), name.c_str(), "--very-quiet", nullptr);
        ::_exit(127);
    }
    input = std::move(inputWrite);
    output = std::move(outputRead);
    if (isSaved)
        return;
    std::string file;
    appendString(file, engineFile("engine.lisp"));
    send(":lisp (progn (load " + file + ") (serve))\n");
}

void AlgebraProcess::end()
{
    if (process > 0) {
        ::kill(process, SIGKILL);
        ::waitpid(process, nullptr, 0);
    }
    process = -1;
    input = Descriptor();
    output = Descriptor();
}

bool AlgebraProcess::send(std::string_view text)
{
    while (!text.empty()) {
        const ssize_t written = ::write(input.get(), text.data(), text.size());
        if (written < 0 && errno != EINTR)
            return false;
        text.remove_prefix(std::size_t(std::max<ssize_t>(written, 0)));
    }
    return true;
}

ExprRef AlgebraProcess::ask(ExprObject const* expression, ExprObject const* assumptions,
                            std::function<void()> const& wait)
{
    start();
    std::string request = "(";
    append(request, expression);
    request += " (";
    for (int i = 1; i <= assumptions->length(); ++i)
        append(request, assumptions->part(i));
    request += ") ())\n";
    ExprRef answer;
    try {
        answer = send(request) ? receive(wait) : nullptr;
    } catch (...) {
        end();
        start(); // for the next question
        throw;
    }
    if (!answer) {
        end();
        start();
    }
    return answer;
}

// The first line that is a tree. What else is written, such as a greeting, says nothing.
ExprRef AlgebraProcess::receive(std::function<void()> const& wait)
{
    std::string arrived;
    for (int looks = 1;; ++looks) {
        pollfd waiting{output.get(), POLLIN, 0};
        if (::poll(&waiting, 1, WaitMilliseconds) > 0) {
            std::array<char, 65536> block;
            const ssize_t size = ::read(output.get(), block.data(), block.size());
            if (size <= 0)
                return nullptr;
            const std::size_t before = arrived.size();
            arrived.append(block.data(), std::size_t(size));
            for (std::size_t end = arrived.find('\n', before); end != arrived.npos;
                 end = arrived.find('\n')) {
                const std::size_t start = arrived.substr(0, end).find("(|");
                if (start != arrived.npos)
                    return TreeReader(std::string_view(arrived).substr(start, end - start)).read();
                arrived.erase(0, end + 1);
            }
        }
        wait();
        if (looks % LooksBetweenMeasures == 0 && memoryOf(process) > largestMemory())
            return nullptr;
    }
}
