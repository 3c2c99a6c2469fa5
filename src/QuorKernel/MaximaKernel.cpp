#include "QuorKernel/MaximaKernel.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/InputFaults.h"
#include "QuorKernel/LispTrees.h"
#include "QuorKernel/MaximaNotation.h"
#include "QuorKernel/MaximaReader.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <set>
#include <span>
#include <system_error>
#include <utility>
#include <vector>

namespace {

MaximaKernel& runningKernel()
{
    return static_cast<MaximaKernel&>(Kernel::running());
}

std::string linkText(std::string_view utf8)
{
    return UnicodeToLinkText(FromUTF8(utf8));
}

// Maxima's texts and names are UTF-8. What a file has brought into them is no formula.
ExprRef withLinkText(ExprObject const* tree)
{
    if (!tree->isString() && !tree->isSymbol())
        return tree->isCall() ? ExprMapParts(tree, withLinkText) : ExprRef(tree);
    const std::string text = UnicodeToLinkText(WithSpelledOperators(FromUTF8(LinkTextToBytes(tree->text()))));
    return tree->isString() ? MakeStringExpr(text) : MakeSymbolExpr(text);
}

std::string maximaText(ExprObject const* text)
{
    return text->text() ? LinesForMaxima(LinkTextToUnicode(text->text())) : std::string();
}

// What stands there is gone when the user logs out.
std::string folderOfSession()
{
    char const* const folder = std::getenv("XDG_RUNTIME_DIR");
    return folder ? folder : std::filesystem::temp_directory_path().string();
}

// Nobody else can know them.
std::string randomLetters()
{
    std::random_device random;
    std::string letters;
    for (int i = 0; i < 20; ++i)
        letters += char('a' + random() % 26);
    return letters;
}

// How the names of maxima's pictures begin. They need no folder of their own.
std::string const& pictureName()
{
    static const std::string name = folderOfSession() + "/maxima-" + randomLetters();
    return name;
}

// Maxima compiles some of its packages below the home folder, and fails where the path has a blank.
void chooseFolderOfPackages()
{
    char const* const home = std::getenv("HOME");
    if (home && std::string_view(home).find(' ') != std::string_view::npos)
        ::setenv("MAXIMA_OBJDIR", (folderOfSession() + "/maxima").c_str(), false);
}

// Who ends maxima while it compiles a package leaves half of that, beside the data that would have been
// added. It would never be compiled again, nor could it be loaded.
void removeUnfinishedPackages()
{
    namespace files = std::filesystem;
    constexpr std::chrono::minutes longestWork{1}; // of another session
    char const *const chosen = std::getenv("MAXIMA_OBJDIR"), *const home = std::getenv("HOME");
    if (!chosen && !home)
        return;
    const files::path folder = chosen ? files::path(chosen) : files::path(home) / ".maxima";
    std::error_code error;
    std::vector<files::path> unfinished;
    for (files::recursive_directory_iterator each(folder, error), end; !error && each != end;
         each.increment(error))
        if (each->path().extension() == ".data" &&
            files::file_time_type::clock::now() - each->last_write_time(error) > longestWork)
            unfinished.push_back(each->path());
    for (files::path& package : unfinished) {
        files::remove(package, error);
        files::remove(package.replace_extension(".o"), error);
    }
}

bool isKnownFunction(std::string const& name)
{
    return runningKernel().isFunction(name);
}

// ConvertForm[content, form, target, mode]
ExprRef convertForm(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 3)
        return nullptr;
    ExprObject const *const content = call->part(1), *const target = call->part(3);
    const bool wantsText = target == BuiltinSymbol(Symbol::InputForm) || target->isList();
    const auto result = [target](ExprRef const& text) {
        return target->isList() ? MakeListExpr(text, text) : text;
    };
    if (content->isString()) {
        const ExprRef formula = wantsText ? nullptr : runningKernel().ask("Formula", {maximaText(content)});
        return wantsText ? result(content)
               : formula && formula->length() > 0
                   ? MakeFunctionExpr(Symbol::BoxData, MakeBoxes(formula->part(1)), target)
                   : ExprRef(Symbol::Failed);
    }
    try {
        // Among the text of an input nobody sees where a formula ends.
        const bool isResult =
            call->length() > 3 && call->part(4)->isString() && std::string_view(call->text(4)) == "Output";
        if (wantsText && !isResult)
            return result(MakeStringExpr(WriteMaximaLines(content, isKnownFunction)));
        const ExprRef formula = ReadMaximaFormula(content, isKnownFunction);
        return wantsText ? result(MakeStringExpr(WriteMaxima(formula.get(), false)))
                         : MakeFunctionExpr(Symbol::BoxData, MakeBoxes(formula.get()), target);
    } catch (SyntaxFault const& fault) {
        return wantsText ? result(MakeStringExpr("error(\"" + fault.text + "\")")) : ExprRef(Symbol::Failed);
    }
}

ExprRef namesFrom(std::string_view request, std::vector<std::string> const& texts)
{
    const ExprRef names = runningKernel().ask(request, texts);
    return names ? MakeListExpr(std::span<ExprRef const>(ArgumentsOf(names.get())))
                 : ExprRef(SharedExprs().emptyList);
}

ExprRef completeName(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->isString())
        return nullptr;
    Kernel::running().send("CompletionsListPacket", {namesFrom("Names", {call->text(1)})});
    return Symbol::Null;
}

// What shows as known in formulas. An entry is a context with the names defined, removed, and known in it.
ExprRef sendKnownNames(ExprObject const*, EvaluationData&)
{
    Kernel& kernel = Kernel::running();
    const bool isFirst = !std::exchange(kernel.hasSentNames, true);
    const ExprRef global = MakeStringExpr("Global`"), system = MakeStringExpr("System`");
    ExprObject const* const none = SharedExprs().emptyList;
    std::vector<ExprRef> entries = {MakeListExpr(global, none, none, namesFrom("Defined", {}))};
    if (isFirst)
        entries.push_back(MakeListExpr(system, namesFrom("Names", {""})));
    kernel.send(isFirst ? "SetKernelSymbolContexts" : "UpdateKernelSymbolContexts",
                {global, MakeListExpr(global, system), MakeListExpr(std::span(entries))});
    return Symbol::Null;
}

// Files are looked for beside the notebook, and written there.
ExprRef goToNotebook(ExprObject const* call, EvaluationData&)
{
    if (call->length() == 1 && call->part(1)->isString()) {
        const std::filesystem::path file = LinkTextToUTF8(call->text(1));
        runningKernel().goTo(file.parent_path().string() + '/');
    }
    return Symbol::Null;
}

constexpr FunctionRow rows[] = {
    {"BoxForm`ConvertForm", convertForm, true},
    {"FrontEnd`Private`GetUpdatedSymbolContexts", sendKnownNames},
    {"FE`FC", completeName},
    {"FE`FlC", completeName},
    {"FE`SetEvaluationNotebookFileName", goToNotebook, true},
};

// Names that people have chosen.
void addVariables(ExprObject const* expression, std::set<std::string>& names)
{
    if (expression->isSymbol()) {
        const std::string_view name = expression->text();
        if (name.find_first_of("`$") == name.npos && !IsSystemName(name))
            names.emplace(name);
    } else if (expression->isCall()) {
        addVariables(expression->head(), names);
        for (int i = 1; i <= expression->length(); ++i)
            addVariables(expression->part(i), names);
    }
}

std::string requestOf(std::string_view head, std::span<std::string const> texts)
{
    std::string request = "(|" + std::string(head) + '|';
    for (std::string const& text : texts) {
        request += ' ';
        AppendLispString(request, text);
    }
    return request + ")\n";
}

bool holdsText(ExprObject const* value)
{
    if (!value->isCall())
        return false;
    for (int i = 1; i <= value->length(); ++i)
        if (value->part(i)->isString() || holdsText(value->part(i)))
            return true;
    return false;
}

}

MaximaKernel::MaximaKernel(SYEnvironment* environment, SYLink* link)
    : Kernel(environment, link), key(randomLetters())
{
    RegisterFunctions(rows);
}

void MaximaKernel::startAlgebra()
{
    chooseFolderOfPackages();
    removeUnfinishedPackages();
    maxima.start();
    tell("Key", key);
    tell("Pictures", pictureName());
    if (!folder.empty())
        tell("Folder", folder);
}

void MaximaKernel::goTo(std::string const& path)
{
    folder = path;
    tell("Folder", folder);
}

// Answers.

ExprRef MaximaKernel::ask(std::string_view request, std::vector<std::string> const& texts)
{
    if (isBusy || !maxima.isRunning() || !maxima.send(requestOf(request, texts)))
        return nullptr;
    const Temporarily busy(isBusy, true);
    return nextAnswer([] {});
}

void MaximaKernel::tell(std::string_view request, std::string const& text)
{
    if (maxima.isRunning() && !maxima.send(requestOf(request, {&text, 1})))
        maxima.end();
}

bool MaximaKernel::isFunction(std::string const& name)
{
    const ExprRef known = ask("Functions", {LinkTextToUTF8(name.c_str())});
    return known && known->length() > 0;
}

bool MaximaKernel::isCalled(ExprObject const* name) const
{
    return IsNameInMaxima(name);
}

// Null when maxima has ended. What it prints meanwhile shows as it comes, line by line.
ExprRef MaximaKernel::nextAnswer(std::function<void()> const& waitALittle)
{
    const std::string place = '\1' + key, endOfAnswer = '\2' + key;
    for (;;) {
        const std::size_t before = arrived.printed.find(place), end = arrived.answers.find(endOfAnswer);
        if (before != arrived.printed.npos && end != arrived.answers.npos) {
            showPrinted(before);
            arrived.printed.erase(0, place.size());
            const ExprRef tree = ReadLispTree(std::string_view(arrived.answers).substr(0, end));
            arrived.answers.erase(0, end + endOfAnswer.size());
            return tree ? withLinkText(tree.get()) : ExprRef(SharedExprs().emptyList);
        }
        if (before == arrived.printed.npos)
            showPrinted(arrived.printed.rfind('\n') + 1);
        if (!takeArrived())
            return nullptr;
        waitALittle();
    }
}

bool MaximaKernel::takeArrived()
{
    const std::optional<MaximaProcess::Written> written = maxima.receive();
    if (written) {
        arrived.answers += written->answers;
        arrived.printed += written->printed;
    }
    return bool(written);
}

void MaximaKernel::showPrinted(std::size_t end)
{
    std::string text = arrived.printed.substr(0, end);
    arrived.printed.erase(0, end);
    text.erase(0, text.find_first_not_of('\n'));
    if (text.find_first_not_of(" \n") != text.npos)
        send("TextPacket", {MakeStringExpr(linkText(text))});
}

// Inputs.

void MaximaKernel::enterText(ExprObject const* content)
{
    answerInput([content] { return maximaText(content); });
}

void MaximaKernel::enterExpression(ExprObject const* content)
{
    const bool isBoxes = content->isCallOf(Symbol::MakeExpression) && content->length() > 0;
    if (isBoxes && content->part(1)->isString())
        return enterText(content->part(1));
    answerInput([&] {
        const std::string lines = isBoxes ? WriteMaximaLines(content->part(1), isKnownFunction)
                                          : WriteMaxima(InMaximasNames(content).get(), true);
        return LinesForMaxima(LinkTextToUnicode(lines.c_str()));
    });
}

void MaximaKernel::answerInput(std::function<std::string()> const& lines)
{
    // An interrupted evaluation has made room for this. Maxima can't, and goes on.
    if (isBusy) {
        report("Maxima", "busy", "Maxima is still evaluating.");
        return endDialog();
    }
    try {
        evaluateLines(lines());
    } catch (SyntaxFault const& fault) {
        report("Maxima", "syntax", fault.text);
        send("SyntaxPacket", {MakeIntegerExpr(fault.position)});
    }
    std::vector<std::string> names;
    for (auto const& [name, value] : shared)
        names.push_back(name);
    fetchValues(names);
    sendPrompt();
}

bool MaximaKernel::sendInput(std::string const& lines)
{
    std::string request = "(|Input| " + std::to_string(outputs.size() + 1) + ' ';
    AppendLispString(request, lines);
    return maxima.isRunning() && maxima.send(request + ")\n");
}

void MaximaKernel::evaluateLines(std::string const& lines)
{
    const Temporarily busy(isBusy, true);
    if (!sendInput(lines)) {
        restart("Maxima had ended. It is started again, without the values that it had.");
        if (!sendInput(lines))
            return report("Maxima", "missing", "Maxima can't be started.");
    }
    const ExprRef end = carryOut([&]() -> ExprRef {
        try {
            for (;;) {
                const ExprRef answer = nextAnswer([this] { wait(); });
                if (!answer)
                    restart(
                        "Maxima has ended, or took too much memory. It is started again, without the values "
                        "that it had.");
                if (!answer || answer->hasHead("Done"))
                    return Symbol::Null;
                if (answer->hasHead("Question"))
                    answerQuestion(answer.get());
                else if (answer->hasHead("Remark"))
                    report("Maxima", "remark", answer->text(1));
                else
                    show(answer.get());
            }
        } catch (AbortSignal) {
            stop();
            throw;
        }
    });
    if (end != Symbol::Aborted)
        return;
    outputs.push_back(end);
    send("OutputNamePacket", {MakeStringExpr("Out[" + std::to_string(outputs.size()) + "]= ")});
    send("ReturnExpressionPacket",
         {MakeFunctionExpr(Symbol::BoxData, MakeStringExpr(end->text()), Symbol::StandardForm)});
}

// All that was defined stays, unless maxima hears nothing any more.
void MaximaKernel::stop()
{
    constexpr std::chrono::milliseconds Patience(3000), Repetition(500);
    const Clock::time_point start = Clock::now();
    Clock::time_point last = start - Repetition;
    bool isTooLate = false;
    struct TooLate
    {};
    const auto remind = [&] {
        const Clock::time_point now = Clock::now();
        if (now - start > Patience)
            throw TooLate();
        if (now - last < Repetition)
            return;
        last = now;
        maxima.interrupt();
    };
    tell("Stop", ""); // while it waits for an answer it hears nothing else
    try {
        remind();
        for (ExprRef answer; !answer || !answer->hasHead("Done");)
            if (answer = nextAnswer(remind); !answer)
                isTooLate = true;
            else if (answer->hasHead("Question"))
                tell("Stop", "");
            else if (isTooLate)
                break;
    } catch (TooLate) {
        isTooLate = true;
    }
    if (isTooLate)
        restart("Maxima did not stop, and was ended. It is started again, without the values that it had.");
}

void MaximaKernel::restart(char const* reason)
{
    report("Maxima", "ended", reason);
    maxima.end();
    arrived = {};
    const Temporarily free(isBusy, false);
    startAlgebra();
}

// Who answers nothing wants no more of it.
void MaximaKernel::answerQuestion(ExprObject const* question)
{
    const ExprRef answer = Kernel::ask("InputStringPacket", {ExprRef(question->part(1))});
    const std::string text = maximaText(answer.get());
    if (text.find_first_not_of(" \n") == text.npos)
        throw AbortSignal();
    tell("Answer", text);
}

// Results.

void MaximaKernel::show(ExprObject const* answer)
{
    const bool hasValue = answer->length() > 1;
    const ExprRef value = hasValue ? ExprRef(answer->part(2)) : ExprRef(Symbol::Null);
    if (answer->hasHead("Failed"))
        report("Maxima", "error", value->text());
    outputs.push_back(answer->hasHead("Result") ? value : ExprRef(Symbol::Null));
    if (answer->hasHead("Picture"))
        return showPicture(LinkTextToUTF8(value->text()));
    if (!hasValue || answer->hasHead("Failed"))
        return;
    send("OutputNamePacket", {MakeStringExpr("Out[" + std::to_string(outputs.size()) + "]= ")});
    const bool isText = resultForm == Symbol::OutputForm || resultForm == Symbol::InputForm;
    if (answer->hasHead("Text"))
        send("ReturnInputFormPacket", {value});
    else if (isText)
        send("ReturnTextPacket", {MakeStringExpr(WriteMaxima(InMaximasNames(value.get()).get(), false))});
    else {
        std::vector<ExprRef> styled = {MakeBoxes(value.get())};
        const auto addOption = [&styled](char const* option, ExprRef const& chosen) {
            styled.push_back(MakeRuleExpr(MakeSymbolExpr(option), chosen));
        };
        // Results hide quotes, and what is hidden is not copied: a text would be a name in the next input.
        if (holdsText(value.get()))
            addOption("ShowStringCharacters", Symbol::True);
        if (answer->length() > 2 && answer->partInteger(3) > 0) // fpprintprec
            addOption("PrintPrecision", answer->part(3));
        const ExprRef boxes =
            styled.size() > 1 ? MakeFunctionExpr("StyleBox", std::span<ExprRef const>(styled)) : styled[0];
        send("ReturnExpressionPacket", {MakeFunctionExpr(Symbol::BoxData, boxes, resultForm)});
    }
}

// Drawn again it is the same picture, also for version control.
static void removeDate(std::vector<std::uint8_t>& pdf)
{
    constexpr std::string_view name = "/CreationDate (";
    const auto date = std::search(pdf.begin(), pdf.end(), name.begin(), name.end());
    const auto end = std::find(date, pdf.end(), ')');
    if (end != pdf.end())
        std::fill(date, end + 1, ' '); // nothing behind it moves
}

// Another program draws it meanwhile, and prints a mark when it is done with it.
void MaximaKernel::showPicture(std::string const& file)
{
    const std::string mark = '\3' + file;
    const Clock::time_point latest = Clock::now() + std::chrono::seconds(20);
    while (arrived.printed.find(mark) == mark.npos && Clock::now() < latest && takeArrived())
        wait();
    const std::size_t place = arrived.printed.find(mark);
    if (place == mark.npos)
        return report("Maxima", "plot", "This plot was not drawn. Maxima needs the package gnuplot for it.");
    arrived.printed.erase(place, mark.size());

    std::ifstream stream(file, std::ios::binary);
    std::vector<std::uint8_t> bytes{std::istreambuf_iterator<char>(stream), {}};
    std::error_code error;
    std::filesystem::remove(file, error);
    constexpr std::string_view end = "%%EOF";
    if (std::search(bytes.begin(), bytes.end(), end.begin(), end.end()) == bytes.end())
        return report("Maxima", "plot", "This plot was not drawn. What gnuplot says of it stands here, too.");
    removeDate(bytes);
    send("ExpressionPacket", {MakeFunctionExpr(Symbol::Cell,
                                               MakeFunctionExpr("GraphicsData", MakeStringExpr("PDF"),
                                                                MakeStringExprFromBytes(bytes)),
                                               MakeStringExpr("Output"))});
}

// Variables.

void MaximaKernel::evaluateAndReturn(ExprObject const* content)
{
    std::set<std::string> found;
    addVariables(content, found);
    const std::vector<std::string> names(found.begin(), found.end());
    fetchValues(names);
    Kernel::evaluateAndReturn(content);
    sendChangedValues(names);
}

void MaximaKernel::fetchValues(std::vector<std::string> const& names)
{
    if (names.empty())
        return;
    std::vector<std::string> texts;
    for (std::string const& name : names)
        texts.push_back(LinkTextToUTF8(name.c_str()));
    const ExprRef found = ask("Values", texts);
    for (int i = 1; found && i <= std::min(found->length(), int(names.size())); ++i) {
        const bool hasValue = !found->part(i)->isSymbol() || std::string_view(found->text(i)) != "None";
        ExprRef& value = shared[names[std::size_t(i - 1)]];
        value = hasValue ? ExprRef(found->part(i)) : nullptr;
        values.set(MakeSymbolExpr(names[std::size_t(i - 1)]).get(), {value});
    }
}

void MaximaKernel::sendChangedValues(std::vector<std::string> const& names)
{
    for (std::string const& name : names) {
        const ExprRef value = values.get(MakeSymbolExpr(name).get()).expression;
        if (!value || value == shared[name])
            continue;
        shared[name] = value;
        const std::string setting = name + ": " + WriteMaxima(InMaximasNames(value.get()).get(), false);
        tell("Do", LinesForMaxima(LinkTextToUnicode(setting.c_str())));
    }
}
