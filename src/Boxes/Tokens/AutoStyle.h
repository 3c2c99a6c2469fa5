// Automatic styles on their way to a box: each is laid over the ones before. What the user has written around
// the box, in a style box, always wins.
#pragma once

#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"

enum class TextResource : int;

struct FormatInfo;

class AutoStyle
{
public:
    AutoStyle(Box const& box, sCellStyle* style, FormatInfo const& info);

    sCellStyle* style() const { return current; }
    bool isOn(CellStyleCommand option) const { return GetCellStyleBool(current, option); }

    // The style that the option spells out; nothing happens when it is None. The reason is recorded when
    // somebody asks for reasons.
    void layOver(CellStyleCommand styleOption, TextResource reason);
    void layOver(ExprObject const* value, TextResource reason);
    void layOver(sCellStyle* value, TextResource reason);
    // The same when the other option is on. Whether it is.
    bool highlight(CellStyleCommand isHighlighted, CellStyleCommand styleOption, TextResource reason);
    void makeItalic(TextResource reason);
    void setStyle(sCellStyle* style) { current = style; }

    // One of them has a background.
    bool drawsBackground() const { return hasBackground; }
    EvaluationContext& context() { return evaluation; }

private:
    void recordReason(TextResource reason);

    sCellStyle* current;
    EvaluationContext evaluation;
    sCellStyle* const written;
    bool const recordsReasons;
    bool hasBackground = false;
};

// What the user has written into a style box around the box alone; null without one.
sCellStyle* StyleWrittenAround(Box const& box);

// Whether code and text in this style show what they are.
bool ShowsSyntaxStyles(sCellStyle const* style);
// Its LanguageCategory.
bool IsCodeStyle(sCellStyle const* style);
bool IsNaturalLanguageStyle(sCellStyle const* style);
