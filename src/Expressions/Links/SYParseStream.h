// A reader of one link with a current token and a stack of marks, for box readers that look ahead and go
// back.
//
// A reader opens a Frame, marks a place before it reads what it may need again (pushMark), reads with
// advanceToken, and goes back with rewindToMark. The frame removes its marks on every way out.
#pragma once

#include "Foundation/Errors/Messages.h"
#include "Synaptor/Synaptor.h"

#include <initializer_list>
#include <string>
#include <vector>

class SYParseStream
{
public:
    explicit SYParseStream(SYLink* link) : link_(link) {}
    ~SYParseStream();
    SYParseStream(SYParseStream const&) = delete;
    SYParseStream& operator=(SYParseStream const&) = delete;

    SYLink* link() const { return link_; }

    // Reads the next token and gives its type; 0 when there is none, and for a head that is no name, which is
    // skipped.
    int tokenType() const { return tokenType_; }
    // The text of a string, a symbol, or a function's head, good until the next token; else "".
    char const* tokenText() const { return tokenText_ ? tokenText_ : ""; }
    double tokenNumber() const { return tokenNumber_; }
    // Of a function token; -1 otherwise.
    int argCount() const { return argCount_; }

    // Drops the arguments of the current function.
    void releaseToken();
    void resetToken();

    void pushMark();
    void popMark();
    void rewindToMark();
    void pushFrame();
    void popFrame();
    void popAllMarks();

    // These consume nothing.
    bool isFunctionNamed(char const* head);

    // Lists of exactly two or three numbers.
    bool readPair(double* x, double* y);

    // A short text of the next expression, and of the one at the top mark, which goes; null while quiet.
    char const* describeExpression();
    char const* describeAtMark();

    // Says nothing while an outer reader reports the failures of nested reads.
    template <class... Arguments>
    void reportError(MessageNumber message, Arguments const&... arguments)
    {
        if (!isQuiet())
            ReportErrorToKernel(message, arguments...);
    }
    bool isQuiet() const { return quietDepth_ != 0; }

    // While it lives, failures are the outer reader's to report.
    class Quiet
    {
    public:
        explicit Quiet(SYParseStream& stream) : stream(stream) { ++stream.quietDepth_; }
        ~Quiet() { --stream.quietDepth_; }
        Quiet(Quiet const&) = delete;
        Quiet& operator=(Quiet const&) = delete;

    private:
        SYParseStream& stream;
    };

    class Frame
    {
    public:
        explicit Frame(SYParseStream& stream) : stream(stream) { stream.pushFrame(); }
        ~Frame() { stream.popFrame(); }
        Frame(Frame const&) = delete;
        Frame& operator=(Frame const&) = delete;

    private:
        SYParseStream& stream;
    };

private:
    // A List of exactly these.
    bool readNumbers(std::initializer_list<double*> numbers);

    SYLink* link_;
    int tokenType_ = SYTypeError;
    char const* tokenText_ = nullptr;
    double tokenNumber_ = 0;
    int argCount_ = -1;
    int quietDepth_ = 0;
    std::vector<SYMark*> markStack_; // null separates the frames
    std::string description_;
};

// Whether a box has the right number of arguments. With report they say what is wrong, by the box's name.
bool CheckArgCountExact(int count, char const* name, int expected, bool report);
bool CheckArgCountRange(int count, char const* name, int least, int most, bool report);
bool CheckArgCountAtLeast(int count, char const* name, int least, bool report);

// Reports a message through the stream when it is made, and ends the reading that throws it.
class SYParseException
{
public:
    template <class... Arguments>
    SYParseException(SYParseStream& stream, MessageNumber message, Arguments const&... arguments)
    {
        stream.reportError(message, arguments...);
    }
};
