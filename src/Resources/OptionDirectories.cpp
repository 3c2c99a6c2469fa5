#include "Resources/OptionDirectories.h"

#include "Options/GlobalStyles.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

std::vector<std::string> DirectoriesOfOption(StyleOption option)
{
    // Kernels name any option.
    const OptionClass kind = CommandValueClass(PlaceOfStyleOption(option).command);
    CellStyle const* const style = GetGlobalCellStyle();
    return style && kind == OptionClass::Expression ? FileNameExprsToPaths(GetCellStyleExpr(style, option))
                                                    : std::vector<std::string>();
}

std::string FirstDirectoryOfOption(StyleOption option)
{
    const std::vector<std::string> directories = DirectoriesOfOption(option);
    return directories.empty() ? std::string() : ExpandDirectoryToken(directories.front());
}

void SetFileNameOption(StyleOption option, std::string const& path)
{
    const ExprRef value = FileNameToExpression(path);
    ApplyGlobalOptionChanges(SetCellStyleValue(GetGlobalCellStyle(), option, value.get()));
}
