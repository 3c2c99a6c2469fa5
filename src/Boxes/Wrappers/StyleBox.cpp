#include "Boxes/Wrappers/StyleBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxOptionReader.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Wrappers/Highlighting.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace {

using enum StyleOption;

constexpr CommandOrOption NameOption = CommandOrOption::StyleBoxOptionsStyleName;

// Just these options, whatever the style says besides. Without any it is null.
CellStyle* onlyOptionsOf(CellStyle* style)
{
    if (!style || !CellStyleSetsAny(style))
        return nullptr;
    return CombineCellStyles(nullptr, GetBaseCellStyle(), style, nullptr, StyleCombination::OverlayValues,
                             false);
}

CellStyle* layOptions(CellStyle* below, CellStyle* above)
{
    if (!below || !above)
        return below ? below : above;
    return onlyOptionsOf(
        CombineCellStyles(nullptr, below, above, nullptr, StyleCombination::BothValues, false));
}

// Such boxes go to the kernel with the input, and stay apart from others.
bool isKeptOnInput(CellStyle const* options)
{
    return options && CellStyleSetsOption(options, StripOnInput) && !GetCellStyleBool(options, StripOnInput);
}

struct CarriedStyle
{
    CellStyle* options;
    char const* name;
};

// What one box carries in the place of two; nothing when that would look different.
std::optional<CarriedStyle> joinedStyles(StyleBox const& outer, StyleBox const& inner)
{
    if (isKeptOnInput(outer.ownOptions()) || isKeptOnInput(inner.ownOptions()))
        return std::nullopt;
    // The inner name goes over all that the outer box has, unless that is the same again.
    const bool isRepeated = inner.styleName() == outer.styleName() &&
                            (!outer.hasOwnStyle() || outer.ownOptions() == inner.ownOptions());
    if (inner.styleName() && !isRepeated)
        return std::nullopt;
    return CarriedStyle{layOptions(outer.ownOptions(), inner.ownOptions()), outer.styleName()};
}

// All that is written in a piece of a token; nothing when it holds a structure.
std::optional<std::u16string> textOfPiece(Box const& piece)
{
    Box const& content = *StripPassThroughBoxes(&piece);
    if (content.getLexicalClass()->implicit)
        return u"";
    if (!content.characters().empty())
        return std::u16string(content.characters());
    if (!content.is(BoxFlag::Row))
        return std::nullopt;
    std::u16string text;
    for (BoxSlot const& child : content.children()) {
        const std::optional<std::u16string> more = textOfPiece(*child);
        if (!more)
            return std::nullopt;
        text += *more;
    }
    return text;
}

// Each piece has been read as a text of its own. Null when together they are not one token.
BoxSlot tokenOfPieces(Box const& content, LexicalClass const* previous)
{
    const bool isRow = StripPassThroughBoxes(&content)->is(BoxTypeNumber::RowBox);
    const std::u16string text = isRow ? textOfPiece(content).value_or(u"") : u"";
    const LexedToken token = text.empty() ? LexedToken() : LexTokenInText(previous, text, nullptr);
    if (!token.info || std::size_t(token.length) < text.size())
        return nullptr;
    BoxSlot row = content.clone();
    SpreadWrapper(row); // what they have in common was gathered
    if (std::ranges::none_of(row->children(),
                             [](BoxSlot const& piece) { return piece->is(BoxFlag::PassThrough); }))
        return nullptr;
    std::vector<BoxSlot> pieces;
    for (BoxSlot const& child : row->children())
        if (const std::u16string piece = *textOfPiece(*child); !piece.empty()) {
            pieces.push_back(BasicBox::createPlain(piece, TokenPieceLexicalClass));
            RewrapLike(pieces.back(), *child);
        }
    return pieces.size() > 1 ? MakeRowBoxWithLexicalClass(pieces, token.info, nullptr) : nullptr;
}

// Without any style the box stands around the pieces of one token, which had styles of their own: they are
// put together again.
BoxSlot contentAlone(BoxSlot content, LexicalClass const* previous = LineStartLexicalClass)
{
    if (BoxSlot token = tokenOfPieces(*content, previous))
        return token;
    if (!content->is(BoxTypeNumber::RowBox))
        return content;
    BoxSlot token = MakeEmptyOperand();
    CharacterRange selected;
    ReplaceCharacters(token, 0, token->characterCount, std::move(content), selected, nullptr, nullptr);
    return token;
}

bool isDeletedByEdits(CellStyle const* style)
{
    return style && GetCellStyleBool(style, StyleBoxAutoDelete);
}

}

BoxOptionsRef OptionsWithStyleName(char const* name)
{
    BoxOptions const* const unnamed = DefaultOptionsOf(BoxTypeNumber::StyleBox);
    if (!name)
        return BoxOptionsRef(unnamed);
    EvaluationContext context;
    const OptionRule rule{NameOption, false, MakeStringExpr(name)};
    return unnamed->shared()->optionsFromRules(context, unnamed, {&rule, 1});
}

BoxSlot MakeStyleBox(BoxSlot content, CellStyle* options, BoxOptionsRef optionValues, CellStyle* style)
{
    // Lines are found again, around the style.
    if (content->is(BoxTypeNumber::LineWrapBox))
        content = TakeOnlyChild(std::move(content));
    auto outer = std::make_unique<StyleBox>(BoxTypeNumber::StyleBox, std::move(optionValues));
    outer->setOwnOptions(options);
    BoxSlot box;
    if (outer->carriesNothing()) {
        box = std::move(content);
    } else {
        auto* const inner =
            content->is(BoxTypeNumber::StyleBox) ? static_cast<StyleBox*>(content.get()) : nullptr;
        if (const auto joined = inner ? joinedStyles(*outer, *inner) : std::nullopt) {
            inner->setOwnOptions(joined->options);
            inner->setStyleName(joined->name);
            box = std::move(content);
        } else {
            outer->setChild(0, std::move(content));
            outer->recomputeMarks();
            box = std::move(outer);
        }
    }
    box->parent = nullptr;
    FormatBox(box, style);
    return box;
}

BoxSlot StyleBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    return MakeStyleBox(std::move(children[0]), nullptr, std::move(optionValues));
}

BoxSlot StyleBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxSlot content = arguments.readBox();
    CellStyle* options = nullptr;
    BoxOptionsRef named = ReadStyleBoxArguments(arguments.link(), arguments.count(), options);
    arguments.skip(arguments.count());
    arguments.checkLink();
    const bool isEmpty = !options && named == DefaultOptionsOf(BoxTypeNumber::StyleBox);
    return isEmpty ? contentAlone(std::move(content), arguments.reading().previous)
                   : MakeStyleBox(std::move(content), options, std::move(named));
}

char const* StyleBox::styleName() const
{
    if (!optionValues()->hasOption(NameOption))
        return nullptr;
    char const* const name = optionValues()->option(NameOption)->textValue();
    return name && std::string_view(name) != "--NULL" ? name : nullptr;
}

void StyleBox::setStyleName(char const* name)
{
    if (name == styleName())
        return;
    setOptionValues(OptionsWithStyleName(name));
    changed();
}

void StyleBox::setOwnOptions(CellStyle* style)
{
    CellStyle* const before = std::exchange(options, onlyOptionsOf(style));
    if (options != before)
        changed();
}

void StyleBox::addOwnOptions(CellStyle* style)
{
    setOwnOptions(layOptions(options, onlyOptionsOf(style)));
}

void StyleBox::mergeOwnOptions(CellStyle const* style)
{
    if (options) {
        OptionRuleArray removed;
        GetCellStyleRules(style, EverySetOption, removed);
        CellStyle* left = options;
        for (OptionRule const& rule : removed)
            left = MarkCellStyleOption(left, rule.command, false);
        setOwnOptions(left);
    }
    if (CellStyleSetsOption(style, StyleNames))
        setStyleName(nullptr);
}

// The style is worked out again.
void StyleBox::changed()
{
    inheritedStyle = nullptr;
    invalidateFormat();
}

CellStyle* StyleBox::ownStyle(CellStyle* style, FormatPass* info)
{
    if (carriesNothing())
        return style;
    EvaluationContext context(info->place.at(*this));
    style = CombineNamedStyle(context, style, styleName());
    if (options && info->reresolvesOptions)
        options = onlyOptionsOf(CombineCellStyles(&context, options, CellStyleWithNothingSet(options),
                                                  nullptr, StyleCombination::BaseValues, true));
    if (options)
        style = CombineCellStyles(&context, style, options, nullptr, StyleCombination::BaseValues, true);
    return CellStyleWithFont(style, GetCompositeFont(style->font));
}

void StyleBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    if (carriesNothing()) {
        ReplaceFormattedBox(slot, contentAlone(std::move(slots[0])), *info);
        slot->format(slot, style, offset, info);
        return;
    }
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    frame.formatChildren();
    takeMetrics(*child());
    if (GetFontSize(resolvedStyle->font) > GetFontSize(inheritedStyle->font))
        set(GrowsBrackets);
}

bool StyleBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return DrawWithHighlight(*this, x, y, position, data);
}

bool StyleBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    const bool showsContents = !resolvedStyle || GetCellStyleBool(resolvedStyle, ShowContents);
    return showsContents && PassThroughBox::traverseChildren(x, y, position, data);
}

void StyleBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    selection.pushStyleWrapper(*this);
    PassThroughBox::computeSelectionParameters(selection, position, x, y);
}

bool StyleBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                       EditReport* update)
{
    if (!PassThroughBox::replace(slot, left, right, replacement, selected, update))
        return false;
    const bool isUnchanged = update && update->valid == ContentUnchanged;
    if (isUnchanged)
        return true;
    if (update) {
        update->widenRect = update->widenRect || !resolvedStyle || IsOutlineFont(resolvedStyle->font);
        update->redrawAll = update->redrawAll || IsDrawnHighlighted(resolvedStyle);
    }
    if (isDeletedByEdits(resolvedStyle)) {
        const BoxSlot self = SwitchOutBox(slot, std::move(slots[0]));
        slot->invalidateFormat();
        if (update)
            update->valid = NothingReported;
    } else {
        joinContent();
    }
    return true;
}

void StyleBox::joinContent()
{
    if (!child()->is(BoxTypeNumber::StyleBox))
        return;
    auto const& inner = static_cast<StyleBox const&>(*child());
    const auto joined = joinedStyles(*this, inner);
    if (!joined)
        return;
    setOwnOptions(joined->options);
    setStyleName(joined->name);
    const BoxSlot shell = std::move(slots[0]);
    setChild(0, std::move(shell->children()[0]));
    recomputeMarks();
}

BoxSlot StyleBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                              int& shift, SplitOptions const& info)
{
    const bool isCut = left < characterCount && right > 0 && (left > 0 || right < characterCount);
    if (!isCut || !isDeletedByEdits(resolvedStyle))
        return SplitSpreadableWrapper(std::move(self), left, right, line, std::move(replacement), shift,
                                      info);
    BoxSlot content = TakeOnlyChild(std::move(self));
    Box& split = *content;
    return split.splitAround(std::move(content), left, right, line, std::move(replacement), shift, info);
}

std::vector<ExprRef> StyleBox::writtenArguments() const
{
    char const* const name = styleName();
    return name ? std::vector{ExprRef(optionValues()->option(NameOption)->written())}
                : std::vector<ExprRef>();
}

bool StyleBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (writeInGraphic(stream, info))
        return false;
    const bool isText = info.isReadable() && (info.mode == BoxTextMode::PlainText || !isKeptOnInput(options));
    return isText ? child()->writeToTextStream(stream, info)
                  : PassThroughBox::writeToTextStream(stream, info);
}

bool StyleBox::isStrippedOnInput() const
{
    return !isKeptOnInput(options);
}

void StyleBox::markStylesInUse() const
{
    PassThroughBox::markStylesInUse();
    MarkCellStyleInUse(options);
}
