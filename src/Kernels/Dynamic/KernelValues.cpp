#include "Kernels/Dynamic/KernelValues.h"

#include "Cells/Layout/CellLayout.h"
#include "Controls/ButtonBox.h"
#include "Controls/DynamicBox.h"
#include "Controls/DynamicModuleBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Time1900.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/DynamicTimeout.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/CellContexts.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Traffic.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

// What a value is asked for, apart from where.
struct Question
{
    int object; // its number
    ObjectValueNumber valueNumber;
    ExprRef expression;
    bool isNumeric, stripsDynamic;
    bool mayWait;         // the answer may come whenever the kernel has time
    bool isOnce = false;  // for its effects, whatever changes later
    int chosenValues = 0; // among which the user has asked for it
    std::vector<DynamicModuleBox::Variable> variables = {}; // as they were when the user did what waits

    bool isSame(Question const& other) const
    {
        return object == other.object && valueNumber == other.valueNumber && expression == other.expression;
    }
};
// A kernel works it out.
struct OpenQuestion
{
    Question question;
    KernelRef kernel;
    std::optional<TaskRef> task; // in which it waits for nobody
};
struct Answer
{
    Question question;
    ExprRef value;
    bool canChange;
    bool isTaken = false;
    bool isHeldBack = false; // until all is there that its cell waits for
};
struct OpenQuestions
{
    std::vector<Question> asked;
    std::vector<int> knownObjects;      // that show with what their cells have asked
    std::vector<OpenQuestion> inWork;   // what kernels have got
    std::vector<Question> endedKernels; // each of these, by itself
    std::vector<Answer> answered; // for the next layout, in which several may ask the same, as a color does
    std::deque<Question> acts;    // that no kernel has heard of yet
    std::vector<TaskRef> queuedActs;
    std::set<int> explained;         // kernels that can't be asked
    std::set<int> explainedControls; // whose kernel nobody knows
};

OpenQuestions& questions()
{
    static Everlasting<OpenQuestions> only;
    return *only;
}

// Between two layouts.
void forgetTakenAnswers()
{
    std::erase_if(questions().endedKernels,
                  [](Question const& question) { return !FindNumberedObject(question.object); });
    std::erase_if(questions().answered, [](Answer const& answer) {
        return answer.isTaken || !FindNumberedObject(answer.question.object);
    });
}

LivePlace placeOf(NumberedObject const& object)
{
    return {object.notebook(), object.cell()};
}

CellStyle* styleAt(EvaluationContext const& context)
{
    if (context.resolvedStyle)
        return context.resolvedStyle;
    if (context.box() && context.box()->resolvedStyle)
        return context.box()->resolvedStyle;
    if (context.cell())
        return context.cell()->style();
    return context.notebook() ? context.notebook()->style() : GetGlobalCellStyle();
}

double timeLimit(LivePlace const& place)
{
    CellStyle const* const style = place.cell       ? place.cell->style()
                                   : place.notebook ? place.notebook->style()
                                                    : GetGlobalCellStyle();
    return std::clamp(GetCellStyleDouble(style, StyleOption::DynamicEvaluationTimeout), 0.0, 1e6);
}

ExprRef withoutDynamics(ExprRef expression)
{
    static const ExprRef live[] = {Symbol::Dynamic},
                         released[] = {MakeSymbolExpr("FrontEnd`ReleasedDynamic")};
    return ExprReplaceAll(std::move(expression), live, released);
}

// The outermost modules stand in that of their notebook.
class ObjectScope : public PlaceScope
{
public:
    explicit ObjectScope(NumberedObject const& object) : PlaceScope({object.notebook(), object.cell()}) {}
};

// Whose variables go along with each question, as code of the document: null where that may not run, although
// the program or a palette may ask there.
DynamicModuleBox* moduleForKernel(NumberedObject const& object)
{
    Notebook const* const notebook = object.notebook();
    return !notebook || IsTrusted(*notebook) ? InnermostModuleAround(object.box) : nullptr;
}

ExprRef inModule(NumberedObject const& object, Question const& question, ExprRef expression,
                 Kernel const& kernel)
{
    const ObjectScope place(object);
    DynamicModuleBox* const module = moduleForKernel(object);
    return module
               ? module->questionFor(module->inTurn(std::move(expression), question.variables), kernel.number)
               : expression;
}

// Copies are drawn for other programs, unless they are for paper.
bool isForPicture(NumberedObject const& object)
{
    Notebook const* const notebook = object.notebook();
    return notebook && notebook->isCopy && !(notebook->display && notebook->display->isPaper());
}

// What the kernel is to evaluate: it notes for whom, so that it can tell when the value has changed. What is
// done once shows nowhere, and what its object has read before still counts.
ExprRef wrapped(Question const& question, double seconds, Kernel const& kernel)
{
    constexpr double grace = 3;
    ExprRef inner = question.expression;
    if (inner->isCallOf(Symbol::Dynamic) && inner->length() > 0)
        inner = inner->part(1);
    if (question.stripsDynamic)
        inner = withoutDynamics(std::move(inner));
    if (question.isNumeric)
        inner = MakeFunctionExpr("N", std::move(inner));
    // The module tells what was read and set also where the time was too short.
    inner = MakeFunctionExpr("TimeConstrained", std::move(inner), MakeRealExpr(seconds));
    NumberedObject const* const object = FindNumberedObject(question.object);
    if (object)
        inner = inModule(*object, question, std::move(inner), kernel);
    auto const* const shown = object ? dynamic_cast<DynamicBox const*>(object->box) : nullptr;
    if (shown && question.valueNumber == ControlBox::OwnValue)
        inner = shown->refreshed(std::move(inner));
    const int shownBy = question.isOnce ? 0 : question.object + 2 * question.valueNumber;
    ExprRef call =
        MakeFunctionExpr("FrontEnd`SynchronousDynamicEvaluate", std::move(inner), MakeIntegerExpr(shownBy),
                         MakeRealExpr(seconds + grace), MakeRealExpr(GetCurrentTime1900()));
    return object && isForPicture(*object)
               ? MakeFunctionExpr("Block",
                                  MakeListExpr(MakeFunctionExpr("Set", MakeSymbolExpr("FE`$RasterizingQ"),
                                                                ExprRef(Symbol::True))),
                                  std::move(call))
               : call;
}

// {value, whether it can change, objects to update}, or the value alone, as from a kernel that does not know
// the question: another one may.
bool tellsChanges(ExprObject const& reply)
{
    return reply.isListOf(3) && reply.part(3)->isList();
}

Answer read(Question const& question, ExprRef const& reply)
{
    Answer answer{question, reply, true};
    if (tellsChanges(*reply)) {
        answer.value = reply->part(1);
        answer.canChange = reply->part(2) == BuiltinSymbol(Symbol::True);
        AddUpdatesFromKernel(*reply->part(3));
    }
    NumberedObject const* const object = FindNumberedObject(question.object);
    if (object)
        answer.value =
            ValueForObject(*object, question.valueNumber, std::move(answer.value), question.chosenValues);
    return answer;
}

// A box may name another kernel than its cell.
char const* evaluatorFor(NumberedObject const& object)
{
    auto const* const shown = dynamic_cast<DynamicBox const*>(object.box);
    auto const* const button = dynamic_cast<ButtonBox const*>(object.box);
    char const* const own = shown ? shown->evaluator() : button ? button->method().evaluator : nullptr;
    return own && std::string_view(own) != "Automatic" ? own : EvaluatorAt(placeOf(object));
}

KernelRef kernelNamed(char const* name, Launch launch, LivePlace const& place)
{
    if (Kernel* const running = FindKernel(name, Launch::Never, place))
        return running;
    return launch == Launch::IfNeeded && StartsForValues(name, place) ? FindKernel(name, launch, place)
                                                                      : nullptr;
}

KernelRef kernelFor(NumberedObject const& object, Launch launch)
{
    return kernelNamed(evaluatorFor(object), launch, placeOf(object));
}

// A kernel that waits for our answer listens on the link on which it has asked. One that has no link for
// questions, such as a kernel of another machine, is asked while it has nothing else to do. Null while none
// listens.
SYLink* linkForQuestions(Kernel& kernel)
{
    const bool isBusy =
        IsAskingWhileWaiting() || (kernel.links.waitedFor && kernel.links.waitedFor != kernel.calledOn);
    if (isBusy || kernel.calledOn)
        return isBusy ? nullptr : kernel.calledOn;
    const bool isIdle = kernel.isReadyForDynamics && !kernel.currentTask() && !kernel.interrupt.isAtMenu;
    return kernel.links.preemptive ? kernel.links.preemptive.get()
           : isIdle                ? kernel.links.main.get()
                                   : nullptr;
}

bool canAnswer(KernelRef kernel)
{
    return kernel && kernel->isReadyForDynamics && (kernel->links.preemptive || linkForQuestions(*kernel));
}

// Who writes a kernel learns so, once, why nothing dynamic shows.
void explainSilence(KernelRef kernel)
{
    const bool isSilent = kernel && !kernel->currentTask() && !kernel->isReadyForDynamics;
    if (isSilent && questions().explained.insert(kernel->number).second)
        PrintTraffic("Dynamic values wait for " + std::string(kernel->name) +
                     ": it has not called FrontEnd`KernelStartupCompleted[]");
}

// The user learns once why a control does nothing.
void explainMissing(NumberedObject const& object)
{
    char const* const name = evaluatorFor(object);
    if (!IsConfigured(name, placeOf(object)) && questions().explainedControls.insert(object.number).second)
        ReportNotConfigured(name);
}

// The question tells the kernel of variables, which then count as known.
ExprRef ask(Question const& question, KernelRef kernel, LivePlace const& place)
{
    return kernel && linkForQuestions(*kernel)
               ? EvaluateAtOnce(kernel, place, wrapped(question, timeLimit(place), *kernel), question.object)
               : nullptr;
}

void noteInWork(Question const& question, Kernel const& kernel, std::optional<TaskRef> const& task = {})
{
    std::vector<OpenQuestion>& inWork = questions().inWork;
    std::erase_if(inWork, [](OpenQuestion const& open) { return open.task && !*open.task; });
    inWork.push_back({question, kernel, task});
}

void noteAnswer(KernelRef kernel)
{
    std::erase_if(questions().inWork,
                  [=](OpenQuestion const& open) { return open.kernel == kernel && !open.task; });
}

// Written when its turn comes: with the variables that there are then.
TaskContent contentFor(Question const& question)
{
    return [question](Kernel& kernel, SYLink* link) {
        constexpr double unlimited = 1e7;
        KernelTask const& task = *kernel.currentTask();
        if (!task.isInTurn)
            noteInWork(question, kernel, task);
        const ExprRef call =
            FindNumberedObject(question.object) && !task.isOutdated
                ? MakeFunctionExpr("FrontEnd`AsynchronousDynamicEvaluate",
                                   WithEarlierValues(wrapped(question, unlimited, kernel), task),
                                   MakeIntegerExpr(question.object))
                : ExprRef(Symbol::Null);
        SYPutFunction(link, "EvaluatePacket", 1);
        call->putToLink(link);
    };
}

// Null when the object has asked for nothing that still waits.
KernelTask* findQueued(Kernel& kernel, int object)
{
    KernelTask* found = nullptr;
    ForEachTask(kernel.root, [&](KernelTask& task) {
        if (task.object == object && !task.isStarted && !task.isLevel)
            found = &task;
    });
    return found;
}

// Comes back as a packet of its own. Of values only the last one counts, while each act of the user does.
void queueOnKernel(Question question, bool isUsersAct = false)
{
    NumberedObject const* const object = FindNumberedObject(question.object);
    const KernelRef kernel = object ? kernelFor(*object, Launch::IfNeeded) : KernelRef();
    if (!kernel)
        return;
    if (KernelTask* const queued = isUsersAct ? nullptr : findQueued(*kernel, question.object)) {
        queued->content = contentFor(question);
        queued->isOutdated = false;
        return;
    }
    const ObjectScope place(*object);
    if (DynamicModuleBox* const module = isUsersAct ? moduleForKernel(*object) : nullptr)
        question.variables = module->allVariables();
    auto task = std::make_unique<KernelTask>();
    task->place = placeOf(*object);
    task->object = question.object;
    task->isUsersAct = false;
    task->isInTurn = isUsersAct;
    task->chosenValues = question.chosenValues;
    if (question.chosenValues) // what a button does can be stopped, and is lost when the notebook closes
        task->notebookMark.emplace(*object->notebook());
    task->content = contentFor(question);
    QueueTask(*kernel, std::move(task));
}

// What the kernel still works out for the box is older than this answer. What has run out of time is worked
// out without a limit, while the user goes on.
void settleEarlier(Answer const& answer, KernelRef kernel)
{
    Question const& question = answer.question;
    NumberedObject const* const object = FindNumberedObject(question.object);
    if (!object || !kernel || question.isOnce || question.valueNumber != ControlBox::OwnValue)
        return;
    ForEachTask(kernel->root, [&](KernelTask& task) {
        task.isOutdated |= task.object == question.object && !task.isInTurn;
    });
    if (answer.value == Symbol::Aborted && !object->notebook()->isCopy)
        queueOnKernel(question);
}

bool isFirstValue(Question const& question, NumberedObject const& object)
{
    auto const* const shown = dynamic_cast<DynamicBox const*>(object.box);
    return shown && question.valueNumber == ControlBox::OwnValue && !question.isOnce &&
           shown->isAwaitedFirst();
}

// What nobody sees again is worked out in full.
bool answerAtOnce(Question const& question, bool isLastChance)
{
    NumberedObject const* const object = FindNumberedObject(question.object);
    if (!object || !DynamicUpdatingOn(nullptr))
        return false;
    const KernelRef kernel = kernelFor(*object, Launch::IfNeeded);
    std::optional<FirstValueScope> first;
    if (!isLastChance && isFirstValue(question, *object))
        first.emplace();
    if (kernel && linkForQuestions(*kernel))
        noteInWork(question, *kernel);
    const ExprRef reply = ask(question, kernel, placeOf(*object));
    if (!reply) {
        explainSilence(kernel);
        return false;
    }
    noteAnswer(kernel);
    Answer answer = read(question, reply);
    settleEarlier(answer, kernel);
    std::erase_if(questions().answered, [&](Answer const& old) { return old.question.isSame(question); });
    answer.isHeldBack = true;
    questions().answered.push_back(std::move(answer));
    return true;
}

// Once the cell was laid out, which asks for the others: they are taken before these are waited for, when it
// may change again. Without one, in all cells.
std::vector<OutdatedValue> takeKnown(Cell const* cell)
{
    std::vector<OutdatedValue> taken;
    std::erase_if(questions().knownObjects, [&](int number) {
        NumberedObject const* const object = FindNumberedObject(number);
        if (!object || !object->cell())
            return true;
        Cell const& outermost = OutermostCell(*object->cell());
        const bool isDue = IsCellValid(outermost) && (!cell || cell == &outermost);
        if (isDue)
            taken.push_back({number});
        return isDue;
    });
    return taken;
}

// Together: a number and the picture beside it are of one moment, also in a window that is drawn between the
// questions. False when there are none.
bool showAnswers(std::vector<OutdatedValue> shown)
{
    for (Answer& answer : questions().answered)
        if (std::exchange(answer.isHeldBack, false))
            shown.push_back({answer.question.object, answer.question.valueNumber});
    for (OutdatedValue const& value : shown)
        ShowValueAnew(value);
    return !shown.empty();
}

ExprRef inKernelSymbols(NumberedObject const& object, ExprRef expression)
{
    const ObjectScope place(object);
    DynamicModuleBox const* const module = moduleForKernel(object);
    return module ? module->toKernelSymbols(std::move(expression)) : expression;
}

// The acts that it overtakes learn of it.
void noteSetting(Question const& act, NumberedObject const& object, KernelRef kernel)
{
    if (!act.expression->isCallOf(Symbol::Set, 2))
        return;
    const LivePlace place = placeOf(object);
    std::vector<TaskRef> overtaken;
    ForEachTask(kernel->root, [&](KernelTask& task) {
        if (task.isInTurn && !task.isStarted && CellContextName(task.place) == CellContextName(place))
            overtaken.push_back(task);
    });
    if (overtaken.empty())
        return;
    const ExprRef variable = inKernelSymbols(object, act.expression->part(1));
    const ExprRef value = inKernelSymbols(object, act.expression->part(2));
    std::erase_if(overtaken, [&](TaskRef const& task) {
        const auto known = std::ranges::find(task->settingsSince, variable, &VariableSetting::variable);
        if (known == task->settingsSince.end())
            return false;
        known->since = value;
        return true;
    });
    if (overtaken.empty())
        return;
    Question question = act;
    question.expression = variable;
    const ExprRef reply = ask(question, kernel, place);
    const ExprRef before = reply && tellsChanges(*reply) ? ExprRef(reply->part(1)) : reply;
    for (TaskRef const& task : overtaken)
        if (task)
            task->settingsSince.push_back({variable, before, value});
}

// Before a kernel runs, only the last of several values for the same target counts.
void enterAct(Question const& act)
{
    std::deque<Question>& acts = questions().acts;
    const auto isOfTarget = [&act](Question const& other) {
        return other.object == act.object && other.expression->isCallOf(Symbol::Set, 2) &&
               act.expression->isCallOf(Symbol::Set, 2) &&
               other.expression->part(1) == act.expression->part(1);
    };
    if (!acts.empty() && isOfTarget(acts.back()))
        acts.pop_back();
    acts.push_back(act);
    RequestIdlePass();
}

// A Set that comes back was refused: the control shows again what its target has.
void finishAct(Question const& act, ExprRef const& reply)
{
    const ExprRef value = reply ? read(act, reply).value : nullptr;
    const bool isTaken = value && value != Symbol::Aborted &&
                         !(value->isCallOf(Symbol::Set) && act.expression->isCallOf(Symbol::Set));
    NumberedObject const* const object = isTaken ? nullptr : FindNumberedObject(act.object);
    if (!object || !object->cell())
        return;
    if (ControlBox* const control = AsControl(object->box))
        control->valueRefused();
    ShowValueAnew({act.object});
}

bool hasQueuedActs()
{
    std::vector<TaskRef>& queued = questions().queuedActs;
    std::erase_if(queued, [](TaskRef const& task) { return !task; });
    return !queued.empty();
}

void queueAct(Question const& act, Kernel& kernel)
{
    auto task = std::make_unique<KernelTask>();
    task->place = placeOf(*FindNumberedObject(act.object));
    task->isUsersAct = false;
    task->content = [act](Kernel& asked, SYLink* link) {
        constexpr double unlimited = 1e7;
        SYPutFunction(link, "EvaluatePacket", 1);
        const ExprRef call =
            FindNumberedObject(act.object) ? wrapped(act, unlimited, asked) : ExprRef(act.expression);
        call->putToLink(link);
    };
    task->receiveValue = [act](ExprRef const& reply) { finishAct(act, reply); };
    questions().queuedActs.push_back(QueueTask(kernel, std::move(task)));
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

bool isOfCell(Question const& question, Cell& cell)
{
    NumberedObject const* const object = FindNumberedObject(question.object);
    return object && object->cell() && &OutermostCell(*object->cell()) == &cell;
}

// For paper or another program.
bool isOnItsWayOut(Notebook const& notebook)
{
    return notebook.isCopy && notebook.display && !notebook.window();
}

// For values in a notebook that nobody has looked at yet.
void startKernelsFor(Cell& cell)
{
    const LiveRef<Notebook> notebook(cell.notebook());
    std::set<int> objects;
    for (Question const& question : questions().asked)
        if (isOfCell(question, cell))
            objects.insert(question.object);
    for (const int number : objects) {
        NumberedObject const* const object = FindNumberedObject(number);
        const KernelRef kernel = object ? kernelFor(*object, Launch::IfNeeded) : KernelRef();
        if (kernel &&
            WaitVisibly(kernel, notebook, [&] { return IsStarted(kernel); }) == WaitResult::Interrupted)
            return;
    }
}

}

bool KernelValues::mayRun(EvaluationData& data, ExprObject const* expression) const
{
    return data.trusted || !data.context || MayRun(*data.context, expression);
}

ExprRef KernelValues::evaluateInKernel(EvaluationData& data, ExprObject const* expression) const
{
    data.constantResult = false;
    EvaluationContext& context = *data.context;
    if (!DynamicUpdatingOn(styleAt(context)))
        return Symbol::Aborted;
    if (!mayRun(data, expression))
        return DynamicServices::evaluateInKernel(data, expression);
    NumberedObject const* const object = NumberedObjectAt(context.place());
    constexpr int synchronous = 1;
    if (!NoLoopScope::isOpen())
        forgetTakenAnswers();
    const bool isChoice = object && object->notebook() && (data.isAct || data.trusted);
    const Question question{object ? object->number : 0,
                            context.valueNumber,
                            expression,
                            data.numeric,
                            data.stripDynamic,
                            data.updateMode != synchronous,
                            data.isAct || !data.dependencyCallback,
                            isChoice ? ChosenValues(*object->notebook()) : 0};
    if (data.isAct && object) {
        enterAct(question);
        return expression;
    }
    const auto isSame = [&](Question const& other) { return other.isSame(question); };
    if (!data.trusted && std::ranges::any_of(questions().endedKernels, isSame))
        return Symbol::Aborted;
    auto const known = std::ranges::find_if(
        questions().answered, [&](Answer const& answer) { return answer.question.isSame(question); });
    if (known != questions().answered.end()) {
        if (known->isHeldBack && NoLoopScope::isOpen())
            return expression;
        known->isTaken = true;
        data.constantResult = !known->canChange;
        return known->value;
    }
    if (NoLoopScope::isOpen()) {
        if (object && std::ranges::none_of(questions().asked, isSame))
            questions().asked.push_back(question);
        RequestIdlePass();
        return expression;
    }
    if (data.trusted)
        SendActs();
    const LivePlace place = context.place();
    const KernelRef kernel = object ? kernelFor(*object, Launch::IfNeeded)
                                    : kernelNamed(EvaluatorAt(place), Launch::IfNeeded, place);
    // What the user has asked for is done in the end, also by a kernel that still starts.
    const bool isLater = question.mayWait || (kernel && (!linkForQuestions(*kernel) || hasQueuedActs()));
    if (object && data.trusted && isLater) {
        queueOnKernel(question, true);
        return expression;
    }
    const ExprRef reply = ask(question, kernel, place);
    return reply ? read(question, reply).value : ExprRef(expression);
}

ExprRef KernelValues::cellContext() const
{
    return MakeStringExpr(CellContextName(Place::current()));
}

ExprRef ValueForObject(NumberedObject const& object, ObjectValueNumber valueNumber, ExprRef answer,
                       int chosenValues)
{
    const ObjectScope place(object);
    DynamicModuleBox* const module = moduleForKernel(object);
    if (!module)
        return answer;
    const auto present = [&] {
        return chosenValues ? module->allVariables() : std::vector<DynamicModuleBox::Variable>();
    };
    const auto before = present();
    ExprRef value = module->valueIn(std::move(answer), [&](int* trigger) {
        AddAutoUpdateRequest({object.number, valueNumber}, trigger);
    });
    if (!std::ranges::equal(before, present(), {}, &DynamicModuleBox::Variable::value,
                            &DynamicModuleBox::Variable::value))
        NoteLateValue(*object.notebook(), chosenValues);
    return value;
}

ExprRef WithEarlierValues(ExprRef act, KernelTask const& task)
{
    if (task.settingsSince.empty())
        return act;
    const auto setting = [](ExprRef const& variable, ExprRef const& value) {
        return value == variable ? MakeFunctionExpr("Unset", variable)
                                 : MakeFunctionExpr(Symbol::Set, variable, value);
    };
    std::vector<ExprRef> steps;
    for (auto const& [variable, before, since] : task.settingsSince)
        if (before)
            steps.push_back(setting(variable, before));
    steps.push_back(std::move(act));
    for (auto const& [variable, before, since] : task.settingsSince)
        steps.push_back(setting(variable, since));
    return MakeFunctionExpr("CompoundExpression", std::span(steps));
}

namespace {

struct SentAct
{
    Question act;
    KernelRef kernel; // null when its object has gone
};

// One waits for its own kernel, and none for that of another.
std::optional<SentAct> takeAct(Launch launch)
{
    std::deque<Question>& acts = questions().acts;
    for (std::size_t index = 0; index < acts.size(); ++index) {
        NumberedObject const* const object = FindNumberedObject(acts[index].object);
        const KernelRef kernel = object ? kernelFor(*object, launch) : KernelRef();
        if (object && !kernel) {
            if (launch == Launch::IfNeeded)
                explainMissing(*object);
            continue;
        }
        SentAct taken{std::move(acts[index]), kernel};
        acts.erase(acts.begin() + std::ptrdiff_t(index));
        return taken;
    }
    return std::nullopt;
}

}

void SendActs(Launch launch)
{
    while (!NoLoopScope::isOpen()) {
        const std::optional<SentAct> sent = takeAct(launch);
        if (!sent)
            return;
        auto const& [act, kernel] = *sent;
        NumberedObject const* const object = FindNumberedObject(act.object);
        if (!object || !kernel)
            continue;
        if (linkForQuestions(*kernel) && !hasQueuedActs()) {
            const LivePlace place = placeOf(*object);
            noteSetting(act, *object, kernel);
            finishAct(act, ask(act, kernel, place));
        } else
            queueAct(act, *kernel);
    }
}

static bool answerQuestionsOf(Cell& cell, bool isLastChance)
{
    if (NoLoopScope::isOpen())
        return false;
    forgetTakenAnswers();
    const LiveRef<Cell> asking(cell);
    if (isOnItsWayOut(cell.notebook()))
        startKernelsFor(cell);
    SendActs(Launch::Never);
    if (!asking)
        return false;
    std::vector<OutdatedValue> known = takeKnown(&cell);
    for (Question const& question : takeQuestions([&](Question const& each) {
             return (!each.mayWait || isLastChance) && isOfCell(each, cell) &&
                    canAnswer(kernelFor(*FindNumberedObject(each.object), Launch::Never));
         }))
        answerAtOnce(question, isLastChance);
    return showAnswers(std::move(known)) && asking;
}

bool AnswerQuestionsOf(Cell& cell)
{
    return answerQuestionsOf(cell, cell.notebook().isCopy); // what nobody sees again can't come later
}

bool AnswerAllQuestionsOf(Cell& cell)
{
    return answerQuestionsOf(cell, true);
}

void ForgetAnswer(OutdatedValue const& value)
{
    std::erase_if(questions().answered, [&](Answer const& answer) {
        return !answer.question.isOnce && answer.question.object == value.object &&
               (value.valueNumber == AllObjectValues || answer.question.valueNumber == value.valueNumber);
    });
}

void AnswerQuestions()
{
    BeginWaitingForValues();
    SendActs();
    forgetTakenAnswers();
    LiveRef<Cell> cell;
    std::vector<OutdatedValue> known;
    constexpr bool isLastChance = false;
    for (Question const& question : std::exchange(questions().asked, {})) {
        NumberedObject const* const object = FindNumberedObject(question.object);
        if (!object)
            continue;
        Cell* const inside = object->cell();
        if (const LiveRef<Cell> next = inside ? &OutermostCell(*inside) : nullptr; next != cell) {
            showAnswers(std::exchange(known, {}));
            cell = next;
            if (cell)
                known = takeKnown(cell.get());
        }
        // To start one may take a while, and others ask meanwhile.
        const KernelRef kernel = kernelFor(*object, Launch::IfNeeded);
        if (!canAnswer(kernel)) {
            explainSilence(kernel);
            questions().asked.push_back(question);
        } else if (question.mayWait) {
            queueOnKernel(question);
            if (question.isOnce)
                questions().answered.push_back({question, Symbol::Null, false});
        } else
            answerAtOnce(question, isLastChance);
    }
    showAnswers(std::move(known));
    showAnswers(takeKnown(nullptr));
}

void ShowWithAnswers(int object)
{
    questions().knownObjects.push_back(object);
}

bool NoteKernelEnded(Kernel& kernel)
{
    std::vector<OpenQuestion>& inWork = questions().inWork;
    std::optional<Question> last;
    std::erase_if(inWork, [&](OpenQuestion const& open) {
        if (open.kernel != kernel)
            return false;
        if (!open.task || *open.task)
            last = open.question;
        return true;
    });
    // What the user evaluates may have ended it as well: then it is asked again.
    KernelTask const* const task = kernel.currentTask();
    if (!last || (task && task->isStarted && task->isUsersAct))
        return false;
    questions().endedKernels.push_back(*last);
    return true;
}

namespace {

// While somebody waits for the answer on a link. The kernel may ask meanwhile, and be asked in turn.
class AskedLink
{
public:
    AskedLink(KernelRef kernel, SYLink* link, LivePlace const& place, int object)
        : kernel(kernel), link(link), waitedBefore(std::exchange(kernel->links.waitedFor, link)),
          placeBefore(std::exchange(holder()->place, place)),
          objectBefore(std::exchange(holder()->object, object))
    {}
    ~AskedLink()
    {
        if (!kernel)
            return;
        kernel->links.waitedFor = waitedBefore;
        if (KernelLink* const open = holder()) {
            open->place = placeBefore;
            open->object = objectBefore;
        }
    }
    AskedLink(AskedLink const&) = delete;
    AskedLink& operator=(AskedLink const&) = delete;

private:
    KernelLink* holder() const { return PacketOrigin{kernel, {}, link}.holder(); }

    KernelRef const kernel;
    SYLink* const link;
    SYLink* const waitedBefore;
    LivePlace const placeBefore;
    int const objectBefore;
};

void send(SYLink* link, ExprObject const& expression)
{
    SYPutFunction(link, "System`EvaluatePacket", 1);
    expression.putToLink(link);
    SYEndPacket(link);
    SYFlush(link);
}

// The kernel works in the place's context as long as it evaluates for it. What runs already goes on in its
// own.
class ContextOfPlace
{
public:
    ContextOfPlace(KernelRef kernel, KernelLink& link, LivePlace const& place)
        : kernel(kernel), link(link.get())
    {
        const std::string present = kernel->cellContext;
        switchTo(SwitchCellContext(*kernel, CellContextName(place)), link);
        if (kernel->isEvaluating())
            before = present;
    }
    ~ContextOfPlace()
    {
        KernelLink* const open = kernel ? PacketOrigin{kernel, {}, link}.holder() : nullptr;
        if (open && !before.empty())
            switchTo(SwitchCellContext(*kernel, before), *open);
    }
    ContextOfPlace(ContextOfPlace const&) = delete;
    ContextOfPlace& operator=(ContextOfPlace const&) = delete;

private:
    static void switchTo(ExprRef const& command, KernelLink& link)
    {
        if (!command)
            return;
        send(link.get(), *command);
        ++link.lateAnswers;
    }

    KernelRef const kernel;
    SYLink* const link;
    std::string before; // empty when nothing runs in it
};

struct ReadPacket
{
    ExprRef packet; // null for one that is too deep or too large
    bool isAnswer = false;
};

ReadPacket readPacket(SYLink* link)
{
    const SYScopedMark start(link);
    if (ExprRef packet = ReadExprFromLink(link)) {
        const bool isAnswer = packet->hasHead("ReturnPacket");
        return {std::move(packet), isAnswer};
    }
    if (!SYClearError(link))
        return {nullptr, true}; // nothing more will come
    start.seek();
    SYToken function, head;
    const bool isAnswer = SYReadToken(link, &function) && function.type == SYTypeFunction &&
                          SYReadToken(link, &head) && std::string_view(head.text) == "ReturnPacket";
    SYNewPacket(link);
    return {nullptr, isAnswer};
}

// Null for none, and when the kernel has gone.
ExprRef readAnswer(KernelRef kernel, SYLink* link, LivePlace const& place)
{
    const auto openLink = [&] { return PacketOrigin{kernel, {}, link}.holder(); };
    DynamicTimeout slowness(timeLimit(place));
    while (openLink()) {
        const WaitResult result = WaitForKernel(kernel, place.notebook, [&] {
            return !openLink() || SYReady(link) || slowness.isPatienceOver();
        });
        if (!openLink())
            return nullptr;
        if (result == WaitResult::Interrupted)
            SYPutMessage(link, SYMessageAbort);
        const bool isGivenUp =
            result != WaitResult::Done || (!SYReady(link) && !slowness.goesOn(kernel, link));
        KernelLink* const asked = openLink();
        if (!asked)
            return nullptr;
        if (isGivenUp) {
            ++asked->lateAnswers;
            return nullptr;
        }
        if (!SYReady(link))
            continue;
        const auto [packet, isAnswer] = readPacket(link);
        if (isAnswer && asked->lateAnswers == 0)
            return packet && packet->length() > 0 ? ExprRef(packet->part(1)) : ExprRef();
        if (isAnswer) {
            --asked->lateAnswers; // to a question that was given up
            continue;
        }
        // A prompt instead of an answer: the evaluation was stopped.
        const bool isOver = packet && packet->hasHead("InputNamePacket");
        if (packet && (!isOver || link == kernel->links.main.get()))
            ServePacket(kernel, link, packet);
        if (isOver)
            return nullptr;
    }
    return nullptr;
}

ExprRef evaluateOnLink(KernelRef kernel, SYLink* link, LivePlace const& place, ExprRef const& expression,
                       int object)
{
    const AskedLink waiting(kernel, link, place, object);
    const ContextOfPlace context(kernel, *PacketOrigin{kernel, {}, link}.holder(), place);
    {
        const CellContextScope symbols(link, place);
        PrintTrafficOnLink("Sending", kernel, link, expression.get());
        send(link, *expression);
    }
    const ExprRef answer = readAnswer(kernel, link, place);
    PrintTraffic(answer ? "Received" : "No answer", answer.get());
    return answer;
}

}

bool AwaitStart(KernelRef kernel, LivePlace const& place)
{
    const std::chrono::duration<double> longest(2 * timeLimit(place));
    const Clock::time_point start = Clock::now();
    WaitForKernel(kernel, place.notebook,
                  [&] { return IsStarted(kernel) || Clock::now() - start > longest; });
    return kernel && IsStarted(kernel);
}

ExprRef EvaluateAtOnce(KernelRef kernel, LivePlace const& place, ExprRef const& expression, int object)
{
    if (!kernel)
        return nullptr;
    SYLink* const link = linkForQuestions(*kernel);
    if (!link)
        return nullptr;
    const double limit = timeLimit(place);
    const Clock::time_point start = Clock::now();
    const ExprRef answer = evaluateOnLink(kernel, link, place, expression, object);
    CountWaiting(start, limit);
    return answer;
}
