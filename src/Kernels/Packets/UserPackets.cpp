// Kernels have the user choose files and colours, and find files themselves.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/FileFilters.h"
#include "Files/Opening/FindFile.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/Font.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Resources/DirectoryTokens.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Synaptor/Synaptor.h"

namespace {

// "Notebooks" -> {"*.nb"}, or a list of such rules.
std::vector<ChooserDialog::Format> formatsOf(ExprObject const* filters)
{
    std::vector<ChooserDialog::Format> formats;
    const auto add = [&](ExprObject const* filter) {
        if (!filter->isRule() || !filter->text(1))
            return;
        const bool isAll = filter->text(1) == std::string_view("*");
        ChooserDialog::Format format{
            isAll ? String(GetTextResourceString(TextResource::allFilesLabel)) : String(filter->text(1)), {}};
        ExprObject const* const patterns = filter->part(2);
        if (patterns->text())
            format.patterns.emplace_back(patterns->text());
        for (int i = 1; patterns->isList() && i <= patterns->length(); ++i)
            if (char const* const pattern = patterns->text(i))
                format.patterns.emplace_back(pattern);
        const std::string first = format.patterns.empty() ? "" : format.patterns.front();
        if (const std::size_t dot = first.rfind('.'); dot != first.npos && !isAll)
            format.suffix = first.substr(dot + 1);
        formats.push_back(std::move(format));
    };
    add(filters);
    for (int i = 1; filters->isList() && i <= filters->length(); ++i)
        add(filters->part(i));
    return formats;
}

String titleOf(std::string const& prompt, TextResource usual)
{
    return String(prompt.empty() ? GetTextResourceString(usual) : prompt);
}

void chooseFile(PacketCall& call)
{
    call.reply(Symbol::Null);
    if (call.argumentsLeft() != 4)
        return;
    const std::string name = PathOf(*call.argument());
    const ExprRef filters = call.argument();
    const std::string prompt = call.text();
    const bool isSaving = call.flag();
    const PathParts parts = IsAbsoluteFileName(name) ? SplitPath(name) : PathParts{"", name};
    ChooserDialog dialog{
        .purpose = isSaving ? ChooserDialog::Save : ChooserDialog::OpenSeveral,
        .title = titleOf(prompt, isSaving ? TextResource::saveFileTitle : TextResource::openFileTitle),
        .folder = parts.directory,
        .name = parts.name,
        .formats = formatsOf(filters.get())};
    if (!dialog.run())
        return;
    std::vector<ExprRef> paths;
    for (std::string const& path : dialog.paths)
        paths.push_back(TextExpr(path));
    call.reply(paths.size() == 1 ? paths.front() : MakeListExpr(std::span(paths)));
}

void chooseFolder(PacketCall& call)
{
    call.reply(Symbol::Null);
    if (call.argumentsLeft() != 2)
        return;
    const std::string folder = PathOf(*call.argument());
    ChooserDialog dialog{.purpose = ChooserDialog::ChooseFolder,
                         .title = titleOf(call.text(), TextResource::chooseDirectoryTitle),
                         .folder = folder};
    if (dialog.run())
        call.reply(TextExpr(dialog.paths[0].ends_with('/') ? dialog.paths[0] : dialog.paths[0] + '/'));
}

void chooseColor(PacketCall& call)
{
    call.reply(Symbol::Null);
    RGBColor color = {};
    if (call.argumentsLeft() > 0 || !PickColorWithDialog(color))
        return;
    constexpr double most = 65535;
    const bool isGray = color.red == color.green && color.green == color.blue;
    call.reply(isGray ? MakeFunctionExpr("GrayLevel", MakeRealExpr(color.red / most))
                      : MakeRGBColorExpr(color.red / most, color.green / most, color.blue / most));
}

void toFileName(PacketCall& call)
{
    std::string path = call.path();
    for (std::size_t place = path.find(WildcardToken); place != path.npos; place = path.find(WildcardToken))
        path.replace(place, WildcardToken.size(), "*");
    call.reply(TextExpr(path));
}

// Along the folders that an option lists.
void findFile(PacketCall& call)
{
    const std::string name = String(call.text()).toUTF8();
    const StyleOption option = CommandStyleOption(OptionNumberFromName(call.text()));
    if (option == StyleOption::None)
        throw NothingThere();
    const std::string path = FindFileInPaths(name, option);
    if (path.empty())
        throw NothingThere();
    call.reply(TextExpr(path));
}

void addFileFilters(PacketCall& call)
{
    const std::string dialog = call.text();
    AddFileFilters(dialog, call.argument().get());
}

// The question goes with the kernel that has asked it.
template <void choose(PacketCall&)>
void ask(PacketCall& call)
{
    const AwaitedScope awaited([asking = PacketOrigin(call)] {
        return asking.holder() && !(SYReady(asking.link) && SYError(asking.link) != SYErrorNone);
    });
    choose(call);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::FileBrowse, ask<chooseFile>, 0, true},
    {PacketCommand::DirectoryBrowse, ask<chooseFolder>, 0, true},
    {PacketCommand::ChooseColor, ask<chooseColor>, 0, true},
    {PacketCommand::RecordSound, [](PacketCall& call) { call.reply(Symbol::Null); }, 0, true},
    {PacketCommand::ToFileName, toFileName, 1, true},
    {PacketCommand::FindFileOnPath, findFile, 2, true},
    {PacketCommand::AddFileBrowserFilterPacket, addFileFilters, 2},
};

}

void InitUserPackets()
{
    AddPacketHandlers(Handlers);
}
