#include "Options/GlobalStyles.h"

#include "Foundation/Temporarily.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/Styles/FontTable.h"
#include "Options/Styles/StyleBoxOptions.h"
#include "Options/Styles/StyleEditor.h"

#include <algorithm>

namespace {

CellStyle* baseStyle = nullptr;
CellStyle* sessionStyle = nullptr;
CellStyle* globalStyle = nullptr;

int frontEndTrigger = 0, sessionTrigger = 0;

GlobalStyleListener* listener = nullptr;

// What the user set, over another session style.
CellStyle* layValues(CellStyle* below, CellStyle* values)
{
    return CombineCellStyles(nullptr, below, values, nullptr, StyleCombination::OverlayValues, false);
}

// The target with all that was changed between two others.
CellStyle* withChanges(CellStyle* target, CellStyle const* before, CellStyle const* after)
{
    StyleEditor editor(target);
    for (StyleOptionPlace const& place : AllStyleOptions()) {
        const StyleOption option = place.option;
        if (option == StyleOption::None)
            continue;
        OptionValue const* const value = CellStyleOptionValue(after, option);
        const bool isSet = CellStyleSetsOption(after, option);
        if (value != CellStyleOptionValue(before, option) || isSet != CellStyleSetsOption(before, option))
            editor.setValue(option, value, isSet, value->isConstant());
    }
    FontDescription const& fontBefore = before->font->description;
    FontDescription const& fontAfter = after->font->description;
    std::uint32_t changedBits = fontBefore.setBits ^ fontAfter.setBits;
    for (std::size_t index = 0; index < FontOptionCount; ++index)
        if (!(fontBefore.values[index] == fontAfter.values[index]))
            changedBits |= 1u << index;
    FontDescription font = target->font->description;
    CopyFontDescription(fontAfter, font, changedBits);
    editor.setFont(FontFromDescription(font));
    if (before->boxOptions != after->boxOptions)
        editor.setBoxOptions(target->boxOptions == before->boxOptions
                                 ? after->boxOptions
                                 : MergeStyleBoxOptions(target->boxOptions, after->boxOptions));
    return editor.finish();
}

void propagate(CellStyle* before, CellStyle* now)
{
    const auto differ = [&](std::initializer_list<CommandOrOption> options) {
        return CellStylesDifferIn(before, now, {options.begin(), options.size()});
    };
    if (differ({CommandOrOption::DynamicUpdating})) // the user may have given it up since
        SetGlobalDynamicUpdating(GetCellStyleBool(now, StyleOption::DynamicUpdating));
    if (listener) {
        using enum CommandOrOption;
        if (differ({FontSubstitutions, DefaultFontProperties}))
            listener->fontSettingsChanged();
        if (differ({MenuConfigurationFile, Language}))
            listener->menusChanged();
        if (differ({DefaultStyleDefinitions}))
            listener->defaultStyleSheetChanged();
        if (differ({FrontEndDynamicExpression}))
            listener->dynamicExpressionChanged();
        if (differ({DebuggerSettings}))
            listener->debuggerChanged();
        if (CellStylesDifferFrom(before, now, StyleLevel::Notebook))
            listener->notebookOptionsChanged();
    }
    GetOptionTriggers().fire(&frontEndTrigger);
    if (listener)
        listener->preferencesChanged(differ({CommandOrOption::Language}));
}

}

void InitCellStyles()
{
    if (baseStyle)
        return;
    InitCommandTable();
    InitFonts();
    baseStyle = sessionStyle = globalStyle = MakeBaseStyle(GetDefaultFont(), BaseStyleBoxOptions());
}

void GiveStylesBoxOptions(StyleBoxOptions* boxOptions)
{
    for (CellStyle** const style : {&baseStyle, &sessionStyle, &globalStyle})
        if (*style)
            *style = CellStyleWithBoxOptions(*style, boxOptions);
    ResetCachedStyles();
}

void MarkGlobalStylesInUse()
{
    MarkCellStyleInUse(baseStyle);
    MarkCellStyleInUse(sessionStyle);
    MarkCellStyleInUse(globalStyle);
}

CellStyle* GetBaseCellStyle()
{
    return baseStyle;
}

CellStyle* GetSessionCellStyle()
{
    return sessionStyle;
}

CellStyle* GetGlobalCellStyle()
{
    return globalStyle;
}

void SetGlobalStyleListener(GlobalStyleListener* newListener)
{
    listener = newListener;
}

int* FrontEndOptionTrigger()
{
    return &frontEndTrigger;
}

int* SessionOptionTrigger()
{
    return &sessionTrigger;
}

void SetSessionCellStyle(CellStyle* style)
{
    CellStyle* const session = layValues(baseStyle, style);
    if (session == sessionStyle)
        return;
    sessionStyle = session;
    GetOptionTriggers().fire(&sessionTrigger);
    ApplyGlobalOptionChanges(nullptr);
}

void ApplyGlobalOptionChanges(CellStyle* style)
{
    static bool isPropagating = false;
    static CellStyle* waiting = nullptr;
    static const CachedStyleSlot held(waiting, SlotContent::Kept);

    if (isPropagating) {
        // Whoever changes something now started from the present style, not from the one that waits.
        waiting = layValues(sessionStyle, style ? withChanges(waiting, globalStyle, style) : waiting);
        return;
    }
    waiting = layValues(sessionStyle, style ? style : globalStyle);
    const Temporarily propagating(isPropagating, true);
    // A listener's own changes come round here again; those that never settle must not hang the program.
    constexpr int mostRounds = 16;
    for (int round = 0; waiting != globalStyle && round < mostRounds; ++round) {
        CellStyle* const before = std::exchange(globalStyle, waiting);
        propagate(before, globalStyle);
    }
}

bool CellStylesDifferIn(CellStyle const* a, CellStyle const* b, std::span<CommandOrOption const> options)
{
    return std::ranges::any_of(options, [a, b](CommandOrOption option) {
        if (CommandValueClass(option) != OptionClass::Group)
            return CellStyleOptionValue(a, option) != CellStyleOptionValue(b, option);
        return std::ranges::any_of(AllStyleOptions(), [&](StyleOptionPlace const& place) {
            return place.command != CommandOrOption::None && CommandGroup(place.command) == option &&
                   CellStyleOptionValue(a, place.option) != CellStyleOptionValue(b, place.option);
        });
    });
}

bool CellStylesDifferFrom(CellStyle const* a, CellStyle const* b, StyleLevel level)
{
    if (a->font != b->font || a->boxOptions != b->boxOptions)
        return true;
    for (std::size_t group = std::size_t(level); group < a->groups.size(); ++group)
        if (a->groups[group] != b->groups[group])
            return true;
    return false;
}

ExprObject const* GetNewPrimitiveStyle()
{
    return GetCellStyleExpr(sessionStyle, StyleOption::NewPrimitiveStyle);
}

void SetNewPrimitiveStyle(ExprObject const* style)
{
    SetSessionCellStyle(SetCellStyleValue(sessionStyle, StyleOption::NewPrimitiveStyle, style, true));
}

CellStyle* RootCellStyle()
{
    return baseStyle;
}

// What formatting changes on its way down begins anew in each cell.
CellStyle* DefaultContentStyle(bool hasInlineCells)
{
    static CellStyle* styles[2] = {};
    static const CachedStyleSlot held[2] = {CachedStyleSlot(styles[0]), CachedStyleSlot(styles[1])};
    CellStyle*& style = styles[hasInlineCells];
    if (!style) {
        style = SetCellStyleScriptLevel(CellStyleWithNothingSet(baseStyle), 0, false);
        // Inline cells bring marks of their own.
        if (hasInlineCells)
            style = SetCellStyleInt(style, StyleOption::AutoStyleReason, 0);
    }
    return style;
}
