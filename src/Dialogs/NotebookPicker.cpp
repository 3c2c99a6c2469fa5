#include "Dialogs/NotebookPicker.h"

#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

static struct
{
    int from = 0; // the number of a notebook
    std::string name;
} lastUsed;

DesktopControl& NotebookPicker::item(int number) const
{
    return dialog.item(number);
}

void NotebookPicker::beginIn(Notebook const& from)
{
    item(items.own).setValue(1);
    item(items.field).setText(lastUsed.from == from.number ? String(FromUTF8(lastUsed.name)) : String());
}

void NotebookPicker::isUsedIn(Notebook const& from) const
{
    if (isOther())
        lastUsed = {from.number, name()};
}

void NotebookPicker::choose(String const& name)
{
    item(items.other).setValue(1);
    item(items.field).setText(name);
}

void NotebookPicker::use(int used, Notebook const* from)
{
    if (used == items.browse && from)
        browse(*from);
    else if (used == items.other)
        dialog.editItem(items.field);
    else if (used == items.field)
        item(items.other).setValue(1);
}

bool NotebookPicker::isOther() const
{
    return item(items.other).value() != 0;
}

std::string NotebookPicker::name() const
{
    return isOther() ? item(items.field).text().toUTF8() : std::string();
}

// A file beside the notebook stays found when both are moved.
void NotebookPicker::browse(Notebook const& from)
{
    const std::string folder = from.filePath.empty() ? std::string() : SplitPath(from.filePath).directory;
    ChooserDialog dialogForFile{.title = String(GetTextResourceString(TextResource::chooseFileTitle)),
                                .folder = folder,
                                .parent = &dialog};
    if (!dialogForFile.run())
        return;
    std::string path = dialogForFile.paths.front();
    if (!folder.empty())
        path = MakeRelativePath(folder + '/', path);
    choose(String(FromUTF8(path)));
}
