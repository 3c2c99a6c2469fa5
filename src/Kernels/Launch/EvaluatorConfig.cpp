#include "Kernels/Launch/EvaluatorConfig.h"

#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/KnownKernels.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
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

// For the system, not for links.
std::string nativeTextOf(ExprObject const& value)
{
    return value.text() ? String(value.text()).toUTF8() : "";
}

bool isTrue(ExprObject const& value)
{
    return textOf(value) == "True";
}

void addEvaluators(ExprObject const* list, std::vector<EvaluatorConfig>& evaluators)
{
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
    addEvaluators(CellStyleOptionValue(GetGlobalCellStyle(), CommandOrOption::EvaluatorNames)->written(),
                  evaluators);
    const EvaluatorConfig usual;
    if (std::ranges::find(evaluators, usual.name, &EvaluatorConfig::name) == evaluators.end())
        evaluators.push_back(usual);
    addEvaluators(KnownKernels().get(), evaluators);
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

std::string pathOf(ExprObject const& name)
{
    return ExpandDirectoryToken(name.text() ? nativeTextOf(name) : FileNameExprToPath(&name));
}

}

EvaluatorConfig::EvaluatorConfig()
    : name(GetTextResourceString(TextResource::defaultEvaluatorName)),
      executable(localPath(GetTextResourceString(TextResource::defaultLocalExecutable))),
      host(GetTextResourceString(TextResource::defaultHostName)), login(GetUserName())
{
    takeUsualTemplates();
}

EvaluatorConfig::EvaluatorConfig(ExprObject const& rule) : EvaluatorConfig()
{
    name = textOf(*rule.part(1));
    executable.clear();
    linkArguments.clear();
    loginScript.clear();
    ExprObject const* const settings = rule.part(2);
    for (int i = 1; settings->isList() && i <= settings->length(); ++i)
        if (ExprObject const* const setting = settings->part(i); setting->isRule())
            read(textOf(*setting->part(1)), *setting->part(2));
    if (executable.empty())
        executable = GetTextResourceString(isLocal ? TextResource::defaultLocalExecutable
                                                   : TextResource::defaultRemoteExecutable);
    if (isLocal)
        executable = localPath(executable);
    takeUsualTemplates();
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
        {"HostName", host},
        {"RemoteLogin", login},
        {"SYOpenArguments", linkArguments},
        {"LoginScript", loginScript},
    };
    for (auto const& [name, setting, whenTrue] : switches)
        if (name == option)
            setting = isTrue(value) == whenTrue;
    for (auto const& [name, setting] : texts)
        if (name == option)
            setting = nativeTextOf(value);
    if (option == "Executable")
        executable = pathOf(value);
    if (option == "EvaluatorMenuListing")
        menuListing = textOf(value);
    if (option == "PacketNames") {
        packetNames.clear();
        if (value.isString())
            packetNames.push_back(textOf(value));
        for (int i = 1; value.isList() && i <= value.length(); ++i)
            packetNames.push_back(textOf(*value.part(i)));
    }
}

// Who says how to open the link needs no script, unless there is one.
void EvaluatorConfig::takeUsualTemplates()
{
    if (linkArguments.empty() && loginScript.empty())
        loginScript =
            GetTextResourceString(isLocal ? TextResource::localLoginScript : TextResource::remoteLoginScript);
    if (linkArguments.empty())
        linkArguments = GetTextResourceString(isLocal ? TextResource::localLinkArguments
                                                      : TextResource::remoteLinkArguments);
}

LaunchValues EvaluatorConfig::values() const
{
    return {{"host", host}, {"executable", executable}, {"username", login}};
}

namespace {

// In front of a command for the shell there: it gets the first line of the standard input, and is ended when
// that ends, however busy it is.
constexpr char Watched[] = R"(sh -c 'read -r key; exec 3<&0; echo "$key" | "$@" & kernel=$!; )"
                           R"({ cat; kill $kernel; sleep 3; kill -9 $kernel; } <&3 >/dev/null 2>&1 & )"
                           R"(watch=$!; wait $kernel; ended=$?; kill $watch; exit $ended' sh)";

}

// "4711@host,4712@host" has a part for the data and one for messages.
LaunchValues EvaluatorConfig::scriptValues(std::string const& linkName) const
{
    const auto word = [this](std::string const& value) { return isLocal ? value : WordForShellThere(value); };
    const std::size_t comma = linkName.find(',');
    LaunchValues filled = {{"host", host}, {"executable", word(executable)}, {"username", login}};
    if (!linkName.empty())
        filled.insert(filled.end(),
                      {{"watched", Watched},
                       {"linkname", word(linkName)},
                       {"socketname", linkName.substr(0, linkName.find('@'))},
                       {"dataport", linkName.substr(0, comma)},
                       {"messageport", comma == linkName.npos ? "" : linkName.substr(comma + 1)}});
    return filled;
}

std::string EvaluatorConfig::command() const
{
    std::string shown;
    for (std::string const& word : FillLinkArguments(linkArguments, values()))
        shown += (shown.empty() ? "" : " ") + word;
    const std::string script = FillShellCommand(loginScript, scriptValues());
    return script.empty() ? shown : shown + '\n' + script;
}

std::vector<EvaluatorConfig> EvaluatorsFor(LivePlace const& place)
{
    std::vector<EvaluatorConfig> evaluators;
    const auto addOf = [&evaluators](CellStyle const* style) {
        addEvaluators(CellStyleOptionValue(style, CommandOrOption::EvaluatorNames)->written(), evaluators);
    };
    if (place.cell)
        addOf(place.cell->style());
    if (place.notebook)
        addOf(place.notebook->style());
    for (EvaluatorConfig& config : ownEvaluators())
        if (std::ranges::find(evaluators, config.name, &EvaluatorConfig::name) == evaluators.end())
            evaluators.push_back(std::move(config));
    return evaluators;
}

std::string ProgramToStart(std::string_view name)
{
    const std::vector<EvaluatorConfig> own = ownEvaluators();
    auto const config = std::ranges::find(own, name, &EvaluatorConfig::name);
    if (config == own.end())
        return {};
    const auto program = config->isLocal ? StatusOfFile(config->executable) : std::nullopt;
    if (!program)
        return config->command();
    return config->command() + '\n' + std::to_string(program->st_mtim.tv_sec) + '.' +
           std::to_string(program->st_mtim.tv_nsec);
}

bool FindEvaluator(std::string_view name, LivePlace const& place, FoundEvaluator& found)
{
    const std::vector<EvaluatorConfig> all = EvaluatorsFor(place), own = ownEvaluators();
    auto const match = std::ranges::find(all, name, &EvaluatorConfig::name);
    if (match == all.end())
        return false;
    found.config = *match;
    found.isForeign = std::ranges::none_of(
        own, [&](EvaluatorConfig const& config) { return config.command() == match->command(); });
    return true;
}
