#include "Layout/Lines/LinearForm.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Writing/Fragments.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

static bool needsBrackets(Box const& part, int precedence)
{
    // What has brackets of its own needs no others.
    Box const* const content = StripWrapperBoxes(&part);
    const bool isRow = content->is(BoxTypeNumber::RowBox);
    return precedence > (isRow ? RowPrecedence(content, true) : BoxPrecedence(content));
}

void LinearSigns::add(int gap, Unicode character, LexicalClass const* lexicalClass, bool opensPart)
{
    signs.push_back({BasicBox::create(character, lexicalClass, formula.resolvedStyle), gap, opensPart, 0});
}

void LinearSigns::open(int part, int precedence)
{
    if (needsBrackets(*formula.child(part), precedence))
        add(part, u'(', OpenParenLexicalClass, part > 0);
}

void LinearSigns::close(int part, int precedence)
{
    if (needsBrackets(*formula.child(part), precedence))
        add(part + 1, u')', CloseParenLexicalClass);
}

LinearFormBox::LinearFormBox(LinearFormBox const& other) : TypesetBox(other)
{
    if (!other.linear)
        return;
    linear = std::make_unique<Linear>(Linear{other.linear->widthByItself, {}, other.linear->places});
    for (LinearSign const& sign : other.linear->signs)
        linear->signs.push_back({sign.box->clone(), sign.gap, sign.opensPart, sign.x});
}

LinearFormBox const* LinearFormBox::alongLine(Box const& box)
{
    if (!box.hasLinearForm())
        return nullptr;
    auto const& formula = static_cast<LinearFormBox const&>(box);
    return formula.linear ? &formula : nullptr;
}

void LinearFormBox::changeForm(Box const& box, Box const* around)
{
    auto& formula = static_cast<LinearFormBox&>(const_cast<Box&>(box));
    formula.linear = formula.linear ? nullptr : std::make_unique<Linear>(Linear{box.width, {}, {}});
    for (Box* each = &formula; each != around; each = each->parent)
        each->set(BoxMark::NeedsFormat);
}

void LinearFormBox::takeFromLines(Box& box)
{
    FindInTree(&box, [&](Box& each) {
        if (alongLine(each))
            changeForm(each, box.parent);
        return false;
    });
}

CharacterRange LinearFormBox::gapCharacters(int gap) const
{
    if (gap == 0)
        return {0, type().charactersBefore};
    const int start = characterOffsetToChild(gap - 1) + child(gap - 1)->characterCount;
    return {start, gap < childCount() ? type().charactersBetween : type().charactersAfter};
}

// The character with which it goes to its line.
int LinearFormBox::placeOf(LinearSign const& sign) const
{
    const CharacterRange gap = gapCharacters(sign.gap);
    return sign.opensPart ? gap.end() : gap.start;
}

Point LinearFormBox::pointOffsetToChild(int index) const
{
    return linear ? Point{linear->places[std::size_t(index)], 0} : placeOfPart(index);
}

void LinearFormBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const bool wasAlongLine = isAlongLine();
    if (!formatAlongLine(frame)) {
        linear.reset();
        FormatParts(frame, *this);
        recomputeMarks();
        layOut(frame.metrics());
    }
    if (wasAlongLine || isAlongLine())
        info->noteChange(offset, offset + characterCount);
}

// So long that there is no need to try how wide it is by itself.
bool LinearFormBox::isLongFor(FormatFrame const& frame) const
{
    constexpr int manyLines = 8;
    return width / manyLines > frame.extent().width;
}

bool LinearFormBox::formatAlongLine(FormatFrame& frame)
{
    const auto staysAlongLine = [&] { return KeptLinearForms::isInForce() || isLongFor(frame); };
    if (!linear || !frame.extent().breaksLines || !hasLinearForm() || !staysAlongLine())
        return false;
    for (int part = 0; part < childCount(); ++part)
        FormatPartAlongLine(frame, *this, part);
    recomputeMarks();
    placeAlongLine(frame.info());
    if (!KeptLinearForms::isInForce())
        linear->widthByItself = UnboundedWidth;
    return staysAlongLine();
}

void LinearFormBox::placeAlongLine(FormatPass& info)
{
    LinearSigns all(*this);
    addLinearSigns(all);
    linear->signs = all.take();
    LexicalSpacing spacing(RowKind::Plain, resolvedStyle);
    setMetrics(0, 0, 0);
    const auto append = [&](Box const& box) {
        const FixCoord x = width + spacing.before(box);
        setMetrics(x + box.width, std::max(ascent, box.ascent), std::max(descent, box.descent));
        return x;
    };
    auto sign = linear->signs.begin();
    for (int gap = 0; gap <= childCount(); ++gap) {
        for (; sign != linear->signs.end() && sign->gap == gap; ++sign) {
            Box const& enclosed = *child(sign->box->getLexicalClass() == CloseParenLexicalClass
                                             ? gap - 1
                                             : std::min(gap, childCount() - 1));
            info.handed.coversLetters = !enclosed.has(GrowsBrackets);
            if (sign->box->containsStretchableSpan())
                sign->box->resize(sign->box, sign->box->width, enclosed.ascent, enclosed.descent, &info);
            sign->x = append(*sign->box);
        }
        if (gap < childCount())
            linear->places[std::size_t(gap)] = append(*child(gap));
    }
}

// The parts of a formula by itself break for themselves.
void LinearFormBox::recomputeMarks()
{
    TypesetBox::recomputeMarks();
    if (!linear)
        set(BoxMark::HoldsLineBreak, false);
    else
        set(GrowsBrackets, std::ranges::any_of(children(), [](BoxSlot const& part) {
                return part && part->has(GrowsBrackets);
            }));
}

bool LinearFormBox::draw(int x, int y, int position, DrawingWalk& data)
{
    const bool isShown =
        linear && resolvedStyle && GetCellStyleBool(resolvedStyle, StyleOption::ShowContents);
    const LineCursor firstLine = data.line;
    for (LinearSign& sign : isShown ? std::span(linear->signs) : std::span<LinearSign>()) {
        const int place = position + placeOf(sign);
        int signX = x, signY = y;
        data.line.advanceTo(place, signX, signY);
        sign.box->draw(signX + sign.x, signY, place, data);
        data.line = firstLine;
    }
    return TypesetBox::draw(x, y, position, data);
}

void LinearFormBox::drawSigns(int x, int y, DrawingWalk& data) const
{
    if (!linear)
        drawOwnSigns(x, y, data);
}

void LinearFormBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    if (!linear)
        return TypesetBox::writeFragmentToLink(link, start, end, info);
    // A row of what shows.
    std::vector<ChildFragment> fragments;
    auto sign = linear->signs.begin();
    for (int gap = 0; gap <= childCount(); ++gap) {
        for (; sign != linear->signs.end() && sign->gap == gap; ++sign)
            if (const int place = placeOf(*sign); place >= start && place < end)
                fragments.push_back({sign->box.get(), 0, 1});
        const int partStart = gapCharacters(gap).end();
        if (gap < childCount() && partStart < end && partStart + child(gap)->characterCount > start)
            fragments.push_back({child(gap), std::max(start - partStart, 0),
                                 std::min(end - partStart, child(gap)->characterCount)});
    }
    SYPutFunction(link, BoxTypeOf(BoxTypeNumber::RowBox).name, 1);
    SYPutFunction(link, "List", int(fragments.size()));
    for (ChildFragment const& fragment : fragments)
        fragment.box->writeFragmentToLink(link, fragment.start, fragment.end, info);
}
