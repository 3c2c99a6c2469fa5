#include "Files/RTF/RTFWriter.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Controls/DynamicBox.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Export/DrawnCells.h"
#include "Expressions/LexicalClass.h"
#include "Files/RTF/RTFWords.h"
#include "Files/TextEncodings.h"
#include "Files/WriteCell.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Grids/GridBox.h"
#include "Notebook/CellList.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"
#include "Text/Editing/HotText.h"
#include "Text/Spelling/Languages.h"
#include "Text/StyledText.h"
#include "Text/TextSettings.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <utility>
#include <vector>

namespace {

constexpr int TwipsPerPoint = 20;
// Between the margins with which word processors begin.
constexpr Point UsualPage = {415 * FixCoordsPerPoint, 640 * FixCoordsPerPoint};

int toTwips(FixCoord length)
{
    return length * TwipsPerPoint / FixCoordsPerPoint;
}

std::string word(char const* name, int value)
{
    return "\\" + std::string(name) + std::to_string(value);
}

// What is no ASCII goes by its number, with a substitute for old readers. Nobody else knows the program's own
// characters, so they become those that they are drawn as.
void appendCharacter(std::string& text, char16_t character)
{
    for (const char16_t drawn : WithPrivateCharactersAsDrawn({&character, 1})) {
        if (drawn == u'\\' || drawn == u'{' || drawn == u'}')
            text += '\\';
        if (drawn >= ' ' && drawn < 127)
            text += char(drawn);
        else if (drawn >= 127)
            text += word("u", std::int16_t(drawn)) + "?";
    }
}

std::string escaped(std::u16string_view name)
{
    std::string text;
    for (const char16_t character : name)
        if (character != u';')
            appendCharacter(text, character);
    return text;
}

std::string hexadecimal(std::string_view bytes)
{
    constexpr std::size_t bytesInLine = 64;
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * bytes.size() + bytes.size() / bytesInLine + 1);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (i % bytesInLine == 0)
            text += '\n';
        const auto byte = std::uint8_t(bytes[i]);
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

// Numbers things in the order in which they come.
template <class Entry>
int numberIn(std::vector<Entry>& table, Entry const& entry)
{
    const auto found = std::ranges::find(table, entry);
    if (found != table.end())
        return int(found - table.begin());
    table.push_back(entry);
    return int(table.size()) - 1;
}

struct Color
{
    int red, green, blue;

    friend bool operator==(Color const&, Color const&) = default;
};

struct NamedStyle
{
    std::string name, words;
    std::string_view mark = rtf::CellStyleMark;

    friend bool operator==(NamedStyle const& a, NamedStyle const& b)
    {
        return a.name == b.name && a.mark == b.mark;
    }
};

std::u16string textOf(Box const& box)
{
    WritingOptions options;
    options.lineWidth = -1;
    return WithResolvedCharacterEscapes(FromUTF8(WriteToText(
        options, [&](TextStream* stream) { WriteBoxAsLinearSyntax(&box, BoxTextMode::PlainText, stream); })));
}

GridBox const* tableIn(CellContent const& content)
{
    BoxDataBox const* const root = content.boxTree();
    Box const* const shown = root ? StripWrapperBoxes(root->content()) : nullptr;
    return shown && shown->is(BoxTypeNumber::GridBox) && !WithoutHiddenBoxes(*root)
               ? static_cast<GridBox const*>(shown)
               : nullptr;
}

// Words in a cell of their own, as tables of texts have them.
Cell* cellWithWords(Box const& box)
{
    Cell* const cell = box.is(BoxTypeNumber::CellBox) ? &static_cast<CellBox const&>(box).getCell() : nullptr;
    return cell && CellScope(*cell).shown().styledText() ? cell : nullptr;
}

// Numbers are single tokens, also those that show a power of ten.
bool holdsPower(Box const& box)
{
    return (box.is(BoxTypeNumber::NumberBox) && !static_cast<NumberBox const&>(box).isPlainToken()) ||
           std::ranges::any_of(box.children(),
                               [](BoxSlot const& child) { return child && holdsPower(*child); });
}

// Whether all of it can stand among words.
bool isInLine(Box const& box)
{
    const std::span<BoxSlot const> parts = box.children();
    switch (box.typeNumber()) {
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubscriptBox:
        return isInLine(*parts[0]) && IsPlainTextBox(*parts[1], false);
    case BoxTypeNumber::DynamicBox:
        if (!static_cast<DynamicBox const&>(box).showsValue())
            return false;
        break;
    case BoxTypeNumber::StyleBox:
    case BoxTypeNumber::BoxDataBox:
    case BoxTypeNumber::LineWrapBox:
    case BoxTypeNumber::FormBox:
    case BoxTypeNumber::TagBox:
    case BoxTypeNumber::InterpretationBox:
    case BoxTypeNumber::NumberBox:
        break;
    default:
        if (IsNonTextBoxType(box.typeNumber()))
            return false;
    }
    return std::ranges::all_of(parts, [](BoxSlot const& part) { return !part || isInLine(*part); });
}

double halfPointsOf(Font const* font)
{
    return 2 * FixCoordToPoints(GetFontSize(font)) * GetFontMagnificationRatio(font);
}

bool isItalic(Font const* font)
{
    return font && GetFontSlant(font) != PlainFontSlant;
}

// Variables are italic in formulas that are otherwise upright.
bool holdsSlant(Box const& box, bool italic)
{
    if (box.children().empty())
        return box.resolvedStyle && isItalic(box.resolvedStyle->font) == italic;
    return std::ranges::any_of(box.children(),
                               [=](BoxSlot const& child) { return child && holdsSlant(*child, italic); });
}

bool isComma(Box const& box)
{
    return box.characters() == u",";
}

bool holdsComma(Box const& box)
{
    return isComma(box) || std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return child && holdsComma(*child);
           });
}

// By which word processors check the spelling, where the author has said it.
std::string languageWords(CellStyle const* style)
{
    const TextLanguage language = GetTextLanguage(style);
    const int number = language.isNamed ? NumberInRichText(language.name) : 0;
    return number ? word("lang", number) : "";
}

// Some users want formulas to look as they do here.
bool isPicture(Cell const& cell, CellContent const& content)
{
    return GetCellStyleBool(cell.style(), StyleOption::LegacyRTFGeneration) && !content.isPlainText();
}

class RTFWriter
{
public:
    explicit RTFWriter(bool hasLabels) : hasLabels(hasLabels) {}

    // Empty when the user has stopped it.
    std::string write(CellList const& cells)
    {
        for (Cell const& cell : cells)
            indent = std::min(indent, ScaledSides(cell.style(), StyleOption::CellMargins).left);
        if (!cells.isEmpty())
            setPaper(cells.first()->notebook().style());
        ProgressScope progress(String(GetTextResourceString(TextResource::formattingProgress)),
                               ProgressDelay::Short, true);
        long done = 0;
        for (Cell& cell : cells) {
            body += "{\\pard";
            writeCell(cell);
            // One alone may go into a line. Others end as paragraphs, else the last would lose its look.
            body += cells.size() > 1 ? "\\par}\n" : "}\n";
            if (IsUserInterrupting())
                return {};
            progress.show(++done, cells.size());
        }
        const auto goesOn = [&] {
            progress.show(done, cells.size());
            return !IsUserInterrupting();
        };
        std::string text = header();
        if (!appendBody(text, goesOn))
            return {};
        text += "}";
        return text;
    }

private:
    void setPaper(CellStyle const* notebookStyle);
    std::string header() const;
    bool appendBody(std::string& text, std::function<bool()> const& goesOn) const;
    void writeCell(Cell& cell);
    std::string formWords(Cell& cell);
    void writeLabelled(Cell& cell);
    void writeContent(Cell& cell, bool isAlone = false);
    void writeRuns(Cell& cell, StyledText const& text);
    std::string linkWords(Cell& cell, StyledText const& text, int position);
    void writeBoxes(Cell& cell, Box const& box);
    void writeChildren(Cell& cell, Box const& box);
    void writeBoxPicture(Cell& cell, Box const& box);
    void writeTable(Cell& cell, GridBox const& table);
    void writeTableCell(Cell& cell, GridBox const& table, int index);
    void writeItem(Cell& cell, Box const& item);
    std::string rowWords(GridBox const& table, int row, std::span<FixCoord const> edges);
    void writeText(std::u16string_view text);
    void writePicture(Cell& cell, FixCoord widest);
    void writePicture(Cell& cell, FixCoord top, FixCoord bottom, double size);
    // The second is that of the named style, which readers lay below.
    std::string fontWords(Font const* font, Font const* named = nullptr);
    std::string lookWords(Font const* font, Font const* named);
    CellStyle* usualStyle(Cell const& cell);
    int styleNumber(Notebook& notebook, char const* name, Font const*& named);
    // In a group of its own, in which text looks like that.
    template <class Write>
    void writeGroup(Font const* font, std::string const& words, Write write);
    std::string paragraphWords(CellStyle* style);
    static std::string headingWords(CellStyle const* style);
    std::string tabWords(Cell const& cell);
    std::string frameWords(CellStyle const* style);
    int fontNumber(Font const* font) { return numberIn(fonts, fontEntry(font)) + 1; }
    int colorNumber(RGBColor const& color)
    {
        return numberIn(colors, {color.red >> 8, color.green >> 8, color.blue >> 8}) + 1;
    }
    static std::string fontEntry(Font const* font);

    // What has been written since the last line end.
    enum class Written
    {
        Nothing,
        Words,
        Table
    };

    bool const hasLabels;
    FixCoord indent = LargeRect.right; // of the cells that begin leftmost
    FixCoord left = 0;                 // of the cell that is written, behind that
    Point page = UsualPage;
    std::string paperWords;
    FixCoord room = page.x; // for a picture
    double scale = 1;       // of what stands in a table that would be too wide
    Written inLine = Written::Nothing;
    // Where in tables within tables the words go.
    struct TableItem
    {
        int level = 0; // 0 outside
        char const* alignment = "";

        std::string paragraph() const
        {
            return "\\pard\\intbl" + (level > 1 ? word("itap", level) : "") + alignment;
        }
    };
    TableItem item;
    bool hasInnerTable = false; // the row that is written
    std::string body;
    // Which threads compress while the rest is written.
    struct PictureInBody
    {
        std::size_t place;
        std::shared_future<std::string> digits;
    };
    std::vector<PictureInBody> pictures;
    Font const* around = nullptr;   // how text looks in the group that is open
    std::vector<std::string> fonts; // the kind and the name
    std::vector<Color> colors;
    std::vector<NamedStyle> styles;
    std::map<char const*, CellOwner> usualCells; // by their styles
};

std::string RTFWriter::fontEntry(Font const* font)
{
    const std::shared_ptr<MeasuredFont> measured = MeasuredFont::get(font);
    char const* const kind = measured->isMonospaced ? "modern" : measured->isSerifed ? "roman" : "swiss";
    return std::string(kind) + " " + escaped(FromUTF8(GetFontFamily(font)));
}

// The notebook's. On a small one lines are shorter.
void RTFWriter::setPaper(CellStyle const* notebookStyle)
{
    const Rect paper = GetNotebookPaperRect(notebookStyle);
    const Point printable = PrintableSize(notebookStyle);
    page = {std::min(UsualPage.x, printable.x), std::min(UsualPage.y, printable.y)};
    const int beside = toTwips((paper.width() - page.x) / 2), above = toTwips((paper.height() - page.y) / 2);
    paperWords = word("paperw", toTwips(paper.width())) + word("paperh", toTwips(paper.height())) +
                 word("margl", beside) + word("margr", beside) + word("margt", above) + word("margb", above) +
                 (IsPageLandscape(notebookStyle) ? "\\landscape" : "");
}

std::string RTFWriter::header() const
{
    std::string text = "{\\rtf1\\ansi\\deff0{\\fonttbl";
    for (std::size_t i = 0; i < fonts.size(); ++i)
        text += "{" + word("f", int(i) + 1) + "\\f" + fonts[i] + ";}";
    text += "}{\\colortbl;";
    for (Color const& color : colors)
        text += word("red", color.red) + word("green", color.green) + word("blue", color.blue) + ";";
    if (colors.empty())
        text += "\\red0\\green0\\blue0;";
    text += "}{\\stylesheet{\\fs20\\snext0 Normal;}";
    for (std::size_t i = 0; i < styles.size(); ++i) {
        NamedStyle const& style = styles[i];
        text += (style.mark == rtf::CellStyleMark
                     ? "{" + word("s", int(i) + 1) + style.words + " "
                     : "{\\*" + word("cs", int(i) + 1) + style.words + "\\additive ") +
                std::string(style.mark) + escaped(DecodeLinkText(style.name)) + ";}";
    }
    return text + "}" + paperWords + "\n";
}

// With the pictures, which may have to be awaited.
bool RTFWriter::appendBody(std::string& text, std::function<bool()> const& goesOn) const
{
    constexpr std::chrono::milliseconds moment(50);
    std::size_t done = 0;
    for (auto const& [place, digits] : pictures) {
        while (!IsReady(digits, moment))
            if (!goesOn())
                return false;
        text.append(body, done, place - done);
        text += digits.get();
        done = place;
    }
    text.append(body, done);
    return true;
}

std::string RTFWriter::fontWords(Font const* font, Font const* named)
{
    return word("f", fontNumber(font)) + word("fs", int(std::lround(halfPointsOf(font)))) +
           lookWords(font, named);
}

// What holds around it goes on here, unless it is ended.
std::string RTFWriter::lookWords(Font const* font, Font const* named)
{
    std::string words;
    const auto isAround = [&](auto const& holds) {
        return (around && holds(around)) || (named && holds(named));
    };
    const auto colorOf = [this](Font const* of) {
        const RGBColor color = GetFontColor(of);
        return color == RGBColor() ? 0 : colorNumber(color);
    };
    const auto backgroundOf = [this](Font const* of) {
        RGBColor color;
        return GetFontBackground(of, color) ? colorNumber(color) : 0;
    };
    const int color = colorOf(font), background = backgroundOf(font);
    if (color || isAround(colorOf))
        words += word("cf", color);
    if (background || isAround(backgroundOf))
        words += word("cb", background) + word("highlight", background);
    constexpr std::pair<char const*, bool (*)(Font const*)> marks[] = {
        {"\\b", [](Font const* of) { return IsBoldFontWeight(GetFontWeight(of)); }},
        {"\\i", isItalic},
        {"\\ul", GetFontUnderline},
        {"\\strike", GetFontStrikeThrough},
        {"\\outl", GetFontOutline},
        {"\\shad", GetFontShadow}};
    for (auto const& [mark, isOn] : marks)
        if (isOn(font))
            words += mark;
        else if (isAround(isOn))
            words += mark + std::string("0");
    const FixCoord tracking = GetFontTracking(font), shift = GetFontVerticalShift(font);
    if (tracking || isAround(GetFontTracking))
        words += word("expndtw", toTwips(tracking));
    if (shift || isAround(GetFontVerticalShift))
        words += word(shift < 0 ? "up" : "dn", int(std::lround(2 * FixCoordToPoints(std::abs(shift)))));
    return words;
}

template <class Write>
void RTFWriter::writeGroup(Font const* font, std::string const& words, Write write)
{
    body += "{" + words + " ";
    Font const* const outside = std::exchange(around, font);
    write();
    around = outside;
    body += "}";
}

std::string RTFWriter::frameWords(CellStyle const* style)
{
    const Rect sides = ScaledSides(style, StyleOption::CellFrame);
    std::string words;
    for (auto const& [side, width] : {std::pair("brdrt", sides.top),
                                      {"brdrb", sides.bottom},
                                      {"brdrl", sides.left},
                                      {"brdrr", sides.right}})
        if (width > 0)
            words += "\\" + std::string(side) + "\\brdrs" + word("brdrw", toTwips(width)) +
                     word("brdrcf", colorNumber(TypedColorToRGBColor(
                                        GetCellStyleColor(style, StyleOption::CellFrameColor))));
    return words;
}

std::string RTFWriter::paragraphWords(CellStyle* style)
{
    const TextSettings settings = GetTextSettings(style);
    const Rect margins = ScaledSides(style, StyleOption::CellMargins);
    return std::string(settings.alignment == 0       ? "\\qc"
                       : settings.alignment == 1     ? "\\qr"
                       : settings.justification == 1 ? "\\qj"
                                                     : "\\ql") +
           word("li", std::max(toTwips(margins.left - indent), 0)) +
           word("sb", std::max(toTwips(margins.top), 0)) + word("sa", std::max(toTwips(margins.bottom), 0)) +
           headingWords(style);
}

// By their level word processors gather headings for contents and outlines.
std::string RTFWriter::headingWords(CellStyle const* style)
{
    constexpr int ofSections = 30, step = 10, most = 8;
    const auto [rule, number] = GetCellStyleGrouping(style, StyleOption::CellGroupingRules);
    const bool isHeading = rule == GroupingRule::SectionGrouping,
               keepsNext =
                   GetCellStyleKeyword<Decision>(style, StyleOption::PageBreakBelow) == Decision::False;
    return (isHeading ? word("outlinelevel", std::clamp(int(number - ofSections) / step, 0, most)) : "") +
           (keepsNext ? "\\keepn" : "");
}

// A bullet or number hangs before the paragraph, the number of an equation stands at its right end.
std::string RTFWriter::tabWords(Cell const& cell)
{
    constexpr int hanging = 18 * TwipsPerPoint;
    if (!hasLabels || !cell.attached)
        return {};
    const int start = toTwips(left);
    const auto& [leftLabel, rightLabel, bottomLabel, topLabel, dingbat] = cell.attached->cells;
    std::string words;
    if (dingbat || leftLabel)
        words += word("li", std::max(start, hanging)) + word("fi", -hanging) +
                 word("tx", std::max(start, hanging));
    if (rightLabel)
        words += "\\tqr" + word("tx", toTwips(page.x));
    return words;
}

// Of cells that have that name and no options of their own.
CellStyle* RTFWriter::usualStyle(Cell const& cell)
{
    CellOwner& usual = usualCells[cell.styleName];
    if (!usual)
        usual = CellOwner::make(cell.notebook(), cell.styleName, CellType::Text);
    return usual->style();
}

// Of code and formulas. What the words say of these would not make them again.
std::string RTFWriter::formWords(Cell& cell)
{
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    return content.styledText() && !cell.isOn(StyleOption::Evaluatable)
               ? ""
               : word("cs", numberIn(styles, {content.formatName(), "", rtf::FormStyleMark}) + 1);
}

void RTFWriter::writeCell(Cell& cell)
{
    ValidateCell(cell); // the styles of its texts are known then, and its values
    left = std::max(ScaledSides(cell.style(), StyleOption::CellMargins).left - indent, 0);
    room = page.x - std::min(left, page.x / 2);
    inLine = Written::Nothing;
    const auto paragraphOf = [this](CellStyle* style) { return paragraphWords(style) + frameWords(style); };
    CellStyle* const usual = usualStyle(cell);
    if (cell.styleName)
        body +=
            word("s", numberIn(styles, {cell.styleName, paragraphOf(usual) + fontWords(usual->font)}) + 1);
    body += paragraphOf(cell.style()) + tabWords(cell);
    writeGroup(cell.style()->font,
               formWords(cell) + fontWords(cell.style()->font, usual->font) + languageWords(cell.style()),
               [&] { writeLabelled(cell); });
}

void RTFWriter::writeLabelled(Cell& cell)
{
    if (!hasLabels || !cell.attached)
        return writeContent(cell, true);
    const auto writeLabel = [&](AttachedCells::Place place, char const* before, char const* behind) {
        if (CellOwner const& label = cell.attached->cells[place]) {
            const NamedStyle style = {label->styleName, "", rtf::LabelStyleMark};
            body += "{" + word("cs", numberIn(styles, style) + 1) + " " + before;
            writeContent(*label);
            body += behind + std::string("}");
        }
    };
    writeLabel(AttachedCells::TopLabel, "", "\\line ");
    writeLabel(AttachedCells::Dingbat, "", "\\tab ");
    writeLabel(AttachedCells::LeftLabel, "", "\\tab ");
    writeContent(cell, true);
    writeLabel(AttachedCells::RightLabel, "\\tab ", "");
    writeLabel(AttachedCells::BottomLabel, "\\line ", "");
}

void RTFWriter::writeContent(Cell& cell, bool isAlone)
{
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    if (StyledText const* const text = content.styledText())
        writeRuns(cell, *text);
    else if (GridBox const* const table = isAlone ? tableIn(content) : nullptr;
             table && !isPicture(cell, content))
        writeTable(cell, *table);
    else if (BoxDataBox const* const boxes = content.boxTree(); boxes && !isPicture(cell, content)) {
        const BoxSlot shown = WithoutHiddenBoxes(*boxes);
        writeBoxes(cell, shown ? *shown : static_cast<Box const&>(*boxes));
    } else if (content.isPlainText())
        writeText(content.asText(TextUse::Reading));
    else
        writePicture(cell, room);
}

// People go on working with what stands in lines; any other formula is a picture, as brackets are as high as
// what they hold, and signs stand beside the bars of fractions.
void RTFWriter::writeBoxes(Cell& cell, Box const& box)
{
    if (IsPlainTextBox(box, true) && !holdsPower(box)) {
        const bool isItalicAround = isItalic(around);
        if (!box.children().empty() && holdsComma(box))
            return writeChildren(cell, box);
        if (!holdsSlant(box, !isItalicAround))
            return writeText(ExportedText(textOf(box), cell));
        if (!box.children().empty())
            return writeChildren(cell, box);
        body += isItalicAround ? "{\\i0 " : "{\\i ";
        writeText(ExportedText(textOf(box), cell));
        body += "}";
        return;
    }
    const bool isAround = box.is(BoxTypeNumber::BoxDataBox) || box.is(BoxTypeNumber::LineWrapBox);
    if (!isAround && !isInLine(box))
        return writeBoxPicture(cell, box);
    switch (box.typeNumber()) {
    case BoxTypeNumber::StyleBox:
        if (!box.resolvedStyle)
            return writeChildren(cell, box);
        writeGroup(box.resolvedStyle->font, fontWords(box.resolvedStyle->font),
                   [&] { writeChildren(cell, box); });
        break;
    case BoxTypeNumber::BoxDataBox:
    case BoxTypeNumber::RowBox:
    case BoxTypeNumber::LineWrapBox:
    case BoxTypeNumber::FormBox:
    case BoxTypeNumber::TagBox:
    case BoxTypeNumber::InterpretationBox:
    case BoxTypeNumber::NumberBox:
    case BoxTypeNumber::DynamicBox:
        writeChildren(cell, box);
        break;
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubscriptBox:
        if (IsPlainTextBox(*box.children()[1], false)) {
            writeBoxes(cell, *box.children()[0]);
            body += box.is(BoxTypeNumber::SuperscriptBox) ? "{\\super " : "{\\sub ";
            writeBoxes(cell, *box.children()[1]);
            body += "}";
            break;
        }
        [[fallthrough]];
    default:
        writeBoxPicture(cell, box);
    }
}

void RTFWriter::writeBoxPicture(Cell& cell, Box const& box)
{
    const CellOwner alone = CellOwner::make(cell.notebook(), cell.styleName, CellType::Typeset);
    if (cell.isInline()) {
        alone->inlinePlacement = std::make_unique<InlinePlacement>();
        alone->inlinePlacement->style = cell.inlinePlacement->style;
        alone->inlinePlacement->formatWidth = room;
    }
    alone->setOwnStyle(cell.ownStyle());
    const Rect around = CellSides(*alone).sum();
    alone->setOwnStyle(
        SetCellStyleInt(alone->ownStyle(), StyleOption::PageWidth, room + around.left + around.right));
    alone->content = std::make_unique<TypesetContent>(*alone, box.clone());
    // Fractions in lines and tables are smaller than alone.
    writePicture(*alone, box.width > 0 ? std::min(box.width, room) : room);
}

// The edges of its columns, in the middle between two.
std::vector<FixCoord> edgesOf(GridBox const& table)
{
    const std::span<GridColumn const> columns = table.columns();
    constexpr FixCoord outerGap = 6 * FixCoordsPerPoint;
    std::vector<FixCoord> edges = {columns.front().left - outerGap};
    for (std::size_t i = 1; i < columns.size(); ++i)
        edges.push_back((columns[i - 1].right() + columns[i].left) / 2);
    edges.push_back(columns.back().right() + outerGap);
    return edges;
}

// Word processors break the words of a cell into lines, so that its column can be narrower.
void narrowTexts(GridBox const& table, std::vector<FixCoord>& edges, FixCoord room)
{
    constexpr FixCoord leastText = 90 * FixCoordsPerPoint;
    const std::int64_t excess = std::int64_t(edges.back()) - edges.front() - room;
    if (excess <= 0)
        return;
    const auto count = std::size_t(table.columnCount());
    std::vector<bool> hasWords(count, false), isFixed(count, false);
    for (int item = 0; item < table.childCount(); ++item) {
        const auto column = std::size_t(table.placeOf(item).column);
        Cell* const words = cellWithWords(*table.child(item));
        if (!words && !isInLine(*table.child(item)))
            isFixed[column] = true;
        else if (!hasWords[column])
            hasWords[column] =
                (words ? CellScope(*words).shown().asText(TextUse::Reading) : textOf(*table.child(item)))
                    .find(u' ') != std::u16string::npos;
    }
    std::vector<std::int64_t> spare(count, 0);
    for (std::size_t i = 0; i < count; ++i)
        if (hasWords[i] && !isFixed[i])
            spare[i] = std::max(edges[i + 1] - edges[i] - leastText, 0);
    const std::int64_t all = std::accumulate(spare.begin(), spare.end(), std::int64_t(0));
    std::int64_t taken = 0;
    for (std::size_t i = 0; i < count; ++i) {
        taken += all > excess ? spare[i] * excess / all : spare[i];
        edges[i + 1] -= FixCoord(taken);
    }
}

std::string RTFWriter::rowWords(GridBox const& table, int row, std::span<FixCoord const> edges)
{
    constexpr int gap = 2 * TwipsPerPoint;
    std::string words = "\\trowd" + word("trgaph", int(scale * gap)) + word("trleft", toTwips(left));
    const auto addLine = [&](char const* side, CellStyle const* style) {
        if (style)
            words += side + std::string("\\brdrs\\brdrw10") +
                     word("brdrcf", colorNumber(GetFontColor(style->font)));
    };
    GridLook const& look = table.look();
    for (int column = 0; column < table.columnCount(); ++column) {
        GridBlock const* const block = table.spans().at(table.indexOf({row, column}));
        const int first = column;
        if (block) // one wide cell: where there are more, some show no table that is in the first
            column = block->lastColumn;
        if (block && block->rowCount() > 1)
            words += row == block->firstRow ? "\\clvmgf" : "\\clvmrg";
        addLine("\\clbrdrt", look.rowLineStyle(row, first));
        addLine("\\clbrdrl", look.columnLineStyle(row, first));
        addLine("\\clbrdrb", look.rowLineStyle(row + 1, first));
        addLine("\\clbrdrr", look.columnLineStyle(row, column + 1));
        if (TypedColor const* const ground = look.background(row, first))
            words += word("clcbpat", colorNumber(TypedColorToRGBColor(*ground)));
        const FixCoord edge = edges[std::size_t(column) + 1] - edges.front();
        words += word("cellx", toTwips(left + FixCoord(scale * edge)));
    }
    return words;
}

// One that was made of several holds the words of all.
void RTFWriter::writeItem(Cell& cell, Box const& item)
{
    const auto isWords = [](BoxSlot const& part) { return cellWithWords(*part); };
    if (Cell* const words = cellWithWords(item))
        writeContent(*words);
    else if (Box const* const shown = StripWrapperBoxes(&item); shown->is(BoxTypeNumber::GridBox))
        writeTable(cell, static_cast<GridBox const&>(*shown));
    else if (item.is(BoxTypeNumber::RowBox) && std::ranges::any_of(item.children(), isWords))
        for (BoxSlot const& part : item.children())
            writeItem(cell, *part);
    else
        writeBoxes(cell, item);
}

void RTFWriter::writeTableCell(Cell& cell, GridBox const& table, int index)
{
    const auto [row, column] = table.placeOf(index);
    char const* const alignment = table.look().item(row, column).columnAlignment;
    const std::string_view side = alignment ? alignment : "";
    item.alignment = side == "Left" ? "\\ql" : side == "Right" ? "\\qr" : "\\qc";
    body += item.paragraph();
    inLine = Written::Nothing;
    Box const& content = *table.child(index);
    Font const* const font = content.resolvedStyle->font;
    const int halfPoints = int(std::lround(scale * halfPointsOf(font)));
    const std::string size = scale < 1 ? word("fs", std::max(halfPoints, 2)) : "";
    if (!table.spans().isCovered(index))
        writeGroup(font, fontWords(font) + size, [&] { writeItem(cell, content); });
}

// Rows, which spreadsheets take apart and pages divide. What stays too wide becomes smaller, with the tables
// in it.
void RTFWriter::writeTable(Cell& cell, GridBox const& table)
{
    if (inLine == Written::Words)
        body += "\\par ";
    std::vector<FixCoord> edges = edgesOf(table);
    narrowTexts(table, edges, room);
    const TableItem around = item;
    const FixCoord leftAround = left;
    const bool isInner = around.level > 0;
    if (isInner)
        left = 0;
    else
        scale = std::min(1.0, double(room) / (edges.back() - edges.front()));
    for (int i = 0; i < table.childCount(); ++i) {
        const auto [row, column] = table.placeOf(i);
        if (column == 0 && !isInner)
            body += "\n{" + rowWords(table, row, edges);
        GridBlock const* const block = table.spans().at(i);
        if (!block || column == block->firstColumn) {
            item.level = around.level + 1;
            writeTableCell(cell, table, i);
            body += isInner ? "\\nestcell" : "\\cell";
        }
        if (column + 1 < table.columnCount())
            continue;
        if (isInner)
            body += "{\\*\\nesttableprops" + rowWords(table, row, edges) + "\\nestrow}{\\nonesttables\\par}";
        else // those of a table in the row were the last
            body += (std::exchange(hasInnerTable, false) ? rowWords(table, row, edges) : "") + "\\row}";
    }
    item = around;
    left = leftAround;
    hasInnerTable = isInner;
    if (isInner)
        body += item.paragraph();
    else
        scale = 1;
    inLine = Written::Table;
}

void RTFWriter::writeChildren(Cell& cell, Box const& box)
{
    bool isBehindComma = false; // where there is room, and lines end rather than within numbers
    for (BoxSlot const& child : box.children()) {
        if (!child)
            continue;
        if (isBehindComma && child->getLexicalClass()->type() != WhitespaceToken)
            body += ' ';
        writeBoxes(cell, *child);
        isBehindComma = isComma(*child);
    }
}

// Of a style for characters, which says no more than the notebook's.
int RTFWriter::styleNumber(Notebook& notebook, char const* name, Font const*& named)
{
    CellStyle const* const style = GetNamedCellStyle({&notebook, name});
    named = style ? style->font : nullptr;
    Font const* const outside = std::exchange(around, nullptr);
    const int number =
        numberIn(styles, {name, named ? lookWords(named, nullptr) : "", rtf::SelectionStyleMark});
    around = outside;
    return number + 1;
}

// Whether nothing stands beside that object.
bool isLineAlone(StyledText const& text, int run)
{
    const int start = text.runs()[run].start, end = text.runs().endOf(run);
    const auto isBreak = [&](int position) {
        return text.roleAt(position) == CharacterRole::ParagraphBreak ||
               text.roleAt(position) == CharacterRole::LineBreak;
    };
    return (start == 0 || isBreak(start - 1)) && (end == text.length() || isBreak(end));
}

// What begins the field of a link; empty for other text.
std::string RTFWriter::linkWords(Cell& cell, StyledText const& text, int position)
{
    const std::optional<HotText> link = HotTextAt(text, position);
    const std::u16string address = link ? WebAddressOfLink(cell, text, *link) : std::u16string();
    if (address.empty() || address.find(u'"') != address.npos)
        return {};
    std::string words = "{\\field{\\*\\fldinst HYPERLINK \"";
    for (const char16_t character : address)
        appendCharacter(words, character);
    return words + "\"}{\\fldrslt ";
}

void RTFWriter::writeRuns(Cell& cell, StyledText const& text)
{
    for (int i = 0; i < text.runs().count(); ++i) {
        TextRun const& run = text.runs()[i];
        if (run.style && AreWordsHidden(run.style))
            continue;
        Font const* const font = run.style ? run.style->font : around;
        Font const* named = nullptr;
        std::string words =
            run.styleName ? word("cs", styleNumber(cell.notebook(), run.styleName, named)) : "";
        words += fontWords(font, named);
        if (run.style && languageWords(run.style) != languageWords(cell.style()))
            words += languageWords(run.style);
        const std::string link = linkWords(cell, text, run.start);
        body += link;
        writeGroup(font, words, [&] {
            if (EmbeddedCell* const inside = run.object ? run.object->cell() : nullptr)
                writeContent(inside->cell(), isLineAlone(text, i));
            else if (run.object)
                writeText(TextOfObject({text, run}, TextUse::Reading));
            else
                writeText(text.text(run.start, text.runs().endOf(i)));
        });
        body += link.empty() ? "" : "}}";
    }
}

void RTFWriter::writeText(std::u16string_view text)
{
    for (const char16_t character : text) {
        const CharacterRole role = RoleOfCharacter(character, false);
        const bool isBreak = role == CharacterRole::ParagraphBreak || role == CharacterRole::LineBreak;
        // A table ends its line itself.
        const Written before = std::exchange(inLine, isBreak ? Written::Nothing : Written::Words);
        if (isBreak && before == Written::Table)
            continue;
        switch (role) {
        case CharacterRole::Tab:
            body += "\\tab ";
            break;
        case CharacterRole::ParagraphBreak:
            // Lines of programs have no distance between them.
            body += around && MeasuredFont::get(around)->isMonospaced ? "\\line " : "\\par ";
            break;
        case CharacterRole::LineBreak:
            body += "\\line ";
            break;
        case CharacterRole::Invisible:
            break;
        default:
            appendCharacter(body, character);
        }
    }
}

// Pages end between the pictures of something long, so that little of them stays empty.
std::vector<FixCoord> edgesOfPictures(Cell& cell, FixCoord pageHeight)
{
    const FixCoord usualHeight = pageHeight / 4;
    const CellScope scope(cell);
    const std::vector<FixCoord> lines = scope.shown().pageBreaks();
    std::vector<FixCoord> edges = {0};
    for (std::size_t i = 2; i < lines.size(); ++i)
        if (lines[i] - edges.back() > usualHeight)
            edges.push_back(lines[i - 1]);
    edges.push_back(cell.measures.contentHeight);
    return edges;
}

void RTFWriter::writePicture(Cell& cell, FixCoord widest)
{
    LayoutCell(cell);
    CellMeasures const& measures = cell.measures;
    const std::vector<FixCoord> edges = edgesOfPictures(cell, page.y);
    FixCoord highest = 1;
    for (std::size_t i = 1; i < edges.size(); ++i)
        highest = std::max(highest, edges[i] - edges[i - 1]);
    // Word processors cut off what is larger than a page.
    const double size =
        std::min({scale, double(widest) / std::max(measures.contentWidth, 1), double(page.y) / highest});
    for (std::size_t i = 1; i < edges.size(); ++i) {
        if (i > 1)
            body += "\\line ";
        writePicture(cell, edges[i - 1], edges[i], size);
    }
}

void RTFWriter::writePicture(Cell& cell, FixCoord top, FixCoord bottom, double size)
{
    constexpr std::size_t mostInWork = 16; // whose pixels are kept
    const std::function<std::string()> picture = PictureOfCellContent(cell, top, bottom);
    if (!picture)
        return;
    CellMeasures const& measures = cell.measures;
    inLine = Written::Words;
    // Its baseline stands on that of the text.
    const auto below = FixCoord(size * std::max(bottom - std::max(measures.baseline, top), 0));
    body += "{" + word("dn", int(std::lround(2 * FixCoordToPoints(below)))) + " {\\pict\\pngblip" +
            word("picw", int(std::lround(FixCoordToPoints(measures.contentWidth)))) +
            word("pich", int(std::lround(FixCoordToPoints(bottom - top)))) +
            word("picwgoal", toTwips(FixCoord(size * measures.contentWidth))) +
            word("pichgoal", toTwips(FixCoord(size * (bottom - top)))) + " ";
    pictures.push_back({body.size(), WorkOnThread([picture] { return hexadecimal(picture()); })});
    if (pictures.size() > mostInWork)
        pictures[pictures.size() - mostInWork].digits.wait();
    body += "}}";
}

}

bool IsTableInRTF(Cell& cell)
{
    const CellScope scope(cell);
    return tableIn(scope.shown()) != nullptr;
}

std::string WriteRTF(CellList const& cells, bool hasLabels)
{
    return RTFWriter(hasLabels).write(cells);
}
