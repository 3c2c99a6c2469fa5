// File names as expressions, in which directories that may move are symbols:
//   FrontEnd`FileName[{$UserBaseDirectory, "Palettes"}, "Mine.nb"] is "~~userbase/Palettes/Mine.nb".
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>
#include <vector>

class SYLink;
struct TextStream;

enum class FileNameKind
{
    File,
    Directory
};

// Empty for what is no file name. The path of a directory ends in "/" when `kind` says so.
std::string FileNameExprToPath(ExprObject const* expression, FileNameKind kind = FileNameKind::File);
// The paths of a list of file names; a single one counts as a list.
std::vector<std::string> FileNameExprsToPaths(ExprObject const* expression);

ExprRef FileNameToExpression(std::string_view path, FileNameKind kind = FileNameKind::File);
