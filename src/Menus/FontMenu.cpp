#include "Menus/FontMenu.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/StyleCommands.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteFont.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Platform/MacWindow.h"

#include <cmath>

namespace {

std::vector<MenuListItem> familyItems(MacWindow* window)
{
    std::vector<MenuListItem> items;
    for (std::string const& family : GetInstalledFontFamilies()) {
        MenuListItem item{.title = NString(FromUTF8(family))};
        item.record = {.command = NMenuCommand::FontFamily, .argument = MakeStringExpr(family.c_str())};
        item.isMarked = MarkOfCommand({item.record, window}) == ItemMark::On;
        items.push_back(std::move(item));
    }
    return items;
}

FontChoice fontOf(sNoteFont const* font)
{
    constexpr int plain = 1;
    return {.family = GetNoteFontFamily(font) ? GetNoteFontFamily(font) : "",
            .size = FixCoordToPoints(GetNoteFontSize(font)),
            .isBold = GetNoteFontWeight(font) > plain,
            .isItalic = GetNoteFontSlant(font) > plain};
}

ExprRef optionsOf(FontChoice const& font)
{
    const auto rule = [](char const* name, ExprRef value) {
        return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
    };
    return MakeListExpr(rule("FontFamily", MakeStringExpr(font.family.c_str())),
                        rule("FontSize", MakeIntegerExpr(int(std::lround(font.size)))),
                        rule("FontWeight", MakeStringExpr(font.isBold ? "Bold" : "Plain")),
                        rule("FontSlant", MakeStringExpr(font.isItalic ? "Italic" : "Plain")));
}

bool chooseFont(CommandCall& call)
{
    if (!call.notebook())
        return false;
    const std::vector<sCellStyle*> styles = StylesInScope(*call.notebook(), OptionScope::Selection);
    FontChoice font = styles.empty() ? FontChoice() : fontOf(styles.front()->font);
    return PickFontWithDialog(font, call.window.get()) && call.notebook() &&
           SetSelectionStyle(*call.notebook(), optionsOf(font).get());
}

}

void InitFontMenu()
{
    static constexpr MenuListHandler Lists[] = {{NMenuCommand::FontFamily, familyItems}};
    static constexpr CommandHandler Commands[] = {{NMenuCommand::FontDialog, chooseFont}};
    AddMenuListHandlers(Lists);
    AddCommandHandlers(Commands);
}
