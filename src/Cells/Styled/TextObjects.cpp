#include "Cells/Styled/TextObjects.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/PlainSight.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/SentenceBreaks.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Styled/TextStyles.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/String.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Text/FormatRuns.h"
#include "Text/StyledText.h"
#include "Text/TextFont.h"

#include <algorithm>
#include <utility>

namespace {

std::string textOf(TextObject const& object)
{
    return WriteToText({}, [&](TextStream* stream) { WriteTextObject(object, stream); });
}

class WrittenObject : public TextObject
{
public:
    bool equals(TextObject const& other) const override { return textOf(*this) == textOf(other); }
    virtual void write(TextStream* stream) const = 0;
    virtual std::u16string asText(TextObjectPlace const& place, TextUse use) const = 0;
};

class CellInText final : public WrittenObject
{
public:
    explicit CellInText(std::unique_ptr<EmbeddedCell> content) : content(std::move(content)) {}

    std::unique_ptr<TextObject> clone() const override
    {
        return std::make_unique<CellInText>(content->clone());
    }
    bool equals(TextObject const& other) const override
    {
        return other.cell() && content->equals(*other.cell());
    }

    TextObjectMetrics metrics(TextObjectPlace const&) const override
    {
        if (isDivided())
            return known;
        const EmbeddedCell::Extent extent = content->extent();
        const std::span<BrokenLine const> lines = brokenLines();
        if (lines.empty())
            return {extent.width, extent.ascent, extent.descent};
        const FixCoord down = toLastLine(lines);
        return {.width = std::min(lines.back().right, extent.width),
                .ascent = extent.ascent + down,
                .descent = extent.descent - down,
                .widthAbove = extent.width,
                .heightAbove = extent.ascent + down + lines.back().top};
    }
    std::vector<ObjectBreak> breaks() const override;
    void divide(std::optional<ObjectDivision> const& division) override;
    void draw(Graphics& graphics, TextObjectPlace const& place, Point baseline, bool fillsBackground,
              FixCoord above, FixCoord below) const override
    {
        const auto fill = [&](FixCoord left, FixCoord right, FixCoord y) {
            if (fillsBackground)
                FillBackgroundRect(graphics, place.text.owner, {left, y - above, right, y + below},
                                   place.run.style->font->background);
        };
        const std::span<BrokenLine const> lines = brokenLines();
        if (!isDivided()) {
            fill(baseline.x, baseline.x + content->extent().width, baseline.y);
            return content->draw(graphics, {baseline.x, baseline.y - toLastLine(lines)}, LargeRect);
        }
        const FixCoord left = baseline.x - lines.front().left;
        for (FixCoord y = baseline.y; BrokenLine const& line : lines)
            fill(left + line.left, left + line.right, y += line.advance);
        content->draw(graphics, {left, baseline.y}, LargeRect);
    }

    EmbeddedCell* cell() const override { return content.get(); }
    bool isDeletable() const override { return content->isDeletable(); }

    Style shownStyle(TextRun const&) const override
    {
        return {content->cell().styleName, content->cell().ownStyle()};
    }
    CellStyle* plainTextStyle(TextRun const& run) const override
    {
        return CellStyleWithNothingSet(run.style);
    }
    CellStyle* styleLayer(TextObjectPlace const&) const override { return GetBaseCellStyle(); }
    bool restyle(TextObjectPlace const& place) override;
    void applyStyle(TextStyleChange const& change) override;
    void markStylesInUse() const override { content->markStylesInUse(); }

    Size size() const override
    {
        const CellScope scope(content->cell());
        return {content->dataSize(), scope.shown().length()};
    }
    void write(TextStream* stream) const override { content->writeToStream(stream); }
    std::u16string asText(TextObjectPlace const& place, TextUse use) const override
    {
        const std::u16string text = TextOfCell(content->cell(), use);
        Cell const* const around = place.text.owner.cell;
        return around && !around->isInline() && IsForFormulas(*around)
                   ? FormulaInCode(content->cell(), text, place.text.text(), place.run.start)
                   : text;
    }

private:
    // None for cells without boxes.
    std::span<BrokenLine const> allLines() const
    {
        Box const* const boxes = formula();
        return boxes ? LinesIn(*boxes) : std::span<BrokenLine const>();
    }
    // Of a formula that has several.
    std::span<BrokenLine const> brokenLines() const
    {
        const std::span<BrokenLine const> lines = allLines();
        return lines.size() > 1 ? lines : std::span<BrokenLine const>();
    }
    Box const* formula() const
    {
        Cell const& inside = content->cell();
        return inside.content && !inside.textForm ? inside.content->boxTree() : nullptr;
    }
    // Unless others have laid out the cell since.
    bool isDivided() const { return wasDivided && formula() && StandsOnLinesOfText(*formula()); }
    static FixCoord toLastLine(std::span<BrokenLine const> lines)
    {
        FixCoord down = 0;
        for (BrokenLine const& line : lines)
            down += line.advance;
        return down;
    }

    std::unique_ptr<EmbeddedCell> content;
    TextObjectMetrics known; // to the lines of the text; others may have laid out the cell since
    bool wasDivided = false; // between two of them
};

// What has a frame or another size than its formula is one piece.
std::vector<ObjectBreak> CellInText::breaks() const
{
    const bool isBare = !allLines().empty() && content->extent().width == formula()->width;
    return isBare || isDivided() ? FindSentenceBreaks(*content->cell().content->boxTree())
                                 : std::vector<ObjectBreak>();
}

void CellInText::divide(std::optional<ObjectDivision> const& division)
{
    if (!division) {
        if (isDivided()) {
            content->cell().laidOutGeneration = 0;
            LayoutCell(content->cell());
        }
        wasDivided = false;
        return;
    }
    wasDivided = true;
    auto& boxes = static_cast<TypesetContent&>(*content->cell().content);
    Box const& longLine = *boxes.boxTree()->content();
    const auto& [at, start, rest] = *division;
    const FixCoord left = std::min(start.x, rest.x);
    const auto lineOf = [&](ObjectPart const& part, FixCoord x) {
        return BrokenLine{
            .left = x - left, .right = x - left + part.width, .top = -part.ascent, .bottom = part.descent};
    };
    std::vector<BrokenLine> lines = {lineOf(at.before, start.x), lineOf(at.behind, rest.x)};
    lines[0].characterCount = at.place;
    lines[0].width = longLine.width - at.behind.width;
    lines[1].characterCount = longLine.characterCount - at.place;
    lines[1].width = at.behind.width;
    lines[1].advance = rest.y - start.y;
    if (!std::ranges::equal(lines, allLines()))
        boxes.standOn(std::move(lines));
}

bool CellInText::restyle(TextObjectPlace const& place)
{
    Cell const* const around = place.text.owner.cell;
    if (!around)
        return false;
    content->format({place.text.owner, place.run.style, ComputeCellFormatWidth(*around)}, false);
    if (isDivided())
        return false; // all is as it was
    const TextObjectMetrics now = metrics(place), before = std::exchange(known, now);
    return wasDivided || now.width != before.width || now.ascent != before.ascent ||
           now.descent != before.descent;
}

void CellInText::applyStyle(TextStyleChange const& change)
{
    Cell& inside = content->cell();
    if (change.name)
        SetCellStyleName(inside, change.name);
    if (change.style)
        SetOwnCellStyle(inside, MergeCellStyleValues(inside.ownStyle(), change.style));
}

// It shows characters that nobody can edit.
class ShownText : public WrittenObject
{
public:
    TextObjectMetrics metrics(TextObjectPlace const& place) const override
    {
        TextObjectMetrics metrics{GetWidthOfString(TextFont(place.run.style), characters), 0, 0};
        GetFontAscentDescent(place.run.style->font, metrics.ascent, metrics.descent);
        return metrics;
    }
    void draw(Graphics& graphics, TextObjectPlace const& place, Point baseline, bool fillsBackground,
              FixCoord above, FixCoord below) const override
    {
        const FixCoord shift = GetFontVerticalShift(place.run.style->font);
        DrawTextRun(graphics, baseline.x, baseline.y + shift, TextFont(place.run.style), above + shift,
                    below - shift, characters, 0, fillsBackground);
    }
    Style shownStyle(TextRun const& run) const override { return {run.styleName, run.style}; }
    std::u16string asText(TextObjectPlace const&, TextUse) const override { return characters; }

protected:
    explicit ShownText(std::u16string characters) : characters(std::move(characters)) {}

    std::u16string characters;
};

class ValueInText final : public ShownText
{
public:
    explicit ValueInText(BoxSlot box, std::u16string shown = {})
        : ShownText(std::move(shown)), box(std::move(box))
    {}

    std::unique_ptr<TextObject> clone() const override
    {
        return std::make_unique<ValueInText>(box->clone(), characters);
    }

    CellStyle* plainTextStyle(TextRun const& run) const override { return WithoutValueBoxOptions(run.style); }
    CellStyle* styleLayer(TextObjectPlace const& place) const override
    {
        EvaluationContext context(place.text.owner);
        return LayBoxStyles(context, GetBaseCellStyle(), place.run.style, box->typeNumber());
    }
    bool restyle(TextObjectPlace const& place) override;
    void markStylesInUse() const override { MarkBoxStylesInUse(*box); }

    std::u16string asText(TextObjectPlace const& place, TextUse) const override;
    void write(TextStream* stream) const override
    {
        BoxTextWriting info;
        info.keepsStructure = true; // it begins no line of its own
        box->writeToTextStream(stream, info);
    }

private:
    BoxSlot box;
};

// The box finds the value whenever it is laid out.
bool ValueInText::restyle(TextObjectPlace const& place)
{
    box->set(BoxMark::NeedsFormat);
    FormatBoxInEnvironment(box, place.text.owner, BoxContext::Typeset,
                           WithoutValueBoxOptions(place.run.style), nullptr);
    std::u16string shown = FlattenTree(box->child(0));
    if (!shown.empty())
        shown.pop_back(); // the mark of the end
    if (shown == characters)
        return false;
    characters = std::move(shown);
    return true;
}

std::u16string ValueInText::asText(TextObjectPlace const& place, TextUse use) const
{
    if (characters.empty()) { // nobody has looked at it yet
        ValueInText shown(box->clone());
        return shown.restyle(place) ? shown.asText(place, use) : std::u16string();
    }
    // It can come from the file of somebody else, and be another one whenever it is asked for.
    const bool isCode = !LeavesOutHidden(use) && !HoldsNoCalls(*MakeStringExprFromUnicode(characters));
    return isCode ? std::u16string(1, PlaceholderCharacter) : characters;
}

class ExpressionInText final : public ShownText
{
public:
    explicit ExpressionInText(ExprRef expression)
        : ShownText(std::u16string(ExprToUnicode(expression.get()).view())), expression(std::move(expression))
    {}

    std::unique_ptr<TextObject> clone() const override
    {
        return std::make_unique<ExpressionInText>(expression);
    }
    CellStyle* plainTextStyle(TextRun const& run) const override { return run.style; }
    CellStyle* styleLayer(TextObjectPlace const&) const override { return GetBaseCellStyle(); }
    bool restyle(TextObjectPlace const&) override { return false; }
    void write(TextStream* stream) const override { WriteExprToTextStream(expression.get(), stream, 1000); }

private:
    ExprRef const expression;
};

}

std::unique_ptr<TextObject> MakeCellInText(CellOwner cell)
{
    return std::make_unique<CellInText>(MakeEmbeddedCell(std::move(cell)));
}

std::unique_ptr<TextObject> MakeValueInText(BoxSlot box)
{
    return std::make_unique<ValueInText>(std::move(box));
}

std::unique_ptr<TextObject> MakeExpressionInText(ExprRef expression)
{
    return std::make_unique<ExpressionInText>(std::move(expression));
}

void WriteTextObject(TextObject const& object, TextStream* stream)
{
    if (auto const* const written = dynamic_cast<WrittenObject const*>(&object))
        written->write(stream);
}

std::u16string TextOfObject(TextObjectPlace const& place, TextUse use)
{
    auto const* const written = dynamic_cast<WrittenObject const*>(place.run.object.get());
    return written ? written->asText(place, use) : std::u16string();
}
