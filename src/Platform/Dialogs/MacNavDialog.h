// The dialogs in which files, folders, colours and fonts are chosen.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/NString.h"

#include <functional>
#include <string>
#include <vector>

class MacWindow;
struct RGBColor;

// The dialogs that are opened while it exists close as if cancelled once nobody waits for their answer.
class AwaitedScope
{
public:
    explicit AwaitedScope(std::function<bool()> isAwaited);
    ~AwaitedScope();
    AwaitedScope(AwaitedScope const&) = delete;
    AwaitedScope& operator=(AwaitedScope const&) = delete;

private:
    std::function<bool()> const before;
};

//     MacNavDialog dialog{.purpose = MacNavDialog::Save, .name = "Untitled-1"};
//     dialog.formats = {{NString(u"Notebook"), {"*.nb"}, "nb"}};
//     if (dialog.run())
//         save(dialog.paths[0], dialog.format);
struct MacNavDialog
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
        NString label;
        std::vector<std::string> patterns;
        std::string suffix{}; // given to a name without one
    };

    Purpose purpose = Open;
    NString title{};
    std::string folder{};
    std::string name{};
    std::vector<Format> formats{}; // none shows all files
    MacWindow* parent = nullptr;
    // Leaves files out that the patterns do not tell apart.
    std::function<bool(std::string const& path, bool isFolder)> accepts{};
    // Below the formats: a text about the chosen one, and a button for those that have one. The window that
    // it opens is the only other one that can be used meanwhile.
    std::function<NString(int format)> describe{};
    NString optionsTitle{};
    std::function<MacWindow*(int format)> showOptions{};

    // What was chosen; the format counts from 0.
    std::vector<std::string> paths{};
    int format = 0;

    // False when the user has cancelled, or when nobody is there.
    bool run();
};

// Starts at the colour given, and changes it when the user chooses one.
bool PickColorWithDialog(RGBColor& color, MacWindow* parent = nullptr);

struct FontChoice
{
    std::string family{};
    double size = 12; // in points
    bool isBold = false, isItalic = false;
};
// False, with the font as it was, when the user cancels.
bool PickFontWithDialog(FontChoice& font, MacWindow* parent = nullptr);
