// Kernels put packages, palettes and style sheets where the program finds them.
#include "Files/Opening/FindFile.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MenuRefresh.h"
#include "Resources/Paths.h"

#include <algorithm>

namespace {

enum class InstalledKind
{
    Other,
    Application,
    Palette,
    StyleSheet
};

constexpr struct InstalledType
{
    std::string_view name, suffix;
    InstalledKind kind;
} Types[] = {
    {"Package", ".q", InstalledKind::Application},
    {".qx File", ".qx", InstalledKind::Application},
    {"Synaptor Program", ".exe", InstalledKind::Application},
    {"Palette", ".nb", InstalledKind::Palette},
    {"Stylesheet", ".nb", InstalledKind::StyleSheet},
};

InstalledType typeNamed(ExprObject const& name)
{
    auto const* const type =
        name.isString() ? std::ranges::find(Types, name.text(), &InstalledType::name) : std::end(Types);
    return type == std::end(Types) ? InstalledType{{}, {}, InstalledKind::Other} : *type;
}

std::string folderFor(std::string const& base, InstalledKind kind)
{
    switch (kind) {
    case InstalledKind::Application:
        return JoinPathComponents({base, "Applications"});
    case InstalledKind::Palette:
        return JoinPathComponents({base, "SystemFiles", "FrontEnd", "Palettes"});
    case InstalledKind::StyleSheet:
        return JoinPathComponents({base, "SystemFiles", "FrontEnd", "StyleSheets"});
    case InstalledKind::Other:
        break;
    }
    return base;
}

struct Source
{
    LiveRef<Notebook> notebook; // else the file
    std::string path;
};

std::string findFile(std::string const& name, InstalledKind kind)
{
    if (kind != InstalledKind::Palette && kind != InstalledKind::StyleSheet)
        return name;
    return FindFileInPaths(name, kind == InstalledKind::Palette ? StyleOption::PalettePath
                                                                : StyleOption::StyleSheetPath);
}

// Says what is wrong, and ends the packet.
template <class... Arguments>
[[noreturn]] void refuse(TextResource message, Arguments const&... arguments)
{
    ReportError(message, arguments...);
    throw NothingThere();
}

Source takeSource(PacketCall& call, InstalledKind kind)
{
    const ExprRef given = call.argument();
    if (given->isString() && std::string_view(given->text()) == "Clipboard Contents") {
        if (ApplicationClipboard().isEmpty())
            refuse(TextResource::clipboardIsEmpty);
        return {ApplicationClipboard().notebook(), {}};
    }
    if (const FoundNotebook found = FindNotebookOf(given.get(), call); found.notebook)
        return {found.notebook, {}};
    const std::string path = findFile(PathOf(*given), kind);
    if (!IsRegularFile(path))
        refuse(TextResource::fileNotFound, PathOf(*given));
    return {nullptr, path};
}

void checkNotebook(Notebook& notebook, InstalledKind kind)
{
    const bool isSelectable = notebook.isOn(StyleOption::WindowClickSelect);
    if (kind == InstalledKind::Palette && isSelectable)
        refuse(TextResource::paletteNeedsClickSelect);
    if (kind == InstalledKind::StyleSheet && !HoldsDefinitions(notebook))
        refuse(TextResource::styleSheetHasNoStyles);
}

// Install["Palette", notebook, "~~userbase", "Mine", …]
void install(PacketCall& call)
{
    const InstalledType type = typeNamed(*call.argument());
    const Source source = takeSource(call, type.kind);
    const std::string folder = folderFor(call.path(), type.kind);
    std::string name = FileDisplayName(String(call.text()).toUTF8());
    if (!name.ends_with(type.suffix))
        name += type.suffix;
    if (!IsDirectoryPath(folder) || name.empty())
        refuse(TextResource::installTargetMissing, folder);
    const std::string target = AppendPathComponent(folder, name);
    if (source.notebook) {
        checkNotebook(*source.notebook, type.kind);
        if (!SaveNotebookCopy(source.notebook, target))
            refuse(TextResource::cannotCreateFile, target);
    } else if (!(target.ends_with(".nb") ? CopyNotebookFile : CopyFile)(source.path, target))
        refuse(TextResource::cannotCreateFile, target);
    InvalidateMenus(MenuRefresh::Windows); // palettes stand in a menu
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::Install, install, 4},
};

}

void InitInstallPackets()
{
    AddPacketHandlers(Handlers);
}
