#include "Resources/OptionDirectories.h"

#include "Options/GlobalStyles.h"
#include "Resources/FileNameExpressions.h"

std::vector<std::string> DirectoriesOfOption(StyleOption option)
{
    // Kernels name any option.
    const OptionClass kind = CommandValueClass(PlaceOfStyleOption(option).command);
    CellStyle const* const style = GetGlobalCellStyle();
    return style && kind == OptionClass::Expression ? FileNameExprsToPaths(GetCellStyleExpr(style, option))
                                                    : std::vector<std::string>();
}

void SetFileNameOption(StyleOption option, std::string const& path)
{
    const ExprRef value = FileNameToExpression(path);
    ApplyGlobalOptionChanges(SetCellStyleValue(GetGlobalCellStyle(), option, value.get()));
}
