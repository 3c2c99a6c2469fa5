#include "Options/GlobalStyles.h"

#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/EvaluationContext.h"
#include "Options/NoteFont.h"
#include "Options/Styles/BoxCellStyles.h"
#include "Options/Styles/FontTable.h"
#include "Options/Styles/StyleEditor.h"

#include <algorithm>

namespace {

sCellStyle* baseStyle = nullptr;
sCellStyle* sessionStyle = nullptr;
sCellStyle* globalStyle = nullptr;

int frontEndTrigger = 0, sessionTrigger = 0;

GlobalStyleListener* listener = nullptr;

// What the user set, over another session style.
sCellStyle* layValues(sCellStyle* below, sCellStyle* values)
{
    return CombineCellStyles(nullptr, below, values, nullptr, StyleCombination::OverlayValues, false);
}

// The target with all that was changed between two others.
sCellStyle* withChanges(sCellStyle* target, sCellStyle const* before, sCellStyle const* after)
{
    StyleEditor editor(target);
    for (CellStylePlace const& place : AllStyleOptions()) {
        const CellStyleCommand option = place.option;
        if (option == CellStyleCommand::None)
            continue;
        FullFormPlusCache const* const value = OptionValueRead(after, option);
        const bool isSet = CellStyleSetsOption(after, option);
        if (value != OptionValueRead(before, option) || isSet != CellStyleSetsOption(before, option))
            editor.setValue(option, value, isSet, value->isConstant());
    }
    NoteFontDescription const& fontBefore = before->font->description;
    NoteFontDescription const& fontAfter = after->font->description;
    std::uint32_t changedBits = fontBefore.setBits ^ fontAfter.setBits;
    for (std::size_t index = 0; index < FontOptionCount; ++index)
        if (!(fontBefore.values[index] == fontAfter.values[index]))
            changedBits |= 1u << index;
    NoteFontDescription font = target->font->description;
    CopyFontDescription(fontAfter, font, changedBits);
    editor.setFont(NoteFontFromDescription(font));
    if (before->boxOptions != after->boxOptions)
        editor.setBoxOptions(target->boxOptions == before->boxOptions
                                 ? after->boxOptions
                                 : MergeBoxCellStyles(target->boxOptions, after->boxOptions));
    return editor.finish();
}

void propagate(sCellStyle* before, sCellStyle* now)
{
    const auto differ = [&](std::initializer_list<NMenuCommand> options) {
        return CellStylesDifferIn(before, now, {options.begin(), options.size()});
    };
    if (differ({NMenuCommand::DynamicUpdating})) // the user may have given it up since
        SetGlobalDynamicUpdating(GetCellStyleInt(now, CellStyleCommand::DynamicUpdating) !=
                                 OptionCode::False);
    if (listener) {
        using enum NMenuCommand;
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
        listener->preferencesChanged(differ({NMenuCommand::Language}));
}

}

void InitCellStyles()
{
    if (baseStyle)
        return;
    InitCommandTable();
    InitNoteFonts();
    baseStyle = sessionStyle = globalStyle = MakeBaseStyle(GetDefaultNoteFont(), BaseBoxCellStyle());
}

void GiveStylesBoxOptions(BoxCellStyle* boxOptions)
{
    for (sCellStyle** const style : {&baseStyle, &sessionStyle, &globalStyle})
        if (*style)
            *style = CellStyleWithBoxCellStyle(*style, boxOptions);
    ResetCachedStyles();
}

void MarkGlobalStylesInUse()
{
    MarkCellStyleInUse(baseStyle);
    MarkCellStyleInUse(sessionStyle);
    MarkCellStyleInUse(globalStyle);
}

sCellStyle* GetBaseCellStyle()
{
    return baseStyle;
}

sCellStyle* GetSessionCellStyle()
{
    return sessionStyle;
}

sCellStyle* GetGlobalCellStyle()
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

void SetSessionCellStyle(sCellStyle* style)
{
    sCellStyle* const session = layValues(baseStyle, style);
    if (session == sessionStyle)
        return;
    sessionStyle = session;
    GetOptionTriggers().fire(&sessionTrigger);
    ApplyGlobalOptionChanges(nullptr);
}

void ApplyGlobalOptionChanges(sCellStyle* style)
{
    static bool isPropagating = false;
    static sCellStyle* waiting = nullptr;
    static const RegisterCachedStyleSlot held(waiting, SlotContent::Kept);

    if (isPropagating) {
        // Whoever changes something now started from the present style, not from the one that waits.
        waiting = layValues(sessionStyle, style ? withChanges(waiting, globalStyle, style) : waiting);
        return;
    }
    waiting = layValues(sessionStyle, style ? style : globalStyle);
    const struct Propagation
    {
        Propagation() { isPropagating = true; }
        ~Propagation() { isPropagating = false; }
    } propagation;
    // A listener's own changes come round here again; those that never settle must not hang the program.
    constexpr int mostRounds = 16;
    for (int round = 0; waiting != globalStyle && round < mostRounds; ++round) {
        sCellStyle* const before = std::exchange(globalStyle, waiting);
        propagate(before, globalStyle);
    }
}

bool CellStylesDifferIn(sCellStyle const* a, sCellStyle const* b, std::span<NMenuCommand const> options)
{
    return std::ranges::any_of(options, [a, b](NMenuCommand option) {
        if (CommandValueClass(option) != OptionClass::Group)
            return CellStyleOptionValue(a, option) != CellStyleOptionValue(b, option);
        return std::ranges::any_of(AllStyleOptions(), [&](CellStylePlace const& place) {
            return place.command != NMenuCommand::None && CommandParentOption(place.command) == option &&
                   OptionValueRead(a, place.option) != OptionValueRead(b, place.option);
        });
    });
}

bool CellStylesDifferFrom(sCellStyle const* a, sCellStyle const* b, StyleLevel level)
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
    return GetCellStyleExpr(sessionStyle, CellStyleCommand::NewPrimitiveStyle);
}

void SetNewPrimitiveStyle(ExprObject const* style)
{
    SetSessionCellStyle(SetCellStyleValue(sessionStyle, CellStyleCommand::NewPrimitiveStyle, style, true));
}

sCellStyle* RootCellStyle()
{
    return baseStyle;
}

// What formatting changes on its way down begins anew in each cell.
sCellStyle* DefaultContentStyle(bool hasInlineCells)
{
    static sCellStyle* styles[2] = {};
    static const RegisterCachedStyleSlot held[2] = {RegisterCachedStyleSlot(styles[0]),
                                                    RegisterCachedStyleSlot(styles[1])};
    sCellStyle*& style = styles[hasInlineCells];
    if (!style) {
        style = SetCellStyleScriptLevel(CellStyleWithoutValues(baseStyle), 0, false);
        // Inline cells bring marks of their own.
        if (hasInlineCells)
            style = SetCellStyleInt(style, CellStyleCommand::AutoStyleReason, 0);
    }
    return style;
}
