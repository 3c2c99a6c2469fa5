#include "Kernels/Launch/EvaluatorConfig.h"

#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Launch/LaunchTemplates.h"
#include "Options/GlobalStyles.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"

#include <algorithm>
#include <filesystem>
#include <string_view>

namespace {

std::string textOf(ExprObject const& value)
{
    return value.text() ? value.text() : "";
}

bool isTrue(ExprObject const& value)
{
    return textOf(value) == "True";
}

ExprObject const* evaluatorNames(sCellStyle const* style)
{
    return CellStyleOptionValue(style, NMenuCommand::EvaluatorNames)->written();
}

void addEvaluators(sCellStyle const* style, std::vector<EvaluatorConfig>& evaluators)
{
    ExprObject const* const list = evaluatorNames(style);
    for (int i = 1; list && list->isList() && i <= list->length(); ++i) {
        if (!list->part(i)->isRule())
            continue;
        EvaluatorConfig config(*list->part(i));
        if (std::ranges::find(evaluators, config.name, &EvaluatorConfig::name) == evaluators.end())
            evaluators.push_back(std::move(config));
    }
}

// What the user has chosen, and the one that is always there.
std::vector<EvaluatorConfig> ownEvaluators()
{
    std::vector<EvaluatorConfig> evaluators;
    addEvaluators(GetGlobalCellStyle(), evaluators);
    const EvaluatorConfig usual;
    if (std::ranges::find(evaluators, usual.name, &EvaluatorConfig::name) == evaluators.end())
        evaluators.push_back(usual);
    return evaluators;
}

// Beside the program, unless it says where it stands.
std::string localPath(std::string const& executable)
{
    if (executable.starts_with("~/"))
        return GetHomeDirectory() + executable.substr(1);
    if (executable.starts_with('/'))
        return executable;
    const std::filesystem::path program = GetStartupDirectories().executable;
    return (program.parent_path() / executable).string();
}

}

EvaluatorConfig::EvaluatorConfig()
    : name(GetTextResourceString(TextResource::defaultEvaluatorName)),
      executable(GetTextResourceString(TextResource::defaultLocalExecutable)),
      host(GetTextResourceString(TextResource::defaultHostName)), login(GetUserName())
{
    fillTemplates();
}

EvaluatorConfig::EvaluatorConfig(ExprObject const& rule) : EvaluatorConfig()
{
    name = textOf(*rule.part(1));
    linkArguments.clear();
    loginScript.clear();
    ExprObject const* const settings = rule.part(2);
    for (int i = 1; settings->isList() && i <= settings->length(); ++i)
        if (ExprObject const* const setting = settings->part(i); setting->isRule())
            read(textOf(*setting->part(1)), *setting->part(2));
    fillTemplates();
}

void EvaluatorConfig::read(std::string_view option, ExprObject const& value)
{
    struct
    {
        std::string_view option;
        bool& setting;
        bool whenTrue;
    } const switches[] = {
        {"RemoteMachine", isLocal, false},
        {"RawSynaptorProgram", usesPackets, false},
        {"TranslateReturns", translatesReturns, true},
        {"AppendNameToCellLabel", appendsNameToLabels, true},
        {"AutoStartOnLaunch", startsWithProgram, true},
    };
    struct
    {
        std::string_view option;
        std::string& setting;
    } const texts[] = {
        {"Executable", executable},
        {"HostName", host},
        {"RemoteLogin", login},
        {"EvaluatorMenuListing", menuListing},
        {"SYOpenArguments", linkArguments},
        {"LoginScript", loginScript},
    };
    for (auto const& [name, setting, whenTrue] : switches)
        if (name == option)
            setting = isTrue(value) == whenTrue;
    for (auto const& [name, setting] : texts)
        if (name == option)
            setting = textOf(value);
    if (option == "PacketNames") {
        packetNames.clear();
        if (value.isString())
            packetNames.push_back(textOf(value));
        for (int i = 1; value.isList() && i <= value.length(); ++i)
            packetNames.push_back(textOf(*value.part(i)));
    }
}

void EvaluatorConfig::fillTemplates()
{
    const LaunchValues values = {
        {"host", host}, {"executable", isLocal ? localPath(executable) : executable}, {"username", login}};
    const bool hasScript = !loginScript.empty();
    const bool hasArguments = !linkArguments.empty();
    if (!hasArguments)
        linkArguments = FillLaunchTemplate(GetTextResourceString(isLocal ? TextResource::localLinkArguments
                                                                         : TextResource::remoteLinkArguments),
                                           values);
    if (!hasArguments && !hasScript)
        loginScript = FillLaunchTemplate(
            GetTextResourceString(isLocal ? TextResource::localLoginScript : TextResource::remoteLoginScript),
            values);
}

std::vector<EvaluatorConfig> EvaluatorsFor(TaskPlace const& place)
{
    std::vector<EvaluatorConfig> evaluators;
    if (place.cell)
        addEvaluators(place.cell->effectiveStyle, evaluators);
    if (place.notebook)
        addEvaluators(place.notebook->resolvedStyle(), evaluators);
    for (EvaluatorConfig& config : ownEvaluators())
        if (std::ranges::find(evaluators, config.name, &EvaluatorConfig::name) == evaluators.end())
            evaluators.push_back(std::move(config));
    return evaluators;
}

bool FindEvaluator(std::string_view name, TaskPlace const& place, FoundEvaluator& found)
{
    const std::vector<EvaluatorConfig> all = EvaluatorsFor(place), own = ownEvaluators();
    auto const match = std::ranges::find(all, name, &EvaluatorConfig::name);
    if (match == all.end())
        return false;
    found.config = *match;
    found.isForeign = std::ranges::none_of(own, [&](EvaluatorConfig const& config) {
        return config.linkArguments == match->linkArguments && config.loginScript == match->loginScript;
    });
    return true;
}
