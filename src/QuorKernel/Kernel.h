// The stand-in kernel: speaks the packets of the front end, and evaluates what a calculator can. What is
// exact or has letters it asks the algebra, and where that is not installed it says so.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/Algebra.h"
#include "QuorKernel/Debugger.h"
#include "QuorKernel/DynamicObjects.h"
#include "QuorKernel/ModuleUses.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolValues.h"
#include "QuorKernel/Variables.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <initializer_list>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

struct SyntaxFault;
class TimeLimit;

class HeldReports;
class LetterUses;
class TypedInput;

class Kernel
{
public:
    using Clock = std::chrono::steady_clock;

    Kernel(SYEnvironment* environment, SYLink* mainLink);
    virtual ~Kernel();
    Kernel(Kernel const&) = delete;
    static Kernel& running();

    // Serves the front end until it closes the link or ends the program.
    void run();

    // Every evaluation counts its steps. Now and then messages, urgent packets and the clock get their turn.
    void step()
    {
        if (++steps % StepsBetweenLooks == 0) [[unlikely]]
            lookAround();
    }
    void pause(double seconds);
    // For who waits for another program. Whoever wants to stop is heard.
    void wait() { lookAround(); }

    // Sends a packet on the link that is being answered.
    void send(char const* head, std::initializer_list<ExprRef> arguments);
    // Sends one and waits for its answer; other packets are served meanwhile.
    ExprRef ask(char const* head, std::initializer_list<ExprRef> arguments);
    void print(std::string const& linkText);
    void report(char const* symbol, char const* tag, std::string const& text);
    // Explains a value that is not shown, or that nobody wants: one for each evaluation of the user.
    void remarkOn(ExprRef const& value);
    // Work for the front end, which can be aborted: however it ends, there is a value.
    ExprRef carryOut(std::function<ExprRef()> const& work);
    // Evaluates for the front end, which explains nothing, or for who has pressed a button.
    ExprRef carryOutRequest(ExprObject const* request, std::function<ExprRef()> const& work);

    // In x - f(x)/diff(f(x), x) the derivative has the value of x, which diff(f(x), x) alone has not.
    ExprRef withUsedValues(ExprRef const& value) const;
    ExprRef inputAnswered() const; // null for none
    // Whether that is this input, or stands in it between semicolons: it is carried out once.
    bool isStatement(ExprObject const* call) const;

    // Serves inputs inside the running evaluation until Return[] comes. An abort that meets none of them ends
    // it too, and what has opened it.
    void runDialog();
    void endDialog() { isDialogOver = true; }
    // Only what the user evaluates stops for the debugger; others wait for their values.
    bool mayHalt() const { return isEvaluating && !isNested && answering == main; }
    // Two more links, so that the front end need not wait while this one is busy.
    void openParallelLinks();
    bool connectParallelLink(bool isPreemptive);

    // Whether a round bracket behind that token calls it, or would be taken for a call.
    virtual bool isCalled(ExprObject const* name) const;
    // An earlier output by its number; 0 or less counts back from the last one. What needs one that is not
    // there has no value.
    ExprRef output(int number);
    // The same without a word: null where there is none.
    ExprRef findOutput(int number) const;

    SymbolValues values;
    Algebra algebra;
    // Whether 1/3 is a third: in what the user evaluates, but for plots and all else that takes decimal
    // numbers.
    bool keepsExact = false;
    DynamicObjects dynamics;
    ModuleUses moduleUses{values};
    int introduced = 0; // the module that the front end speaks of
    Debugger debugger;
    // Names before round brackets in what is being answered that are factors there, as they are typed, and
    // whether a product would need no brackets: then a call may be meant.
    std::map<std::string, bool, std::less<>> writtenCalls;
    std::set<std::string, std::less<>> writtenFactors; // those before a *
    bool namesLog = false;                             // without a base
    bool takesLength = false;                          // by bars around a list
    std::set<std::string, std::less<>> toldOnce;       // the tags
    std::string factorBehindCall;                      // the 2 of diff(x^3, x)(2)
    ExprRef inputRead;                                 // as it was typed
    ExprRef hiddenResult; // of the input that is being answered, by a semicolon at its end
    // By which functions were said to be constant: A after P(A) = 0.3.
    std::map<std::string, std::string> lettersOfConstants;
    TypedInput* typedInput = nullptr; // that is being read
    ExprRef resultForm;
    Language language = Language::English; // of messages
    bool hasSentNames = false;             // the front end knows the functions of this kernel
    // New symbols stand in it; those of Global` are written without it.
    std::string currentContext = "Global`";

protected:
    // What a kernel for another language does otherwise.
    virtual void startAlgebra() { algebra.start(); }
    virtual void enterExpression(ExprObject const* content);
    virtual void enterText(ExprObject const* content);
    virtual void evaluateAndReturn(ExprObject const* content);

    void sendPrompt();
    void reportUpdates();
    std::vector<ExprRef> outputs;

private:
    friend class TimeLimit;
    friend class HeldReports;
    static constexpr unsigned StepsBetweenLooks = 1000;
    struct PacketRow;
    static PacketRow const packetRows[];

    // Packets.
    void serveNextPacket();
    void serveUrgentPacket();
    void servePacket(SYLink* link);
    ExprRef readPacket(SYLink* link);
    void refusePacket(std::string_view head);
    ExprRef waitForPacket();
    ExprRef waitForAnswer();
    void dispatch(ExprObject const* packet);
    void enterAndReturn(ExprObject const* content);

    ExprRef evaluate(ExprObject const* expression);
    void answerInputs(std::function<std::vector<ExprRef>()> const& read);
    ExprRef withResults(ExprObject const* part);
    void answerInput(ExprRef written);
    ExprRef remarked(ExprObject const* input, std::function<ExprRef()> const& work);
    void sendResult(ExprObject const* value);

    // Interruptions.
    static void receiveMessage(SYLink* link, int code, int argument);
    void lookAround();
    void stopIfAsked();
    void showInterruptMenu();

    Variables variables;
    SYEnvironment* const environment;
    SYLink* const main;
    SYLink *service = nullptr, *preemptive = nullptr;
    SYLink* listening[2] = {}; // for them, until the front end has connected
    SYLink* answering;         // where the packet came from that is being served

    int dialogDepth = 0;
    bool isDialogOver = false;
    bool isEvaluating = false;
    bool isWaiting = false;  // for a packet, inside an evaluation
    bool isNested = false;   // an urgent evaluation runs inside another one
    bool hasNoValue = false; // what was evaluated last, as a message has said
    bool isInterrupted = false, isAborted = false;
    bool isUrgentAborted = false; // what is evaluated for the preemptive link
    unsigned steps = 0;
    unsigned reports = 0; // made so far
    HeldReports* heldReports = nullptr;
    LetterUses* letterUses = nullptr; // by the input that is being answered
    std::set<std::string> said; // in the evaluation that is running, where a call can be tried several times
    std::optional<unsigned> formerReports; // before the evaluation of the user that is running
    Clock::time_point lastLook;
    std::vector<TimeLimit*> limits;
};

// While this lives, nothing is reported: whether somebody wants to hear it shows at the end of a try.
class HeldReports
{
public:
    explicit HeldReports(Kernel& kernel);
    ~HeldReports() { end(); }
    HeldReports(HeldReports const&) = delete;

    // What follows is reported again. What is held can still be told.
    void end() { kernel.heldReports = former; }
    void tell();
    void drop()
    {
        held.clear();
        end();
    }
    bool holdsSome() const { return !held.empty(); }
    bool holds(std::string_view tag) const
    {
        return std::ranges::find(held, tag, &Report::tag) != held.end();
    }

private:
    friend class Kernel;
    struct Report
    {
        std::string symbol, tag, text;
    };

    Kernel& kernel;
    HeldReports* const former;
    std::vector<Report> held;
};

// While this lives, the evaluation ends with a TimeOverSignal once the time is over.
class TimeLimit
{
public:
    explicit TimeLimit(double seconds);
    ~TimeLimit();
    TimeLimit(TimeLimit const&) = delete;

    bool isOver() const { return Kernel::Clock::now() >= end; }

private:
    Kernel::Clock::time_point const end;
};
struct TimeOverSignal
{
    TimeLimit const* limit;
};
