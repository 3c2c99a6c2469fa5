// Where scripts stand.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatFrame.h"
#include "Drawing/Fonts/StretchyCharacters.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptHeights.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Layout/Spans/SpanBox.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// What a script shows, without wrappers and without accents of its own.
Box* signOf(Box* script, BoxTypeNumber type)
{
    Box* sign = StripWrapperBoxes(script);
    while (sign->is(type))
        sign = StripWrapperBoxes(sign->child(0));
    return sign;
}

bool isDots(Box const* sign)
{
    return sign->is(BoxTypeNumber::BasicBox) && (sign->characters() == u"." || sign->characters() == u"..");
}

bool canBeAccent(Box const* sign)
{
    const std::u16string_view characters = sign->characters();
    return isDots(sign) || (sign->is(BoxFlag::Leaf) && characters.size() == 1 &&
                            IsStretchyScriptCharacter(characters.front()));
}

bool isRule(Box const* script)
{
    return StripWrapperBoxes(script)->is(BoxTypeNumber::HorizontalLineBox);
}

void raise(FixCoord& length, FixCoord least)
{
    length = std::max(length, least);
}

}

bool ScriptsBox::isLimitsMode() const
{
    if (!isLimits())
        return false;
    const Decision positioning = options().limitsPositioning;
    const bool isByItself = !resolvedStyle || IsFormulaByItself(ScriptLevelOf(resolvedStyle));
    if (isByItself || positioning == Decision::False)
        return true;
    return positioning == Decision::Automatic && !IsLimitsPositioningToken(base());
}

bool ScriptsBox::isAccent(Box const* script) const
{
    const Decision positioning = options().diacriticalPositioning;
    if (positioning != Decision::Automatic)
        return positioning == Decision::True;
    return canBeAccent(signOf(const_cast<Box*>(script), typeNumber()));
}

bool IsShownAsAccent(Box const& token)
{
    for (Box const* box = &token; box->parent; box = box->parent) {
        Box const& around = *box->parent;
        if (around.isWrapper())
            continue;
        if (!around.is(BoxFlag::UnderOverscript))
            return false;
        if (around.child(0) != box)
            return static_cast<ScriptsBox const&>(around).isAccent(box);
    }
    return false;
}

CellStyle* ScriptsBox::childStyle(CellStyle* style, int index, FormatPass*) const
{
    if (index == 0)
        return style;
    Box const* const script = child(index);
    Box const* const content = script->is(BoxTypeNumber::LineWrapBox) ? script->child(0) : script;
    if (content->has(BoxMark::HoldsLineBreak)) {
        const TextAlignment alignment = isLimitsMode() ? TextAlignment::Center : TextAlignment::Left;
        style = SetCellStyleDouble(style, StyleOption::TextAlignment, double(alignment));
    }
    const bool keepsSize = isAccent(script) ||
                           (!isLimitsMode() && index == upperIndex() && IsRaisedByFont(*script, style->font));
    return keepsSize ? style : StyleAtScriptLevel(style, ScriptLevelWithin(ScriptLevelOf(style)));
}

CellStyle* ScriptsBox::formatScript(int part, FormatFrame& frame)
{
    if (part > 0) {
        Box& sign = *signOf(child(part), typeNumber());
        // They look like accents here, and may have stood elsewhere before.
        for (Box* box = isDots(&sign) ? &sign : this; box && box != this; box = box->parent)
            box->set(BoxMark::NeedsFormat);
        SetScriptSpanForm(*sign.slot(), isAccent(child(part)));
    }
    if (child(part)->containsStretchableSpan())
        child(part)->setNeedsFormatRecursive(); // it may be as wide as the others were
    CellStyle* const style = childStyle(frame.style(), part, &frame.info());
    FormatPart(frame, *this, part, style);
    return style;
}

void ScriptsBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    for (int part = 0; part < childCount(); ++part) {
        CellStyle const* const partStyle = formatScript(part, frame);
        // What comes as linear syntax shows only now what it is.
        if (childStyle(frame.style(), part, &frame.info()) != partStyle)
            formatScript(part, frame);
        naturalWidths[std::size_t(part)] = child(part)->width;
    }
    recomputeMarks();
    stretchParts({}, *info);
    placeParts();
    naturalWidth = width;
}

FormatLimits ScriptsBox::childFormatLimits(FormatLimits const& own) const
{
    return {false, own.width, own.height};
}

bool ScriptsBox::containsStretchableSpan() const
{
    return std::ranges::any_of(children().first(isLimits() ? std::size_t(childCount()) : 1),
                               [](BoxSlot const& part) { return part->containsStretchableSpan(); });
}

void ScriptsBox::resize(BoxSlot&, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent,
                        FormatPass* info)
{
    const bool growsUpward = newAscent + newDescent > 0 && base()->is(BoxFlag::StretchCarrier) &&
                             base()->containsStretchableSpan();
    if (!growsUpward && (newWidth == width || !containsStretchableSpan()))
        return;
    stretchParts({newWidth > naturalWidth ? newWidth : 0, newAscent, newDescent}, *info);
    placeParts();
}

// Parts that can stretch become as wide as the widest of the others, but accents over single letters are all
// alike. Each is asked once: it asks the parts in it in turn.
void ScriptsBox::stretchParts(StretchRequest const& request, FormatPass& info)
{
    const bool isLimitsMode = this->isLimitsMode();
    Box const& content = *StripWrapperBoxes(base());
    const bool isOverLetter =
        content.is(BoxFlag::Leaf) && content.characterCount == 1 && !IsPlaceholder(content);
    FixCoord widest = std::max(request.width, *std::ranges::max_element(naturalWidths));
    for (int part = 0; part < childCount(); ++part) {
        BoxSlot& slot = children()[std::size_t(part)];
        const bool isHeightAsked = part == 0 && request.ascent + request.descent > 0;
        const bool isWidthAsked =
            isLimitsMode && slot->width != widest && !(part > 0 && isOverLetter && isAccent(slot.get()));
        if (!slot->containsStretchableSpan() || (!isHeightAsked && !isWidthAsked))
            continue;
        slot->resize(slot, isLimitsMode ? widest : 0, isHeightAsked ? request.ascent : 0,
                     isHeightAsked ? request.descent : 0, &info);
        slot->parent = this;
        if (part == 0)
            raise(widest, slot->width); // a higher sign is wider
    }
}

void ScriptsBox::placeParts()
{
    if (isLimitsMode())
        placeAboveAndBelow();
    else
        placeBeside();
}

// Everything is centred over the base, leaning with it when it is slanted.
void ScriptsBox::placeAboveAndBelow()
{
    constexpr double usualGapBelow = 0.389; // in heights of an x
    FontMetrics const& font = FontMetricsOf(*this);
    const FixCoord edge = font.thickness, accentGap = font.thickness, ruleGap = 4 * font.thickness;
    const FixCoord lean = BoxItalicCorrection(base());
    Box const* const upper = upperScript();
    Box const* const lower = lowerScript();

    setMetrics(0, base()->ascent, base()->descent);
    for (BoxSlot const& part : children())
        raise(width, part->width);
    const std::span<Point> place = places();
    place[0] = {(width - base()->width) / 2, 0};

    if (upper) {
        const FixCoord descender = FontMetricsOf(*upper).descenderDepth;
        const FixCoord gap =
            isAccent(upper) ? accentGap : std::max(descender - upper->descent, descender / 2);
        const FixCoord rise = base()->ascent + (isRule(upper) ? ruleGap : gap + upper->descent);
        Point& point = place[std::size_t(upperIndex())];
        point = {(width + lean - upper->width) / 2, -rise};
        ascent = rise + (isRule(upper) ? 0 : upper->ascent) + edge;
        raise(width, point.x + upper->width);
    }
    if (lower) {
        const FixCoord missingHeight = std::max(FontMetricsOf(*lower).digitHeight - lower->ascent, 0);
        const FixCoord gap =
            isAccent(lower) ? accentGap : RoundedLength(usualGapBelow * font.xHeight) + missingHeight;
        const FixCoord drop = base()->descent + (isRule(lower) ? ruleGap : gap + lower->ascent);
        Point& point = place[std::size_t(lowerIndex())];
        point = {(width - lean - lower->width) / 2, drop};
        descent = drop + (isRule(lower) ? 0 : lower->descent) + edge;
        if (const FixCoord outside = -point.x; outside > 0) {
            for (Point& each : place)
                each.x += outside;
            width += outside;
        }
    }
}

void ScriptsBox::placeBeside()
{
    ScriptLine upper, lower;
    if (upperScript())
        upper.add(*upperScript());
    if (lowerScript())
        lower.add(*lowerScript());
    const ScriptHeights heights(resolvedStyle, *base(), upper, lower);

    const std::span<Point> place = places();
    place[0] = {};
    takeMetrics(*base());
    // A subscript goes under the lean of a slanted base.
    if (lowerScript())
        place[std::size_t(lowerIndex())] = {base()->width - BoxItalicCorrection(base()), heights.drop};
    if (upperScript())
        place[std::size_t(upperIndex())] = {base()->width, -heights.rise};
    for (std::size_t i = 1; i < place.size(); ++i) {
        Box const& script = *child(int(i));
        raise(width, place[i].x + script.width + FontMetricsOf(*this).thickness / 2);
        raise(ascent, script.ascent - place[i].y);
        raise(descent, script.descent + place[i].y);
    }
}
