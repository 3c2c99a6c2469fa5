// Runs the toolkit's own dialogs as the program's modal ones. For the platform's own sources only.
#pragma once

#include <filesystem>
#include <QByteArray>
#include <QString>
#include <string>

class DesktopWindow;
class QDialog;

// Blocks the window until the dialog is closed; all without one, and while another dialog is open. Answers
// whether it was accepted.
bool RunSystemDialog(QDialog& dialog, DesktopWindow* parent, bool blocksAll = false);
// Returns when the disk of that folder takes files, or refuses them. For a thread: nobody knows when.
void AwaitWriting(std::string const& folder);

// The toolkit's dialogs begin in the home folder and keep there what they remember. While its disk is silent
// they do neither.
class HomeOfDialogs
{
public:
    HomeOfDialogs();
    ~HomeOfDialogs();
    HomeOfDialogs(HomeOfDialogs const&) = delete;
    HomeOfDialogs& operator=(HomeOfDialogs const&) = delete;

    // Where a dialog can begin that has no better place.
    static QString folder();

private:
    const bool isAway_;
    std::filesystem::path workingFolder_;
};

// While a dialog for files is made, the toolkit looks at the home folder: at another one, if that is silent.
class HomeOfNewDialog
{
public:
    HomeOfNewDialog();
    ~HomeOfNewDialog();
    HomeOfNewDialog(HomeOfNewDialog const&) = delete;
    HomeOfNewDialog& operator=(HomeOfNewDialog const&) = delete;

private:
    const QByteArray home_; // null where it stays
};

// The print system keeps its settings there. While its disk is silent the user is told.
bool MayUseHome();
// Whether one is open that blocks all windows.
bool IsSystemDialogOpen();
