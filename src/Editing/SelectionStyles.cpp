#include "Editing/SelectionStyles.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/PassThroughStack.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selection.h"
#include "Editing/SelectionQueries.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/InternedStrings.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

using enum StyleOption;

bool isDeletedByEdits(CellStyle const* style)
{
    return style && GetCellStyleBool(style, StyleBoxAutoDelete);
}

// A single letter that is italic because it is one, or a word where all of them are.
bool isItalicByItself(Box const& box, CellStyle const* style)
{
    Box const& token = *StripPassThroughBoxes(&box);
    if (!token.is(BoxTypeNumber::BasicBox) || token.getLexicalClass() != SymbolLexicalClass)
        return false;
    return GetCellStyleBool(token.inheritedStyle ? token.inheritedStyle : style,
                            token.characterCount == 1 ? SingleLetterItalics : MultiLetterItalics);
}

// What a selection is given, and where.
class StyleToApply
{
public:
    StyleToApply(Selection const& selection, CellStyle* options, char const* name)
        : context(selection.place), around(styleAround(selection)), options(options),
          name(name ? InternText(name) : nullptr), isNameInForce(this->name == nameInForce(selection)),
          isSlantAlone(!name && IsSlantAlone(options))
    {}

    void applyTo(BoxSlot& slot);
    // False where it is about more than the slant, or where no letter has one by itself.
    bool slantLetters(BoxSlot& slot);

private:
    static CellStyle* styleAround(Selection const& selection)
    {
        Box const* const box = selection.enclosingBox();
        // Tokens have styles of their own in the style that they were given.
        CellStyle* const style = !box                     ? nullptr
                                 : box->is(BoxFlag::Leaf) ? box->inheritedStyle
                                                          : box->resolvedStyle;
        return style ? style : GetCellServices().environmentStyle(selection.place);
    }

    static char const* nameInForce(Selection const& selection)
    {
        for (StyleBox* box = FindEnclosingStyleBox(selection.enclosingBox()); box;
             box = FindEnclosingStyleBox(box->parent))
            if (box->styleName())
                return box->styleName();
        return GetCellServices().cellStyleName(selection.place);
    }

    CellStyle* onlyChanges(CellStyle* style, Box const& content, char const* contentName);

    EvaluationContext context;
    CellStyle* const around;
    CellStyle* const options;
    char const* const name;
    bool const isNameInForce;
    bool const isSlantAlone;
};

// Without the options that the content has anyway.
CellStyle* StyleToApply::onlyChanges(CellStyle* style, Box const& content, char const* contentName)
{
    if (!style)
        return nullptr;
    CellStyle* before = CombineNamedStyle(context, around, contentName);
    if (isItalicByItself(content, before))
        before = StyleWithItalicSlant(before);
    return CombineCellStyles(nullptr, CellStyleWithNothingSet(GetBaseCellStyle()), style, before,
                             StyleCombination::BothValues, false);
}

void StyleToApply::applyTo(BoxSlot& slot)
{
    Box* const parent = slot->parent;
    char const* const newName = isNameInForce ? nullptr : name;
    if (slot->is(BoxTypeNumber::StyleBox)) {
        auto& box = static_cast<StyleBox&>(*slot);
        if (name)
            box.setStyleName(newName);
        if (options && isDeletedByEdits(box.ownOptions()))
            box.setOwnOptions(nullptr);
        box.addOwnOptions(options);
        box.setOwnOptions(onlyChanges(box.ownOptions(), box, box.styleName()));
        StripEmptyStyleBoxes(slot);
    } else {
        CellStyle* const changes = onlyChanges(options, *slot, newName);
        slot = MakeStyleBox(std::move(slot), changes, OptionsWithStyleName(newName));
    }
    slot->parent = parent;
}

bool StyleToApply::slantLetters(BoxSlot& slot)
{
    if (!isSlantAlone)
        return false;
    if (isItalicByItself(*slot, around)) {
        applyTo(slot);
        return true;
    }
    bool isSlanted = false;
    for (BoxSlot& child : slot->children())
        isSlanted |= child && slantLetters(child);
    if (isSlanted) {
        slot->recomputeMarks();
        slot->invalidateFormat();
    }
    return isSlanted;
}

// Each part of a row and each item of a block of a grid gets the style, and keeps what it has of its own.
void applyToContent(BoxSlot& content, bool isWholeBox, StyleToApply& style)
{
    if (style.slantLetters(content))
        return;
    const bool isBlock = content->is(BoxTypeNumber::GridBox) && !isWholeBox;
    if (!content->is(BoxTypeNumber::RowBox) && !isBlock) {
        style.applyTo(content);
        return;
    }
    for (BoxSlot& part : content->children())
        style.applyTo(part->is(BoxTypeNumber::ItemBox) ? part->children()[0] : part);
    content->recomputeMarks();
    content->invalidateFormat();
}

// The string that the place lies inside of, unless it is in a formula there; otherwise no more than the
// place.
CharacterRange stringAround(Box const& root, int place)
{
    if (place <= 0 || place >= root.characterCount)
        return {place, 0};
    Box const* box = StripPassThroughBoxes(FindSpanningBox(root, place - 1, place + 1).box);
    while (box && !box->is(BoxTypeNumber::TextBox)) {
        const bool isFlat = box->is(BoxFlag::Leaf) || box->is(BoxFlag::Row) || box->is(BoxFlag::PassThrough);
        box = isFlat ? box->parent : nullptr;
    }
    return box ? CharacterRange{box->characterOffsetInAncestor(&root), box->characterCount}
               : CharacterRange{place, 0};
}

// Strings hold text and no styles.
void takeWholeStrings(Selection& selection)
{
    const CharacterRange first = stringAround(*selection.root, selection.left());
    const CharacterRange last = stringAround(*selection.root, selection.right());
    if (first.start == selection.left() && last.end() == selection.right())
        return;
    selection.setRange(first.start, last.end());
    selection.restructureAndCompute(RetryNearest);
}

// Puts the same characters in another style in the place of the selection, and selects them again.
void replaceStyled(Selection& selection, BoxSlot content)
{
    ReplaceSelectionOnScreen(selection, std::move(content), selection.left() - selection.right(), 0, true,
                             SplitOptions(SplitOptions::OnlyCutWrappers));
}

void applyToCaret(Selection& selection, CellStyle* options, char const* name)
{
    BoxSlot wrapper = MakeEmptyOperand();
    if (selection.hasStyleWrappers())
        // What waits there already is in force as well: everything given counts.
        wrapper = MakeStyleBox(std::move(wrapper), options, OptionsWithStyleName(name));
    else
        StyleToApply(selection, options, name).applyTo(wrapper);
    selection.pushStyleWrapper(*wrapper);
}

void applyToSegment(Selection& selection, CellStyle* options, char const* name)
{
    if (selection.isCaret()) {
        applyToCaret(selection, options, name);
        return;
    }
    takeWholeStrings(selection);
    const bool isWholeBox = selection.selectedBox() != nullptr;
    BoxSlot content = CopySelectedBoxes(selection);
    if (!content)
        return;
    StyleToApply style(selection, options, name);
    applyToContent(content, isWholeBox, style);
    replaceStyled(selection, std::move(content));
}

// From the last segment to the first, so that those before keep their places.
template <class Change>
void changeSegments(Selection& selection, Change change)
{
    if (selection.type <= SelectNone || selection.type == GraphicsCursor)
        return;
    if (selection.segmentCount() == 1) {
        change(selection);
        return;
    }
    const SelectionSegments segments = selection.segments;
    for (std::size_t i = segments.all().size(); i-- > 0;) {
        selection.segments.set(segments.all()[i].left, segments.all()[i].right);
        selection.restructureAndCompute(RetryNearest);
        change(selection);
    }
    selection.segments = segments;
    selection.restructureAndCompute(RetryNearest);
}

}

void ApplyStyleToSelection(Selection& selection, CellStyle* options, char const* styleName)
{
    if (options || styleName)
        changeSegments(selection, [=](Selection& segment) { applyToSegment(segment, options, styleName); });
}

bool IsSlantAlone(CellStyle const* options)
{
    return options && FontHasOption(options->font, CommandOrOption::FontSlant) &&
           !CellStyleSetsOptionNotIn(options,
                                     StyleWithItalicSlant(CellStyleWithNothingSet(GetBaseCellStyle())));
}

bool HasItalicLetters(Box const& formula)
{
    if (formula.children().empty())
        return formula.resolvedStyle && formula.inheritedStyle &&
               GetFontSlant(formula.resolvedStyle->font) > PlainFontSlant &&
               isItalicByItself(formula, formula.inheritedStyle);
    return std::ranges::any_of(formula.children(),
                               [](BoxSlot const& child) { return child && HasItalicLetters(*child); });
}

StyleBox* FindEnclosingStyleBox(Box* box)
{
    return box ? static_cast<StyleBox*>(box->findAncestorOfType(BoxTypeNumber::StyleBox)) : nullptr;
}

CellStyle* StyleWithItalicSlant(CellStyle* style)
{
    return CellStyleWithFont(style, SetFontSlant(style->font, ItalicFontSlant));
}
