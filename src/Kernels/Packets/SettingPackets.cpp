// Kernels change the settings of the program itself: its tools, fonts, evaluators, and how cells are
// converted.
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Everlasting.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/MenuRefresh.h"
#include "Resources/FileNameTokens.h"

#include <algorithm>
#include <string_view>

namespace {

std::vector<ExprRef> rulesIn(ExprObject const* list)
{
    return list && list->isList() ? ArgumentsOf(list) : std::vector<ExprRef>();
}

// One rule, or a list of them; a later one takes the place of an earlier one of its name.
ExprRef withRules(ExprObject const* present, ExprObject const& given)
{
    std::vector<ExprRef> rules = rulesIn(present);
    const auto put = [&](ExprRef const& rule) {
        if (!rule->isRule() || !rule->text(1))
            throw PacketError{"A rule is expected."};
        std::erase_if(rules, [&](ExprRef const& other) {
            return other->isRule() && other->text(1) && std::string_view(other->text(1)) == rule->text(1);
        });
        rules.push_back(rule);
    };
    if (!given.isList())
        put(&given);
    for (ExprRef const& rule : rulesIn(&given))
        put(rule);
    return MakeListExpr(std::span(rules));
}

void addToSetting(StyleOption setting, ExprObject const& rules)
{
    const CommandOrOption option = PlaceOfStyleOption(setting).command;
    const ExprRef all = withRules(CellStyleOptionValue(GetGlobalCellStyle(), option)->written(), rules);
    ApplyGlobalOptionChanges(SetCellStyleValue(GetGlobalCellStyle(), setting, all.get()));
}

void addFontProperties(PacketCall& call)
{
    addToSetting(StyleOption::DefaultFontProperties, *call.argument());
}

// Programs are named by their directories from now on.
ExprRef withWholePaths(ExprObject const* settings)
{
    if (settings->isRule() && settings->text(1) && std::string_view(settings->text(1)) == "Executable" &&
        settings->part(2)->isString())
        return ExprReplacePart(settings, 2, MakeStringExpr(ExpandDirectoryToken(settings->text(2))));
    return settings->isAtom()
               ? ExprRef(settings)
               : ExprMapParts(settings, [](ExprObject const* part) { return withWholePaths(part); });
}

void addEvaluators(PacketCall& call)
{
    const ExprRef given = call.argument();
    if (given->isAtom())
        return;
    addToSetting(StyleOption::EvaluatorNames, *withWholePaths(given.get()));
    InvalidateMenus(MenuRefresh::Enabling);
}

void updatePrimitiveStyle(PacketCall& call)
{
    if (call.argumentsLeft() == 1)
        SetNewPrimitiveStyle(withRules(GetNewPrimitiveStyle(), *call.argument()).get());
}

// Whoever changes settings for a conversion puts them back behind it. All others may have changed since.
struct KeptSettings
{
    OptionRuleArray rules;
};

KeptSettings& keptSettings()
{
    static Everlasting<KeptSettings> only;
    return *only;
}

void keepConversionSettings(PacketCall&)
{
    KeptSettings now;
    GetCellStyleRules(GetGlobalCellStyle(), CommandOrOption::ConversionOptions, now.rules);
    keptSettings() = std::move(now);
}

void restoreConversionSettings(PacketCall&)
{
    ApplyGlobalOptionChanges(AddToCellStyle(GetGlobalCellStyle(), keptSettings().rules));
}

// The directory of the file that the kernel reads; without a string there is none.
void setLoadingContext(PacketCall& call)
{
    const bool isGiven = call.argumentsLeft() == 1 && call.nextArgument()->isString();
    SetEvaluationDirectory(isGiven ? call.path() : std::string());
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::AddDefaultFontProperties, addFontProperties, 1},
    {PacketCommand::AddEvaluatorNames, addEvaluators, 1},
    {PacketCommand::UpdateNewPrimitiveStyle, updatePrimitiveStyle, 1},
    {PacketCommand::SaveConversionOptions, keepConversionSettings},
    {PacketCommand::RestoreConversionOptions, restoreConversionSettings},
    {PacketCommand::SetFileLoadingContext, setLoadingContext},
    {PacketCommand::OpenFunctionInspectorPacket, [](PacketCall&) { QuitForKernel(); }},
};

}

void InitSettingPackets()
{
    AddPacketHandlers(Handlers);
}
