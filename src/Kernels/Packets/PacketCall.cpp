#include "Kernels/Packets/PacketCall.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/KernelService.h"
#include "Kernels/Output/KernelOutput.h"
#include "Kernels/Packets/PacketRouting.h"
#include "Kernels/Packets/ServedPackets.h"
#include "Kernels/Traffic.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandRows.h"
#include "Options/CommandTable.h"
#include "Options/EvaluationContext.h"
#include "Options/PacketNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/WriterFirst.h"

#include <algorithm>
#include <array>
#include <new>

namespace {

using PacketTable = std::array<PacketHandler const*, PacketCommandCount>;

PacketTable& packetTable()
{
    static Everlasting<PacketTable> only;
    return *only;
}

PacketHandler const* handlerFor(PacketCommand packet)
{
    return packetTable()[std::size_t(packet)];
}

void run(PacketHandler const& handler, PacketCall& call)
{
    const auto fail = [&] {
        if (handler.answers)
            call.replyFailed();
    };
    try {
        if (call.argumentsLeft() < handler.leastArguments)
            throw PacketError{"Arguments are missing."};
        handler.run(call);
    } catch (PacketError const& error) {
        const bool isTold = handler.answers || call.kernel == KernelRef(KernelWithoutLink());
        if (isTold)
            ReportErrorOfObject(TextResource::packetFailed, PacketName(call.packet), error.text);
        else // the answer to an input would be missing without a word
            ReportError(TextResource::packetFailed, PacketName(call.packet), error.text);
        fail();
    } catch (NothingThere) {
        fail();
    } catch (std::bad_alloc const&) { // by now most of what it took is free again
        ReportError(TextResource::outOfMemory);
        fail();
    }
}

struct PacketEnd
{
    ExprRef answer; // null when there is none
    bool isTaskDone = false;
    bool hasFailed = false; // nobody knows it
    bool isAnswerToCome = false;
};

bool isCompound(PacketCommand packet)
{
    return packet >= PacketCommand::CompoundExpression && packet <= PacketCommand::KernelExecute;
}

PacketEnd serveOne(PacketOrigin const& origin, ExprObject const* packet);

// The answer is that of the last member; the others have none.
PacketEnd serveMembers(PacketOrigin const& origin, ExprObject const& packet)
{
    PacketEnd end;
    for (int i = 1; origin.kernel && i <= packet.length() && !end.hasFailed; ++i) {
        PacketEnd const member = serveOne(origin, packet.part(i));
        end = {member.answer, end.isTaskDone || member.isTaskDone, member.hasFailed, member.isAnswerToCome};
    }
    return end;
}

// Nobody asks the kernel for something meanwhile that it could not answer.
class AwaitedAnswer
{
public:
    explicit AwaitedAnswer(PacketOrigin const& origin)
        : kernel(origin.holder() ? origin.kernel : KernelRef()),
          calledBefore(kernel ? std::exchange(kernel->calledOn, origin.link) : nullptr)
    {}
    ~AwaitedAnswer()
    {
        if (kernel)
            kernel->calledOn = calledBefore;
    }
    AwaitedAnswer(AwaitedAnswer const&) = delete;
    AwaitedAnswer& operator=(AwaitedAnswer const&) = delete;

private:
    KernelRef const kernel;
    SYLink* const calledBefore;
};

// The kernel waits for the answer, so there always is one.
PacketEnd serveCall(PacketOrigin origin, ExprObject const& packet)
{
    origin.isCalled = true;
    const AwaitedAnswer awaited(origin);
    PacketEnd end;
    if (packet.length() > 0)
        end = serveOne(origin, packet.part(1));
    if (!end.isAnswerToCome)
        end.answer = MakeFunctionExpr("ReturnPacket", end.answer ? end.answer : ExprRef(Symbol::Null));
    return end;
}

ExprRef answerToUnserved(PacketCommand packet)
{
    char const* const answer = AnswerToUnserved(packet);
    return answer && *answer ? ParseStringToExpr(answer) : nullptr;
}

PacketEnd serveOne(PacketOrigin const& origin, ExprObject const* packet)
{
    ExprObject const* const head = packet->isAtom() ? packet : packet->head();
    const PacketCommand number = head->text() ? PacketFromName(head->text()) : PacketCommand::None;
    if (isCompound(number))
        return serveMembers(origin, *packet);
    if (number == PacketCommand::CallPacket)
        return serveCall(origin, *packet);
    if (number == PacketCommand::None) {
        const bool isForwarded = ForwardPacketByName(*packet);
        if (!isForwarded)
            ReportErrorOfObject(TextResource::unknownPacket,
                                head->text() ? String(head->text()).toUTF8() : "?");
        return {nullptr, false, !isForwarded};
    }
    PacketHandler const* const handler = handlerFor(number);
    if (!handler)
        return {answerToUnserved(number)};
    PacketCall call(origin, number, packet);
    run(*handler, call);
    return {call.answer, call.endsTask, false, call.answersLater};
}

// What is too large or too deep for a link still gets an answer.
void send(ExprObject const& answer, PacketOrigin const& origin)
{
    SYLink* const link = origin.link;
    PrintTrafficOnLink("Answering", origin.kernel, link, &answer);
    const bool isPut = answer.putToLink(link);
    if (!SYEndPacket(link) || !isPut) {
        SYClearError(link);
        const ExprRef failed(Symbol::Failed);
        (answer.hasHead("ReturnPacket") ? MakeFunctionExpr("ReturnPacket", failed) : failed)->putToLink(link);
        SYEndPacket(link);
    }
    SYFlush(link);
}

// What is asked on the other links, such as dynamic values, selects nothing for itself.
KernelTask* selectingTask(PacketOrigin const& origin)
{
    return origin.task ? origin.task.get() : origin.isMainLink() ? &origin.kernel->root : nullptr;
}

}

KernelLink* PacketOrigin::holder() const
{
    if (kernel && link)
        for (KernelLink* const holder :
             {&kernel->links.main, &kernel->links.service, &kernel->links.preemptive})
            if (holder->get() == link)
                return holder;
    return nullptr;
}

LivePlace PacketOrigin::place() const
{
    KernelLink const* const asked = holder();
    if (asked && asked->place.notebook)
        return asked->place;
    if (task)
        return task->place;
    KernelTask const* const running = kernel ? kernel->currentTask() : nullptr;
    return running ? running->place : LivePlace();
}

DesktopWindow* PacketOrigin::selectedWindow() const
{
    KernelTask const* const selecting = selectingTask(*this);
    Notebook* const notebook = selecting ? selecting->selectedNotebook.get() : nullptr;
    DesktopWindow* const selected = notebook ? notebook->window() : nullptr;
    return selected && selected->isVisible() ? selected : GetFrontDocumentWindow();
}

int PacketOrigin::askingObject() const
{
    KernelLink const* const asked = holder();
    return asked && asked->object ? asked->object : task ? task->object : 0;
}

void PacketOrigin::dependOn(int* trigger) const
{
    if (const int object = askingObject())
        AddAutoUpdateRequest({object}, trigger);
}

ExprRef PacketOrigin::evaluate(ExprObject const* expression, bool isFollowed) const
{
    const LivePlace around = place();
    NumberedObject const* const asking = FindNumberedObject(askingObject());
    EvaluationContext context(asking ? Place(asking->notebook(), asking->cell(), asking->box)
                                     : Place(around));
    return EvaluateForOption(context, expression,
                             {.kernelAllowed = false, .withoutDependencies = !asking || !isFollowed});
}

PacketOrigin OriginOfRunningTask(Kernel& kernel)
{
    KernelTask* const task = kernel.currentTask();
    return {kernel, task && task->isStarted ? TaskRef(*task) : TaskRef(), kernel.links.main.get()};
}

int PacketCall::argumentsLeft() const
{
    return expression->isAtom() ? 0 : expression->length() - read;
}

ExprObject const* PacketCall::nextArgument() const
{
    return argumentsLeft() > 0 ? expression->part(read + 1) : nullptr;
}

bool PacketCall::hasArgument() const
{
    ExprObject const* const next = nextArgument();
    return next && !next->isRule();
}

ExprRef PacketCall::argument()
{
    if (argumentsLeft() <= 0)
        throw PacketError{"Arguments are missing."};
    return expression->part(++read);
}

std::string PacketCall::text()
{
    const ExprRef value = argument();
    if (!value->isSymbolOrString())
        throw PacketError{"A text is expected."};
    return value->text();
}

int PacketCall::integer()
{
    const ExprRef value = argument();
    if (!value->isMachineInteger())
        throw PacketError{"An integer is expected."};
    return value->integerValue();
}

std::int64_t PacketCall::longInteger()
{
    const ExprRef value = argument();
    char digits[LongestMachineNumber];
    const NumberValue number =
        value->isNumber() ? ReadNumber(WriteNumber(value.get(), digits)) : NumberValue();
    if (number.kind != NumberValue::Integer)
        throw PacketError{"An integer is expected."};
    return number.integer;
}

double PacketCall::real()
{
    const ExprRef value = argument();
    if (!value->fitsMachineNumber())
        throw PacketError{"A number is expected."};
    return value->realValue();
}

bool PacketCall::flag()
{
    const ExprRef value = argument();
    return value->isSymbol() && std::string_view(value->text()) == "True";
}

std::string PacketCall::path()
{
    const std::string path = PathOf(*argument());
    if (path.empty())
        throw PacketError{"A file name is expected."};
    return path;
}

OptionScope PacketCall::scope(OptionScope usual)
{
    ExprObject const* const next = nextArgument();
    if (!next || !next->isSymbolOrString())
        return usual;
    const std::optional<OptionScope> named =
        KeywordFromName<OptionScope>(WithoutFrontEndContext(next->text()));
    if (named)
        ++read;
    return named.value_or(usual);
}

Notebook& PacketCall::notebook(NotebookLookup const& lookup)
{
    const FoundNotebook found = FindNotebookOf(argument().get(), *this, lookup);
    if (!found.notebook)
        throw NothingThere();
    return *found.notebook;
}

ExprObject const* PacketCall::option(std::string_view name) const
{
    for (int i = read + 1; !expression->isAtom() && i <= expression->length(); ++i) {
        ExprObject const* const rule = expression->part(i);
        if (rule->isRule() && rule->text(1) && WithoutFrontEndContext(rule->text(1)) == name)
            return rule->part(2);
    }
    return nullptr;
}

bool PacketCall::option(std::string_view name, bool otherwise) const
{
    ExprObject const* const value = option(name);
    return value ? value->isSymbol() && std::string_view(value->text()) == "True" : otherwise;
}

void PacketCall::replyFailed()
{
    reply(Symbol::Failed);
}

void PacketCall::serve(ExprObject const* inner)
{
    const PacketEnd end = serveOne(*this, inner);
    answer = end.answer;
    endsTask = endsTask || end.isTaskDone;
    answersLater = end.isAnswerToCome;
}

void AddPacketHandlers(std::span<const PacketHandler> handlers)
{
    for (PacketHandler const& handler : handlers) {
        PacketHandler const*& row = packetTable()[std::size_t(handler.packet)];
        if (!row)
            row = &handler;
        else
            RecordErrorQuietly(kUntranslatedMessage, "The packet %s has two functions.",
                               PacketName(handler.packet));
    }
}

bool HasPacketHandler(PacketCommand packet)
{
    return handlerFor(packet) != nullptr;
}

char const* AnswerToUnserved(PacketCommand packet)
{
    return UnservedAnswers[std::size_t(packet)];
}

void AnswerLater(PacketOrigin const& origin, ExprRef answer)
{
    if (!origin.holder())
        return;
    if (origin.isCalled)
        answer = MakeFunctionExpr("ReturnPacket", std::move(answer));
    send(*answer, origin);
}

void ServePacket(KernelRef kernel, SYLink* link, ExprRef const& packet)
{
    PacketOrigin origin = OriginOfRunningTask(*kernel);
    origin.link = link;
    if (!origin.isMainLink())
        origin.task = {};
    PrintTrafficOnLink("Received a packet", kernel, link, packet.get());
    if (origin.task)
        ++origin.task->packetCount;
    const WriterFirst writerFirst([&](DesktopWindow& window) {
        if (KernelTask* const selecting = selectingTask(origin))
            selecting->selectedNotebook = window.notebook();
    });
    const PacketEnd end = serveOne(origin, packet.get());
    if (end.answer && origin.holder())
        send(*end.answer, origin);
    if (end.isTaskDone && origin.task)
        CompleteTask(kernel, origin.task);
}

ExprRef ServeOwnPacket(LivePlace const& place, LivePlace const& target, ExprRef const& packet)
{
    Kernel& own = KernelWithoutLink();
    auto task = std::make_unique<KernelTask>();
    task->kind = KernelTask::Action{target};
    task->place = place;
    task->isStarted = true;
    const TaskRef served = AddTask(own.level(), std::move(task), true);
    const PacketEnd end = serveOne({own, served}, packet.get());
    if (served)
        TakeTask(*served);
    return end.answer;
}
