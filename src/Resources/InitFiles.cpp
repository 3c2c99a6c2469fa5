#include "Resources/InitFiles.h"

#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/Paths.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <iterator>

namespace {

struct DamagedFile
{
    std::string path;
    ParserOffsets error;
};

std::vector<DamagedFile> damagedFiles;
InitExpressionEvaluator theEvaluator = nullptr;

bool isTakenEarly(ExprObject const* rule)
{
    if (!rule->isRule() || !rule->part(1)->isSymbolOrString())
        return false;
    const std::string_view name = rule->text(1);
    return name == "Language" || name == "VersionedPreferences" || name == "FontSubstitutions" ||
           name == "StartupSound" || (name.size() > 5 && (name.ends_with("Path") || name.ends_with("Paths")));
}

enum class OptionTarget
{
    None,
    FrontEnd,
    Session
};

// SetOptions[$FrontEnd, name -> value, …]
OptionTarget targetOf(ExprObject const* expression)
{
    if (!expression->hasHead("SetOptions") || expression->length() == 0 || !expression->part(1)->isSymbol())
        return OptionTarget::None;
    const std::string_view name = expression->text(1);
    return name.ends_with("$FrontEnd")          ? OptionTarget::FrontEnd
           : name.ends_with("$FrontEndSession") ? OptionTarget::Session
                                                : OptionTarget::None;
}

void setOptions(ExprObject const* call, OptionTarget target, InitPass pass)
{
    std::vector<ExprObject const*> rules;
    for (int i = 2; i <= call->length(); ++i)
        if (pass == InitPass::Full || isTakenEarly(call->part(i)))
            rules.push_back(call->part(i));
    const bool isForSession = target == OptionTarget::Session;
    sCellStyle* const base = isForSession ? GetSessionCellStyle() : GetGlobalCellStyle();
    sCellStyle* const changed = rules.empty() ? nullptr : ReadCellStyleFromExprs(rules, base);
    if (changed)
        isForSession ? SetSessionCellStyle(changed) : ApplyGlobalOptionChanges(changed);
}

bool isSequence(ExprObject const* expression)
{
    static constexpr std::array names = {"CompoundExpression", "List", "Execute", "FrontEndExecute",
                                         "KernelExecute"};
    return std::ranges::any_of(names, [expression](char const* name) { return expression->hasHead(name); });
}

// Options are set here, whoever carries out the rest.
bool setsOptions(ExprObject const* expression)
{
    if (targetOf(expression) != OptionTarget::None)
        return true;
    for (int i = 1; isSequence(expression) && i <= expression->length(); ++i)
        if (setsOptions(expression->part(i)))
            return true;
    return false;
}

void carryOut(ExprObject const* expression, InitPass pass)
{
    if (const OptionTarget target = targetOf(expression); target != OptionTarget::None) {
        setOptions(expression, target, pass);
    } else if (isSequence(expression) &&
               (pass == InitPass::Early || !theEvaluator || setsOptions(expression))) {
        for (int i = 1; i <= expression->length(); ++i)
            carryOut(expression->part(i), pass);
    } else if (pass == InitPass::Full && theEvaluator && !expression->isAtom()) {
        theEvaluator(expression);
    }
}

}

InitFileResult EvaluateInitFile(std::string const& path, InitPass pass)
{
    if (!IsRegularFile(path))
        return InitFileResult::Missing;
    std::ifstream file(path, std::ios::binary);
    if (!file)
        return InitFileResult::Damaged;
    const std::string text{std::istreambuf_iterator<char>(file), {}};

    ParserOffsets error;
    SYLink* parsed = nullptr;
    if (ParseTextToLink(text, ParseMode::Everything, &error, &parsed) != ParserStatus::Read) {
        if (std::ranges::find(damagedFiles, path, &DamagedFile::path) == damagedFiles.end())
            damagedFiles.push_back({path, error});
        return InitFileResult::Damaged;
    }
    const SYLinkHandle link(parsed);
    while (const ExprRef expression = SYReady(link.get()) ? ReadExprFromLink(link.get()) : ExprRef())
        carryOut(expression.get(), pass);
    return InitFileResult::Read;
}

void ReportDamagedInitFiles()
{
    for (DamagedFile const& file : std::exchange(damagedFiles, {}))
        ReportFileSyntaxError(TextResource::syntaxErrorInInitFile, file.path.c_str(), nullptr, {},
                              file.error.line, file.error.first, file.error.last);
}

void SetInitExpressionEvaluator(InitExpressionEvaluator evaluator)
{
    theEvaluator = evaluator;
}
