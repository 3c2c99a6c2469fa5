// Files of options and commands that are carried out at start-up: SetOptions[$FrontEnd, Magnification
// -> 1.25]
#pragma once

#include "Expressions/ExprObject.h"

#include <string>

// Before fonts, texts and kernels stand only languages, fonts, paths and the start-up sound are taken.
enum class InitPass
{
    Early,
    Full
};

enum class InitFileResult
{
    Missing,
    Damaged, // nothing of it was carried out
    Read
};

InitFileResult EvaluateInitFile(std::string const& path, InitPass pass);
// Those of add-ons: FrontEnd/init.q in the directories of AutoloadPath. Names in them may begin at their own
// directory.
void LoadFrontEndInitFile();

// Says, once the program runs, which init files were damaged. Start-up must not end because of them.
void ReportDamagedInitFiles();

// What else than options an init file asks for; the kernels set who carries it out.
using InitExpressionEvaluator = void (*)(ExprObject const* expression);
void SetInitExpressionEvaluator(InitExpressionEvaluator evaluator);
