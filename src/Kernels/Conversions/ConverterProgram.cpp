#include "Kernels/Conversions/ConverterProgram.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Kernels/KernelLinks.h"
#include "Kernels/KernelService.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/UserInterrupt.h"
#include "Synaptor/Programs.h"

#include <chrono>
#include <string_view>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds Patience(30);

void send(SYLink* link, ExprObject const& expression)
{
    expression.putToLink(link);
    SYEndPacket(link);
    SYFlush(link);
}

bool hasEnded(SYLink* link)
{
    const int error = SYError(link);
    return error != SYErrorNone && error != SYErrorConnecting;
}

// DefineExternal["Convert[…]", "{…}", 3]
int ordinalOf(ExprObject const& definition, std::string_view function)
{
    if (!definition.isCallOf("DefineExternal", 3) || !definition.text(1) ||
        !definition.part(3)->isMachineInteger())
        return -1;
    const std::string_view pattern = definition.text(1);
    const std::size_t end = pattern.find('[');
    return end != pattern.npos && pattern.substr(0, end) == function ? definition.partInteger(3) : -1;
}

}

void ConverterProgram::end()
{
    if (link)
        SYEndProgram(link.release());
}

ConverterProgram::ConverterProgram(std::string const& path, std::string const& function)
{
    latest = Clock::now() + Patience;
    int error = 0;
    link = OpenKernelLink({"-linklaunch", "-linkname", '"' + path + '"'}, error);
    if (!wait() || !SYConnect(link.get()))
        end();
    while (const ExprRef said = read()) {
        if (said->isSymbol() && std::string_view(said->text()) == "End")
            break;
        if (ordinal < 0)
            ordinal = ordinalOf(*said, function);
    }
    if (ordinal < 0)
        end();
}

// For something to read. Kernels are served meanwhile, since the program may want something of them.
bool ConverterProgram::wait()
{
    const ProgressScope progress(u"", ProgressDelay::Short, true);
    while (link) {
        const bool isReady = SYReady(link.get());
        if ((!isReady && hasEnded(link.get())) || Clock::now() > latest || IsUserInterrupting())
            end();
        else if (isReady)
            return true;
        if (!link)
            break;
        SYLink* const waited = link.get();
        constexpr int microseconds = 1000;
        SYReadyParallel(ExprLinkEnvironment(), &waited, 1, 0, microseconds);
        ServiceKernels();
    }
    return false;
}

ExprRef ConverterProgram::read()
{
    ExprRef expression = wait() ? ReadExprFromLink(link.get()) : ExprRef();
    if (!expression)
        end();
    return expression;
}

ExprRef ConverterProgram::call(ExprRef arguments, int kernel)
{
    latest = Clock::now() + Patience;
    send(link.get(), *MakeFunctionExpr("CallPacket", MakeIntegerExpr(ordinal), std::move(arguments)));
    while (ExprRef answer = read()) {
        if (!answer->hasHead("EvaluatePacket"))
            return answer->isCallOf("ReturnPacket", 1) ? ExprRef(answer->part(1)) : answer;
        // It may have something to say; nobody evaluates for it otherwise.
        send(link.get(), *MakeFunctionExpr("ReturnPacket", ExprRef(Symbol::Null)));
        if (answer->length() > 0 && answer->part(1)->hasHead("Message"))
            GetEvaluationServices().evaluateLater(kernel, answer->part(1));
    }
    return nullptr;
}
