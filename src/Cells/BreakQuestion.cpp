#include "Cells/BreakQuestion.h"

#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/EducationalDialog.h"

#include <utility>

namespace {

bool isAllowed = false, isQuestionOpen = false;

}

bool MayBreakStructure()
{
    isQuestionOpen |= !isAllowed;
    return isAllowed;
}

bool AskToBreakStructure()
{
    return std::exchange(isQuestionOpen, false) &&
           EducationalDialog(DialogID::BreakTemplate, StyleOption::MessageOptionsIgnoreTagBoxDeletionWarning);
}

BreakPermission::BreakPermission() : permission(isAllowed, true)
{}
