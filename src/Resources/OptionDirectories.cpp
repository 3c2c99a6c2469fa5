#include "Resources/OptionDirectories.h"

#include "Options/GlobalStyles.h"
#include "Resources/FileNameExpressions.h"

std::vector<std::string> DirectoriesOfOption(CellStyleCommand option)
{
    sCellStyle const* const style = GetGlobalCellStyle();
    return style ? FileNameExprsToPaths(GetCellStyleExpr(style, option)) : std::vector<std::string>();
}

void SetFileNameOption(CellStyleCommand option, std::string const& path)
{
    ApplyGlobalOptionChanges(
        SetCellStyleValue(GetGlobalCellStyle(), option, FileNameToExpression(path).get()));
}
