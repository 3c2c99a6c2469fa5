// The styles below all notebooks: the built-in defaults, the settings of this run, and the user's
// preferences; and what follows when they change.
#pragma once

#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"

// Builds the base style from the tables' defaults; session and global style start equal to it. Before that
// all three are null.
void InitCellStyles();

CellStyle* GetBaseCellStyle();
CellStyle* GetSessionCellStyle();
CellStyle* GetGlobalCellStyle();

// The session style becomes the base with the given style laid over it; the global style is applied again.
void SetSessionCellStyle(CellStyle* style);
// Lays the style over the session's; when the result is not the present global style it becomes it, and the
// change is propagated. Null applies the present one again.
void ApplyGlobalOptionChanges(CellStyle* style);

// What follows a change of the global style, in this order; each only when an option that it reads has
// changed. A change made meanwhile is applied afterwards.
class GlobalStyleListener
{
public:
    virtual ~GlobalStyleListener() = default;

    virtual void fontSettingsChanged() = 0;
    virtual void menusChanged() = 0;
    virtual void defaultStyleSheetChanged() = 0;
    virtual void dynamicExpressionChanged() = 0;
    virtual void debuggerChanged() = 0;
    // An option that notebooks, cells or boxes read.
    virtual void notebookOptionsChanged() = 0;
    // Always.
    virtual void preferencesChanged(bool isLanguageChanged) = 0;
};
void SetGlobalStyleListener(GlobalStyleListener* listener);

// Whether any of these options has another value in the two styles.
bool CellStylesDifferIn(CellStyle const* a, CellStyle const* b, std::span<CommandOrOption const> options);
// Whether an option differs that takes effect at this level or further in.
bool CellStylesDifferFrom(CellStyle const* a, CellStyle const* b, StyleLevel level);

// The trigger words of the front end's and the session's options.
int* FrontEndOptionTrigger();
int* SessionOptionTrigger();

// The session option NewPrimitiveStyle, as a style.
ExprObject const* GetNewPrimitiveStyle();
void SetNewPrimitiveStyle(ExprObject const* style);

// The styles laid under a cell's when its content is formatted.
CellStyle* DefaultContentStyle(bool hasInlineCells);
// The base style with the boxes' own defaults.
CellStyle* RootCellStyle();
