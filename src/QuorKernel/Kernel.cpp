#include "QuorKernel/Kernel.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <new>
#include <ranges>
#include <thread>

namespace {

constexpr std::chrono::milliseconds LookInterval(1);
// Whoever waits inside an evaluation wakes now and then, to see whether it is to stop.
constexpr int WaitMicroseconds = 20'000;

Kernel* runningKernel = nullptr;

Kernel::Clock::time_point timeAfter(double seconds)
{
    const std::chrono::duration<double> delay(std::clamp(seconds, 0., 1e9));
    return Kernel::Clock::now() + std::chrono::duration_cast<Kernel::Clock::duration>(delay);
}

// For who wants to see what programs send.
void keepPacket(ExprObject const& packet)
{
    static char const* const file = std::getenv("QUORKERNEL_PACKETS");
    if (file)
        std::ofstream(file, std::ios::app) << ExprToString(&packet) << '\n';
}

}

struct Kernel::PacketRow
{
    char const* name;
    void (Kernel::*handler)(ExprObject const* content);
};

Kernel::PacketRow const Kernel::packetRows[] = {
    {"EnterExpressionPacket", &Kernel::enterExpression},
    {"EnterTextPacket", &Kernel::enterText},
    {"Enter", &Kernel::enterAndReturn},
    {"EvaluatePacket", &Kernel::evaluateAndReturn},
};

Kernel::Kernel(SYEnvironment* linkEnvironment, SYLink* mainLink)
    : resultForm(Symbol::StandardForm), environment(linkEnvironment), main(mainLink), answering(mainLink)
{
    runningKernel = this;
    values.watchers.push_back(&dynamics);
    SYSetMessageHandler(main, receiveMessage);
    RegisterFrontEndRequests(); // those of the kernel's own functions of the same names come after them
    RegisterDefinitions();
    RegisterControlFunctions();
    RegisterNumberFunctions();
    RegisterListFunctions();
    RegisterTextFunctions();
    RegisterMarkupFunctions();
    RegisterPlotFunctions();
    RegisterGraphicsAnswers();
    RegisterFrontEndFunctions();
    RegisterDynamicFunctions();
    RegisterDebuggerFunctions();
    if (algebra.isInstalled())
        RegisterAlgebraFunctions();
}

Kernel::~Kernel()
{
    runningKernel = nullptr;
}

Kernel& Kernel::running()
{
    return *runningKernel;
}

void Kernel::run()
{
    try {
        startAlgebra();
        sendPrompt();
        for (;;) {
            serveNextPacket();
            ReleaseWaitingExprs();
        }
    } catch (QuitSignal) {
    }
}

// Sending.

void Kernel::send(char const* head, std::initializer_list<ExprRef> arguments)
{
    SYPutFunction(answering, head, int(arguments.size()));
    for (ExprRef const& argument : arguments)
        debugger.unmarked(argument)->putToLink(answering);
    // What is too large or too deep for a link still gets an answer.
    if (!SYEndPacket(answering) && SYClearError(answering)) {
        SYPutFunction(answering, head, 1);
        ExprRef(Symbol::Failed)->putToLink(answering);
        SYEndPacket(answering);
    }
    SYFlush(answering);
}

ExprRef Kernel::ask(char const* head, std::initializer_list<ExprRef> arguments)
{
    send(head, arguments);
    return waitForAnswer();
}

void Kernel::print(std::string const& linkText)
{
    send("TextPacket", {MakeStringExpr(linkText + "\n")});
}

void Kernel::report(char const* symbol, char const* tag, std::string const& text)
{
    ++reports;
    if (heldReports)
        return heldReports->held.push_back({symbol, tag, text});
    const std::string name = std::string(symbol) + "::" + tag;
    debugger.messageSent(name);
    if (isEvaluating && !said.insert(text).second)
        return;
    send("MessagePacket", {MakeSymbolExpr(symbol), MakeStringExpr(tag)});
    send("TextPacket", {MakeStringExpr(name + ": " + text)});
}

HeldReports::HeldReports(Kernel& kernel) : kernel(kernel), former(std::exchange(kernel.heldReports, this))
{}

void HeldReports::tell()
{
    end();
    for (auto const& [symbol, tag, text] : std::exchange(held, {}))
        kernel.report(symbol.c_str(), tag.c_str(), text);
}

void Kernel::sendPrompt()
{
    reportUpdates();
    send("InputNamePacket", {MakeStringExpr("In[" + std::to_string(outputs.size() + 1) + "]:= ")});
}

void Kernel::reportUpdates()
{
    if (dynamics.hasChanged())
        send("FrontEnd`UpdateDynamicObjects", {dynamics.takeChanged()});
}

void Kernel::sendResult(ExprObject const* value)
{
    if (value == BuiltinSymbol(Symbol::Null))
        return;
    const bool isText = resultForm == Symbol::OutputForm || resultForm == Symbol::InputForm;
    ExprRef written = carryOut([&]() -> ExprRef {
        return isText ? MakeStringExpr(WriteForm(value, resultForm.get())) : MakeBoxes(value);
    });
    if (written == Symbol::Aborted)
        written = MakeStringExpr(written->text());
    send("OutputNamePacket", {MakeStringExpr("Out[" + std::to_string(outputs.size()) + "]= ")});
    if (isText)
        send("ReturnTextPacket", {written});
    else
        send("ReturnExpressionPacket", {MakeFunctionExpr(Symbol::BoxData, written, resultForm)});
}

// Packets.

void Kernel::serveNextPacket()
{
    SYLink* const links[] = {main, preemptive};
    Clock::duration time = std::chrono::hours(1);
    if (dialogDepth > 0) // an abort is no packet
        time = std::chrono::milliseconds(100);
    if (const auto update = dynamics.nextUpdate())
        time = std::clamp(*update - Clock::now(), Clock::duration(0), time);
    const long microseconds = std::chrono::ceil<std::chrono::microseconds>(time).count();
    const int ready = SYReadyParallel(environment, links, preemptive ? 2 : 1, int(microseconds / 1'000'000),
                                      int(microseconds % 1'000'000));
    if (ready >= 0) {
        servePacket(links[ready]);
        return;
    }
    dynamics.collectDue();
    const Temporarily there(answering, service ? service : main);
    reportUpdates();
}

void Kernel::servePacket(SYLink* link)
{
    const Temporarily there(answering, link);
    if (const ExprRef packet = readPacket(link))
        dispatch(packet.get());
}

// Links carry more levels than expressions have. Without the main link there is nothing left to do.
ExprRef Kernel::readPacket(SYLink* link)
{
    const SYScopedMark start(link);
    if (const ExprRef packet = ReadExprFromLink(link)) {
        keepPacket(*packet);
        return WithShortSymbolNames(packet.get());
    }
    if (SYClearError(link)) {
        start.seek();
        SYToken function, head;
        const bool hasHead = SYReadToken(link, &function) && function.type == SYTypeFunction &&
                             SYReadToken(link, &head) && head.type == SYTypeSymbol;
        const std::string name(hasHead ? ShortSymbolName(head.text) : std::string_view());
        SYNewPacket(link);
        refusePacket(name);
    } else if (link == main)
        throw QuitSignal();
    else
        preemptive = nullptr; // it stays open until the end: somebody may be answering it
    return nullptr;
}

// Whoever waits for an answer gets one.
void Kernel::refusePacket(std::string_view head)
{
    if (head == "EnterExpressionPacket" || head == "EnterTextPacket")
        answerInputs([]() -> std::vector<ExprRef> {
            throw SyntaxFault{0, Told("The expression is nested too deeply.")};
        });
    else if (head == "EvaluatePacket" || head == "Enter")
        send("ReturnPacket", {Symbol::Failed});
}

// What stands on the link that is being answered, once it is there.
ExprRef Kernel::waitForPacket()
{
    const Temporarily waiting(isWaiting, true);
    for (;;) {
        const int ready = SYReadyParallel(environment, &answering, 1, 0, WaitMicroseconds);
        if (ready == 0) {
            if (ExprRef packet = readPacket(answering))
                return packet;
            if (answering != main && answering != preemptive)
                throw AbortSignal(); // nobody is left to answer
        }
        serveUrgentPacket();
        stopIfAsked();
    }
}

ExprRef Kernel::waitForAnswer()
{
    for (;;) {
        const ExprRef packet = waitForPacket();
        for (char const* answer : {"ReturnPacket", "TextPacket", "EnterTextPacket"})
            if (packet->hasHead(answer))
                return packet->length() ? ExprRef(packet->part(1)) : ExprRef(Symbol::Null);
        dispatch(packet.get());
    }
}

// The front end shows dynamic contents while an evaluation runs. There is never a second one inside.
void Kernel::serveUrgentPacket()
{
    if (!preemptive || answering == preemptive || !SYReady(preemptive))
        return;
    isUrgentAborted = false; // what came before means nothing
    const Temporarily nested(isNested, true);
    const Temporarily otherValue(hasNoValue, false);
    const Temporarily inDecimals(keepsExact, false);
    const Temporarily unlimited(limits, {});
    const Temporarily otherUses(letterUses, nullptr);
    const DynamicObjects::Evaluation apart(dynamics, 0);
    servePacket(preemptive);
}

void Kernel::dispatch(ExprObject const* packet)
{
    // It may come while something is evaluated, with which it has nothing to do.
    const Temporarily apart(static_cast<LettersInUse&>(values), {});
    const Temporarily spoken(heldReports, nullptr);
    for (PacketRow const& row : packetRows)
        if (packet->hasHead(row.name) && packet->length() > 0)
            return (this->*row.handler)(packet->part(1));
    std::fprintf(stderr, "QuorKernel: nothing is known of the packet %.200s\n", packet->debugPrint().c_str());
}

void Kernel::enterExpression(ExprObject const* content)
{
    const bool isBoxes = content->isCallOf(Symbol::MakeExpression) && content->length() > 0;
    inputRead = isBoxes ? ExprRef(content->part(1)) : ExprRef(Symbol::Null);
    answerInputs([&] {
        std::vector<ExprRef> inputs = isBoxes ? ReadInput(content->part(1)) : std::vector<ExprRef>{content};
        for (ExprRef& input : inputs)
            input = debugger.settled(input);
        return inputs;
    });
}

void Kernel::enterText(ExprObject const* content)
{
    inputRead = content;
    answerInputs([&] { return ReadInput(content); });
}

void Kernel::answerInputs(std::function<std::vector<ExprRef>()> const& read)
{
    writtenCalls.clear();
    values.forgetCalls();
    writtenFactors.clear();
    namesLog = takesLength = false;
    factorBehindCall.clear();
    try {
        for (ExprRef const& input : read()) {
            if (dialogDepth > 0 && input->isCallOf("Return", 0)) {
                isDialogOver = true;
                return;
            }
            answerInput(input);
        }
    } catch (SyntaxFault const& fault) {
        report("Syntax", "sntx", fault.text);
        send("SyntaxPacket", {MakeIntegerExpr(fault.position)});
    }
    sendPrompt();
}

// Each % is the result that it stands for when the input comes. Functions and what is live go on with that,
// whatever is calculated later.
ExprRef Kernel::withResults(ExprObject const* part)
{
    if (!part->isCall())
        return part;
    const bool isResult = part->hasHead("Out") && (part->length() == 0 || part->part(1)->isMachineInteger());
    if (isResult)
        return AsAnswer(output(part->length() ? part->partInteger(1) : -1));
    // Out[k] is another one for each k.
    return ExprMapParts(part, [this](ExprObject const* inner) { return withResults(inner); });
}

// Which letters that an input is about, as x in diff(x^2, x), give it their values elsewhere.
class LetterUses final : public SymbolWatcher
{
public:
    LetterUses(SymbolValues& values, ExprRef const& input)
        : input(input), values(values), letters(LettersWithin(input.get()))
    {
        if (!letters.empty())
            values.watchers.push_back(this);
    }
    ~LetterUses() { std::erase(values.watchers, this); }
    LetterUses(LetterUses const&) = delete;

    void symbolRead(ExprObject const* symbol) override
    {
        const ExprRef letter(symbol);
        const SymbolValues::Value value = values.get(symbol);
        if (!values.leavesLetters && IsAmong(letter, letters) && !IsAmong(letter, used) &&
            !IsAmong(letter, values.open) && value.expression && !value.isLocal)
            used.push_back(letter);
    }
    void symbolChanged(ExprObject const*) override {}

    bool areIn(ExprObject const* value) const { return ContainsAnyLetter(value, used); }

    ExprRef const input;

private:
    SymbolValues& values;
    std::vector<ExprRef> const letters;
    std::vector<ExprRef> used;
};

ExprRef Kernel::withUsedValues(ExprRef const& value) const
{
    return letterUses && letterUses->areIn(value.get()) ? WithExactValues(ValueOfAnswer(value.get()).get())
                                                        : value;
}

bool Kernel::isStatement(ExprObject const* call) const
{
    const ExprRef input = inputAnswered();
    return input && IsAmong(call, StatementsIn(input));
}

ExprRef Kernel::inputAnswered() const
{
    return letterUses ? letterUses->input : nullptr;
}

void Kernel::answerInput(ExprRef written)
{
    written = WithDerivatives(written);
    const unsigned reportsBefore = reports;
    const Temporarily exact(keepsExact, algebra.isInstalled());
    hasNoValue = false;
    const ExprRef input = written->containsSymbolNamed("Out")
                              ? carryOut([&] { return WithDerivatives(withResults(written.get())); })
                              : written;
    LetterUses uses(values, input);
    const Temporarily used(letterUses, &uses);
    ExprRef value(input);
    hiddenResult = nullptr;
    if (!hasNoValue)
        value = debugger.unmarked(remarked(
            input.get(), [&] { return carryOut([&] { return withUsedValues(evaluate(input.get())); }); }));
    if (reports == reportsBefore && !keepsExact)
        value = GatherNumbers(value.get());
    outputs.push_back(hasNoValue ? ExprRef(Symbol::Failed) : hiddenResult ? hiddenResult : value);
    const bool isUnderstood = keepsExact && reports == reportsBefore;
    if (const std::optional<Remark> remark = RemarkOnInput(debugger.unmarked(written).get(), value);
        remark && !said.contains(remark->text) &&
        (reports == reportsBefore || value != debugger.unmarked(input)))
        report("General", remark->tag, remark->text);
    // What was not understood is no answer to itself.
    if (isUnderstood || reports == reportsBefore || value != debugger.unmarked(input))
        sendResult(value.get());
    else
        outputs.back() = Symbol::Failed;
}

ExprRef Kernel::remarked(ExprObject const* input, std::function<ExprRef()> const& work)
{
    const Temporarily explaining(formerReports, reports);
    const ExprRef value = work();
    const OpenSymbols needless(values.open, ParametersDefinedBy(debugger.unmarked(input).get()));
    remarkOn(value);
    return value;
}

void Kernel::remarkOn(ExprRef const& value)
{
    const std::optional<Remark> remark =
        formerReports == reports ? RemarkOn(debugger.unmarked(value).get()) : std::nullopt;
    if (remark)
        report("General", remark->tag, remark->text);
}

ExprRef Kernel::carryOutRequest(ExprObject const* request, std::function<ExprRef()> const& work)
{
    const Temporarily silent(formerReports, {});
    return request->head()->isCallOf(Symbol::Function) ? remarked(request, work) : work();
}

void Kernel::enterAndReturn(ExprObject const* content)
{
    evaluateAndReturn(MakeFunctionExpr("ToExpression", content).get());
}

void Kernel::evaluateAndReturn(ExprObject const* content)
{
    const ExprRef value = carryOutRequest(content, [&] { return evaluate(content); });
    reportUpdates();
    send("ReturnPacket", {value});
}

// Evaluations.

ExprRef Kernel::evaluate(ExprObject const* expression)
{
    return carryOut([expression] {
        const ExprRef value = Evaluate(expression);
        const bool isInput = expression->isCallOf(Symbol::MakeExpression) && value->hasHead("HoldComplete");
        return WithExactValues((isInput && value->length() == 1 ? Evaluate(value->part(1)) : value).get());
    });
}

ExprRef Kernel::carryOut(std::function<ExprRef()> const& work)
{
    if (!isEvaluating) {
        isInterrupted = isAborted = isUrgentAborted = false; // what came in between means nothing
        said.clear();
        hasNoValue = false;
    }
    const Temporarily running(isEvaluating, true);
    try {
        return work();
    } catch (AbortSignal) {
        return Symbol::Aborted;
    } catch (ReturnSignal const& signal) {
        return signal.value;
    } catch (NoValueSignal) {
        hasNoValue = true;
        return Symbol::Null;
    } catch (std::bad_alloc const&) {
        report("General", "nomem", Told("There is not enough memory for this evaluation."));
        return Symbol::Aborted;
    }
}

bool Kernel::isCalled(ExprObject const* name) const
{
    const std::string_view written = name->text();
    const bool isWord = written.size() > 1 && std::isalpha(static_cast<unsigned char>(written[0]));
    return isWord || !FunctionMeantBy(written).empty();
}

ExprRef Kernel::findOutput(int number) const
{
    const auto isResult = [](ExprRef const& value) { return value != Symbol::Null; };
    auto results = std::views::reverse(outputs) | std::views::filter(isResult) |
                   std::views::drop(std::max(-number, 1) - 1);
    ExprRef value(Symbol::Failed);
    if (number <= 0 && !results.empty())
        value = *results.begin();
    else if (number > 0 && number <= int(outputs.size()))
        value = outputs[std::size_t(number - 1)];
    return value != Symbol::Failed && value != Symbol::Aborted ? value : nullptr;
}

ExprRef Kernel::output(int number)
{
    if (ExprRef value = findOutput(number))
        return value;
    report("Out", "none", Told("There is no result that % stands for."));
    throw NoValueSignal();
}

void Kernel::pause(double seconds)
{
    for (const Clock::time_point end = timeAfter(seconds); Clock::now() < end; lookAround())
        std::this_thread::sleep_for(LookInterval);
}

// Interruptions.

void Kernel::receiveMessage(SYLink* link, int code, int)
{
    if (code == SYMessageTerminate)
        std::exit(0);
    Kernel& kernel = running();
    kernel.isInterrupted |= code == SYMessageInterrupt && kernel.isEvaluating;
    if (code == SYMessageAbort && (kernel.isEvaluating || kernel.dialogDepth > 0))
        (link == kernel.preemptive ? kernel.isUrgentAborted : kernel.isAborted) = true;
}

void Kernel::lookAround()
{
    const Clock::time_point now = Clock::now();
    if (now - lastLook < LookInterval)
        return;
    lastLook = now;
    for (SYLink* const link : {main, preemptive, service})
        if (link)
            SYReady(link); // messages arrive
    if (!SYFlush(main))
        throw QuitSignal(); // the front end is gone
    serveUrgentPacket();
    stopIfAsked();
}

// An abort on the main link ends an urgent evaluation and then the one around it; one on the preemptive link
// only what is evaluated there.
void Kernel::stopIfAsked()
{
    const bool isUrgent = answering == preemptive;
    if (isUrgent ? isAborted || isUrgentAborted : isAborted) {
        (isUrgent ? isUrgentAborted : isAborted) = false;
        throw AbortSignal();
    }
    if (!isNested && !isWaiting && std::exchange(isInterrupted, false))
        showInterruptMenu();
    for (TimeLimit const* limit : limits)
        if (limit->isOver())
            throw TimeOverSignal{limit};
}

void Kernel::showInterruptMenu()
{
    const Temporarily there(answering, main);
    const Temporarily unlimited(limits, {});
    send("MenuPacket", {MakeIntegerExpr(1), MakeStringExpr("Interrupt> ")});
    ExprRef answer = waitForPacket();
    for (; !answer->isString(); answer = waitForPacket())
        dispatch(answer.get());

    const std::string_view choice = answer->text();
    if (choice == "a")
        throw AbortSignal();
    if (choice == "exit")
        throw QuitSignal();
    if (choice == "i")
        runDialog();
}

void Kernel::runDialog()
{
    const Temporarily idle(isEvaluating, false);
    const Temporarily unlimited(limits, {});
    const Temporarily isOver(isDialogOver, false);
    const Temporarily deeper(dialogDepth, dialogDepth + 1);
    const Temporarily ownLines(outputs);
    send("BeginDialogPacket", {MakeIntegerExpr(dialogDepth)});
    sendPrompt();
    while (!isDialogOver && !isAborted)
        serveNextPacket();
    send("EndDialogPacket", {MakeIntegerExpr(dialogDepth)});
    if (!isDialogOver)
        stopIfAsked();
}

TimeLimit::TimeLimit(double seconds) : end(timeAfter(seconds))
{
    Kernel::running().limits.push_back(this);
}

TimeLimit::~TimeLimit()
{
    std::erase(Kernel::running().limits, this);
}

// Parallel links.

void Kernel::openParallelLinks()
{
    char const* const words[] = {"-linkmode", "listen"};
    int error;
    for (SYLink*& link : listening)
        if (link = SYOpenInEnv(environment, 2, words, &error); !link)
            return;
    const ExprRef names = MakeListExpr(MakeStringExpr(SYLinkName(listening[0])),
                                       MakeStringExpr(SYLinkName(listening[1])), MakeStringExpr("Automatic"));
    ask("CallPacket", {MakeFunctionExpr("OpenParallelLinksPacket", names)});
    for (SYLink*& link : listening)
        SYClose(std::exchange(link, nullptr));
}

bool Kernel::connectParallelLink(bool isPreemptive)
{
    SYLink*& link = listening[isPreemptive];
    if (!link || !SYConnect(link))
        return false;
    SYSetMessageHandler(link, receiveMessage);
    (isPreemptive ? preemptive : service) = std::exchange(link, nullptr);
    return true;
}
