#include "Kernels/Dynamic/KernelValues.h"

#include "Controls/DynamicModuleBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Time1900.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Dynamic/SlowKernel.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/CellContexts.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/CellGroups.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <chrono>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

// What a value is asked for, apart from where.
struct Question
{
    int object; // its number
    EvaluationSubID subID;
    ExprRef expression;
    bool isNumeric, stripsDynamic;
    bool mayWait; // the answer may come whenever the kernel has time

    bool isSame(Question const& other) const
    {
        return object == other.object && subID == other.subID && expression == other.expression;
    }
};
struct Answer
{
    Question question;
    ExprRef value;
    bool canChange;
};
struct OpenQuestions
{
    std::vector<Question> asked;
    std::vector<Answer> answered; // for the next layout
};

OpenQuestions& questions()
{
    return Everlasting<OpenQuestions>();
}

TaskPlace placeOf(FEObj const& object)
{
    return {object.notebook(), object.cell()};
}

sCellStyle* styleAt(EvaluationContext const& context)
{
    if (context.resolvedStyle)
        return context.resolvedStyle;
    if (context.box() && context.box()->cstyle)
        return context.box()->cstyle;
    if (context.cell())
        return context.cell()->effectiveStyle;
    return context.notebook() ? context.notebook()->resolvedStyle() : GetGlobalCellStyle();
}

double timeLimit(TaskPlace const& place)
{
    sCellStyle const* const style = place.cell       ? place.cell->effectiveStyle
                                    : place.notebook ? place.notebook->resolvedStyle()
                                                     : GetGlobalCellStyle();
    return std::clamp(GetCellStyleDouble(style, CellStyleCommand::DynamicEvaluationTimeout), 0.0, 1e6);
}

// What the kernel is to evaluate: it notes for whom, so that it can tell when the value has changed.
ExprRef wrapped(Question const& question, double seconds, Kernel const& kernel)
{
    constexpr double grace = 3;
    ExprRef inner = question.expression;
    if (inner->isCallOf(Symbol::Dynamic) && inner->length() > 0)
        inner = inner->part(1);
    if (question.isNumeric)
        inner = MakeFunctionExpr("N", std::move(inner));
    FEObj const* const object = FEObjFromNumber(question.object);
    if (DynamicModuleBox* const module = object ? IsInsideDynamicModule(object->box) : nullptr)
        inner = module->questionFor(std::move(inner), kernel.number);
    return MakeFunctionExpr("FrontEnd`SynchronousDynamicEvaluate",
                            MakeFunctionExpr("TimeConstrained", std::move(inner), MakeRealExpr(seconds)),
                            MakeIntegerExpr(question.object + 2 * question.subID),
                            MakeRealExpr(seconds + grace), MakeRealExpr(GetCurrentTime1900()));
}

// {value, whether it can change, objects to update}, or the value alone.
Answer read(Question const& question, ExprRef const& reply)
{
    Answer answer{question, reply, false};
    if (reply->isListOf(3) && reply->part(3)->isList()) {
        answer.value = reply->part(1);
        answer.canChange = reply->part(2) == BuiltinSymbol(Symbol::True);
        AddUpdatesFromKernel(*reply->part(3));
    }
    FEObj const* const object = FEObjFromNumber(question.object);
    if (object)
        answer.value = ValueForObject(*object, question.subID, std::move(answer.value));
    return answer;
}

KernelRef kernelFor(TaskPlace const& place)
{
    return KernelForPlace(place, Launch::IfNeeded);
}

bool canAnswer(KernelRef kernel)
{
    return kernel && kernel->isReadyForDynamics;
}

ExprRef ask(Question const& question, TaskPlace const& place)
{
    const KernelRef kernel = kernelFor(place);
    return kernel ? EvaluateAtOnce(kernel, place, wrapped(question, timeLimit(place), *kernel)) : nullptr;
}

bool answerAtOnce(Question const& question)
{
    FEObj const* const object = FEObjFromNumber(question.object);
    if (!object)
        return false;
    const ExprRef reply = ask(question, placeOf(*object));
    if (!reply)
        return false;
    Answer answer = read(question, reply);
    std::erase_if(questions().answered, [&](Answer const& old) { return old.question.isSame(question); });
    questions().answered.push_back(std::move(answer));
    ShowValueAnew({question.object, question.subID});
    return true;
}

// Comes back as a packet of its own.
void queueOnKernel(Question const& question)
{
    FEObj const* const object = FEObjFromNumber(question.object);
    const KernelRef kernel = object ? kernelFor(placeOf(*object)) : KernelRef();
    if (!kernel)
        return;
    auto task = std::make_unique<KernelTask>();
    task->place = placeOf(*object);
    task->object = question.object;
    task->isUsersAct = false;
    constexpr double unlimited = 1e7;
    task->content = MakeFunctionExpr("FrontEnd`AsynchronousDynamicEvaluate",
                                     wrapped(question, unlimited, *kernel), MakeIntegerExpr(question.object));
    QueueTask(*kernel, std::move(task));
}

std::vector<Question> takeQuestions(std::function<bool(Question const&)> const& isMeant)
{
    std::vector<Question> taken;
    std::erase_if(questions().asked, [&](Question const& question) {
        const bool isTaken = isMeant(question);
        if (isTaken)
            taken.push_back(question);
        return isTaken;
    });
    return taken;
}

bool isOfCell(Question const& question, cellRecord& cell)
{
    FEObj const* const object = FEObjFromNumber(question.object);
    return object && object->cell() && &OutermostCell(*object->cell()) == &cell;
}

}

bool KernelValues::mayRun(FullFormEvaluationData& data, ExprObject const* expression) const
{
    return data.trusted || !data.context || MayRun(*data.context, expression);
}

ExprRef KernelValues::evaluateInKernel(FullFormEvaluationData& data, ExprObject const* expression) const
{
    data.constantResult = false;
    EvaluationContext& context = *data.context;
    if (!DynamicUpdatingOn(styleAt(context)))
        return Symbol::Aborted;
    if (!mayRun(data, expression))
        return expression;
    FEObj const* const object = GetFEObj(context);
    constexpr int synchronous = 1;
    const Question question{
        object ? object->number : 0,   context.subID, expression, data.numeric, data.stripDynamic,
        data.updateMode != synchronous};
    auto const known = std::ranges::find_if(
        questions().answered, [&](Answer const& answer) { return answer.question.isSame(question); });
    if (known != questions().answered.end()) {
        const Answer answer = *known;
        questions().answered.erase(known);
        data.constantResult = !answer.canChange;
        return answer.value;
    }
    if (NoLoopScope::isOpen()) {
        const bool isAsked = std::ranges::any_of(
            questions().asked, [&](Question const& other) { return other.isSame(question); });
        if (!isAsked && object)
            questions().asked.push_back(question);
        PostTickleEvent();
        return expression;
    }
    const ExprRef reply = ask(question, {context.notebook(), context.cell()});
    return reply ? read(question, reply).value : ExprRef(expression);
}

ExprRef KernelValues::cellContext() const
{
    NotebookEnvStruct const* const place = CurrentNotebookEnv;
    return MakeStringExpr(
        CellContextName({place ? place->notebook : nullptr, place ? place->cell : nullptr}));
}

ExprRef ValueForObject(FEObj const& object, EvaluationSubID subID, ExprRef answer)
{
    DynamicModuleBox* const module = IsInsideDynamicModule(object.box);
    return module ? module->valueIn(std::move(answer),
                                    [&](int* trigger) {
                                        AddAutoUpdateRequest({object.number, subID}, trigger);
                                    })
                  : answer;
}

bool AnswerQuestionsOf(cellRecord& cell)
{
    if (questions().asked.empty() || NoLoopScope::isOpen())
        return false;
    bool isAnswered = false;
    for (Question const& question : takeQuestions([&](Question const& each) {
             return !each.mayWait && isOfCell(each, cell) &&
                    canAnswer(KernelForPlace({cell.notebook(), cell}, Launch::Never));
         }))
        isAnswered |= answerAtOnce(question);
    return isAnswered;
}

void AnswerQuestions()
{
    for (Question const& question : takeQuestions([](Question const& each) {
             FEObj const* const object = FEObjFromNumber(each.object);
             return !object || canAnswer(kernelFor(placeOf(*object)));
         }))
        question.mayWait ? queueOnKernel(question) : void(answerAtOnce(question));
}

ExprRef EvaluateAtOnce(KernelRef kernel, TaskPlace const& place, ExprRef const& expression)
{
    // A kernel that waits for our answer listens on the link on which it has asked.
    if (!kernel)
        return nullptr;
    SYLink* const link = (kernel->isAnswerAwaited ? kernel->links.main : kernel->links.preemptive).get();
    if (!link || kernel->links.waitedFor)
        return nullptr;
    struct WaitScope
    {
        WaitScope(KernelRef kernel, SYLink* link, TaskPlace const& place) : kernel(kernel)
        {
            kernel->links.waitedFor = link;
            kernel->links.preemptive.place = place;
        }
        ~WaitScope()
        {
            if (!kernel)
                return;
            kernel->links.waitedFor = nullptr;
            kernel->links.preemptive.place = {};
        }
        KernelRef kernel;
    } const waiting(kernel, link, place);

    {
        const CellContextScope context(link, place);
        SYPutFunction(link, "System`EvaluatePacket", 1);
        expression->putToLink(link);
        SYEndPacket(link);
        SYFlush(link);
    }
    SlowKernel slowness(timeLimit(place));
    while (kernel) {
        const WaitResult result =
            WaitForKernel(kernel, place.notebook, [&] { return SYReady(link) || slowness.isPatienceOver(); });
        if (result != WaitResult::Done || !kernel)
            return nullptr;
        if (!SYReady(link)) {
            if (!slowness.goesOn(kernel, link)) {
                if (kernel)
                    ++kernel->links.lateAnswers;
                return nullptr;
            }
            continue;
        }
        const ExprRef packet = ReadExprFromLink(link);
        if (!packet || packet->isCallOf("InputNamePacket"))
            return nullptr;
        if (packet->isCallOf("ReturnPacket", 1)) {
            if (kernel->links.lateAnswers == 0)
                return packet->part(1);
            --kernel->links.lateAnswers; // to a question that was given up
            continue;
        }
        ServePacket(kernel, link, packet);
    }
    return nullptr;
}
