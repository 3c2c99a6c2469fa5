// The dialogs in which files, folders, colours and fonts are chosen.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/String.h"
#include "Foundation/Temporarily.h"

#include <functional>
#include <string>
#include <vector>

class DesktopWindow;
struct RGBColor;

// The dialogs that are opened while it exists close as if cancelled once nobody waits for their answer.
class AwaitedScope
{
public:
    explicit AwaitedScope(std::function<bool()> isAwaited);

private:
    Temporarily<std::function<bool()>> const question;
};

//     ChooserDialog dialog{.purpose = ChooserDialog::Save, .name = "Untitled-1"};
//     dialog.formats = {{String(u"Notebook"), {"*.nb"}, "nb"}};
//     if (dialog.run())
//         save(dialog.paths[0], dialog.format);
struct ChooserDialog
{
    enum Purpose
    {
        Open,
        OpenSeveral,
        Save, // the dialog itself asks before a file is replaced
        ChooseFolder
    };

    struct Format
    {
        String label;
        std::vector<std::string> patterns;
        std::string suffix{}; // given to a name without one
    };

    Purpose purpose = Open;
    String title{};
    std::string folder{};
    std::string name{};
    std::vector<Format> formats{}; // none shows all files
    DesktopWindow* parent = nullptr;
    // Leaves files out that the patterns do not tell apart.
    std::function<bool(std::string const& path, bool isFolder)> accepts{};
    // Below the formats: a text about the chosen one, and a button for those that have one. The window that
    // it opens is the only other one that can be used meanwhile.
    std::function<String(int format)> describe{};
    String optionsTitle{};
    std::function<DesktopWindow*(int format)> showOptions{};

    // What was chosen; the format counts from 0.
    std::vector<std::string> paths{};
    int format = 0;

    // False when the user has cancelled, or when nobody is there.
    bool run();
};

// Starts at the colour given, and changes it when the user chooses one.
bool PickColorWithDialog(RGBColor& color, DesktopWindow* parent = nullptr);

struct FontChoice
{
    std::string family{};
    double size = 12; // in points
    bool isBold = false, isItalic = false;
};
// False, with the font as it was, when the user cancels.
bool PickFontWithDialog(FontChoice& font, DesktopWindow* parent = nullptr);
