// Notebooks with changes that are saved nowhere else. A moment after the last key they are written into the
// user's state folder, so that little is lost if the program ends before its time; the next start offers
// them.
//
// Each program has a folder of its own there, and holds a lock in it for as long as it runs.
#pragma once

#include <functional>
#include <string>

class Notebook;

void InitRecovery();
// All of them, now: when the program may end at any moment.
void WriteRecoveryFiles();
// The same without a wait for the disk, and for pictures that a thread still compresses.
void StartWritingRecoveryFiles();
// This one, now: before a file is written over. False when there is no copy on the disk.
bool WriteRecoveryFile(Notebook& notebook);
// It was saved, or closed without.
void RemoveRecoveryFile(Notebook const& notebook);
// At the end of the program: nothing is left to be offered.
void RemoveRecoveryFiles();

enum class RecoveryAnswer
{
    Open,
    Discard,
    Later // the next start asks again
};
// Asks what to do with what programs left that do not run any more. Answers whether it was opened.
bool OfferRecovery(std::function<RecoveryAnswer(std::string const& names)> const& ask);
// Whether programs have ended since they were last asked after: one that was killed may take a while, and its
// successor starts meanwhile. Who writes is asked when he pauses.
bool IsRecoveryDue();
RecoveryAnswer AskToRecover(std::string const& names);
