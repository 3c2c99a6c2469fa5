#include "Cells/CellLegibility.h"

#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Fonts/FontFamilies.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/LegibleText.h"
#include "Files/TrustedPlaces.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/BoxOptions.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleSheet.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"
#include "Text/TextCharacters.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string>
#include <utility>

namespace {

using enum StyleOption;

// What hides nothing, whatever its value. An option that is not named here may.
constexpr StyleOption Harmless[] = {
    AllowDebugging,
    AspectRatioFixed,
    AutoIndent,
    CellAutoOverwrite,
    CellChangeTimes,
    CellContext,
    CellDynamicExpression,
    CellEpilog,
    CellEvaluationFunction,
    CellFrameColor,
    CellGroupingRules,
    CellLabelAutoDelete,
    CellProlog,
    CounterAssignments,
    CounterIncrements,
    DefaultFormatType,
    DefaultInlineFormatType,
    DefaultReturnCreatedCellStyle,
    Deletable,
    DynamicUpdating,
    Editable,
    EmphasizeSyntaxErrors,
    Evaluator,
    FormatType,
    GeneratedCell,
    GroupPageBreakWithin,
    Hyphenation,
    InitializationCell,
    InputAliases,
    InputAutoReplacements,
    LanguageCategory,
    MenuCommandKey,
    MenuPosition,
    NumberMarks,
    PageBreakAbove,
    PageBreakBelow,
    PageBreakWithin,
    ShowAutoStyles,
    ShowCellBracket,
    ShowCellLabel,
    ShowCellTags,
    ShowGroupOpener,
    ShowSyntaxStyles,
    StyleMenuListing,
    TaggingRules,
    TrackCellChangeTimes,
    UnknownRules,
};

bool isNarrow(Rect const& sides, FixCoord least = 0)
{
    constexpr FixCoord widest = 200 * FixCoordsPerPoint;
    return std::ranges::all_of(std::array{sides.left, sides.top, sides.right, sides.bottom},
                               [&](FixCoord side) { return side >= least && side <= widest; });
}

bool isHarmless(StyleOption option, CellStyle const* style)
{
    switch (option) {
    case CellFrame:
        return isNarrow(GetCellStyleRect(style, option),
                        std::numeric_limits<FixCoord>::min()); // keywords too
    case CellFrameMargins:
    case CellMargins:
        return isNarrow(GetCellStyleRect(style, option));
    case LineSpacing:
        return GetCellStyleFloatPoint(style, option).x >= 1 && GetCellStyleFloatPoint(style, option).y >= 0;
    default:
        return std::ranges::find(Harmless, option) != std::end(Harmless);
    }
}

// Whoever chose the colours of code had a light page in mind, or a dark one.
bool isPale(RGBColor const& color)
{
    constexpr std::uint16_t palest = 0xD000;
    return std::min({color.red, color.green, color.blue}) >= palest;
}

// Nobody takes it for an input where it has the letters of a text.
bool looksLikeWords(Font* font, Font* plain)
{
    return GetFontMetrics(plain).isMonospaced && !GetFontMetrics(font).isMonospaced;
}

bool isLegible(Font const* font, Font const* plain)
{
    constexpr FixCoord smallest = 6 * FixCoordsPerPoint;
    constexpr FixCoord largest = 100 * FixCoordsPerPoint;
    constexpr double faintest = 0.5;
    const double size = GetFontSize(font) * font->magnification;
    RGBColor ground;
    const bool hasGround = GetFontBackground(font, ground);
    const bool isPlainGround = font->background == plain->background;
    const bool isPlainColor = isPlainGround && font->color == plain->color;
    return size >= smallest && size <= largest && (isPlainGround || !hasGround || isPale(ground)) &&
           (isPlainColor || IsSeenOn(font->color, ground)) &&
           (font->opacity == plain->opacity || font->opacity >= faintest) &&
           font->encoding == plain->encoding && !ShowsOtherSigns(font) &&
           GetFontTracking(font) >= GetFontTracking(plain) && font->rotationAngle == plain->rotationAngle &&
           font->compatibility == plain->compatibility && font->isOutlined == plain->isOutlined;
}

// Of those that decide how a cell and its boxes look.
template <class Test>
bool areLooks(Test const& test)
{
    return std::ranges::all_of(AllStyleOptions(), [&](StyleOptionPlace const& place) {
        const StyleLevel level = StyleLevel(StyleOptionLevel(place.option));
        return !int(place.option) || level < StyleLevel::Cell || level == StyleLevel::Internal ||
               test(place.option);
    });
}

bool looksLike(CellStyle const* style, CellStyle const* plain)
{
    return style->boxOptions == plain->boxOptions && isLegible(style->font, plain->font) &&
           !looksLikeWords(style->font, plain->font) && areLooks([&](StyleOption option) {
               return CellStyleOptionValue(style, option) == CellStyleOptionValue(plain, option) ||
                      isHarmless(option, style);
           });
}

// Scripts can be too small to be seen, and columns too narrow.
bool hasPlainFormula(Cell const& cell)
{
    constexpr StyleOption harmless[] = {ImageMargins, ImageSize, PageWidth, TextAlignment};
    CellStyle const* const own = cell.ownStyle();
    return !(own->boxOptions && own->boxOptions->hasValues) && areLooks([&](StyleOption option) {
        return !CellStyleSetsOption(own, option) || isHarmless(option, cell.style()) ||
               std::ranges::find(harmless, option) != std::end(harmless);
    });
}

// Letters that lie on one another, or outside.
bool isCrowded(Font const* font)
{
    constexpr FixCoord closest = -2 * FixCoordsPerPoint;
    return GetFontTracking(font) < closest;
}

bool isUnseen(Font const* font)
{
    constexpr FixCoord smallest = 2 * FixCoordsPerPoint;
    constexpr double faintest = 0.1;
    constexpr int leastDifference = 0x1800;
    RGBColor ground;
    GetFontBackground(font, ground);
    const auto isSame = [](int a, int b) { return std::abs(a - b) < leastDifference; };
    return GetFontSize(font) * font->magnification < smallest || font->opacity < faintest ||
           isCrowded(font) ||
           (isSame(font->color.red, ground.red) && isSame(font->color.green, ground.green) &&
            isSame(font->color.blue, ground.blue));
}

// The same sheet, in the environment that the reader has chosen. What others have put beside the notebook
// could hide cells, too: only sheets that are installed say what is plain.
LiveOwner<Notebook> plainNotebook(Notebook const& notebook)
{
    LiveOwner<Notebook> plain = LiveOwner<Notebook>::make();
    plain->isCopy = true;
    plain->origin = notebook.origin;
    CellStyle* style = CellStyleWithNothingSet(GetGlobalCellStyle());
    for (const StyleOption option : {ScreenStyleEnvironment, PrintingStyleEnvironment, ShowPageBreaks})
        if (CellStyleSetsOption(notebook.ownStyle(), option))
            style = SetCellStyleOptionValue(style, option, CellStyleOptionValue(notebook.ownStyle(), option));
    plain->setOwnStyle(style);
    if (const std::string sheet = SplitPath(StyleSheetOfNotebook(notebook)).name;
        !FindStyleSheetFile(sheet).empty())
        plain->setStyleDefinitions(FileNameToExpression(sheet).get());
    return plain;
}

}

bool CellLegibility::canBeRead(Cell& cell)
{
    std::optional<CellScope> loaded; // what a cell holds has styles of its own
    if (notebook.getStyleDefinitions())
        loaded.emplace(cell);
    const auto [look, isNew] = known.try_emplace({cell.styleName, cell.style()});
    if (!isNew)
        return look->second;
    if (!plain)
        plain = plainNotebook(notebook);
    const CellOwner same = DuplicateCell(cell, *plain);
    same->setOwnStyle(CellStyleWithNothingSet(GetBaseCellStyle()));
    return look->second = looksLike(cell.style(), same->style());
}

bool AreWordsHidden(CellStyle const* style, Notebook const* notebook)
{
    return !GetCellStyleBool(style, ShowContents) ||
           (notebook && isUnseen(style->font) && !IsCodeTrusted(*notebook));
}

bool MayHidePart(Cell const& cell)
{
    CellStyle const* const style = cell.style();
    const Point size = GetCellStylePoint(style, CellSize);
    const auto paragraphs = GetCellStyleFloatPoint(style, ParagraphSpacing);
    return size.x != AutomaticLength || size.y != AutomaticLength || paragraphs.x < 0 || paragraphs.y < 0 ||
           isCrowded(style->font) || (cell.type == CellType::Typeset && !hasPlainFormula(cell)) ||
           !std::ranges::all_of(std::array{CellFrameMargins, CellMargins, LineSpacing},
                                [&](StyleOption option) { return isHarmless(option, style); });
}

bool HasEndlessLines(CellStyle const* style)
{
    constexpr FixCoord widest = 1000 * FixCoordsPerPoint;
    const FixCoord width = GetCellStyleInt(style, StyleOption::PageWidth);
    return width == ::PageWidth::Infinity || width > widest || !GetCellStyleBool(style, LineBreakWithin);
}

bool HoldsLongLine(std::u16string_view text)
{
    constexpr std::size_t longest = 100;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find(u'\n', start), text.size());
        if (end - start > longest)
            return true;
        start = end + 1;
    }
    return false;
}

std::u16string WithoutLongGaps(std::u16string_view text)
{
    constexpr int longest = 100, line = 5;
    constexpr std::u16string_view emptyLetters = u"\u115F\u1160\u2800\u3164\uFFA0";
    int gap = 0;
    std::u16string kept;
    std::size_t endOfWords = 0;
    for (const char16_t character : text) {
        const bool isEmpty = IsBlankCharacter(character) || emptyLetters.find(character) != emptyLetters.npos;
        gap = !isEmpty ? 0 : gap + (character == u'\n' ? line : 1);
        if (gap <= longest)
            kept += character;
        else
            kept.resize(endOfWords + 1);
        if (!isEmpty)
            endOfWords = kept.size();
    }
    return kept;
}

bool HoldsLongGap(std::u16string_view text)
{
    return WithoutLongGaps(text).size() != text.size();
}
