#include "Menus/FontMenu.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleCommands.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ChooserDialog.h"

#include <cmath>

namespace {

std::vector<MenuListItem> familyItems(DesktopWindow* window)
{
    std::vector<MenuListItem> items;
    for (std::string const& family : GetInstalledFontFamilies()) {
        MenuListItem item{.title = String(FromUTF8(family))};
        item.record = {.command = CommandOrOption::FontFamily, .argument = MakeStringExpr(family.c_str())};
        item.isMarked = MarkOfCommand({item.record, window}) == ItemMark::On;
        items.push_back(std::move(item));
    }
    return items;
}

FontChoice fontOf(Font const* font)
{
    constexpr int plain = 1;
    return {.family = GetFontFamily(font) ? GetFontFamily(font) : "",
            .size = FixCoordToPoints(GetFontSize(font)),
            .isBold = GetFontWeight(font) > plain,
            .isItalic = GetFontSlant(font) > plain};
}

// Where nothing is selected it is for what is typed next.
void useFont(Notebook& notebook, FontChoice const& before, FontChoice const& chosen, bool isForSeveral)
{
    const UndoScope whole(notebook.changes());
    const auto use = [&](bool isChanged, CommandOrOption option, ExprRef const& value) {
        if (isChanged || isForSeveral)
            SetOptionInScope(notebook, OptionScope::Selection, option, value.get());
    };
    use(chosen.family != before.family, CommandOrOption::FontFamily, MakeStringExpr(chosen.family.c_str()));
    use(chosen.size != before.size, CommandOrOption::FontSize,
        MakeIntegerExpr(int(std::lround(chosen.size))));
    use(chosen.isBold != before.isBold, CommandOrOption::FontWeight,
        MakeStringExpr(chosen.isBold ? "Bold" : "Plain"));
    use(chosen.isItalic != before.isItalic, CommandOrOption::FontSlant,
        MakeStringExpr(chosen.isItalic ? "Italic" : "Plain"));
}

bool chooseFont(CommandCall& call)
{
    if (!call.notebook())
        return false;
    const std::vector<CellStyle*> styles = StylesInScope(*call.notebook(), OptionScope::Selection);
    const FontChoice before = styles.empty() ? FontChoice() : fontOf(styles.front()->font);
    FontChoice font = before;
    if (!PickFontWithDialog(font, call.window.get()) || !call.notebook())
        return false;
    useFont(*call.notebook(), before, font, styles.size() > 1);
    return true;
}

}

void InitFontMenu()
{
    static constexpr MenuListHandler Lists[] = {{CommandOrOption::FontFamily, familyItems}};
    static constexpr CommandHandler Commands[] = {{CommandOrOption::FontDialog, chooseFont}};
    AddMenuListHandlers(Lists);
    AddCommandHandlers(Commands);
}
