#include "Resources/OptionDirectories.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Resources/FileNameExpressions.h"

#include <algorithm>

std::vector<std::string> DirectoriesOfOption(CellStyleCommand option)
{
    // Kernels name any option.
    const OptionClass kind = CommandValueClass(PlaceOfStyleOption(option).command);
    sCellStyle const* const style = GetGlobalCellStyle();
    return style && kind == OptionClass::Expression ? FileNameExprsToPaths(GetCellStyleExpr(style, option))
                                                    : std::vector<std::string>();
}

void SetFileNameOption(CellStyleCommand option, std::string const& path)
{
    sCellStyle* const style = GetGlobalCellStyle();
    ExprRef value = FileNameToExpression(path);
    if (CommandRHSType(PlaceOfStyleOption(option).command) == NoteCommandDataRHSType::FileNameList) {
        const std::vector<std::string> known = DirectoriesOfOption(option);
        if (std::ranges::find(known, FileNameExprToPath(value.get())) != known.end())
            return;
        ExprRef names = GetCellStyleExpr(style, option);
        value = ExprAppend(names->isList() ? names : MakeListExpr(), std::move(value));
    }
    ApplyGlobalOptionChanges(SetCellStyleValue(style, option, value.get()));
}
