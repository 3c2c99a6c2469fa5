// Automatic styles on their way to a box: each is laid over the ones before. What the user has written around
// the box, in a style box, always wins.
#pragma once

#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"

enum class TextResource : int;

struct FormatPass;

class AutoStyle
{
public:
    AutoStyle(Box const& box, CellStyle* style, FormatPass const& info);

    CellStyle* style() const { return current; }
    bool isOn(StyleOption option) const { return GetCellStyleBool(current, option); }

    // The style that the option spells out; nothing happens when it is None. The reason is recorded when
    // somebody asks for reasons.
    void layOver(StyleOption styleOption, TextResource reason);
    void layOver(ExprObject const* value, TextResource reason);
    void layOver(CellStyle* value, TextResource reason);
    // The same when the other option is on. Whether it is.
    bool highlight(StyleOption isHighlighted, StyleOption styleOption, TextResource reason);
    void makeItalic(TextResource reason);
    void setStyle(CellStyle* style) { current = style; }

    // One of them has a background.
    bool drawsBackground() const { return hasBackground; }
    EvaluationContext& context() { return evaluation; }

private:
    void recordReason(TextResource reason);

    CellStyle* current;
    EvaluationContext evaluation;
    CellStyle* const written;
    bool const recordsReasons;
    bool hasBackground = false;
};

// What the user has written into a style box around the box alone; null without one.
CellStyle* StyleWrittenAround(Box const& box);

// Whether code and text in this style show what they are.
bool ShowsSyntaxStyles(CellStyle const* style);
// Its LanguageCategory.
bool IsCodeStyle(CellStyle const* style);
bool IsNaturalLanguageStyle(CellStyle const* style);
