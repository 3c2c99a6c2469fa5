#include "Resources/InitFiles.h"

#include "Expressions/ErrorScopes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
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

struct LeftOutOption
{
    std::string path, option;
};

// Hears whether there is anything to say about an option, before there are texts to say it in.
class Complaint final : public ErrorReceiver
{
public:
    bool isMade = false;

private:
    void receiveError(ErrorMessage const&) override { isMade = true; }
    ErrorScope const scope{this};
};

std::vector<DamagedFile> damagedFiles;
std::vector<LeftOutOption> leftOutOptions;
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

// What another version of the program has written is kept without a word.
bool isKnownOption(ExprObject const* rule)
{
    return rule->isRule() && rule->part(1)->isSymbolOrString() &&
           OptionNumberFromName(rule->text(1)) != CommandOrOption{};
}

void setOptions(ExprObject const* call, OptionTarget target, InitPass pass, std::string const& path)
{
    const bool isForSession = target == OptionTarget::Session;
    CellStyle* const before = isForSession ? GetSessionCellStyle() : GetGlobalCellStyle();
    CellStyle* changed = before;
    for (int i = 2; i <= call->length(); ++i) {
        ExprObject const* const rule = call->part(i);
        if (pass == InitPass::Early && !isTakenEarly(rule))
            continue;
        const Complaint complaint;
        if (CellStyle* const read = ReadCellStyleFromExprs({&rule, 1}, changed))
            changed = read;
        if (complaint.isMade && pass == InitPass::Full && isKnownOption(rule))
            leftOutOptions.push_back({path, rule->text(1)});
    }
    if (changed == before)
        return;
    if (isForSession)
        SetSessionCellStyle(changed);
    else
        ApplyGlobalOptionChanges(changed);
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

void carryOut(ExprObject const* expression, InitPass pass, std::string const& path)
{
    if (const OptionTarget target = targetOf(expression); target != OptionTarget::None) {
        setOptions(expression, target, pass, path);
    } else if (isSequence(expression) &&
               (pass == InitPass::Early || !theEvaluator || setsOptions(expression))) {
        for (int i = 1; i <= expression->length(); ++i)
            carryOut(expression->part(i), pass, path);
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
        carryOut(expression.get(), pass, path);
    return InitFileResult::Read;
}

void LoadFrontEndInitFile()
{
    for (std::string const& directory :
         ExpandFileNameTokens(DirectoriesOfOption(StyleOption::AutoloadPath))) {
        SetEvaluationDirectory(directory);
        EvaluateInitFile(AppendPathComponent(directory, "FrontEnd/init.q"), InitPass::Full);
    }
    SetEvaluationDirectory({});
}

void ReportDamagedInitFiles()
{
    for (DamagedFile const& file : std::exchange(damagedFiles, {}))
        ReportFileSyntaxError(TextResource::syntaxErrorInInitFile, file.path.c_str(), nullptr, {},
                              file.error.line, file.error.first, file.error.last);
    for (LeftOutOption const& left : std::exchange(leftOutOptions, {}))
        ReportError(TextResource::MEillegalOptionBadRHS, left.option, left.path);
}

void SetInitExpressionEvaluator(InitExpressionEvaluator evaluator)
{
    theEvaluator = evaluator;
}
